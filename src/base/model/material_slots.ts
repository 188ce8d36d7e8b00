import { type Color, type Material, Texture } from 'three'
import { type MaterialSlot, materialDataOf } from './object_data.ts'

/** What the materials of this page may have beyond the library's common base. */
export interface SurfaceMaterial extends Material {
  color?: Color
  emissive?: Color
  emissiveIntensity?: number
  emissiveMap?: Texture | null
  map?: Texture | null
  alphaMap?: Texture | null
  envMap?: Texture | null
  metalness?: number
  roughness?: number
  transmission?: number
  isShaderMaterial?: true
}

type MaybeMaterial = Material | null | undefined

/** Replaces every material of a slot; the shape stays, and so do holes in a list. */
export function mapMaterialSlots(
  slot: MaterialSlot,
  replace: (material: SurfaceMaterial, index: number) => Material,
): MaterialSlot {
  const fill = (material: Material, index: number) => (material ? replace(material, index) : material)
  return Array.isArray(slot) ? slot.map(fill) : fill(slot, 0)
}

export function materialsOf(slot: MaterialSlot | null | undefined): SurfaceMaterial[] {
  return Array.isArray(slot) ? slot.filter(Boolean) : slot ? [slot] : []
}

/** The display made it and may dispose it; the file's materials belong to the model. */
export function isOwnedMaterial(material: MaybeMaterial): boolean {
  return Boolean(material && materialDataOf(material).tavikOwnedMaterial)
}

export function ownedMaterialsOf(slot: MaterialSlot | null | undefined): Material[] {
  return materialsOf(slot).filter(isOwnedMaterial)
}

export function markOwnedMaterial<M extends Material>(material: M): M {
  materialDataOf(material).tavikOwnedMaterial = true
  return material
}

export function hasColorTexture(material: MaybeMaterial): boolean {
  if (!material) return false
  return (
    (material as SurfaceMaterial).map instanceof Texture ||
    materialDataOf(material).tavikHasColorTexture === true
  )
}

/** Seen as it is, in any light: a plan below a drawing, or a photo. */
export function isPicture(material: MaybeMaterial): boolean {
  return hasColorTexture(material) && materialDataOf(material!).tavikDisableLighting === true
}

export function hasTransparency(material: MaybeMaterial): boolean {
  if (!material) return false
  const { transparent, alphaMap, alphaTest, opacity, transmission = 0 } = material as SurfaceMaterial
  return transparent || Boolean(alphaMap) || alphaTest > 0 || opacity < 1 || transmission > 0
}
