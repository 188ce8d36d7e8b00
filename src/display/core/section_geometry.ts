/*
 * Turns an unknown value into a complete section plane state, giving each unusable field a default
 * of its own. The initial state takes the same path, so both share one set of defaults.
 */
import { fieldsOf, listOf, numberOr, textWithin } from '../../navigation/core/stored_values.ts'
import type { SectionPlaneState, SectionScope } from '../records.ts'

const scopes: readonly SectionScope[] = ['all', 'selected', 'layer']

/** A record from the panel or from storage, with a sound value in every field. */
export function normalizeSectionState(record: unknown): SectionPlaneState {
  const fields = fieldsOf(record)
  // A negative depth becomes 0, and 0 switches `customDepth` off below: -5 with `customDepth:
  // true` ends as 0 and false.
  const depthMillimeters = Math.max(0, numberOr(fields['depthMillimeters'], 0))
  const { layerIndex } = fields
  // The last three switches are on unless exactly false; `enabled` and `flipped` need exactly
  // true.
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
