import {
  isAnnotationLabel,
  isMeasurement,
  isModelAnchored,
  type MarkupRecord,
} from '../../base/markup/markup_record.ts'

/** What a markup can be turned into: a text into a dot and back, a measurement's label into its other style. */
export interface MarkupConversion {
  readonly changes: {
    readonly type?: 'text' | 'dot'
    readonly displayStyle?: 'annotation' | 'leader' | 'text'
  }
  readonly actionLabel: string
  readonly resultLabel: string
}

/** Null for arrows and leaders. */
export function markupConversionOf(markup: MarkupRecord): MarkupConversion | null {
  if (isMeasurement(markup)) {
    return isAnnotationLabel(markup)
      ? {
          changes: { displayStyle: markup.kind === 'point-coordinate' ? 'leader' : 'text' },
          actionLabel: '转为文本标记',
          resultLabel: '文本标记',
        }
      : { changes: { displayStyle: 'annotation' }, actionLabel: '转为注解点', resultLabel: '注解点' }
  }
  if (markup.type === 'dot')
    return { changes: { type: 'text' }, actionLabel: '转为文字', resultLabel: '文字' }
  if (markup.type === 'text')
    return { changes: { type: 'dot' }, actionLabel: '转为注解点', resultLabel: '注解点' }
  return null
}

/** The converted markup; `textOffset` is where a text stands beside its point of the model. */
export function convertMarkup(
  markup: MarkupRecord,
  { changes }: MarkupConversion,
  textOffset: { readonly offsetX: number; readonly offsetY: number },
): MarkupRecord {
  const converted = { ...markup, ...changes }
  if (!isModelAnchored(markup)) return converted
  return { ...converted, ...(changes.type === 'text' ? textOffset : { offsetX: 0, offsetY: 0 }) }
}
