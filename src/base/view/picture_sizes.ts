import { CanvasTexture, type Texture } from 'three'

/**
 * Pixels, each of which takes four bytes and more on the graphics card. A few kilobytes unpack to any size, and a card that runs
 * out of memory takes the whole view away.
 */
export const LARGEST_PICTURE = 8192 * 4096

/**
 * Pixels round the whole horizon. The graphics card keeps what is mirrored in many sizes and in finer numbers: with 8192 it takes
 * half a gigabyte.
 */
export const SURROUNDINGS_SIDE = 2048

/** The picture itself, or a smaller one when a side is longer than that. */
export function fittingPicture(picture: Texture, longestSide: number): Texture {
  const image = picture.image as HTMLImageElement
  const scale = longestSide / Math.max(image.width, image.height)
  if (scale >= 1) return picture
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(image.width * scale)
  canvas.height = Math.round(image.height * scale)
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return new CanvasTexture(canvas)
}
