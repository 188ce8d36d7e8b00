import { CanvasTexture, SRGBColorSpace } from 'three'
import { defaultMarkupColor, type MarkupRecord } from '../base/markup/markup_record.ts'
import { wrapLines } from '../base/markup/wrapped_lines.ts'

/** The text of a plane-anchored markup as a picture. Always drawn at the same size, in canvas pixels. */
const fontSize = 96
const font = `800 ${fontSize}px system-ui, "Microsoft YaHei", sans-serif`
const lineStep = 1.22 * fontSize
const widestLine = 1800
const mostLines = 8

const paddings = { text: { x: 18, y: 16 }, dot: { x: 46, y: 25 } }

export interface PlanarTexture {
  readonly texture: CanvasTexture
  /** Width and height of the picture, in heights of the font. */
  readonly width: number
  readonly height: number
  /** The point of the picture that stands on the markup's anchor, as fractions from its lower left corner. */
  readonly anchorU: number
  readonly anchorV: number
}

/** A text stands with the start of its first baseline on its anchor, a dot with its centre. */
export function drawPlanarMarkupTexture({ type, text = '', color }: MarkupRecord): PlanarTexture {
  const canvas = document.createElement('canvas')
  // Chinese characters look different in other languages.
  canvas.lang = document.documentElement.lang
  const context = canvas.getContext('2d')!
  context.font = font
  const isDot = type === 'dot'
  const lines = wrapLines(text, widestLine, (line) => context.measureText(line).width).slice(0, mostLines)
  const padding = isDot ? paddings.dot : paddings.text
  const textWidth = Math.max(0.6 * fontSize, ...lines.map((line) => context.measureText(line).width))
  const width = Math.ceil(textWidth + 2 * padding.x)
  const height = Math.ceil(lines.length * lineStep + 2 * padding.y)

  // A new size resets the context.
  canvas.width = width
  canvas.height = height
  context.font = font
  context.textAlign = isDot ? 'center' : 'left'
  context.lineJoin = 'round'
  if (isDot) drawCapsule(context, width, height)
  for (const [index, line] of lines.entries()) {
    const x = isDot ? width / 2 : padding.x
    const y = padding.y + fontSize + index * lineStep
    if (!isDot) {
      context.strokeStyle = 'rgb(10 12 16 / 0.92)'
      context.lineWidth = 9
      context.strokeText(line, x, y)
    }
    context.fillStyle = color || defaultMarkupColor
    context.fillText(line, x, y)
  }
  return {
    texture: textureOf(canvas),
    width: width / fontSize,
    height: height / fontSize,
    anchorU: isDot ? 0.5 : padding.x / width,
    anchorV: isDot ? 0.5 : 1 - (padding.y + fontSize) / height,
  }
}

function drawCapsule(context: CanvasRenderingContext2D, width: number, height: number) {
  context.beginPath()
  context.roundRect(2, 2, width - 4, height - 4, 0.46 * height)
  context.fillStyle = 'rgb(18 22 29 / 0.94)'
  context.fill()
  context.strokeStyle = 'rgb(255 122 26 / 0.72)'
  context.lineWidth = 4
  context.stroke()
}

/** Mostly seen smaller than it was drawn, and at an angle. */
function textureOf(canvas: HTMLCanvasElement): CanvasTexture {
  const texture = new CanvasTexture(canvas)
  texture.colorSpace = SRGBColorSpace
  texture.anisotropy = 8
  return texture
}
