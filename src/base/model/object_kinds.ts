import type { Object3D, Sprite, SpriteMaterial } from 'three'
import { dataOf } from './object_data.ts'

interface KindFlags {
  readonly isMesh?: boolean
  readonly isLine?: boolean
  readonly isPoints?: boolean
  readonly isSprite?: boolean
}

/** The library's marks of what an object is. Wide lines are meshes, line segments are lines. */
export function kindFlags(object: Object3D): KindFlags {
  return object as KindFlags
}

/** Whether the object itself draws something: a mesh, a line, points or a sprite. */
export function isRenderable(object: Object3D): boolean {
  const { isMesh, isLine, isPoints, isSprite } = kindFlags(object)
  return Boolean(isMesh || isLine || isPoints || isSprite)
}

/** The object and all that is below it, in the order of the library's own `traverse`, for who wants to pause on the way. */
export function* treeOf(root: Object3D): Generator<Object3D, void> {
  const waiting = [root]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node
    const { children } = node
    for (let at = children.length - 1; at >= 0; at--) waiting.push(children[at]!)
  }
}

/** True when the object is the ancestor or lies below it. */
export function isDescendantOf(
  object: Object3D | null | undefined,
  ancestor: Object3D | null | undefined,
): boolean {
  if (!ancestor) return false
  for (let node = object ?? null; node; node = node.parent) {
    if (node === ancestor) return true
  }
  return false
}

export function isScreenSpaceLabel(sprite: Sprite): boolean {
  const { tavikLabelMode, tavikLabelRecipe } = dataOf(sprite)
  return (
    tavikLabelMode === 'screen' ||
    (sprite.material as SpriteMaterial).sizeAttenuation === false ||
    tavikLabelRecipe?.options.screenSpace === true
  )
}

export function isBlockInstance(node: Object3D): boolean {
  return dataOf(node).isRhinoInstance === true
}

/** As the file says. A face that was taken out of a solid is none. */
export function isSolid(object: Object3D): boolean {
  const { attributes, brepFaceCount } = dataOf(object)
  const { isSolid: isStated, isClosed } = attributes?.geometry ?? {}
  return (isStated === true || isClosed === true) && brepFaceCount !== 1
}
