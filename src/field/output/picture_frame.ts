import { wrapLines } from '../../base/markup/wrapped_lines.ts'
import type { LabelBox } from '../../measure/records.ts'
import { captureWatermark, siteFooterTitle, siteWatermark } from '../core/output_texts.ts'

type Pen = CanvasRenderingContext2D

/** CSS pixels between the texts and the edge of the picture. */
const margin = 18
const footerHeight = 148
const footerShare = 0.18
/** From one baseline to the next, and below the last. */
const lineHeight = 20
/** In characters. */
const shortestLayerEnd = 12

/** A view in canvas pixels, with what lies below it. */
interface ViewSize {
  readonly width: number
  readonly height: number
  readonly pixelScale: number
}

/** The maker's name in a box at the upper right, or in the next corner that is free. It goes behind what is there: its front comes first. */
export function paintSiteWatermarkBehind(
  pen: Pen,
  { width: viewWidth, height: viewHeight, pixelScale }: ViewSize,
  isFree: (box: LabelBox) => boolean,
) {
  const pixels = (length: number) => length * pixelScale
  const widest = Math.min(0.72 * viewWidth, viewWidth - pixels(2 * margin)) - pixels(20)
  let fontSize = Math.max(11, pixels(10))
  const textWidth = () => {
    pen.font = `700 ${fontSize}px sans-serif`
    return pen.measureText(siteWatermark).width
  }
  while (fontSize > 9 && textWidth() > widest) fontSize -= 1
  const width = Math.min(textWidth(), widest)
  const [boxWidth, boxHeight] = [width + pixels(20), 1.25 * fontSize + pixels(14)]
  const lefts = [viewWidth - pixels(margin) - boxWidth, pixels(margin)]
  const tops = [pixels(margin), viewHeight - pixels(margin) - boxHeight]
  const corners = tops.flatMap((top) =>
    lefts.map((left) => ({ left, top, right: left + boxWidth, bottom: top + boxHeight })),
  )
  const { left, top, right } = corners.find(isFree) ?? corners[0]!

  pen.fillStyle = '#ffb277'
  pen.textAlign = 'right'
  pen.textBaseline = 'top'
  pen.fillText(siteWatermark, right - pixels(10), top + pixels(7), width)
  pen.beginPath()
  pen.roundRect(left, top, boxWidth, boxHeight, pixels(8))
  pen.strokeStyle = 'rgb(255 122 26 / 0.56)'
  pen.lineWidth = Math.max(1, pixelScale)
  pen.stroke()
  pen.fillStyle = 'rgb(12 15 20 / 0.76)'
  pen.fill()
}

/** The maker's name in the lower right corner of a high-resolution capture. */
export function paintCaptureWatermark(
  pen: Pen,
  { width, height }: { readonly width: number; readonly height: number },
) {
  const fontSize = Math.max(10, Math.min(32, 0.035 * Math.min(width, height)))
  const padding = Math.max(5, fontSize / 2)
  pen.font = `700 ${fontSize}px sans-serif`
  const textWidth = Math.max(1, Math.min(width - 2 * padding, pen.measureText(captureWatermark).width))
  const [boxWidth, boxHeight] = [textWidth + 2 * padding, fontSize + 2 * padding]
  pen.fillStyle = 'rgb(10 16 24 / 0.72)'
  pen.fillRect(width - boxWidth, height - boxHeight, boxWidth, boxHeight)
  pen.fillStyle = '#ffb16d'
  pen.textAlign = 'right'
  pen.textBaseline = 'bottom'
  pen.fillText(captureWatermark, width - padding, height - padding, textWidth)
}

export interface FooterTexts {
  readonly file: string
  readonly component: string
  readonly layer: string
  /** Empty when there is nothing to say. */
  readonly note: string
  readonly time: string
}

interface FooterLine {
  readonly text: string
  readonly font: string
  readonly color: string
  /** From the top of the footer. */
  readonly baseline: number
}

/** In canvas pixels. */
export interface Footer {
  readonly height: number
  readonly lines: readonly FooterLine[]
}

/** Says below the picture what it shows. Each text takes as many lines as it needs. */
export function layOutFooter(pen: Pen, texts: FooterTexts, { width, height, pixelScale }: ViewSize): Footer {
  const pixels = (length: number) => length * pixelScale
  const widest = width - pixels(2 * margin)
  const widthOf = (text: string) => pen.measureText(text).width
  const lines: FooterLine[] = []
  let baseline = 0
  const write = (text: string, gap: number, color: string, weight: number, size: number, least: number) => {
    const font = `${weight} ${Math.max(least, pixels(size))}px sans-serif`
    pen.font = font
    for (const [index, line] of wrapLines(text, widest, widthOf).filter(Boolean).entries()) {
      baseline += pixels(index === 0 ? gap : lineHeight)
      lines.push({ text: line, font, color, baseline })
    }
  }
  write(siteFooterTitle, 28, '#ff7a1a', 900, 15, 16)
  write(`文件：${texts.file}`, 24, '#ffffff', 700, 12, 13)
  // It is measured in the font of the line above, which is its own, too.
  write(componentLine(texts, widest, widthOf), 21, '#ffffff', 700, 12, 13)
  // Who gets the picture reads the note first.
  if (texts.note) write(`问题：${texts.note}`, 24, '#ffffff', 700, 14, 14)
  write(texts.time, lineHeight, '#b9c0cc', 500, 10, 11)
  const needed = baseline + pixels(lineHeight)
  return { height: Math.max(pixels(footerHeight), footerShare * height, needed), lines }
}

export function paintFooter(
  pen: Pen,
  { lines, height }: Footer,
  { top, width, pixelScale }: { readonly top: number; readonly width: number; readonly pixelScale: number },
) {
  pen.fillStyle = 'rgb(12 15 20 / 0.96)'
  pen.fillRect(0, top, width, height)
  pen.textAlign = 'left'
  pen.textBaseline = 'alphabetic'
  for (const { text, font, color, baseline } of lines) {
    pen.font = font
    pen.fillStyle = color
    pen.fillText(text, margin * pixelScale, top + baseline)
  }
}

/** Of a long layer name only the end is written: the outer layers matter less than the panel's number. */
function componentLine(
  { component, layer }: FooterTexts,
  widest: number,
  widthOf: (text: string) => number,
): string {
  const lineWith = (layerEnd: string) => `构件：${component}    图层：${layerEnd}`
  let shown = layer
  while (shown.length > shortestLayerEnd && widthOf(lineWith(shown)) > widest) shown = `…${shown.slice(2)}`
  return lineWith(shown)
}
