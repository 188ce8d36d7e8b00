import type { Camera } from 'three'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import { labelFontFamily, labelLineHeight } from '../base/markup/label_font.ts'
import { isAnnotationLabel, type MeasurementMark } from '../base/markup/markup_record.ts'
import {
  clampSizeLevel,
  decorationScale,
  fontSizeForLevel,
  markupFontSizePx,
} from '../base/markup/size_scale.ts'
import { pixelsPerUnitAt } from '../base/view/view_projection.ts'
import type { App, Module } from './app.ts'
import {
  boxesAlong,
  freePlace,
  grown,
  overlap,
  placeAside,
  placeBesideAnchor,
  placeBesideFigure,
  placeFarther,
  placeOnAnchor,
  wouldCover,
} from './core/label_placement.ts'
import {
  type LabelSizePolicy,
  labelCapsuleMetrics,
  labelFontSizeForHeight,
  labelWorldHeightFor,
  normalizeLabelSizePolicy,
  scaleCapsuleMetrics,
} from './core/label_size.ts'
import type {
  CapsuleMetrics,
  LabelBox,
  LabelForm,
  LabelPlacement,
  LabelSurface,
  LabelTextMetrics,
  LabelToPlace,
  MeasurementSizeFields,
  RestingLabels,
} from './records.ts'

/** Texts smaller than a pixel are measured at this size: they would lose too much by rounding. */
const measuringSizeOfTinyTexts = 14

const mostMeasuredTexts = 2000

/** The smallest font that a label without room is given, in CSS pixels. */
const smallestFittingFontSize = 7

/** This much of a line must stand out on both sides of its label, in CSS pixels, or the label makes way. */
const seenEndPx = 12
const figureGapPx = 10

const mostNeighbours = 24

/** Lines that numbers keep off are looked at in pieces of this length, in CSS pixels. */
const lineStepPx = 8

/** Across the dot that stands for a label without room, in CSS pixels. */
const foldedSizePx = 9

const capsuleScalePolicy: Partial<LabelSizePolicy> = {
  maximumFontSizePx: 19,
  minimumScale: 0.42,
  maximumScale: 1.06,
}

const coordinateCapsuleScalePolicy: Partial<LabelSizePolicy> = {
  maximumFontSizePx: 17,
  minimumScale: 0.5,
  maximumScale: 1.12,
}

/** What a small label keeps in full size; radius labels also keep their leader. */
const unscaledMetrics: readonly (keyof CapsuleMetrics)[] = ['cameraScale', 'selectionGapPx']
const leaderMetrics: readonly (keyof CapsuleMetrics)[] = ['gapPx', 'leaderStrokeWidthPx', 'anchorRadiusPx']

/** How large the labels of measurements are drawn, and where. What they say is not decided here. */
export function createLabelLayout({ ui, views, measure, shell }: App) {
  let measuringContext: CanvasRenderingContext2D | undefined
  /** Labels are measured in every frame, and hardly ever change. */
  const measuredTexts = new Map<string, LabelTextMetrics>()

  function measureLabelText(
    text: string | readonly string[],
    fontSize: number,
    fontWeight = 800,
  ): LabelTextMetrics {
    const lines = typeof text === 'string' ? text.split('\n') : text
    const key = [fontWeight, fontSize, ...lines].join('\n')
    const known = measuredTexts.get(key)
    if (known) return known
    if (measuredTexts.size >= mostMeasuredTexts) measuredTexts.clear()
    const measured = measureLines(lines, fontSize, fontWeight)
    measuredTexts.set(key, measured)
    return measured
  }

  function measureLines(lines: readonly string[], fontSize: number, fontWeight: number): LabelTextMetrics {
    measuringContext ??= createMeasuringContext()
    const context = measuringContext
    const measuringSize = fontSize < 1 ? measuringSizeOfTinyTexts : fontSize
    context.font = `${fontWeight} ${measuringSize}px ${labelFontFamily}`
    const sizes = lines.map((line) => context.measureText(line))
    const largest = (values: number[]) => (Math.max(0, ...values) * fontSize) / measuringSize
    const lineHeight = fontSize * labelLineHeight
    return {
      width: largest(sizes.map(({ width }) => width)),
      ascent: largest(sizes.map(({ actualBoundingBoxAscent }) => actualBoundingBoxAscent)),
      descent:
        largest(sizes.map(({ actualBoundingBoxDescent }) => actualBoundingBoxDescent)) +
        (lines.length - 1) * lineHeight,
      lineHeight,
      lineCount: lines.length,
    }
  }

  /** The larger the user made a label, the larger it may be drawn. Too small to be read is only what the user made so. */
  function fontLimitsOf(mark: MeasurementMark): LabelSizePolicy {
    const capsulePolicy = mark.kind === 'point-coordinate' ? coordinateCapsuleScalePolicy : capsuleScalePolicy
    const policy = normalizeLabelSizePolicy(isAnnotationLabel(mark) ? capsulePolicy : {})
    if (!Number.isFinite(mark.sizeLevel)) return policy
    const chosen = markupFontSizePx(mark)
    return {
      ...policy,
      minimumFontSizePx: Math.min(policy.minimumFontSizePx, chosen),
      maximumFontSizePx: Math.max(policy.maximumFontSizePx * decorationScale(mark), 1.1 * chosen),
    }
  }

  function measurementSizeFields(mark: MeasurementMark, level: number): MeasurementSizeFields {
    const sizeLevel = clampSizeLevel(level)
    const fontSize = fontSizeForLevel(sizeLevel)
    const context = views.activeInteractionContext()
    const anchor = measure.measurementLabelAnchor(mark)
    const surface = context && wholeView(context)
    const labelWorldHeight =
      surface && anchor && worldHeightAt(anchor, surface, { ...mark, sizeLevel, fontSize })
    return { sizeLevel, fontSize, labelWorldHeight, labelWorldHeightFontSize: fontSize }
  }

  /** What the label takes up of the model when it is drawn in the size that the user chose. */
  function worldHeightAt(anchor: Point3, surface: LabelSurface, mark: MeasurementMark): number | null {
    const pixelsPerUnit = usualPixelsPerUnit(anchor, surface)
    return pixelsPerUnit && labelWorldHeightFor(markupFontSizePx(mark), pixelsPerUnit, fontLimitsOf(mark))
  }

  /** A mark that has no size in the model yet gets it here, from the first view that draws it. */
  function measurementFontSize(mark: MeasurementMark, anchor: Point3, surface: LabelSurface): number {
    const fontSize = markupFontSizePx(mark)
    if (!mark.labelWorldHeight) {
      mark.labelWorldHeight = worldHeightAt(anchor, surface, mark)
      mark.labelWorldHeightFontSize = fontSize
    }
    const pixelsPerUnit = usualPixelsPerUnit(anchor, surface)
    const takenFor = mark.labelWorldHeightFontSize || mark.fontSize || fontSize
    const heightPx =
      mark.labelWorldHeight && pixelsPerUnit && (mark.labelWorldHeight * pixelsPerUnit * fontSize) / takenFor
    return labelFontSizeForHeight(fontSize, heightPx, fontLimitsOf(mark))
  }

  function measurementCapsuleMetrics(
    mark: MeasurementMark,
    drawnFontSize: number,
    { outputScale, ...metrics }: Partial<CapsuleMetrics> & { outputScale?: number } = {},
  ): CapsuleMetrics {
    const fontSizes = { base: markupFontSizePx(mark), drawn: drawnFontSize, outputScale }
    return scaleCapsuleMetrics(
      labelCapsuleMetrics(fontSizes, metrics, fontLimitsOf(mark)),
      decorationScale(mark),
      mark.kind === 'radius' ? [...unscaledMetrics, ...leaderMetrics] : unscaledMetrics,
    )
  }

  /** Where the step guide lies on the markup layer; a box without a size when it is hidden. */
  function stepGuideArea(): LabelBox {
    const layer = ui.markupLayer.getBoundingClientRect()
    const { left, top, right, bottom } = ui.drawingGuide.getBoundingClientRect()
    return {
      left: left - layer.left,
      top: top - layer.top,
      right: right - layer.left,
      bottom: bottom - layer.top,
    }
  }

  /** Reads the page's layout: call it once for all labels of a drawing. */
  function labelSafeArea(pixelScale = 1): LabelBox {
    const layer = ui.markupLayer.getBoundingClientRect()
    const topbar = document.querySelector('.topbar')?.getBoundingClientRect()
    const toolbar = ui.toolbar.getBoundingClientRect()
    const top = Math.max(shell.safeAreaInsetPx('top'), topbar?.height ? topbar.bottom - layer.top : 0)
    const bottom = Math.max(shell.safeAreaInsetPx('bottom'), toolbar.height ? layer.bottom - toolbar.top : 0)
    return {
      left: pixelScale * shell.safeAreaInsetPx('left'),
      top: pixelScale * top,
      right: pixelScale * (layer.width - shell.safeAreaInsetPx('right')),
      bottom: pixelScale * (layer.height - bottom),
    }
  }

  /**
   * Labels with room around them say everything. Where they would cover each other they say only the number, and the later ones
   * make way; what finds no place even so is folded up.
   */
  function placeLabels(labels: readonly LabelToPlace[], surface: LabelSurface): LabelPlacement[] {
    const inFull = labels.map((label) => homeOf(label, 'full', surface))
    const isSettled = labels.map((label, index) => {
      if (label.isSelected || keptPlace(label, surface) !== undefined) return true
      const obstacles = [...surface.taken, ...(linesBeside(inFull[index]!, label, labels, surface) ?? [])]
      return !coversOthers(inFull[index]!, inFull, obstacles)
    })
    const homes = labels.map((label, index) =>
      isSettled[index] ? inFull[index]! : homeOf(label, 'short', surface),
    )
    const taken = [
      ...surface.taken,
      ...homes.flatMap(({ placement, smallFigure }, index) => [
        ...(isSettled[index] ? [withSpace(placement)] : []),
        ...(smallFigure ? [smallFigure] : []),
      ]),
    ]
    const placed = homes.map((home, index) => {
      if (isSettled[index]) return home.placement
      const others = taken.filter((box) => box !== home.smallFigure)
      const lines = linesBeside(home, labels[index]!, labels, surface)
      const place =
        placeFree(home, lines ? [...taken, ...lines] : taken) ??
        (lines && placeLedBack(home, [...others, ...lines])) ??
        placeFolded(labels[index]!, others, surface)
      taken.push(withSpace(place))
      return place
    })
    if (surface.resting) keepPlaces(surface.resting, labels, placed)
    return placed
  }

  function placeFolded(label: LabelToPlace, taken: readonly LabelBox[], surface: LabelSurface) {
    const home = homeOf(label, 'folded', surface)
    return placeFree(home, taken) ?? home.placement
  }

  /** Where a label would lie if there were no others. */
  function homeOf(label: LabelToPlace, wantedForm: LabelForm, surface: LabelSurface): LabelHome {
    const { safe, pixelScale } = surface
    const { fontSize, fontWeight, metrics, anchor, figure } = label
    const kept = keptPlace(label, surface)
    const form = kept?.form ?? wantedForm
    const isFolded = form === 'folded'
    const lines = isFolded ? [] : form === 'short' ? label.shortLines : label.lines
    const { width, ascent, descent, lineHeight } = measureLabelText(lines, fontSize, fontWeight)
    const margin = metrics.edgePaddingPx + metrics.textStrokeWidthPx / 2
    const room = {
      width: isFolded ? foldedSizePx * pixelScale : width + 2 * metrics.paddingX,
      height: isFolded ? foldedSizePx * pixelScale : ascent + descent + 2 * metrics.paddingY,
      anchor,
      safe: grown(safe, -margin, -margin),
      smallestScale: Math.min(1, (smallestFittingFontSize * pixelScale) / fontSize),
    }
    const besideFigure =
      kept?.besideFigure ?? (!isFolded && figure !== null && wouldCover(room, figure, seenEndPx * pixelScale))
    const isOnAnchor = label.centered || isFolded
    const gap = besideFigure ? figureGapPx * pixelScale : isOnAnchor ? 0 : metrics.gapPx
    const { scale, ...box } = kept
      ? placeAside(room, kept)
      : besideFigure
        ? placeBesideFigure(room, figure!, gap)
        : isOnAnchor
          ? placeOnAnchor(room)
          : placeBesideAnchor(room, gap)
    return {
      placement: {
        ...box,
        besideFigure,
        isLedBack: kept?.isLedBack ?? false,
        form,
        lines,
        textX: box.left + metrics.paddingX * scale,
        baseline: box.top + (metrics.paddingY + ascent) * scale,
        lineHeight: lineHeight * scale,
        fontSize: fontSize * scale,
        fontWeight,
        metrics: scaleCapsuleMetrics(metrics, scale),
      },
      safe: room.safe,
      reach: reachOf(box, besideFigure || isOnAnchor ? figure : null, anchor, gap),
      smallFigure: besideFigure ? grown(figure!, pixelScale, pixelScale) : null,
    }
  }

  return {
    measureLabelText,
    measurementSizeFields,
    measurementFontSize,
    measurementCapsuleMetrics,
    labelSafeArea,
    stepGuideArea,
    placeLabels,
  } satisfies Module
}

interface LabelHome {
  readonly placement: LabelPlacement
  readonly safe: LabelBox
  /** Where the middle of the label may lie when it makes way. */
  readonly reach: LabelBox
  /** What a label would cover completely, with the line's width. */
  readonly smallFigure: LabelBox | null
}

/** Two numbers without a capsule that touch would be read as one. */
const withSpace = (label: LabelPlacement): LabelBox =>
  label.metrics.paddingX === 0 ? grown(label, label.fontSize / 2, 0) : label

function coversOthers(home: LabelHome, homes: readonly LabelHome[], taken: readonly LabelBox[]): boolean {
  const { placement } = home
  const isCoveredIn = (other: LabelHome) =>
    other !== home &&
    (overlap(placement, withSpace(other.placement)) ||
      (other.smallFigure && overlap(placement, other.smallFigure)))
  return taken.some((box) => overlap(placement, box)) || homes.some(isCoveredIn)
}

/**
 * A number beside its line must not lie on the line of another measurement, or it would be read as that one's. Those are only the
 * lines nearby. Null among so many that there is no room anyway.
 */
function linesBeside(
  { placement, smallFigure }: LabelHome,
  label: LabelToPlace,
  labels: readonly LabelToPlace[],
  { pixelScale }: LabelSurface,
): LabelBox[] | null {
  if (!smallFigure) return []
  const height = placement.bottom - placement.top
  const around = grown(smallFigure, placement.right - placement.left + 5 * height, 6 * height)
  const boxes: LabelBox[] = []
  let neighbours = 0
  for (const { figure, paths } of labels) {
    if (!figure || figure === label.figure || !overlap(grown(figure, 1, 1), around)) continue
    if (++neighbours > mostNeighbours) return null
    for (const path of paths) boxes.push(...boxesAlong(path, lineStepPx * pixelScale))
  }
  return boxes
}

function placeFree({ placement, safe, reach }: LabelHome, taken: readonly LabelBox[]): LabelPlacement | null {
  const place = freePlace(placement, taken, safe, reach)
  return place && movedTo(placement, place)
}

function placeLedBack(
  { placement, safe, smallFigure }: LabelHome,
  taken: readonly LabelBox[],
): LabelPlacement | null {
  const place = smallFigure && placeFarther(placement, smallFigure, taken, safe)
  return place && { ...movedTo(placement, place), isLedBack: true }
}

function movedTo(placement: LabelPlacement, place: LabelBox): LabelPlacement {
  const { textX, baseline, left, top } = placement
  return { ...placement, ...place, textX: textX + place.left - left, baseline: baseline + place.top - top }
}

/** Until a moving view rests its labels keep their places. */
const keptPlace = ({ id }: LabelToPlace, { resting }: LabelSurface) =>
  resting?.isMoving ? resting.places.get(id) : undefined

function keepPlaces(
  { isMoving, places }: RestingLabels,
  labels: readonly LabelToPlace[],
  placed: readonly LabelPlacement[],
) {
  for (const [index, { id, anchor }] of labels.entries()) {
    if (isMoving && places.has(id)) continue
    const { left, top, right, bottom, besideFigure, isLedBack, form } = placed[index]!
    const [x, y] = [(left + right) / 2 - anchor.x, (top + bottom) / 2 - anchor.y]
    places.set(id, { x, y, besideFigure, isLedBack, form })
  }
}

/** On what the label measures, or beside it, but not beside its neighbour. Without a figure, around the anchor. */
function reachOf(home: LabelBox, figure: LabelBox | null, { x, y }: ScreenPoint, gap: number): LabelBox {
  const [halfWidth, halfHeight] = [(home.right - home.left) / 2, (home.bottom - home.top) / 2]
  if (!figure) return grown({ left: x, top: y, right: x, bottom: y }, halfWidth + gap, 3 * halfHeight + gap)
  if (gap === 0) return grown(figure, halfHeight, halfHeight)
  const isToTheSide = home.left >= figure.right || home.right <= figure.left
  return isToTheSide
    ? grown(figure, halfWidth + gap, (figure.top - figure.bottom) / 4)
    : grown(figure, (figure.left - figure.right) / 4, halfHeight + gap)
}

/** Without the page's language the browser may choose another font than it draws with. */
function createMeasuringContext(): CanvasRenderingContext2D {
  const canvas = document.createElement('canvas')
  canvas.lang = document.documentElement.lang
  return canvas.getContext('2d')!
}

/** The shorter side of the free part of a view on a phone held upright, in CSS pixels. */
const usualRoom = 400

/**
 * How large a model unit would be there. On a phone on its side, and in one of four views, the framed model is smaller; its labels
 * are not.
 */
function usualPixelsPerUnit(anchor: Point3, { safe, pixelScale, ...view }: LabelSurface): number | null {
  const pixels = pixelsPerUnitAt(anchor, view)
  const room = Math.min(safe.right - safe.left, safe.bottom - safe.top)
  return pixels && (pixels * usualRoom) / Math.max(room, pixelScale)
}

function wholeView({ camera, rect }: { readonly camera: Camera; readonly rect: DOMRect }): LabelSurface {
  const { width, height } = rect
  const safe = { left: 0, top: 0, right: width, bottom: height }
  return { camera, width, height, pixelScale: 1, safe, taken: [] }
}
