import { Box3, type Camera, type Object3D, Vector3 } from 'three'
import { boxCorners } from '../base/geometry/box_corners.ts'
import { viewDirections, worldUp } from '../base/view/view_directions.ts'
import type { PickRay } from '../navigation/pick_ray.ts'
import type { App, Module } from './app.ts'
import { createSight } from './picking/sight.ts'

/** The view turns only when the best side shows more than twice as much. */
const enough = 0.5
const quarterTurns = [0, 1, -1, 2]
/** What lies behind one thing counts so much, behind two a hundredth: inside of a building nothing is in full sight. */
const behindOneThing = 0.1
/** A line or a thin panel has a side that hardly shows; none has one that shows nothing. */
const thinnest = 0.02

/** Shows what was looked for: half of a building's panels are on its far side. */
export function createShownSelection(app: App, ray: PickRay) {
  const { session, opened, navigation, selection, views, notices } = app
  const { isSeenThrough, hidesWhatIsBehind } = createSight(app, ray)

  function showSelection(): boolean {
    selection.zoomToSelection()
    const box = selection.seenSelectionBounds()
    return !box || turnTo(box, session.opened.selectedMembers)
  }

  function leaveSelectionFor(roots: readonly Object3D[]): string {
    const found = new Set(roots.flatMap(opened.collectDrawableObjects))
    // What was locked while it was selected still is.
    const isAnotherSelected = [...session.opened.selectedMembers].some((member) => !found.has(member))
    if (isAnotherSelected) selection.clearSelection()
    notices.tell('lockedFound', roots)
    return isAnotherSelected ? '原选择已取消' : '没有改变选择'
  }

  function showLocked(roots: readonly Object3D[]): boolean {
    const box = new Box3()
    for (const root of roots) box.union(selection.selectionBoundsWithLabels(root))
    selection.zoomToBox(box)
    const isSeen = turnTo(box, new Set(roots.flatMap(opened.collectDrawableObjects)))
    navigation.pointOut(box)
    return isSeen
  }

  /** False when what was looked for is hidden from all sides. */
  function turnTo(box: Box3, members: ReadonlySet<Object3D>): boolean {
    const context = views.activeInteractionContext()
    if (!context) return true
    const present = eyeSide(context.camera)
    const sides = quarterTurns.map((turns) => freeSide().applyAxisAngle(worldUp, (turns * Math.PI) / 2))
    const isTransparent = isSeenThrough(context)
    const inSight = [
      isTransparent ? 1 : shareInSight(box, present, members),
      ...sides.map((side) => shareInSight(box, side, members)),
    ]
    const shown = [present, ...sides].map((side, index) => facing(box, side) * inSight[index]!)
    const best = Math.max(...shown)
    const chosen = shown.findIndex((share) => share >= enough * best)
    if (chosen > 0) navigation.frameFreeView(box, sides[chosen - 1]!)
    return isTransparent || inSight[chosen]! > behindOneThing
  }

  /** From where the view looks that can be turned: views along an axis can't. */
  function freeSide(): Vector3 {
    const { quadViewActive, quadViewCameras, activeCamera, singleViewPreset } = session.views
    if (quadViewActive) return eyeSide(quadViewCameras.iso)
    return singleViewPreset === 'iso' ? eyeSide(activeCamera) : viewDirections.iso.direction.clone()
  }

  function shareInSight(box: Box3, side: Vector3, members: ReadonlySet<Object3D>): number {
    const middle = box.getCenter(new Vector3())
    // A single ray could slip through a joint.
    const places = boxCorners(box).map((corner) => corner.lerp(middle, 0.5))
    return (
      places.reduce((sum, place) => sum + behindOneThing ** countBefore(place, side, members), 0) /
      places.length
    )
  }

  /** From outside of the model: close to a panel the eye would be in the building, and see its inner side. */
  function countBefore(place: Vector3, side: Vector3, members: ReadonlySet<Object3D>): number {
    const { min, max } = session.display.modelBounds
    const outside = place.clone().addScaledVector(side, min.distanceTo(max))
    const before = new Set(
      ray.modelHitsBetween(outside, place, hidesWhatIsBehind).map(({ object }) => object),
    )
    return [...before].filter((object) => !members.has(object)).length
  }

  return { showSelection, leaveSelectionFor, showLocked } satisfies Module
}

const eyeSide = (camera: Camera) => camera.getWorldDirection(new Vector3()).negate()

/** How large a box looks from a side. */
function facing(box: Box3, side: Vector3): number {
  const { x, y, z } = box.getSize(new Vector3())
  const least = thinnest * Math.max(x, y, z)
  const [width, length, height] = [x, y, z].map((size) => Math.max(size, least)) as [number, number, number]
  return (
    Math.abs(side.x) * length * height + Math.abs(side.y) * width * height + Math.abs(side.z) * width * length
  )
}
