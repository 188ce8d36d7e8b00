import { linearLight } from '../../base/view/colors.ts'

/** Pixels as the graphics card hands them over, in the form that a canvas takes: four bytes each, in sRGB. */

/** The graphics card counts rows from below. */
export function flipPixelRows(pixels: Uint8Array, width: number): Uint8ClampedArray<ArrayBuffer> {
  const flipped = new Uint8ClampedArray(pixels.length)
  const rowLength = 4 * width
  for (let start = 0; start < pixels.length; start += rowLength) {
    flipped.set(pixels.subarray(start, start + rowLength), pixels.length - start - rowLength)
  }
  return flipped
}

/**
 * Half-covered pixels come mixed with black, and a canvas wants their own colour. The graphics card mixes light, not sRGB
 * values, so the division must happen there as well.
 */
export function unpremultiplyPixels(pixels: Uint8ClampedArray) {
  for (let index = 0; index < pixels.length; index += 4) {
    const alpha = pixels[index + 3]! / 255
    if (alpha === 1) continue
    for (let channel = index; channel < index + 3; channel++) {
      const light = alpha === 0 ? 0 : Math.min(1, linearLight(pixels[channel]!) / alpha)
      pixels[channel] = Math.round(255 * srgbOf(light))
    }
  }
}

const srgbOf = (light: number) => (light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055)
