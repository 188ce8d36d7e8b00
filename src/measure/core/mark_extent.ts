import { Box3, Vector3 } from 'three'
import { doubleStep, largestCoordinate } from '../../base/view/camera_math.ts'

/** Size of a mark's label in model units. */
export interface LabelWorldSize {
  /** With the gap to the anchor. */
  readonly widthWorld: number
  readonly heightWorld: number
  /** What is drawn. */
  readonly inkWidthWorld: number
  readonly inkHeightWorld: number
  readonly gapWorld: number
  /** The label lies on its anchor, not beside it. */
  readonly centered: boolean
}

/** The room that a measurement mark takes in the model. */
export interface MarkExtent {
  /** What was measured and what is drawn of it. */
  readonly points: readonly Vector3[]
  readonly anchor: Vector3 | null
  readonly label: LabelWorldSize
}

/** A box around marks and their labels, whichever way the labels turn. A single point gets `pointPadding` around it. */
export function measurementBounds(marks: readonly MarkExtent[], pointPadding: number): Box3 | null {
  const box = boxOfPoints(marks)
  if (box.isEmpty()) return null
  const isPoint = box.min.equals(box.max)
  const point = box.min.clone()

  for (const { anchor, label } of marks) {
    const reach = Math.max(label.widthWorld, label.heightWorld)
    if (!anchor || !(reach > 0 && Number.isFinite(reach))) continue
    box.union(new Box3(anchor.clone().subScalar(reach), anchor.clone().addScalar(reach)))
  }
  const size = largestCoordinate(box.getSize(new Vector3()))
  const farthest = Math.max(largestCoordinate(box.min), largestCoordinate(box.max))
  // Far from the origin a smaller growth would be lost in the rounding.
  box.expandByScalar(Math.max(size > 0 ? 0.1 * size : pointPadding, 4 * doubleStep * farthest))
  if (isPoint) {
    const padding = pointPadding > 0 ? pointPadding : 1
    box.union(new Box3(point.clone().subScalar(padding), point.clone().addScalar(padding)))
  }
  const isSound = [...box.min.toArray(), ...box.max.toArray()].every(Number.isFinite)
  return isSound ? box : null
}

/**
 * Every point that must be in the picture for the marks and their labels to show, for a view with these screen axes. A
 * single point gets a square of `pointPadding` around it. Empty when no mark has a place.
 */
export function measurementFramingPoints(
  marks: readonly MarkExtent[],
  right: Readonly<Vector3>,
  upward: Readonly<Vector3>,
  pointPadding: number,
): Vector3[] {
  const box = boxOfPoints(marks)
  if (box.isEmpty()) return []
  const points = marks.flatMap((mark) => [...mark.points, ...(mark.anchor ? [mark.anchor] : [])])
  const addRectangle = (corner: Vector3, x: number, y: number, width: number, height: number) => {
    for (const [dx, dy] of [
      [x, y],
      [x + width, y],
      [x, y + height],
      [x + width, y + height],
    ] as const)
      points.push(corner.clone().addScaledVector(right, dx).addScaledVector(upward, dy))
  }
  for (const { anchor, label } of marks) {
    const { inkWidthWorld: width, inkHeightWorld: height, gapWorld, centered } = label
    if (!anchor || ![width, height, gapWorld].every(Number.isFinite)) continue
    if (centered) addRectangle(anchor, -width / 2, -height / 2, width, height)
    else addRectangle(anchor, gapWorld, gapWorld, width, height)
  }
  if (box.min.equals(box.max))
    addRectangle(box.min, -pointPadding, -pointPadding, 2 * pointPadding, 2 * pointPadding)
  return points
}

function boxOfPoints(marks: readonly MarkExtent[]): Box3 {
  const box = new Box3()
  for (const { points, anchor } of marks) {
    for (const point of points) box.expandByPoint(point)
    if (anchor) box.expandByPoint(anchor)
  }
  return box
}
