import type { CompactObjectAttributes } from './decoded_objects.ts'

export type ColorSource = 'layer' | 'object' | 'material' | 'parent' | 'unknown'

/** In the order of the file format's numbers. */
const colorSources = ['layer', 'object', 'material', 'parent'] as const

/** Where an object takes its display colour from. Objects made in the session say nothing and follow their layer. */
export function resolveColorSource(
  attributes: Partial<Pick<CompactObjectAttributes, 'colorSource'>> | undefined,
): ColorSource {
  return colorSources[attributes?.colorSource?.value ?? 0] ?? 'unknown'
}
