import type { Object3D, Sprite } from 'three'
import type { NumberRange } from '../../base/interaction/typed_number.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { isScreenSpaceLabel } from '../../base/model/object_kinds.ts'
import { isWrittenType, type ObjectType } from '../../base/model/object_types.ts'
import { colorRecordToHex } from '../../base/view/colors.ts'

// Texts, dots, leaders and dimensions of the model are drawn as labels. Here is which of them can be changed, and how they
// look now.

/** An annotation whose label can be changed. */
export interface LabelTarget {
  /** The node that stands for the whole annotation. */
  readonly owner: Object3D
  readonly sprite: Sprite
  readonly kind: string
  /** The label keeps its size on the screen; others grow and shrink with the model. */
  readonly screenSpace: boolean
  /** In pixels, or in model units. */
  readonly size: number
  /** "#" and six hexadecimal digits. */
  readonly color: string
}

/** Sizes of labels whose recipe names none. */
const defaultPixels = 22
const defaultHeight = 1

/** Sizes on the screen that the panels take. */
export const screenSizes: NumberRange = { name: '屏幕字号', min: 12, max: 96, unit: 'px' }

/** The first label of an object. */
export function findLabelSprite(object: Object3D): Sprite | null {
  if (dataOf(object).tavikLabelRecipe) return object as Sprite
  for (const child of object.children) {
    const found = findLabelSprite(child)
    if (found) return found
  }
  return null
}

/** Labels with a flat stand-in are shown at their size in the model, however they were made. */
export function keepsScreenSize(sprite: Sprite): boolean {
  return isScreenSpaceLabel(sprite) && !dataOf(sprite).tavikPlanarLabelProxy
}

/** Null for an object that shows no text of its own. */
export function labelTargetOf(owner: Object3D, kind: ObjectType | 'Unknown'): LabelTarget | null {
  const sprite = isWrittenType(kind) ? findLabelSprite(owner) : null
  if (!sprite) return null
  const { tavikLabelRecipe, tavikScreenSpaceLabel, tavikWorldSpaceLabel } = dataOf(sprite)
  const { drawColor, options } = tavikLabelRecipe!
  const screenSpace = keepsScreenSize(sprite)
  const size = screenSpace
    ? options.pixelHeight || tavikScreenSpaceLabel?.pixelHeight || defaultPixels
    : options.worldHeight || tavikWorldSpaceLabel?.singleLineHeight || defaultHeight
  return { owner, sprite, kind, screenSpace, size, color: colorRecordToHex(drawColor) }
}
