import type { AnnotationRecord, PointTuple } from '../../base/model/decoded_objects.ts'
import {
  dimensionChain,
  dimensionFamily,
  isDimensionKind,
  type NamedPoints,
} from '../core/annotation_points.ts'
import {
  appendAnnotationLines,
  dimensionDisplayNeedsCompletion,
  repairDetachedAnnotationAnchor,
  sanitizeDimensionDisplayLines,
  trimStrayEnds,
} from '../core/display_lines.ts'
import {
  appendDimensionArrows,
  appendDimensionGeometry,
  appendLeaderGeometry,
} from '../core/fallback_lines.ts'
import { type DisplayLines, takeDisplayLines, using } from '../reading/core_adapter.ts'
import type { CoreAnnotation, CoreDimensionStyle, ReadingCore } from '../reading/core_types.ts'
import { attempt } from './style.ts'

/** What an annotation is described and drawn from. */
export interface AnnotationSource {
  annotation: CoreAnnotation
  style: CoreDimensionStyle | null
  /** A dimension's. */
  points: NamedPoints | null
  /** A leader's corners in world coordinates, the one with the arrowhead first. */
  corners: PointTuple[]
  core: ReadingCore
}

const NO_LINES: DisplayLines = { lines: [], hasArcs: false }

/**
 * A copy of the record with the lines at its style's dimension scale: those that the core draws, as far as they can be
 * trusted, and what they leave out.
 */
export function drawAnnotation(described: AnnotationRecord, source: AnnotationSource): AnnotationRecord {
  const record = {
    ...described,
    displayLines: [],
    diagnostics: { ...described.diagnostics },
  } as AnnotationRecord
  const { kind, plane, style, diagnostics } = record
  const { points, corners } = source
  const family = dimensionFamily(kind)

  const { lines, hasArcs } = attempt(() => coreLines(record, source), NO_LINES)
  diagnostics.skippedUnsafeDisplayLines = appendAnnotationLines(record.displayLines, lines).skipped
  if (isDimensionKind(kind)) {
    record.displayLines = trimStrayEnds(record.displayLines, dimensionChain(family, points), style)
    diagnostics.skippedOutlierDisplayLines = sanitizeDimensionDisplayLines(record, points)
  }
  if (repairDetachedAnnotationAnchor(record)) {
    diagnostics.repairedDetachedAnchor = 1
    diagnostics.suppressedDetachedDisplayLines = record.displayLines.length
    record.displayLines = []
    return record
  }

  const target = { lines: record.displayLines, points, plane, style }
  if (kind === 'Leader') {
    diagnostics.generatedFallbackAndArrowLines = appendLeaderGeometry(target, corners)
  }
  if (family) {
    const isIncomplete =
      record.displayLines.length === 0 ||
      diagnostics.skippedUnsafeDisplayLines > 0 ||
      diagnostics.skippedOutlierDisplayLines !== 0 ||
      hasArcs ||
      dimensionDisplayNeedsCompletion(family, record, points)
    if (isIncomplete) {
      diagnostics.generatedFallbackAndArrowLines = appendDimensionGeometry(
        family,
        target,
        source.annotation.angle,
      )
    } else if (family !== 'ordinate') {
      diagnostics.generatedFallbackAndArrowLines = appendDimensionArrows(family, target)
    }
  }
  return record
}

/**
 * The core draws at dimension scale 1. A style whose lengths are scaled gives gaps and extensions the size that they have in
 * the model.
 */
function coreLines(
  { kind, style: given }: AnnotationRecord,
  { annotation, style, core }: AnnotationSource,
): DisplayLines {
  if (!style) {
    return kind === 'Centermark'
      ? using(new core.DimensionStyle(), (plain) => takeDisplayLines(annotation, plain))
      : NO_LINES
  }
  const scale = given?.dimensionScale ?? 1
  const scaled = scale === 1 ? null : annotation.getDimensionStyle(style)
  return using(scaled, () => {
    scaled?.scaleLengthValues(scale)
    return takeDisplayLines(annotation, scaled ?? style)
  })
}
