import type { DisplayMode } from '../../base/view/display_modes.ts'

/** Levels of the viewer's own lights at brightness 1. */
export const shadedLightIntensities = { ambient: 1.85, directional: 2.5 } as const

/** Grey levels, 0 to 255, and for the directional lights the way their light travels: right, up, toward the viewer. */
export const shadedLights = {
  ambient: 25,
  directional: [
    { direction: [1, 5, -15], level: 190 },
    { direction: [-10, 5, 2], level: 128 },
    { direction: [1, -4, 0], level: 128 },
  ],
} as const

/** Lights of the rendered mode for files that bring none. */
export function fallbackLightIntensities(mode: DisplayMode): { hemisphere: number; key: number } {
  return { hemisphere: mode === 'rendered' ? 0.72 : 0.7, key: 1.04 }
}

/** Edges mostly have the colour of their surface. Were it as bright, they would drown in it. */
const brightestColored = 0.75

/**
 * How much of their colour surfaces without a material add to the light on them in rendered views. Turned to the lights, white ones come
 * out white and the others in their colour, and those turned away keep their shade.
 */
export function glowInRenderedViews(isWhite: boolean, isLitBySkyAlone: boolean): number {
  const { hemisphere, key } = fallbackLightIntensities('rendered')
  return (isWhite ? 1 : brightestColored) - (isLitBySkyAlone ? 1 : hemisphere + key) / Math.PI
}

/** The setting in percent as a factor on every light. */
export function environmentIntensity(brightnessPercent: unknown): number {
  return Math.min(400, Math.max(50, Number(brightnessPercent) || 100)) / 100
}
