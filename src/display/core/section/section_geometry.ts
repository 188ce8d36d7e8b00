import { Box3, Plane, Vector3 } from 'three'
import type { Point3 } from '../../../base/geometry/points.ts'
import { fieldsOf, listOf, numberOr, textWithin } from '../../../base/storage/stored_values.ts'
import type {
  SectionDrawPlane,
  SectionOrientation,
  SectionPlaneState,
  SectionScope,
  WorkplaneRecord,
} from '../../records.ts'

const scopes: readonly SectionScope[] = ['all', 'selected', 'layer']

/** A record from the panel or from storage, with a sound value in every field. */
export function normalizeSectionState(record: unknown): SectionPlaneState {
  const fields = fieldsOf(record)
  const depthMillimeters = Math.max(0, numberOr(fields['depthMillimeters'], 0))
  const { layerIndex } = fields
  return {
    enabled: fields['enabled'] === true,
    name: textWithin(fields['name'], 40, 'SEC_01'),
    label: textWithin(fields['label'], 40, '剖切面'),
    flipped: fields['flipped'] === true,
    customDepth: fields['customDepth'] === true && depthMillimeters > 0,
    depthMillimeters,
    scope: scopes.find((scope) => scope === String(fields['scope']).toLowerCase()) ?? 'all',
    layerIndex: Number.isInteger(layerIndex) ? (layerIndex as number) : null,
    selectedKeys: [...new Set(listOf(fields['selectedKeys']).map(String))],
    viewportEnabled: fields['viewportEnabled'] !== false,
    capEnabled: fields['capEnabled'] !== false,
    edgeEnabled: fields['edgeEnabled'] !== false,
  }
}

export function initialSectionPlaneState(): SectionPlaneState {
  return normalizeSectionState({ label: '剖切 01' })
}

/**
 * What lies on the negative side of one of these planes is cut away. The second one limits the rest to a slab. Each runs `beside` the
 * plane that was placed, on the side that is kept: a face in that plane goes with what is cut away, whichever side that is.
 */
export function sectionClipPlanes(
  position: Vector3,
  normal: Vector3,
  { flipped, customDepth, depthMillimeters }: SectionPlaneState,
  millimetersPerUnit: number,
  beside: number,
): Plane[] {
  const kept = normal.clone().normalize()
  if (flipped) kept.negate()
  const nearSide = position.clone().addScaledVector(kept, beside)
  const cut = new Plane().setFromNormalAndCoplanarPoint(kept, nearSide)
  const depth = customDepth ? depthMillimeters / millimetersPerUnit : 0
  if (!(depth > 0 && Number.isFinite(depth))) return [cut]
  const farSide = position.clone().addScaledVector(kept, depth - beside)
  return [cut, new Plane().setFromNormalAndCoplanarPoint(kept.clone().negate(), farSide)]
}

/** Each plane is seen from the side of its normal in the view in which it is drawn. */
const drawPlanes = {
  horizontal: { xAxis: [1, 0, 0], yAxis: [0, 1, 0], normal: [0, 0, 1], sourceLabel: '水平 XY' },
  'vertical-x': { xAxis: [1, 0, 0], yAxis: [0, 0, 1], normal: [0, -1, 0], sourceLabel: '垂直 XZ' },
  'vertical-y': { xAxis: [0, 1, 0], yAxis: [0, 0, 1], normal: [1, 0, 0], sourceLabel: '垂直 YZ' },
} as const

export function sectionDrawPlane(
  orientation: SectionOrientation,
  center: Point3,
  workplane: WorkplaneRecord,
): SectionDrawPlane {
  const { origin, xAxis, yAxis, normal, sourceLabel } =
    orientation === 'workplane'
      ? { ...workplane, normal: workplane.zAxis, sourceLabel: '当前工作平面' }
      : { origin: center, ...drawPlanes[orientation] }
  return {
    origin,
    xAxis,
    yAxis,
    zAxis: normal,
    normal,
    orientation,
    source: 'section-plane-draw',
    sourceLabel,
  }
}

/** The rectangle between two corners on a plane; null when one of its sides is too short. */
export function rectangleFromCorners(
  { xAxis, yAxis }: Pick<SectionDrawPlane, 'xAxis' | 'yAxis'>,
  corner: Point3,
  opposite: Point3,
  shortestSide: number,
): { center: Vector3; width: number; height: number } | null {
  const first = new Vector3(...corner)
  const diagonal = new Vector3(...opposite).sub(first)
  const width = Math.abs(diagonal.dot(new Vector3(...xAxis)))
  const height = Math.abs(diagonal.dot(new Vector3(...yAxis)))
  if (!(width >= shortestSide && height >= shortestSide)) return null
  return { center: first.addScaledVector(diagonal, 0.5), width, height }
}

/** What covers less than this share of the other's length in the frame stands before it by chance. */
const leastFrontShare = 0.5
const roundingShare = 1e-6

/**
 * How far along its normal, one of the axes, a frame has to go to lie in what it was drawn over. Between the walls of a house it stays: the
 * plane cuts others of them. Where it would cut nothing at all, as between a façade and something far behind it, it goes on into the one
 * that is seen there.
 */
export function wayToDrawnOver(boxes: readonly Box3[], frame: Box3, normal: Vector3): number {
  const axis = normal.toArray().findIndex((part) => part !== 0)
  const towardsEye = normal.getComponent(axis)
  const start = frame.min.getComponent(axis)
  const isMet = ({ min, max }: Box3, place: number) =>
    min.getComponent(axis) <= place && place <= max.getComponent(axis)
  const coverOf = (box: Box3) => {
    const flat = box.clone()
    for (const corner of [flat.min, flat.max]) corner.setComponent(axis, start)
    return flat.intersect(frame)
  }
  const lengthCovered = (parts: readonly Box3[]) => {
    const { min, max } = coverOf(boxAround(parts))
    return min.distanceTo(max)
  }

  // A plane in a surface without thickness cuts nothing of it. Where it was turned, rounding gives it some.
  const rounding = roundingShare * frame.min.distanceTo(frame.max)
  const solid = boxes.filter(({ min, max }) => max.getComponent(axis) - min.getComponent(axis) > rounding)
  let drawnOver = solid.filter((box) => !coverOf(box).isEmpty())
  let place = start
  while (drawnOver.length > 0) {
    const around = boxAround(drawnOver)
    if (!isMet(around, place)) place = around.getCenter(new Vector3()).getComponent(axis)
    if (solid.some((box) => isMet(box, place))) break
    const isBefore = ({ min }: Box3) => (min.getComponent(axis) - place) * towardsEye > 0
    const front = drawnOver.filter(isBefore)
    const back = drawnOver.filter((box) => !isBefore(box))
    drawnOver = lengthCovered(front) < leastFrontShare * lengthCovered(back) ? back : front
  }
  return (place - start) * towardsEye
}

function boxAround(boxes: readonly Box3[]): Box3 {
  const around = new Box3()
  for (const box of boxes) around.union(box)
  return around
}

/** Sizes of the two arrows, as shares of the frame's shorter side and of the arrow's own length. */
const arrowShare = 0.21
const headLengthShare = 0.35
const headHalfWidthShare = 0.18
/** How far from the middle towards the edge of the frame the arrows stand. */
const arrowOffsetShare = 0.76

/**
 * A frame with a bar across and two arrows towards the side that is kept. X and Y run along the frame, Z along the plane's
 * normal, all from the middle of the frame.
 */
export function sectionGlyph(width: number, height: number, flipped: boolean) {
  const [right, top] = [width / 2, height / 2]
  const length = arrowShare * Math.min(width, height)
  const tip = flipped ? -length : length
  const headBase = tip * (1 - headLengthShare)
  const halfHead = length * headHalfWidthShare
  const anchors = [-right * arrowOffsetShare, right * arrowOffsetShare]
  const corners = [
    [-right, -top, 0],
    [right, -top, 0],
    [right, top, 0],
    [-right, top, 0],
  ] as const
  return {
    /** Pairs of points. */
    lines: [
      ...corners.flatMap((corner, index) => [corner, corners[(index + 1) % 4]!]),
      [-right, 0, 0],
      [right, 0, 0],
      ...anchors.flatMap((x) => [
        [x, 0, 0],
        [x, 0, tip],
      ]),
    ].flat(),
    /** Two triangles. */
    arrowHeads: anchors.flatMap((x) => [x, 0, tip, x + halfHead, 0, headBase, x - halfHead, 0, headBase]),
  }
}
