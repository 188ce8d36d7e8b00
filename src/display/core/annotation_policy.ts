import type { Object3D, Sprite } from 'three'
import { dataOf } from './user_data_keys.ts'

export type AnnotationOptimizationMode = 'auto' | 'rhino'

export function normalizeAnnotationOptimizationMode(value: unknown): AnnotationOptimizationMode {
  return String(value).toLowerCase() === 'rhino' ? 'rhino' : 'auto'
}

/** Text dots are drawn through the model, every other label stands in it. */
export function labelDepthPolicy(objectType: string): { depthTest: boolean; depthWrite: boolean } {
  return { depthTest: objectType !== 'TextDot', depthWrite: false }
}

/** Words in the types of annotations that consist of more than their text. */
const drawnAnnotationTypes = /dimension|leader|arrow|ordinate|radius|angular|linear/i

/** The label is nothing but letters: no frame, no arrows, no dimension lines. */
export function isPlainTextLabel(sprite: Object3D, owner: Object3D): boolean {
  const { tavikLabelRecipe, tavikLabelMode, objectType } = dataOf(sprite)
  if (!tavikLabelRecipe) return false
  const type = dataOf(owner).objectType ?? objectType ?? ''
  if (type === 'Text') return true
  const onScreen =
    tavikLabelMode === 'screen' ||
    (sprite as Sprite).material?.sizeAttenuation === false ||
    tavikLabelRecipe.options.screenSpace === true
  return type !== 'TextDot' && !onScreen && !drawnAnnotationTypes.test(type)
}
