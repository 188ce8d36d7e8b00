import type { Object3D } from 'three'
import type { Point3, ScreenPoint } from '../geometry/points.ts'
import { randomId } from '../storage/random_id.ts'
import { isRecord, listOf } from '../storage/stored_values.ts'
import type { MarkedView } from '../view/named_view_record.ts'

export type MarkupType = 'arrow' | 'leader' | 'text' | 'dot' | 'measurement'

/** Fixed on the screen, bound to a point of the model, or lying in a plane. */
export type MarkupAnchorMode = 'screen' | 'model' | 'plane'

/**
 * One entry of the session's markup list. Plain data, copied as JSON into site issues and view snapshots.
 * Screen places are fractions of the markup layer, or of one quad view when `screenQuadView` names it.
 * The fields of a measurement: `MeasurementMark`.
 */
export interface MarkupRecord {
  id: string
  type: MarkupType
  color: string
  /** Text size, 1 to 2000; 30 is the default. */
  sizeLevel?: number
  /** In pixels; read only from records without `sizeLevel`. */
  fontSize?: number
  /** Size of the arrow head, 1 to 5. */
  arrowSizeLevel?: number
  screenQuadView?: string
  /**
   * Drawn over one of the four views, with this width by height, and seen in the single view while that shows the same side.
   * `shownAspect`: of the single view when it took the place of the four.
   */
  enlarged?: { readonly view: string; readonly aspect: number; readonly shownAspect: number }
  /** Of what is fixed on the screen: the component that it was drawn for, and leaves the screen with. */
  component?: MarkedComponent
  /**
   * Of what is fixed on the screen: the view in which it points at what it was drawn for. Stored only where that is another one
   * than the view that it is stored with.
   */
  drawnIn?: MarkedView

  /** Arrow: tail. Leader: tip with the arrow head. */
  x1?: number
  y1?: number
  /** Arrow: head. Leader: the end with the caption. */
  x2?: number
  y2?: number

  /** Text origin, or a dot's centre. */
  x?: number
  y?: number
  /** Degrees, clockwise on the screen. */
  rotation?: number
  text?: string

  anchorMode?: MarkupAnchorMode
  worldPoint?: Point3
  worldBinding?: ObjectBinding | null
  /** Text or label end minus the projected anchor. */
  offsetX?: number
  offsetY?: number

  plane?: MarkupPlane
  /** The anchor along the plane's axes. */
  planeLocal?: readonly [number, number]
  /** World units per screen pixel where the mark was placed; 0 until first drawn. */
  planeWorldUnitsPerPixel?: number
}

/** As issues and pictures name it. */
export interface MarkedComponent {
  readonly name: string
  /** Empty for what the file doesn't hold. */
  readonly id: string
  readonly layer: string
}

/** A point of a plane and a right-handed frame of unit vectors; z is the normal. */
export interface PlaneFrame {
  readonly origin: Point3
  readonly xAxis: Point3
  readonly yAxis: Point3
  readonly zAxis: Point3
}

/** The plane that a markup lies in, its text along the x axis. */
export interface MarkupPlane extends PlaneFrame {
  source: 'world-xy' | 'world-xz' | 'world-yz' | 'viewport' | 'workplane'
  /** The plane's name as the user sees it. */
  sourceLabel: string
  viewport: string
  sourceObjectKey: string
}

/** A point or a normal of a mark in the local space of the object it was taken on, so that it follows the object. */
export interface ObjectBinding {
  /** The object's id in the file, else its scene uuid. */
  objectKey: string
  localPoint?: Point3
  localNormal?: Point3
  /** How large a measured object was, and how far sheared: six numbers that stay the same while it is only moved and turned. */
  shape?: readonly number[]
  /** The resolved object. Not enumerable: stored copies leave it out. */
  runtimeObject?: Object3D
}

/** A finished measurement. Lengths and areas are in model units, angles in degrees. */
export interface MeasurementMark extends MarkupRecord {
  type: 'measurement'
  /** The mode of the tool that made it. */
  kind: string
  points: Point3[]
  pointBindings: (ObjectBinding | null)[]
  /** The measured objects of an area, the box lines of a minimum bounding box. */
  sourceBindings: ObjectBinding[]
  /** World polylines that are drawn instead of the points. */
  paths: Point3[][] | null
  pathBindings: (ObjectBinding | null)[][] | null
  normalBindings: (ObjectBinding | null)[] | null
  value: number | null
  approximate: boolean
  labelPrefix: string
  text: string
  displayStyle: string
  details: Record<string, unknown> | null
  labelWorldHeight: number | null
  labelWorldHeightFontSize: number
  /** A text typed by the user; it wins over every generated one. */
  labelOverride?: string
}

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

/** Stands on the screen, whatever the view behind it shows. */
export function isFixedOnScreen(markup: MarkupRecord): boolean {
  return !isMeasurement(markup) && !isModelAnchored(markup) && !isPlaneAnchored(markup)
}

/** The place of a new text beside its point, up and to the right, as fractions of a view. A dot sits on its point. */
export function offsetBesidePoint(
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

/** Marks whose place on the screen moves with the camera. */
export function followsTheModel(markup: { type: string; anchorMode?: string }): boolean {
  return markup.type === 'measurement' || markup.anchorMode === 'model' || markup.anchorMode === 'plane'
}
