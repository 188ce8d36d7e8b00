import {
  type Box3,
  BufferAttribute,
  BufferGeometry,
  Group,
  LineBasicMaterial,
  LineSegments,
  type Mesh,
  type Object3D,
  type Plane,
  Vector3,
} from 'three'
import { boxCorner, boxEdges } from '../base/geometry/box_corners.ts'
import { materialsOf } from '../base/model/material_slots.ts'
import { isLightColor } from '../base/view/colors.ts'
import type { App, Module } from './app.ts'
import { createNavigationActivityTracker } from './core/navigation_activity.ts'

/** More boxes than that would be as slow as the model. */
const mostBoxes = 50_000
const colorOnLight = '#343942'
const colorOnDark = '#d4dae4'

/** While the view moves, objects may be drawn as the lines of their boxes: a choice for old phones. */
export function createBoundsProxies({ session, opened, views }: App) {
  const boxes = new Group()
  boxes.name = '导航临时包围框'
  let replaced: Object3D[] = []
  /** Of the model, when the boxes were made. */
  let revision = -1

  /** Runs `draw` with boxes in the place of objects; false when there is nothing to replace. */
  function drawBoxes(draw: () => void): boolean {
    if (revision !== session.display.nonEdgeRenderRevision) rebuild()
    const shown = replaced.filter((object) => object.visible)
    if (shown.length === 0) return false
    const background = session.shell.displaySettings.backgroundColor
    for (const lines of boxes.children as LineSegments<BufferGeometry, LineBasicMaterial>[]) {
      lines.material.color.set(isLightColor(background) ? colorOnLight : colorOnDark)
    }
    session.shell.scene.add(boxes)
    for (const object of shown) object.visible = false
    try {
      draw()
    } finally {
      for (const object of shown) object.visible = true
      boxes.removeFromParent()
    }
    return true
  }

  function rebuild() {
    empty()
    revision = session.display.nonEdgeRenderRevision
    /** Objects that are cut, and those that are not. */
    const groups = new Map<Plane[] | null, Box3[]>()
    for (const { object, box } of session.opened.objectRecords) {
      if (replaced.length === mostBoxes) break
      if (box.isEmpty() || object.children.length > 0) continue
      if (!opened.isVisibleInModel(object) || opened.isSessionRemoved(object)) continue
      const planes = materialsOf((object as Mesh).material)[0]?.clippingPlanes ?? null
      const group = groups.get(planes) ?? []
      group.push(box)
      groups.set(planes, group)
      replaced.push(object)
    }
    // In single precision lines that count from the world's origin would tremble far from it.
    boxes.position.copy(session.display.modelBounds.min)
    for (const [clippingPlanes, group] of groups) {
      const lines = boxLines(group, boxes.position)
      boxes.add(new LineSegments(lines, new LineBasicMaterial({ clippingPlanes, toneMapped: false })))
    }
  }

  function empty() {
    for (const lines of [...boxes.children] as LineSegments<BufferGeometry, LineBasicMaterial>[]) {
      lines.removeFromParent()
      lines.geometry.dispose()
      lines.material.dispose()
    }
    replaced = []
    revision = -1
  }

  const navigationActivity = createNavigationActivityTracker(
    (controls) => views.heldPointerIds(controls).length > 0,
    () => performance.now(),
  )

  function isDynamicBoundsActive(): boolean {
    return (
      session.shell.displaySettings.dynamicBoundsEnabled &&
      !session.display.gizmoIsDragged &&
      !session.shell.runningTool?.movesSelection &&
      (session.views.autoOrbitRunning || navigationActivity.isActive())
    )
  }

  return {
    drawBoxes,
    navigationActivity,
    isDynamicBoundsActive,
    forgetNavigationBoxes: empty,
  } satisfies Module
}

export type BoundsProxies = ReturnType<typeof createBoundsProxies>

function boxLines(boxes: readonly Box3[], origin: Vector3): BufferGeometry {
  const ends = boxEdges.flat()
  const positions = new Float32Array(boxes.length * ends.length * 3)
  const corner = new Vector3()
  let at = 0
  for (const box of boxes) {
    for (const end of ends) {
      boxCorner(box, end, corner).sub(origin).toArray(positions, at)
      at += 3
    }
  }
  return new BufferGeometry().setAttribute('position', new BufferAttribute(positions, 3))
}
