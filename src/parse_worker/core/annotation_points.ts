import type { AnnotationPlane, PointTuple } from '../../base/model/decoded_objects.ts'

/**
 * Points and directions of annotations, in model units. The core reports points that a file leaves unset as huge finite
 * numbers; they must not become ends of lines, so every point of the core passes `annotationPoint` before it is used.
 */

/** Points closer than this, in model units, count as one. */
export const SAME_POINT = 1e-9

/** The members of an annotation that read as points, by the names the core gives them. */
export type NamedPoints = Readonly<Record<string, unknown>>

/** The names under which each point may stand, the first valid one winning. */
export const POINT_NAMES = {
  firstArrow: ['arrowpt1', 'arrowPoint1'],
  secondArrow: ['arrowpt2', 'arrowPoint2'],
  firstDefinition: ['defpt1', 'defPoint1'],
  secondDefinition: ['defpt2', 'defPoint2'],
  centre: ['centerpt', 'centerPoint'],
  radiusArrow: ['radiuspt', 'radiusPoint', 'arrowpt', 'arrowPoint', 'defpt', 'definitionPoint'],
  radiusKnee: ['kneept'],
  ordinateBase: ['basept', 'basePoint', 'origin'],
  ordinateMeasured: ['defpt', 'definitionPoint', 'measuredpt', 'measuredPoint'],
  ordinateFirstKink: ['kinkpt1'],
  ordinateSecondKink: ['kinkpt2'],
  ordinateLeader: ['leaderpt', 'leaderPoint', 'kinkpt', 'kinkPoint'],
  text: ['textpt', 'textPoint', 'dimline'],
  radiusText: ['textpt', 'textPoint', 'dimlinept', 'dimline'],
  ordinateText: ['textpt', 'textPoint', 'dimlinept', 'dimline', 'leaderpt', 'leaderPoint'],
} as const satisfies Record<string, readonly string[]>

export type DimensionFamily = 'linear' | 'angular' | 'radial' | 'ordinate'

const FAMILIES: [name: string, ending: string, family: DimensionFamily][] = [
  ['DimLinear', 'LinearDimension', 'linear'],
  ['DimAngular', 'AngularDimension', 'angular'],
  ['DimRadial', 'RadialDimension', 'radial'],
  ['DimOrdinate', 'OrdinateDimension', 'ordinate'],
]

/** Null for texts, leaders, centre marks and unknown dimensions. */
export function dimensionFamily(kind: string): DimensionFamily | null {
  return FAMILIES.find(([name, ending]) => kind === name || kind.endsWith(ending))?.[2] ?? null
}

export function isDimensionKind(kind: string): boolean {
  return kind.startsWith('Dim') || kind.endsWith('Dimension')
}

/** Reads lists of two or three numbers and records with the members X, Y, Z or x, y, z; null for anything else. */
export function annotationPoint(input: unknown): PointTuple | null {
  if (typeof input !== 'object' || input === null) return null
  const { X, Y, Z, x, y, z } = input as Record<string, unknown>
  const [first, second, third] =
    'length' in input ? (input as ArrayLike<unknown> & Iterable<unknown>) : [X ?? x, Y ?? y, Z ?? z]
  if (first === undefined || second === undefined) return null
  const point: PointTuple = [Number(first), Number(second), Number(third ?? 0)]
  // The graphics card takes 32-bit numbers.
  return point.every((coordinate) => Number.isFinite(Math.fround(coordinate))) ? point : null
}

export function annotationPointMember(points: NamedPoints | null, names: readonly string[]) {
  for (const name of names) {
    const point = annotationPoint(points?.[name])
    if (point) return point
  }
  return null
}

export function annotationPlane(
  plane: Partial<Record<keyof AnnotationPlane, unknown>> | null | undefined,
): AnnotationPlane | null {
  if (!plane) return null
  return {
    origin: annotationPoint(plane.origin),
    xAxis: annotationPoint(plane.xAxis),
    yAxis: annotationPoint(plane.yAxis),
    zAxis: annotationPoint(plane.zAxis),
  }
}

/** The point moved along two directions; null when that leads out of the numbers a point may have. */
export function annotationOffsetPoint(
  point: PointTuple,
  first: PointTuple,
  firstAmount: number,
  second: PointTuple,
  secondAmount: number,
): PointTuple | null {
  return annotationPoint(
    point.map((value, axis) => value + firstAmount * first[axis]! + secondAmount * second[axis]!),
  )
}

export function annotationVector(from: PointTuple, to: PointTuple): PointTuple {
  return [to[0] - from[0], to[1] - from[1], to[2] - from[2]]
}

/** Null when the vector has no direction. */
export function annotationNormalize(vector: PointTuple | null): PointTuple | null {
  if (!vector) return null
  const length = Math.hypot(...vector)
  if (!Number.isFinite(length) || length <= 1e-12) return null
  return [vector[0] / length, vector[1] / length, vector[2] / length]
}

export function annotationCross(a: PointTuple, b: PointTuple): PointTuple {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]]
}

export function annotationDot(a: PointTuple, b: PointTuple): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}

/** Not a number when a point is missing. */
export function annotationDistance(a: PointTuple | null, b: PointTuple | null): number {
  return a && b ? Math.hypot(...annotationVector(a, b)) : Number.NaN
}

/** The points that a dimension's lines join one after the other: fewer than two when it lacks an end. */
export function dimensionChain(family: DimensionFamily | null, points: NamedPoints | null): PointTuple[] {
  const find = (...names: (readonly string[])[]) => annotationPointMember(points, names.flat())
  const { firstArrow, firstDefinition, secondArrow, secondDefinition, ...names } = POINT_NAMES
  if (family === 'linear') {
    return joinable([find(firstArrow, firstDefinition), find(secondArrow, secondDefinition)])
  }
  if (family === 'radial') {
    const arrow = find(names.radiusArrow)
    const text = find(names.radiusText)
    const end = annotationDistance(arrow, text) > SAME_POINT ? text : find(names.centre)
    return arrow && end ? joinable([arrow, find(names.radiusKnee), end]) : []
  }
  if (family === 'ordinate') {
    const { ordinateMeasured, ordinateFirstKink, ordinateSecondKink, ordinateLeader, ordinateText } = names
    return joinable(
      [ordinateMeasured, ordinateFirstKink, ordinateSecondKink, ordinateLeader, ordinateText].map((role) =>
        find(role),
      ),
    )
  }
  return []
}

/** Without missing points and points on top of the one before. */
function joinable(points: readonly (PointTuple | null)[]): PointTuple[] {
  const joined: PointTuple[] = []
  for (const point of points) {
    if (point && !(annotationDistance(point, joined.at(-1) ?? null) <= SAME_POINT)) joined.push(point)
  }
  return joined
}
