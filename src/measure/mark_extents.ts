import { Vector3 } from 'three'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { decorationScale, fontSizeForLevel, markupFontSizePx } from '../base/markup/size_scale.ts'
import type { MarkFocus } from '../navigation/records.ts'
import type { App } from './app.ts'
import type { LabelWorldSize, MarkExtent } from './core/mark_extent.ts'
import { measurementBounds, measurementFramingPoints } from './core/mark_extent.ts'

/** Stands for the height of a label that has no size in the model yet, and for the room around a single point. */
const referenceHeightMillimeters = 50

/** The selected measurement marks, and how much room they take in the model. */
export function createMarkExtents({ measure, markList, opened }: App): MarkFocus {
  /** In model units. */
  function referenceHeight(): number {
    const unit = opened.millimetersPerModelUnit()
    return unit ? referenceHeightMillimeters / unit : 1
  }

  function markExtents(marks: readonly MeasurementMark[]): MarkExtent[] {
    return marks.flatMap((mark) => {
      try {
        return [markExtent(mark)]
      } catch (error) {
        // One damaged mark must not keep the others out of view.
        console.error('A measurement mark has no place', mark.id, error)
        return []
      }
    })
  }

  function markExtent(mark: MeasurementMark): MarkExtent {
    const points = [measure.resolveMeasurementPoints(mark), ...measure.measurementPaths(mark)].flat()
    const anchor = measure.measurementLabelAnchor(mark)
    return {
      points: points.map((point) => new Vector3(...point)).filter(isFinitePlace),
      anchor: anchor && isFinitePlace(new Vector3(...anchor)) ? new Vector3(...anchor) : null,
      label: labelWorldSize(mark),
    }
  }

  function labelWorldSize(mark: MeasurementMark): LabelWorldSize {
    const fontSize = markupFontSizePx(mark)
    const spec = measure.measurementLabelSpec(mark)
    const text = measure.measureLabelText(spec.lines, fontSize, spec.fontWeight)
    const isPointer = spec.figure === 'pointer'
    const { paddingX, paddingY, gapPx } = spec
    const capsule = measure.measurementCapsuleMetrics(mark, fontSize, { paddingX, paddingY, gapPx })
    const scale = decorationScale(mark)

    const sidePadding = spec.capsule ? capsule.paddingX : isPointer ? 4 * scale : 0
    const gap = spec.capsule ? capsule.gapPx : isPointer ? gapPx : gapPx * scale
    const border = Math.max(capsule.capsuleBorderWidthPx, 2 * scale)
    const width = text.width + 2 * sidePadding + border
    const height = text.ascent + text.descent + 2 * (spec.capsule ? capsule.paddingY : 0) + border
    const worldPerPixel = labelWorldHeight(mark, fontSize) / fontSize
    return {
      widthWorld: worldPerPixel * (width + gap),
      heightWorld: worldPerPixel * (height + gap),
      inkWidthWorld: worldPerPixel * width,
      inkHeightWorld: worldPerPixel * height,
      gapWorld: worldPerPixel * gap,
      centered: spec.centered,
    }
  }

  /** Height of the label's letters in model units. A mark stores it for the font size that it had at the time. */
  function labelWorldHeight(mark: MeasurementMark, fontSize: number): number {
    const { labelWorldHeight, labelWorldHeightFontSize } = mark
    if (!labelWorldHeight) return (referenceHeight() * fontSize) / fontSizeForLevel(30)
    return (labelWorldHeight * fontSize) / (labelWorldHeightFontSize || mark.fontSize || fontSize)
  }

  return {
    areSelected: () => markList.selectedMeasurements().length > 0,
    bounds: () => measurementBounds(markExtents(markList.selectedMeasurements()), referenceHeight()),
    framingPoints: (right: Vector3, upward: Vector3) =>
      measurementFramingPoints(
        markExtents(markList.selectedMeasurements()),
        right,
        upward,
        referenceHeight(),
      ),
  }
}

const isFinitePlace = (point: Vector3) => point.toArray().every(Number.isFinite)
