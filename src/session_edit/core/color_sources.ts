export type ColorSource = 'layer' | 'object' | 'material' | 'parent' | 'unknown'

/** In the order of the file format's numbers. */
const colorSources = ['layer', 'object', 'material', 'parent'] as const

/** Where an object takes its display colour from. Files state it as a number, a text, or an enumeration value. */
export function resolveColorSource(
  attributes: { readonly colorSource?: unknown } | null | undefined,
): ColorSource {
  const stated = attributes?.colorSource ?? null
  if (stated === null) return 'layer'
  const record = (typeof stated === 'object' ? stated : {}) as Record<string, unknown>
  const byNumber = colorSources[Number.isInteger(stated) ? (stated as number) : (record.value as number)]
  if (byNumber) return byNumber

  const text = String(typeof stated === 'object' ? (record.name ?? record.valueName) : stated).toLowerCase()
  const named = (source: string) =>
    text.endsWith(`colorfrom${source}`) || text === source || text === `by${source}`
  return colorSources.find(named) ?? 'unknown'
}
