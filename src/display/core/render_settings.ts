/**
 * Reads the file's settings for rendered pictures. Their members have had different names from version to version, and some
 * come as a record that holds the value.
 */

export function readRenderSetting(
  record: unknown,
  names: readonly string[],
  fallback: unknown = null,
): unknown {
  const members = (record ?? {}) as Record<string, unknown>
  const found = names.map((name) => members[name]).find((value) => value !== null && value !== undefined)
  if (found === undefined) return fallback
  return typeof found === 'object' && 'value' in found! ? found.value : found
}

const offTexts: ReadonlySet<string> = new Set(['false', '0', 'off', 'disabled'])

export function readRenderFlag(record: unknown, names: readonly string[], fallback = false): boolean {
  const value = readRenderSetting(record, names, fallback)
  return typeof value === 'string' ? !offTexts.has(value.toLowerCase()) : Boolean(value)
}

/** 1 when the file says nothing usable. */
export function readLightIntensity(value: unknown, low: number, high: number): number {
  const intensity = Number(value)
  return Number.isFinite(intensity) ? Math.min(high, Math.max(low, intensity)) : 1
}

/** `lowest`: the lowest point of the model. An automatic plane lies there, whatever altitude is stored with it. */
export function groundAltitude(groundPlane: unknown, lowest: number): number {
  if (readRenderFlag(groundPlane, ['autoAltitude'])) return lowest
  const altitude = Number(readRenderSetting(groundPlane, ['altitude', 'height', 'z'], lowest))
  return Number.isFinite(altitude) ? altitude : lowest
}

/** Nearly black counts as no ambient light. */
export function hasFileAmbient(color: unknown): boolean {
  const { r, g, b } = (color ?? {}) as Record<string, number>
  return [r, g, b].some((channel) => channel! > 2)
}

/** The file brings light of its own to a rendered view. */
export function fileLightsUsable(facts: {
  enabled: boolean
  rendered: boolean
  visibleLightCount: number
  ambientLight: unknown
  skylightEnabled: boolean
  environmentAvailable: boolean
}): boolean {
  const { visibleLightCount, ambientLight, skylightEnabled, environmentAvailable } = facts
  const hasLight =
    visibleLightCount > 0 || hasFileAmbient(ambientLight) || skylightEnabled || environmentAvailable
  return facts.enabled && facts.rendered && hasLight
}
