import { MathUtils, type Object3D, type Sprite } from 'three'
import { dataOf } from '../../base/model/object_data.ts'
import { isDimensionType, type ObjectType } from '../../base/model/object_types.ts'

/** Text dots are drawn through the model, every other label stands in it. */
export function labelDepthPolicy(objectType: ObjectType | 'Unknown'): {
  depthTest: boolean
  depthWrite: boolean
} {
  return { depthTest: objectType !== 'TextDot', depthWrite: false }
}

/** The label is nothing but letters: no frame, no arrows, no dimension lines. */
export function isPlainTextLabel(sprite: Object3D, owner: Object3D): boolean {
  const { tavikLabelRecipe, tavikLabelMode, objectType } = dataOf(sprite)
  if (!tavikLabelRecipe) return false
  const type = dataOf(owner).objectType ?? objectType
  if (type === 'Text') return true
  const onScreen =
    tavikLabelMode === 'screen' ||
    (sprite as Sprite).material?.sizeAttenuation === false ||
    tavikLabelRecipe.options.screenSpace === true
  return !onScreen && type !== 'TextDot' && type !== 'Leader' && !isDimensionType(type)
}

/** Size in the model, in its units, of a label that the loader made. */
export function labelPlaneSize(label: Sprite): { width: number; height: number } {
  const data = dataOf(label)
  const { worldHeight, displayHeightScale } = data.tavikLabelRecipe!.options
  const { lineCount } = (data.tavikScreenSpaceLabel ?? data.tavikWorldSpaceLabel)!
  const height = (worldHeight || 1) * lineCount * MathUtils.clamp(displayHeightScale || 1, 0.5, 4)
  const [spriteWidth, spriteHeight] = (data.tavikScreenDesiredScale ?? data.tavikBaseLabelScale)!
  return { width: (height * spriteWidth) / spriteHeight, height }
}

/** Turned off, dimensions have the size they were given without their style's scale. */
export function annotationModelSpaceFactor(enabled: boolean, dimensionScale = 1): number {
  return enabled || !(Math.abs(dimensionScale) > 1e-9) ? 1 : 1 / Math.abs(dimensionScale)
}

/** Height of letters that can be read. */
const READABLE_PIXELS = 10
const LARGEST_READABILITY_SCALE = 12
/** Height of a label that can be seen. */
const SMALLEST_PIXELS = 2.5

/** A dimension's text is made readable once the dimension is this long on the screen, until it is shorter than the second. */
const READABLE_SPAN = 24
const STILL_READABLE_SPAN = 18

export function hasReadableText(projectedSpanPixels: number, hadBefore = false): boolean {
  return projectedSpanPixels >= (hadBefore ? STILL_READABLE_SPAN : READABLE_SPAN)
}

/**
 * How much a dimension's text grows whose letters are `pixels` high on the screen. `room` is how often it fits into the length
 * of the dimension: wider texts would run into those of the neighbours.
 */
export function readabilityScale(pixels: number, room: number): number {
  return MathUtils.clamp(Math.min(READABLE_PIXELS / pixels, room), 1, LARGEST_READABILITY_SCALE)
}

/** How much any other label grows that is `pixels` high, so that one sees that something is written there. */
export function visibilityScale(pixels: number): number {
  return MathUtils.clamp(SMALLEST_PIXELS / pixels, 1, 8)
}

/** More dots than this crowd the view and shrink. */
const UNCROWDED_DOTS = 24

export function textDotScaleFactor(dotCount: number, setting: number, pixelHeight: number): number {
  const smallest = MathUtils.clamp(READABLE_PIXELS / Math.max(1, pixelHeight), 0.35, 2.3)
  const crowd = dotCount > UNCROWDED_DOTS ? MathUtils.clamp(Math.sqrt(UNCROWDED_DOTS / dotCount), 0.42, 1) : 1
  return Math.max(setting * crowd, smallest)
}
