import { type Camera, Matrix4 } from 'three'
import type { ViewKey } from '../../base/view/view_keys.ts'
import type { RestingLabels } from '../../measure/records.ts'

/** A view that was not moved for so long is at rest, in ms. */
const restingMs = 250

interface DrawnView {
  readonly seen: Matrix4
  readonly places: RestingLabels['places']
}

/** Tells which views move from one drawing of the labels to the next, and has them drawn once more when they rest. */
export function createRestingLabels(redraw: () => void) {
  const drawnViews = new Map<ViewKey | 'single', DrawnView>()
  let waiting: ReturnType<typeof setTimeout> | undefined

  function labelsIn(
    view: ViewKey | 'single',
    { projectionMatrix, matrixWorldInverse }: Camera,
  ): RestingLabels {
    const seen = new Matrix4().multiplyMatrices(projectionMatrix, matrixWorldInverse)
    const before = drawnViews.get(view)
    const places: RestingLabels['places'] = before?.places ?? new Map()
    drawnViews.set(view, { seen, places })
    const isMoving = before !== undefined && !before.seen.equals(seen)
    if (isMoving) {
      clearTimeout(waiting)
      waiting = setTimeout(redraw, restingMs)
    } else {
      places.clear()
    }
    return { isMoving, places }
  }

  return { labelsIn }
}

export type RestingLabelViews = ReturnType<typeof createRestingLabels>
