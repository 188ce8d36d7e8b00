import { millimetersPerUnitCode } from '../../base/geometry/units.ts'
import type { AnnotationStyleRecord } from '../../base/model/decoded_objects.ts'
import { dimensionStyleTextLayout } from '../core/text_layout.ts'
import { release, releaseTable, using } from '../reading/core_adapter.ts'
import type {
  CoreAnnotation,
  CoreDimensionStyle,
  CoreDocument,
  CoreEnumValue,
  ReadingCore,
} from '../reading/core_types.ts'

/** What `read` gives, or the fallback when the core can't tell. */
export function attempt<Value, Fallback>(read: () => Value, fallback: Fallback): Value | Fallback {
  try {
    return read()
  } catch {
    return fallback
  }
}

/**
 * The annotation's dimension style together with what it overrides for itself; null when the document lacks the style. The
 * caller deletes it.
 */
export function annotationStyle(
  annotation: CoreAnnotation,
  core: ReadingCore,
  document: CoreDocument,
): CoreDimensionStyle | null {
  const table = document.dimstyles()
  const shared = attempt(() => table.findId(annotation.dimensionStyleId), null)
  releaseTable(core, table)
  const own = shared && attempt(() => annotation.getDimensionStyle(shared), null)
  if (!own) return shared
  own.name ||= shared.name
  release(shared)
  return own
}

type SharedStyle = Omit<AnnotationStyleRecord, 'textHeight'>

/** By style id: most annotations of a document have one of a few styles, and reading a style takes long. */
const sharedStyles = new WeakMap<CoreDocument, Map<string, SharedStyle>>()

export function annotationStyleRecord(
  annotation: CoreAnnotation,
  style: CoreDimensionStyle,
  document: CoreDocument,
): AnnotationStyleRecord {
  const shared = sharedStyles.get(document) ?? new Map<string, SharedStyle>()
  sharedStyles.set(document, shared)
  const id = annotation.hasPropertyOverrides ? '' : annotation.dimensionStyleId
  const record = shared.get(id) ?? readStyle(style)
  if (id) shared.set(id, record)
  return { ...record, textHeight: resolvedAnnotationTextHeight(annotation, style) }
}

function readStyle(style: CoreDimensionStyle): SharedStyle {
  const font = attempt(
    () =>
      using(style.getFont(), (font) => ({
        fontFace: font?.familyName || font?.richTextFontName || font?.faceName || '',
        bold: font?.bold ?? false,
        italic: font?.italic ?? false,
      })),
    { fontFace: '', bold: false, italic: false },
  )
  return {
    name: style.name,
    textLayout: attempt(() => dimensionStyleTextLayout(style.encode()), null),
    dimensionScale: style.dimensionScale > 0 ? style.dimensionScale : 1,
    textGap: style.textGap || 0,
    arrowLength: style.arrowLength || 0,
    leaderArrowLength: style.leaderArrowLength || 0,
    arrowType1: arrowType(style.arrowType1),
    arrowType2: arrowType(style.arrowType2),
    leaderArrowType: arrowType(style.leaderArrowType),
    suppressArrow1: style.suppressArrow1,
    suppressArrow2: style.suppressArrow2,
    suppressExtension1: style.suppressExtension1,
    suppressExtension2: style.suppressExtension2,
    arrowBlockId1: blockId(style.arrowBlockId1),
    arrowBlockId2: blockId(style.arrowBlockId2),
    leaderArrowBlockId: blockId(style.leaderArrowBlockId),
    ...font,
  }
}

/** Without the dimension scale; always above 0. */
function resolvedAnnotationTextHeight(annotation: CoreAnnotation, style: CoreDimensionStyle): number {
  const own = attempt(() => annotation.getTextHeight(style), 0)
  return [own, style.textHeight].find((height) => Number.isFinite(height) && height > 0) ?? 1
}

/** Unknown values count as the solid triangle. */
const arrowType = (type: CoreEnumValue | undefined) => type?.value ?? 2

const blockId = (id: string) => (/[1-9a-f]/i.test(id) ? id : '')

/** Unit codes of the document by the codes of a dimension's length display; it shows all others as in the model. */
const DISPLAY_UNITS: Record<number, number> = { 1: 8, 3: 2, 4: 3, 5: 4, 6: 5, 7: 8, 8: 9, 9: 10 }

/** Turns a length in model units into the number that the dimension shows. */
export function displayedLengthFactor(
  annotation: CoreAnnotation,
  style: CoreDimensionStyle,
  document: CoreDocument,
): number {
  const factor = style.lengthFactor > 0 ? style.lengthFactor : 1
  const unit = DISPLAY_UNITS[attempt(() => annotation.getDimensionLengthDisplay(style).value, 0)]
  if (!unit) return factor
  const modelUnit = using(document.settings(), ({ modelUnitSystem }) => modelUnitSystem.value)
  const millimeters = millimetersPerUnitCode(modelUnit)
  return millimeters ? (factor * millimeters) / millimetersPerUnitCode(unit)! : factor
}
