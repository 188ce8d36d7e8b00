import { Vector3 } from 'three'
import { boxCorners } from '../base/geometry/box_corners.ts'
import { viewDirections } from '../base/view/view_directions.ts'
import type { App } from './app.ts'
import type { PickRay } from './pick_ray.ts'
import { createSight } from './sight.ts'

const upwards = new Vector3(0, 0, 1)
const quarterTurns = [0, 1, -1, 2]

/** Shows what was looked for: half of a building's panels are on its far side. */
export function createShownSelection(app: App, ray: PickRay) {
  const { session, navigation, selection } = app
  const { isSeenThrough, hidesWhatIsBehind } = createSight(app, ray)

  function showSelection() {
    selection.zoomToSelection()
    const box = selection.primarySelectionBounds()
    const context = selection.activeInteractionContext()
    if (!box || !context || context.quad || isSeenThrough(context)) return
    const present = context.camera.getWorldDirection(new Vector3()).negate()
    // The views along an axis don't turn.
    const isFree = context.view === 'iso'
    const start = isFree ? present : viewDirections.iso.direction
    const turned = quarterTurns.map((turns) => start.clone().applyAxisAngle(upwards, (turns * Math.PI) / 2))
    const middle = box.getCenter(new Vector3())
    // A single ray could slip through a joint.
    const places = boxCorners(box).map((corner) => corner.lerp(middle, 0.5))
    const directions = [present, ...turned]
    const covers = directions.map((direction) =>
      places.reduce((sum, place) => sum + countBefore(place, direction), 0),
    )
    const clearest = covers.indexOf(Math.min(...covers))
    if (clearest === 0) return
    if (!isFree) navigation.frameViewPreset('iso', box)
    navigation.frameCameraToBox(box, directions[clearest])
  }

  /** From outside of the model: close to a panel the eye would be in the building, and see its inner side. */
  function countBefore(place: Vector3, direction: Vector3): number {
    const { min, max } = session.navigation.modelBounds
    const outside = place.clone().addScaledVector(direction, min.distanceTo(max))
    const hits = ray.modelHitsBetween(outside, place, hidesWhatIsBehind)
    return hits.filter(({ object }) => !session.selection.selectedMembers.has(object)).length
  }

  return { showSelection }
}
