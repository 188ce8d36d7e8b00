/*
 * Turns decoded annotation records into three.js objects. A text dot becomes a single sprite,
 * while other annotations become a group that holds line segments, a label, both or neither.
 * Sprites and line materials come from the label maker passed in, and the source record goes into
 * the object's data, where later steps such as block placement read it to rewrite texts or
 * colours.
 */
import { BufferGeometry, Float32BufferAttribute, Group, LineSegments, type Sprite } from 'three'
import type {
  AnnotationLine,
  AnnotationRecord,
  ColorRecord,
  SourceObjectRecord,
} from '../../base/model/decoded_objects.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { type AnnotationType, isAnnotationType, isDimensionType } from '../../base/model/object_types.ts'
import { authoredTextOptions, defaultLabelColor } from '../../open_model/core/label_layout.ts'
import type { LabelMaker } from '../../open_model/labels/label_sprites.ts'

/** Canvas pixels. */
const FONT_HEIGHT = 24

/** Above the model, below texts. */
const LINE_RENDER_ORDER = 900

/** A note that always faces the user at the same size. */
export function buildTextDot(
  { geometry, attributes }: SourceObjectRecord<'TextDot'>,
  labels: LabelMaker,
): Sprite {
  const { text, secondaryText, fontFace, fontHeight, point } = geometry
  // A missing or zero font height counts as 16 before the clamp to 14–22 pixels: 10 gives 14, 40
  // gives 22.
  const label = labels.createLabelSprite(text, attributes.drawColor, {
    rawText: text,
    fontFace,
    fontHeight,
    background: true,
    rounded: true,
    screenSpace: true,
    screenFacingAllProjections: true,
    depthTest: false,
    pixelHeight: Math.min(22, Math.max(14, fontHeight || 16)),
    centerX: 0.5,
  })
  label.position.fromArray(point)
  const data = dataOf(label)
  data.annotation = { kind: 'TextDot', text, secondaryText, point }
  data.annotationText = text
  return label
}

/** A text, leader, dimension or centre mark: its lines first, then its label. */
export function buildAnnotation(
  { geometry: annotation, attributes }: SourceObjectRecord<'Annotation'>,
  labels: LabelMaker,
): Group {
  const objectType = typeOf(annotation)
  const color = attributes.drawColor ?? defaultLabelColor
  const parts: (LineSegments | Sprite)[] = []
  if (!isTextLike(annotation)) {
    const lines = buildLines(annotation, color, labels)
    if (lines) parts.push(lines)
  }
  // An empty text gets no label, so without drawable lines the group stays empty.
  if (annotation.text) parts.push(buildLabel(annotation, color, labels))

  const group = new Group()
  for (const part of parts) {
    // Repainting inside a block replaces attributes only on parts that already carry them, so each
    // part gets its own reference here.
    Object.assign(dataOf(part), { attributes, objectType })
    group.add(part)
  }
  Object.assign(dataOf(group), { objectType, annotation })
  return group
}

function typeOf({ kind }: AnnotationRecord): AnnotationType {
  return isAnnotationType(kind) ? kind : 'Annotation'
}

/** A text by itself, without lines that lead to something. */
function isTextLike({ kind, text }: AnnotationRecord): boolean {
  // An unknown kind counts as text only if it has some; with an empty text its lines are drawn
  // instead.
  return kind === 'Text' || (text !== '' && kind !== 'Leader' && !isDimensionType(kind))
}

function buildLines(
  { displayLines, unscaledDisplayLines }: AnnotationRecord,
  color: ColorRecord,
  labels: LabelMaker,
) {
  const drawn = displayLines.filter(canBeDrawn)
  const [first] = drawn
  if (!first) return null
  // In 32-bit numbers they would tremble far from the model's origin.
  const origin = first.from
  // The subtraction runs in 64-bit numbers, before the rounding: 1000000.01 less 1000000 keeps its
  // 0.01, which a 32-bit float of that size would lose.
  const positions = linePositions(drawn, origin)
  const lines = new LineSegments(
    new BufferGeometry().setAttribute('position', positions),
    labels.lineMaterial(color),
  )
  // Adds back exactly what was subtracted from the vertices, so both must use the same origin.
  lines.position.fromArray(origin)
  lines.renderOrder = LINE_RENDER_ORDER
  if (unscaledDisplayLines) {
    dataOf(lines).tavikScaledAnnotationPosition = positions
    // Relative to the origin of the scaled lines, since both position sets belong to one object
    // with one position.
    dataOf(lines).tavikUnscaledAnnotationPosition = linePositions(
      unscaledDisplayLines.filter(canBeDrawn),
      origin,
    )
  }
  return lines
}

const linePositions = (lines: readonly AnnotationLine[], origin: readonly number[]) =>
  new Float32BufferAttribute(
    lines.flatMap(({ from, to }) => [...from, ...to].map((value, at) => value - origin[at % 3]!)),
    3,
  )

/** Points that the file leaves unset are finite numbers, but too large for the graphics card. */
function canBeDrawn({ from, to }: AnnotationLine): boolean {
  // A value such as 1e39 is finite in 64 bits but becomes Infinity through `fround`, which drops
  // the whole line.
  const numbers = [...from, ...to]
  return numbers.length === 6 && numbers.every((number) => Number.isFinite(Math.fround(number)))
}

function buildLabel(annotation: AnnotationRecord, color: ColorRecord, labels: LabelMaker): Sprite {
  const { text, style, textPoint, plane } = annotation
  const textLike = isTextLike(annotation)
  const dimension = isDimensionType(annotation.kind)
  const dimensionScale = style && style.dimensionScale > 0 ? style.dimensionScale : 1
  // A text height of 2.5 at scale 10 gives 25; zero or missing counts as 1, and a negative one
  // becomes 0.001 before scaling. The authored options are spread last, so they win over equal
  // names above.
  const label = labels.createLabelSprite(text, color, {
    rawText: text,
    screenSpace: dimension,
    worldHeight: Math.max(0.001, style?.textHeight || 1) * dimensionScale,
    fontFace: style?.fontFace,
    bold: style?.bold,
    italic: style?.italic,
    fontHeight: FONT_HEIGHT,
    normalizeGlyphHeight: dimension,
    pixelHeight: textLike ? 22 : 18,
    textOutline: !textLike && !dimension,
    depthTest: true,
    ...(dimension ? {} : authoredTextOptions(text, FONT_HEIGHT, textAlignment(annotation))),
  })
  label.position.fromArray(textPoint ?? plane?.origin ?? [0, 0, 0])
  return label
}

/** Left and middle unless the file says otherwise. */
function textAlignment({ kind, style }: AnnotationRecord) {
  // A layout in the style of any other kind is ignored.
  if (kind === 'Text' && style?.textLayout) return style.textLayout
  return { horizontalAlignment: kind === 'Leader' ? 1 : 0, verticalAlignment: 3 }
}
