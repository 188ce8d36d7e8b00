import type { BufferGeometry, Light, Material, Mesh, Object3D, Texture } from 'three'
import { tablesOf } from './model_tables.ts'
import { type DisplayMaterial, dataOf } from './object_data.ts'

type Disposable = BufferGeometry | Material | Texture

/** Frees everything that a model holds on the graphics card. Objects share much of it; each piece is freed once. */
export function disposeModelTree(root: Object3D | null | undefined) {
  if (!root?.traverse) return
  const disposed = new Set<Disposable>()
  const worn = new Set<DisplayMaterial>()
  const disposeOnce = (item: Disposable) => {
    if (disposed.has(item)) return
    disposed.add(item)
    item.dispose()
  }
  const disposeMaterials = (slot: unknown) => {
    for (const material of [slot].flat() as (Material | null | undefined)[]) {
      if (!material?.isMaterial || disposed.has(material)) continue
      for (const value of Object.values(material)) if (value?.isTexture) disposeOnce(value)
      disposeOnce(material)
    }
  }

  root.traverse((object) => {
    const { geometry, material } = object as Partial<Mesh>
    if (geometry) disposeOnce(geometry)
    // Its shadow is a picture as large as the screen.
    if ((object as Light).isLight) (object as Light).dispose()
    disposeMaterials(material)
    const { tavikOriginalMaterial, tavikDisplayMaterial } = dataOf(object)
    disposeMaterials(tavikOriginalMaterial)
    if (tavikDisplayMaterial) worn.add(tavikDisplayMaterial)
  })
  for (const { colored, taken } of worn)
    for (const materials of [colored, ...Object.values(taken)]) disposeMaterials(materials)
  disposeMaterials(tablesOf(root).materials)
}
