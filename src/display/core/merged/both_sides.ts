import { BackSide, DoubleSide, FrontSide, type Material, type Mesh } from 'three'
import { cloneMaterialKeepingPrograms } from '../../../base/view/shader_patches.ts'
import type { Drawable } from './merged_objects.ts'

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

/**
 * Where see-through objects are drawn many at once: in two turns, the far sides of the near ones would hide what is behind them. The
 * library takes two for some materials, and counts each of them as a change to the material.
 */
export function drawBothSidesAtOnce(drawable: Drawable) {
  const material = drawable.material as Material
  const { onBeforeRender } = drawable
  const { forceSinglePass } = material
  drawable.onBeforeRender = (...given) => {
    onBeforeRender.apply(drawable, given)
    material.forceSinglePass = true
  }
  drawable.onAfterRender = () => {
    material.forceSinglePass = forceSinglePass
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
