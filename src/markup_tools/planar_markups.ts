import { DoubleSide, Mesh, MeshBasicMaterial, PlaneGeometry, Raycaster } from 'three'
import { rotationToAxes } from '../base/geometry/plane_basis.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { isPlaneAnchored, type MarkupRecord } from '../base/markup/markup_record.ts'
import { sizeLevelOf } from '../base/markup/size_scale.ts'
import { installTextDepthBias } from '../base/view/shader_patches.ts'
import { worldUnitsPerPixelAt } from '../base/view/view_projection.ts'
import { resolvePlaneMarkupAnchor } from '../mark_list/core/markup_plane.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { App, Module } from './app.ts'
import { planarTextWorldHeight } from './core/planar_text_height.ts'
import { drawPlanarMarkupTexture } from './planar_markup_texture.ts'

/** Above the model and its labels. */
const renderOrder = 1180

/** A surface that is nearer by less than this share of the distance does not hide a text: the text lies on it. */
const hidingShare = 0.001

type TextMesh = Mesh<PlaneGeometry, MeshBasicMaterial>

/** Texts and dots that lie in a plane: pictures in the scene, which surfaces in front of them hide. */
export function createPlanarMarkups(
  { session, views, navigation, opened, markList }: App,
  places: MarkupPlaces,
) {
  const state = session.markupTools
  const group = state.planarMarkupGroup
  /** By the id of the markup, with what the mesh was made from. */
  const meshes = new Map<string, { readonly mesh: TextMesh; readonly signature: string }>()
  const raycaster = new Raycaster()

  function createPlanarMarkupGroup() {
    group.name = '平面文字与注解点'
    group.renderOrder = renderOrder
    session.shell.scene.add(group)
  }

  /** Only what changed is made anew; a moving camera changes nothing. True when the scene looks different now. */
  function syncPlanarMarkups(): boolean {
    const shown = session.markList.markupRecords.filter(
      (markup) => isPlaneAnchored(markup) && !markList.isMarkupOnRemovedObject(markup),
    )
    const ids = new Set(shown.map(({ id }) => id))
    let changed = false
    for (const id of meshes.keys()) {
      if (ids.has(id)) continue
      removeMesh(id)
      changed = true
    }
    for (const markup of shown) {
      const height = worldHeightOf(markup)
      const { id, type, text, color, plane, planeLocal } = markup
      const isSelected = session.markList.selectedMarkupIds.has(id)
      const signature = JSON.stringify([type, text, color, plane, planeLocal, height, isSelected])
      if (meshes.get(id)?.signature === signature) continue
      removeMesh(id)
      changed = true
      const mesh = createMesh(markup, height, isSelected)
      if (!mesh) continue
      group.add(mesh)
      meshes.set(id, { mesh, signature })
    }
    return changed
  }

  function removeMesh(id: string) {
    const mesh = meshes.get(id)?.mesh
    if (!mesh) return
    meshes.delete(id)
    group.remove(mesh)
    mesh.geometry.dispose()
    mesh.material.map?.dispose()
    mesh.material.dispose()
  }

  /** Of the letters, in model units. A markup that doesn't know its scale gets it from the first view that shows it. */
  function worldHeightOf(markup: MarkupRecord): number {
    const anchor = resolvePlaneMarkupAnchor(markup)?.anchor
    markup.planeWorldUnitsPerPixel ||= anchor ? worldUnitsPerPixelAt(anchor, places.activeView()) : 0
    return planarTextWorldHeight(sizeLevelOf(markup), {
      worldUnitsPerPixel: markup.planeWorldUnitsPerPixel,
      millimetersPerModelUnit: opened.millimetersPerModelUnit() ?? 0,
    })
  }

  /** The markup that a pointer hits, unless a surface of the model hides it there. */
  function pickPlanarMarkup(pointer: PointerRecord): MarkupRecord | null {
    const context = views.interactionContextOf(pointer)
    if (!context || group.children.length === 0) return null
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(views.pointerToNdc(pointer, context), context.camera)
    const [hit] = raycaster.intersectObjects(group.children, false)
    if (!hit) return null
    const [surface] = navigation.modelHitsAt(pointer, 0)
    if (surface && surface.distance < hit.distance * (1 - hidingShare)) return null
    return session.markList.markupRecords.find(({ id }) => meshes.get(id)?.mesh === hit.object) ?? null
  }

  return { createPlanarMarkupGroup, syncPlanarMarkups, pickPlanarMarkup } satisfies Module
}

export type PlanarMarkups = ReturnType<typeof createPlanarMarkups>

function createMesh(markup: MarkupRecord, textHeight: number, isSelected: boolean): TextMesh | null {
  const resolved = resolvePlaneMarkupAnchor(markup)
  if (!resolved) return null
  const { texture, anchorU, anchorV, ...size } = drawPlanarMarkupTexture(markup)
  const [width, height] = [size.width * textHeight, size.height * textHeight]
  const geometry = new PlaneGeometry(width, height)
  geometry.translate(width * (0.5 - anchorU), height * (0.5 - anchorV), 0)
  const material = new MeshBasicMaterial({
    map: texture,
    color: isSelected ? '#ffffff' : '#fafafa',
    transparent: true,
    alphaTest: 0.025,
    side: DoubleSide,
    depthWrite: false,
    toneMapped: false,
  })
  installTextDepthBias(material, 'tavik-planar-annotation-depth-bias-v1')
  const mesh = new Mesh(geometry, material)
  mesh.name = markup.type === 'dot' ? '平面注解点' : '平面文字'
  mesh.renderOrder = renderOrder
  const { plane, anchor } = resolved
  mesh.quaternion.copy(rotationToAxes(plane.xAxis, plane.yAxis, plane.zAxis))
  mesh.position.set(...anchor)
  return mesh
}
