import { Color, MathUtils, SRGBColorSpace } from 'three'
import { readableLines } from '../../base/markup/wrapped_lines.ts'
import type { ColorRecord, DimensionTextLayout } from '../../base/model/decoded_objects.ts'
import type { LabelMetrics, LabelOptions } from '../../base/model/object_data.ts'
import { contrastBetween } from '../../base/view/contrast.ts'

/** Canvas pixels. */
const MAXIMUM_LABEL_SIDE = 2048
/** Device pixels. */
const MAXIMUM_TEXTURE_SIDE = 4096
/** Texture pixels. Labels of a usual drawing stay far below: it has hundreds of thousands in each. */
const MAXIMUM_TEXTURE_AREA = 2048 * 2048
const VERTICAL_MARGIN = 6
const HORIZONTAL_MARGIN = 10

const FALLBACK_FONTS = '"Microsoft YaHei", "PingFang SC", SimHei, SimSun, Arial, sans-serif'

/** Faces that go by several names; of two that match, the later one holds. */
const FONT_FAMILIES: [name: RegExp, family: string][] = [
  [/宋体|simsun/i, 'SimSun'],
  [/黑体|simhei/i, 'SimHei'],
  [/微软雅黑|microsoft yahei/i, 'Microsoft YaHei'],
]

export const defaultLabelColor: ColorRecord = { r: 32, g: 32, b: 32, a: 255 }

/** Characters; no face has so long a name, nor has a label room for such a line. */
const LONGEST_FACE_NAME = 100
const LONGEST_LINE = 300
/** A note has the same size on the screen however far away it is. A longer line of it, in letters and rows, would hide the model. */
const WIDEST_NOTE = 16
const MOST_NOTE_ROWS = 3

const white = new Color('#ffffff')
/** Of white letters on the ground of a label. Where they have less, dark ones are read better. */
const leastLetterContrast = 3.5

/** The font list of a canvas for a face named by the file. */
export function labelFontList(fontFace = ''): string {
  const face = fontFace
    .trim()
    .slice(0, LONGEST_FACE_NAME)
    .replace(/\s+regular$/i, '')
  const known = FONT_FAMILIES.findLast(([name]) => name.test(face))
  // A quote or backslash would end the name early, and the canvas would refuse the whole list.
  const family = known?.[1] ?? face.replace(/["'\\]/g, '').trim()
  return family ? `"${family}", ${FALLBACK_FONTS}` : FALLBACK_FONTS
}

export function labelFontSize(fontHeight?: number): number {
  return MathUtils.clamp(fontHeight || 24, 18, 42)
}

export const labelLineHeight = (fontSize: number) => Math.ceil(fontSize * 1.25)

/** As many lines as the largest label holds; a cut text ends in "…". */
export function labelLines(text: string, lineHeight: number, isNote = false): string[] {
  const lines = text
    .split(/\r?\n/)
    .map((line) => (line.length > LONGEST_LINE ? `${line.slice(0, LONGEST_LINE)}…` : line))
    .flatMap((line) => (isNote ? noteRows(line) : line))
  const room = Math.max(1, Math.floor((MAXIMUM_LABEL_SIDE - VERTICAL_MARGIN) / lineHeight))
  if (lines.length <= room) return lines
  return [...lines.slice(0, room - 1), `${lines[room - 1]}…`]
}

function noteRows(line: string): string[] {
  const rows = readableLines(line, WIDEST_NOTE)
  if (rows.length <= MOST_NOTE_ROWS) return rows
  return [...rows.slice(0, MOST_NOTE_ROWS - 1), `${rows[MOST_NOTE_ROWS - 1]}…`]
}

/** What the canvas measured of one line. */
export interface LineMeasure {
  width: number
  ascent: number
  descent: number
}

export interface LabelBox {
  width: number
  height: number
  /** Height of the tallest line's letters. */
  glyphHeight: number
}

export function labelBox(lines: readonly LineMeasure[], fontSize: number, lineHeight: number): LabelBox {
  const textWidth = Math.max(1, ...lines.map(({ width }) => width))
  const glyphHeights = lines.map(({ ascent, descent }) => ascent + descent || fontSize * 0.7)
  return {
    width: Math.min(MAXIMUM_LABEL_SIDE, Math.ceil(textWidth + HORIZONTAL_MARGIN)),
    height: Math.min(MAXIMUM_LABEL_SIDE, Math.ceil(lineHeight * lines.length + VERTICAL_MARGIN)),
    glyphHeight: Math.max(1, ...glyphHeights),
  }
}

/** Height of a face's capitals, as a share of the font size; a drawing gives the height of its texts in capitals. */
const CAPITAL_HEIGHT = 0.716

/** How a drawing's text becomes a label: the factor between the heights of both, and which point stands at the text point. */
export function authoredTextOptions(
  text: string,
  fontSize: number,
  alignment: Pick<DimensionTextLayout, 'horizontalAlignment' | 'verticalAlignment'>,
): Required<Pick<LabelOptions, 'displayHeightScale' | 'centerX' | 'centerY'>> {
  const lineHeight = labelLineHeight(fontSize)
  const lineCount = labelLines(text, lineHeight).length
  const height = lineHeight * lineCount + VERTICAL_MARGIN
  const middleOfLine = (VERTICAL_MARGIN + lineHeight) / 2
  const capitals = CAPITAL_HEIGHT * fontSize
  const fromTop = [middleOfLine - capitals / 2, middleOfLine, middleOfLine + capitals / 2, height / 2]
  const fromBottom = [middleOfLine, middleOfLine - capitals / 2, 0]
  const heights = [...fromTop.map((distance) => height - distance), ...fromBottom]
  return {
    displayHeightScale: height / (capitals * lineCount),
    centerX: [0, 0.5, 1, 0][alignment.horizontalAlignment] ?? 0,
    centerY: (heights[alignment.verticalAlignment] ?? height / 2) / height,
  }
}

/** Texture pixels per label pixel: sharp on the screen, and within what a texture may measure. */
export function labelPixelRatio({ width, height }: LabelBox, devicePixelRatio: number): number {
  const largest = Math.min(
    MAXIMUM_TEXTURE_SIDE / Math.max(width, height),
    Math.sqrt(MAXIMUM_TEXTURE_AREA / (width * height)),
  )
  return Math.max(1, Math.min(MathUtils.clamp(devicePixelRatio || 1, 1, 3), largest))
}

/** White in their picture: the display gives them a colour that is seen on the background. */
export const isOnlyLetters = ({ background, textOutline }: LabelOptions) =>
  !background && textOutline === false

export interface LabelPaint {
  /** Fill behind the text; null without a background. */
  background: string | null
  text: string
  outline: string
  outlineWidth: number
}

export function labelPaint({ r, g, b, a }: ColorRecord, withBackground: boolean): LabelPaint {
  const alpha = MathUtils.clamp(a / 255, 0, 1)
  if (withBackground) {
    const ground = new Color().setRGB(r / 255, g / 255, b / 255, SRGBColorSpace)
    return {
      background: `rgba(${r},${g},${b},${Math.max(0.82, alpha)})`,
      text: contrastBetween(white, ground) < leastLetterContrast ? '#000000' : '#ffffff',
      outline: 'rgba(0,0,0,0.42)',
      outlineWidth: 2,
    }
  }
  const isDark = 0.299 * r + 0.587 * g + 0.114 * b < 128
  return {
    background: null,
    text: `rgba(${r},${g},${b},${Math.max(0.9, alpha)})`,
    outline: isDark ? 'rgba(255,255,255,0.94)' : 'rgba(0,0,0,0.82)',
    outlineWidth: 3,
  }
}

export type LabelSize = Pick<
  LabelMetrics,
  'singleLineHeight' | 'screenHeight' | 'worldHeight' | 'displayWorldHeight' | 'displayHeightScale'
> & { spriteWidth: number; spriteHeight: number }

/** The sprite's size: per unit of distance from the camera for labels of constant size on screen, else model units. */
export function labelSize(options: LabelOptions, lineCount: number, { width, height }: LabelBox): LabelSize {
  const onScreen = options.screenSpace !== false
  const authoredHeight = Math.max(options.worldHeight || 1, 0.001)
  const displayHeightScale = onScreen ? 1 : MathUtils.clamp(options.displayHeightScale || 1, 0.5, 2)
  const singleLineHeight = onScreen
    ? MathUtils.clamp((options.pixelHeight || 22) / 1000, 0.012, 0.096)
    : authoredHeight * displayHeightScale
  const spriteHeight = singleLineHeight * lineCount
  return {
    singleLineHeight,
    screenHeight: onScreen ? singleLineHeight : null,
    worldHeight: onScreen ? null : authoredHeight * lineCount,
    displayWorldHeight: onScreen ? null : spriteHeight,
    displayHeightScale,
    spriteWidth: (spriteHeight * width) / Math.max(height, 1),
    spriteHeight,
  }
}
