import type { AnnotationPlane, PointTuple } from '../../base/model/decoded_objects.ts'
import {
  annotationDistance,
  annotationDot,
  annotationNormalize,
  annotationPointMember,
  annotationVector,
  dimensionFamily,
  isDimensionKind,
  type NamedPoints,
  POINT_NAMES,
  SAME_POINT,
} from './annotation_points.ts'

/** Stands for the measured value in a dimension's text. */
const MEASURED_VALUE = '<>'

export interface MeasuredAnnotation {
  kind: string
  /** The full name of the core's value, such as "AnnotationTypes_Diameter". */
  annotationType: string
  plane: AnnotationPlane | null
  points: NamedPoints | null
  /** Radians. */
  angle?: number | undefined
  radius?: number | undefined
}

/** The text that an annotation shows; `lengthFactor` turns model units into those that it measures in. */
export function resolvedAnnotationText(
  authored: string,
  annotation: MeasuredAnnotation,
  lengthFactor: number,
): string {
  if (!isDimensionKind(annotation.kind)) return authored
  if (authored !== '' && !authored.includes(MEASURED_VALUE)) return authored
  const measured = dimensionMeasurementText(annotation, lengthFactor)
  if (!measured) return authored
  const isBare = authored === '' || authored === MEASURED_VALUE
  return isBare ? radialSign(annotation) + measured : authored.replaceAll(MEASURED_VALUE, measured)
}

/** Beside a hole, a bare number could be either. */
function radialSign(annotation: MeasuredAnnotation): string {
  if (dimensionFamily(annotation.kind) !== 'radial') return ''
  return isDiameter(annotation) ? 'Ø' : 'R'
}

/** Diameters are dimensions of the same class as radii. */
const isDiameter = ({ annotationType }: MeasuredAnnotation) => annotationType.endsWith('_Diameter')

/** Empty when the dimension measures nothing. */
function dimensionMeasurementText(annotation: MeasuredAnnotation, lengthFactor: number): string {
  if (dimensionFamily(annotation.kind) === 'angular') {
    const degrees = annotationNumber(((annotation.angle ?? Number.NaN) * 180) / Math.PI, 2)
    return degrees && `${degrees}°`
  }
  return annotationNumber(measuredLength(annotation) * lengthFactor, 3)
}

/** Model units; not a number when there is nothing to measure. */
function measuredLength(annotation: MeasuredAnnotation): number {
  const { kind, plane, points, radius } = annotation
  const find = (names: readonly string[]) => annotationPointMember(points, names)
  const family = dimensionFamily(kind)
  if (family === 'linear') {
    const first = find(POINT_NAMES.firstDefinition)
    const second = find(POINT_NAMES.secondDefinition)
    const projected = annotationProjectedDistance(first, second, plane?.xAxis ?? null)
    return Number.isNaN(projected) ? annotationDistance(first, second) : projected
  }
  if (family === 'radial') {
    const distance = annotationDistance(find(POINT_NAMES.centre), find(POINT_NAMES.radiusArrow))
    const measured = Number.isNaN(distance) ? (radius ?? Number.NaN) : distance
    return isDiameter(annotation) ? 2 * measured : measured
  }
  return family === 'ordinate' ? measuredCoordinate(plane, find) : Number.NaN
}

/** An ordinate dimension measures across the direction in which its line leaves the measured point. */
function measuredCoordinate(
  plane: AnnotationPlane | null,
  find: (names: readonly string[]) => PointTuple | null,
): number {
  const base = find(POINT_NAMES.ordinateBase)
  const measured = find(POINT_NAMES.ordinateMeasured)
  const alongX = annotationProjectedDistance(base, measured, plane?.xAxis ?? null)
  const alongY = annotationProjectedDistance(base, measured, plane?.yAxis ?? null)
  const next = [find(POINT_NAMES.ordinateFirstKink), find(POINT_NAMES.ordinateLeader)].find(
    (point) => annotationDistance(measured, point) >= SAME_POINT,
  )
  const lineX = annotationProjectedDistance(measured, next ?? null, plane?.xAxis ?? null)
  const lineY = annotationProjectedDistance(measured, next ?? null, plane?.yAxis ?? null)
  if (lineX > lineY) return alongY
  if (lineX < lineY) return alongX
  return Number.isNaN(alongX) ? alongY : Math.max(alongX, alongY || 0)
}

/** Not a number when a point or the direction is missing. */
function annotationProjectedDistance(
  first: PointTuple | null,
  second: PointTuple | null,
  axis: PointTuple | null,
): number {
  const direction = annotationNormalize(axis)
  if (!first || !second || !direction) return Number.NaN
  return Math.abs(annotationDot(annotationVector(first, second), direction))
}

/** Without needless zeros; empty for what is no number. */
export function annotationNumber(value: number, decimals: number): string {
  return Number.isFinite(value) ? String(Number(value.toFixed(decimals))) : ''
}
