import { BackSide, DoubleSide, FrontSide, type Material, type Mesh } from 'three'
import { cloneMaterialKeepingPrograms } from '../../../base/view/shader_patches.ts'

interface BothSides {
  readonly version: number
  readonly materials: Material[]
}

const knownSides = new WeakMap<Material, BothSides>()

/**
 * Draws a see-through object in two turns, first the sides that face away. In one turn the order of the triangles in the file decides
 * through which of them others are seen, and the object looks stained. The library offers the same, but prepares its programs anew
 * for each draw.
 */
export function drawBackBeforeFront(drawable: Mesh) {
  const material = drawable.material as Material
  if (material.side !== DoubleSide) return
  for (const turn of [0, 1]) drawable.geometry.addGroup(0, Infinity, turn)
  drawable.material = sidesOf(material)
  drawable.onBeforeRender = (_renderer, _scene, _camera, _geometry, side) => {
    // A section cuts materials that are in use.
    const { clippingPlanes, clipIntersection, clipShadows } = material
    Object.assign(side, { clippingPlanes, clipIntersection, clipShadows })
  }
}

function sidesOf(material: Material): Material[] {
  const known = knownSides.get(material)
  if (known?.version === material.version) return known.materials
  const materials = [BackSide, FrontSide].map((side) =>
    Object.assign(cloneMaterialKeepingPrograms(material), { side }),
  )
  material.addEventListener('dispose', () => {
    for (const own of materials) own.dispose()
  })
  knownSides.set(material, { version: material.version, materials })
  return materials
}
