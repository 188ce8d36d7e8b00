import type { ScreenPoint } from '../../measure/core/size_scale.ts'
import type { MeasurementMark, Point3 } from '../../measure/records.ts'
import { randomId } from '../../navigation/core/random_id.ts'
import { isRecord, listOf } from '../../navigation/core/stored_values.ts'
import type { MarkupRecord, MarkupType } from '../records.ts'

export const defaultMarkupColor = '#ff6b2c'

/** Stands in for a markup's colour where a stored record has none. */
export const fallbackMarkupColor = '#ff542f'

export function newMarkupId(): string {
  return randomId('markup')
}

export function isPoint3(value: unknown): value is Point3 {
  return Array.isArray(value) && value.length >= 3 && value.slice(0, 3).every(Number.isFinite)
}

/**
 * The markups of a stored list. A hole in it, or a measurement that lost its points, can't be drawn and would keep all others from
 * being drawn.
 */
export function soundMarkups(stored: unknown): MarkupRecord[] {
  const arePoints = (points: unknown) => Array.isArray(points) && points.every(isPoint3)
  const isSound = ({ type, points, paths }: Readonly<Record<string, unknown>>) =>
    typeof type === 'string' &&
    (type !== 'measurement' || (arePoints(points) && (!paths || listOf(paths).every(arePoints))))
  return listOf(stored).filter(isRecord).filter(isSound) as unknown as MarkupRecord[]
}

/** The kinds that are placed with a text. */
export type TextMarkupType = 'text' | 'dot' | 'leader'

export const textMarkupNames: Readonly<Record<TextMarkupType, string>> = {
  text: '文本',
  dot: '注解点',
  leader: '引线标记',
}

export function isTextMarkupType(type: string): type is TextMarkupType {
  return type === 'text' || type === 'dot' || type === 'leader'
}

export function isMeasurement(markup: MarkupRecord): markup is MeasurementMark {
  return markup.type === 'measurement'
}

/** A label in a dark capsule. Records of an earlier version may not say how theirs looks. */
export function isAnnotationLabel({ displayStyle, kind }: MeasurementMark): boolean {
  return displayStyle === 'annotation' || (!displayStyle && kind !== 'point-coordinate')
}

/** Arrows and leaders: a line with a head. */
export function isStroke({ type }: MarkupRecord): boolean {
  return type === 'arrow' || type === 'leader'
}

type Anchored = MarkupRecord & { readonly worldPoint: Point3 }

/** A text, dot or leader that is bound to a point of the model. */
export function isModelAnchored(markup: MarkupRecord): markup is Anchored {
  return isTextMarkupType(markup.type) && markup.anchorMode === 'model' && isPoint3(markup.worldPoint)
}

/** A text or dot that lies in a plane: a mesh of the scene, not a drawing over the view. */
export function isPlaneAnchored(markup: MarkupRecord): boolean {
  return (markup.type === 'text' || markup.type === 'dot') && markup.anchorMode === 'plane' && !!markup.plane
}

/** The place of a new text beside its point, up and to the right, as fractions of a view. A dot sits on its point. */
export function defaultMarkupTextOffset(
  type: MarkupType,
  fontSize: number,
  view: { readonly width: number; readonly height: number },
): { offsetX: number; offsetY: number } {
  if (type === 'dot') return { offsetX: 0, offsetY: 0 }
  const distance = type === 'leader' ? Math.max(36, 1.45 * fontSize) : Math.max(18, 0.68 * fontSize)
  return { offsetX: distance / view.width, offsetY: -distance / view.height }
}

/** From the tip of a leader, or the anchor of a text, to its text. */
export function offsetFromAnchor({
  offsetX,
  offsetY,
  x1 = 0,
  y1 = 0,
  x2 = x1,
  y2 = y1,
}: MarkupRecord): ScreenPoint {
  return { x: offsetX ?? x2 - x1, y: offsetY ?? y2 - y1 }
}
