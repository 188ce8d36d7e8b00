import { MathUtils, type Object3D, type Sprite, Vector3 } from 'three'
import type { PlaneBasis } from '../../base/geometry/plane_basis.ts'
import type { AnnotationLine } from '../../base/model/decoded_objects.ts'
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
/** Height of a label that can be seen. */
const SMALLEST_PIXELS = 2.5

/** Seen for the first time, a text has a little more room than it needs: one that is read already won't come and go. */
const SPARE_ROOM = 1.15

/** As parts of the length of a dimension that is drawn on the very thing that it measures. */
const HIGHEST_ON_LINE = 1 / 4

/**
 * The size that the text of a dimension may grow to, in model units: no longer than the dimension, or it would run into those of
 * its neighbours, and no higher than the strip between the dimension line and what is measured. `x` is the way that the text runs.
 */
export function roomForText(
  lines: readonly AnnotationLine[],
  { x, y }: PlaneBasis,
): { width: number; height: number } {
  const ways = lines.map(({ from, to }) => {
    const [start, end] = [new Vector3(...from), new Vector3(...to)]
    return { from: start.dot(x), to: end.dot(x), across: Math.abs(end.sub(start).dot(y)) }
  })
  const places = ways.flatMap(({ from, to }) => [from, to])
  const width = Math.max(...places) - Math.min(...places)
  const acrossLine = ways.filter(({ from, to, across }) => across > Math.abs(to - from))
  const strip = Math.max(0, ...acrossLine.map(({ across }) => across))
  return { width, height: strip || width * HIGHEST_ON_LINE }
}

/**
 * How much a dimension's text grows whose letters are `pixels` high on the screen. `room` is how often it fits where it may lie.
 * Until it can be read there, it keeps its size: it would only hide what is around it.
 */
export function readabilityScale(pixels: number, room: number, wasReadable = false): number {
  const growth = Math.max(1, READABLE_PIXELS / pixels)
  return growth * (wasReadable ? 1 : SPARE_ROOM) <= room ? growth : 1
}

/** How much any other label grows that is `pixels` high, so that one sees that something is written there. */
export function visibilityScale(pixels: number): number {
  return MathUtils.clamp(SMALLEST_PIXELS / pixels, 1, 8)
}

/** At which a text dot can still be read that is `pixelHeight` high by itself. */
export const smallestDotScale = (pixelHeight: number): number =>
  MathUtils.clamp(READABLE_PIXELS / Math.max(1, pixelHeight), 0.35, 2.3)
