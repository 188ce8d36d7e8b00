import { Loader, type Material } from 'three'
import type { EnumValueRecord } from '../../base/model/decoded_objects.ts'
import { hasColorTexture, hasTransparency, type SurfaceMaterial } from '../../base/model/material_slots.ts'
import { materialDataOf } from '../../base/model/object_data.ts'
import { hexColorToRgb, isSixDigitColor } from '../../base/view/colors.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'

/** Red, green and blue, whole numbers 0 to 255. */
export type Channels = readonly [number, number, number]

/** The material that the loader gives to objects without one. */
export function isDefaultMaterial(material: Material): boolean {
  return material.name === Loader.DEFAULT_MATERIAL_NAME
}

/** So dark that edges and shading drown in it. */
export function isNearBlackColor(channels: Channels | null): boolean {
  if (!channels) return false
  const [r, g, b] = channels
  return Math.max(r, g, b) <= 42 && (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255 <= 0.085
}

/** Shading makes it grey, unless it is lit up a little. */
export function isNearWhiteColor(channels: Channels): boolean {
  return Math.min(...channels) >= 245
}

export interface ManualColor {
  /** Empty when the user gave none. */
  readonly color: string
  /** Nearly white: lit up a little, or the shading makes it grey. */
  readonly brighten: boolean
}

/** How a colour that the user gave an object or its layer is shown. */
export function mapDarkMeshColor({
  color,
  isMesh = false,
  isAnnotation = false,
  darkSurfaceColor = '#ffffff',
}: {
  color: unknown
  isMesh?: boolean
  isAnnotation?: boolean
  darkSurfaceColor?: string
}): ManualColor {
  if (!isSixDigitColor(color)) return { color: '', brighten: false }
  const own = color.toLowerCase()
  if (!isMesh || isAnnotation) return { color: own, brighten: false }
  const channels = hexColorToRgb(own)!
  if (isNearBlackColor(channels)) {
    const surface = isSixDigitColor(darkSurfaceColor) ? darkSurfaceColor.toLowerCase() : '#ffffff'
    return { color: surface, brighten: false }
  }
  return { color: own, brighten: isNearWhiteColor(channels) }
}

/** The object wears a material of the file's own material table. */
export function isExplicitRenderMaterial({
  materialSource,
  materialIndex = -1,
  layerRenderMaterialIndex = -1,
  material = null,
}: {
  materialSource?: EnumValueRecord['name'] | undefined
  materialIndex?: number | undefined
  layerRenderMaterialIndex?: number | undefined
  material?: Material | null
}): boolean {
  if (material && materialDataOf(material).id) return true
  switch (materialSource) {
    case 'ObjectMaterialSource_MaterialFromObject':
      return materialIndex >= 0
    case 'ObjectMaterialSource_MaterialFromLayer':
      return layerRenderMaterialIndex >= 0
    default:
      return false
  }
}

export function wantsUnassignedRenderedWhite(facts: {
  displayMode: DisplayMode
  isMesh: boolean
  explicitRenderMaterial: boolean
  hasManualColor: boolean
  hasColorTexture: boolean
  hasVertexColor: boolean
}): boolean {
  return (
    facts.displayMode === 'rendered' &&
    facts.isMesh &&
    !facts.explicitRenderMaterial &&
    !facts.hasManualColor &&
    !facts.hasColorTexture &&
    !facts.hasVertexColor
  )
}

/** The display colour of object or layer may take the place of the material's own. */
export function supportsViewportColor(facts: {
  displayMode: DisplayMode
  followFileAppearance: boolean
  blockMember: boolean
  hasOverride: boolean
  hasVertexColor: boolean
  material: Material
}): boolean {
  const { material, displayMode } = facts
  if (hasColorTexture(material) || hasTransparency(material) || facts.hasVertexColor) return false
  if (facts.blockMember) return isDefaultMaterial(material)
  if (facts.hasOverride || isDefaultMaterial(material)) return true
  return facts.followFileAppearance && (displayMode === 'shaded' || displayMode === 'transparent')
}

/** A surface too dark to read is shown in the colour for dark objects. */
export function wantsDarkEnhancement(facts: {
  isMesh: boolean
  isAnnotation: boolean
  displayMode: DisplayMode
  enabled: boolean
  hasOverride: boolean
  supportsViewportColor: boolean
  hasVertexColor: boolean
  material: Material
  channels: Channels | null
}): boolean {
  const { displayMode, material } = facts
  return (
    facts.isMesh &&
    !facts.isAnnotation &&
    facts.enabled &&
    (displayMode === 'shaded' || displayMode === 'transparent') &&
    !facts.hasOverride &&
    facts.supportsViewportColor &&
    !facts.hasVertexColor &&
    !hasColorTexture(material) &&
    !hasTransparency(material) &&
    isNearBlackColor(facts.channels)
  )
}

/** A block member with a plain material of the file shines a little by itself in rendered mode, unless it does so anyway. */
export function wantsSolidBlockColor(facts: {
  displayMode: DisplayMode
  blockMember: boolean
  explicitRenderMaterial: boolean
  isAnnotation: boolean
  material: Material
}): boolean {
  return (
    facts.displayMode === 'rendered' &&
    facts.blockMember &&
    facts.explicitRenderMaterial &&
    !facts.isAnnotation &&
    !hasColorTexture(facts.material) &&
    !hasTransparency(facts.material) &&
    (facts.material as SurfaceMaterial).emissive?.getHex() === 0 &&
    !materialDataOf(facts.material).tavikLocalRenderedSrgb
  )
}
