import {
  BufferGeometry,
  DoubleSide,
  Float32BufferAttribute,
  type LineBasicMaterial,
  Mesh,
  MeshBasicMaterial,
  Plane,
  PlaneGeometry,
  Vector3,
} from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import { halfExtentAlong } from '../../base/view/camera_math.ts'
import type { App } from '../app.ts'
import { reachesTo } from '../core/section/kept_box.ts'
import { sectionGlyph } from '../core/section/section_geometry.ts'

/** The frame of a plane through the model stands out of it a little. */
const frameMargin = 1.1
/** Of the model's longest side: a wall is thin, and its frame has to be taken hold of. */
const leastFrameShare = 0.25
const selectedColor = 0xff7a1a
const restingColor = 0xc96d2a
const frameWidthPx = 1.75
/** Where less of the model's extent lies behind a new cut, the cut runs along its last face, or along the ground below it. */
const leastKeptShare = 0.1
/** Over everything but the handles of the transform gizmo. */
const markerRenderOrder = 1900

/**
 * The section plane as it stands in the scene: an unseen handle that can be tapped and moved, and over it a frame with
 * arrows towards the side that is kept.
 */
export function createSectionScene({ session, display }: App) {
  const { sectionPlaneHandle: handle, sectionPlaneMarker: marker, sectionCapGroup } = session.display
  const drawnOver = { depthTest: false, depthWrite: false, transparent: true }
  const arrowHeads = new Mesh(new BufferGeometry(), new MeshBasicMaterial({ ...drawnOver, side: DoubleSide }))

  function createSectionObjects() {
    handle.name = 'Tavik剖切面测试操作面'
    handle.geometry = new PlaneGeometry(1, 1)
    // Unseen, but there for the pick ray, from both sides.
    handle.material = new MeshBasicMaterial({ visible: false, side: DoubleSide })
    marker.name = 'Tavik剖切面方向标记'
    marker.material = new LineMaterial({ ...drawnOver, linewidth: frameWidthPx })
    marker.renderOrder = markerRenderOrder
    arrowHeads.name = 'Tavik剖切面实心方向箭头'
    arrowHeads.renderOrder = markerRenderOrder
    for (const object of [marker, arrowHeads]) object.frustumCulled = false
    marker.add(arrowHeads)
    sectionCapGroup.name = '剖切实体封口'
    showSectionPlane(false)
    session.shell.scene.add(handle, marker, sectionCapGroup)
  }

  function showSectionPlane(visible: boolean) {
    handle.visible = visible
    marker.visible = visible
    const color = session.display.sectionPlaneSelected ? selectedColor : restingColor
    for (const { material } of [marker, arrowHeads])
      (material as unknown as LineBasicMaterial).color.set(color)
  }

  function updateSectionPlaneMarker() {
    // The transform gizmo leaves objects with a matrix that no longer follows their position.
    handle.updateMatrix()
    handle.updateWorldMatrix(true, false)
    const size = new Vector3()
    handle.matrixWorld.decompose(marker.position, marker.quaternion, size)
    const { flipped } = session.display.sectionPlaneState
    const glyph = sectionGlyph(Math.abs(size.x), Math.abs(size.y), flipped)
    // What the graphics card holds of the old positions goes only with the geometry.
    for (const { geometry } of [marker, arrowHeads]) geometry.dispose()
    marker.geometry = new LineSegmentsGeometry().setPositions(glyph.lines)
    arrowHeads.geometry.setAttribute('position', new Float32BufferAttribute(glyph.arrowHeads, 3))
  }

  function sectionPlaneCorners(): Vector3[] {
    handle.updateWorldMatrix(true, false)
    return [-0.5, 0.5].flatMap((x) =>
      [-0.5, 0.5].map((y) => new Vector3(x, y, 0).applyMatrix4(handle.matrixWorld)),
    )
  }

  /**
   * Which side a new cut keeps: what lies behind the plane, so that the cut faces the eye. Where hardly anything does, the side of
   * the model.
   */
  function isNewCutFlipped(): boolean {
    const normal = new Vector3(0, 0, 1).applyQuaternion(handle.quaternion)
    const camera = session.views.activeCamera
    const towardsEye =
      'isOrthographicCamera' in camera
        ? camera.getWorldDirection(new Vector3()).negate()
        : camera.position.clone().sub(handle.position)
    const facesEye = normal.dot(towardsEye) > 0
    const behind = facesEye ? normal.negate() : normal
    const model = display.currentVisibleBounds({ withCutAway: true })
    const reach = reachesTo(model, new Plane().setFromNormalAndCoplanarPoint(behind, handle.position))
    return reach > leastKeptShare * 2 * halfExtentAlong(model, behind) ? facesEye : !facesEye
  }

  function resetSectionPlaneHandle() {
    const box = display.currentVisibleBounds({ withCutAway: true })
    const size = box.getSize(new Vector3())
    const least = leastFrameShare * Math.max(size.x, size.y, size.z) || 1
    box.getCenter(handle.position)
    handle.quaternion.identity()
    handle.scale.set(Math.max(size.x * frameMargin, least), Math.max(size.y * frameMargin, least), 1)
    updateSectionPlaneMarker()
  }

  return {
    createSectionObjects,
    showSectionPlane,
    updateSectionPlaneMarker,
    sectionPlaneCorners,
    resetSectionPlaneHandle,
    isNewCutFlipped,
  }
}

export type SectionScene = ReturnType<typeof createSectionScene>
