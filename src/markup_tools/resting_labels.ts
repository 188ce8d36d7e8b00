import { type Camera, Matrix4 } from 'three'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { RestingLabels } from '../measure/records.ts'

/** A view that was not moved for so long is at rest, in ms; but a slow phone may still be drawing its next step. */
const restingMs = 200
const restingFrames = 4

interface DrawnView {
  readonly seen: Matrix4
  readonly places: RestingLabels['places']
}

/** Tells which views move from one drawing of the labels to the next, and has them drawn once more when they rest. */
export function createRestingLabels(redraw: () => void) {
  const drawnViews = new Map<ViewKey | 'single', DrawnView>()
  let waiting: ReturnType<typeof setTimeout> | undefined
  let nextFrame = 0

  function waitForRest() {
    clearTimeout(waiting)
    cancelAnimationFrame(nextFrame)
    waiting = setTimeout(() => afterFrames(restingFrames), restingMs)
  }

  function afterFrames(count: number) {
    if (count === 0) redraw()
    else nextFrame = requestAnimationFrame(() => afterFrames(count - 1))
  }

  function labelsIn(
    view: ViewKey | 'single',
    { projectionMatrix, matrixWorldInverse }: Camera,
  ): RestingLabels {
    const seen = new Matrix4().multiplyMatrices(projectionMatrix, matrixWorldInverse)
    const before = drawnViews.get(view)
    const places: RestingLabels['places'] = before?.places ?? new Map()
    drawnViews.set(view, { seen, places })
    const isMoving = before !== undefined && !isSameSight(before.seen, seen)
    if (isMoving) waitForRest()
    else places.clear()
    return { isMoving, places }
  }

  return { labelsIn }
}

/** Controls that hold a view on its axis shake it by the last digits in every frame. */
const isSameSight = (one: Matrix4, other: Matrix4) =>
  one.elements.every((value, index) => Math.abs(value - other.elements[index]!) < 1e-12)

export type RestingLabelViews = ReturnType<typeof createRestingLabels>
