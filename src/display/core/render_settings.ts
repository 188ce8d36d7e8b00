import type { GroundPlaneRecord } from '../../base/model/decoded_document.ts'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'

/** 1 when the file says nothing usable. */
export function readLightIntensity(intensity: number | undefined, low: number, high: number): number {
  return Number.isFinite(intensity) ? Math.min(high, Math.max(low, intensity!)) : 1
}

/** `lowest`: the lowest point of the model. An automatic plane lies there, whatever altitude is stored with it. */
export function groundAltitude(
  { altitude, autoAltitude }: Partial<GroundPlaneRecord>,
  lowest: number,
): number {
  return autoAltitude || !Number.isFinite(altitude) ? lowest : altitude!
}

/** Nearly black counts as no ambient light. */
export function hasFileAmbient(color: ColorRecord | undefined): boolean {
  return color !== undefined && Math.max(color.r, color.g, color.b) > 2
}

/** The file brings light of its own to a rendered view. Ambient light alone shows no shapes, and mostly next to nothing. */
export function fileLightsUsable(facts: {
  enabled: boolean
  rendered: boolean
  visibleLightCount: number
  skylightEnabled: boolean
  environmentAvailable: boolean
}): boolean {
  const hasLight = facts.visibleLightCount > 0 || facts.skylightEnabled || facts.environmentAvailable
  return facts.enabled && facts.rendered && hasLight
}
