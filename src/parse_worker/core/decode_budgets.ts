import type { DecodeStatistics } from '../../base/model/decoded_document.ts'

/** How the size of a document changes the way it is decoded. */

/** Source objects per chunk; a request without a usable number gets 512. */
export function clampChunkSize(requested: number | undefined): number {
  return Math.min(2048, Math.max(64, Math.floor(Number(requested) || 512)))
}

/**
 * Reading objects where they stand is quicker; giving them away one by one keeps the memory lower. Quick wins for
 * documents that are small beside their number of objects.
 */
export function retainsObjects(displayQuality: string, objectCount: number, byteLength: number): boolean {
  if (objectCount >= 50000) return displayQuality === 'performance' && byteLength <= 256 * 1048576
  return objectCount >= 5000 && byteLength <= 32 * 1048576
}

/** Curves inside blocks that an extremely large document converts at most; the others are left out evenly. */
const DEFINITION_CURVE_BUDGET = 4096
const EXTREME_OBJECT_COUNT = 100000

export interface DefinitionCurveBudget {
  readonly applied: boolean
  /** Counts a curve that belongs to a block, and tells whether it is left out. */
  skipsNext(): boolean
  statistics(): Pick<
    DecodeStatistics,
    | 'curveObjectsSeen'
    | 'skippedCurves'
    | 'skippedHiddenLayerCurves'
    | 'skippedInstanceDefinitionCurves'
    | 'extremeDefinitionCurveBudgetApplied'
  >
}

export function createDefinitionCurveBudget(
  displayQuality: string,
  objectCount: number,
): DefinitionCurveBudget {
  const applied = displayQuality === 'performance' && objectCount >= EXTREME_OBJECT_COUNT
  const stride = Math.ceil(objectCount / DEFINITION_CURVE_BUDGET)
  let seen = 0
  let skipped = 0
  return {
    applied,
    skipsNext() {
      if (!applied || ++seen % stride === 0) return false
      skipped++
      return true
    },
    statistics: () => ({
      curveObjectsSeen: seen,
      skippedCurves: skipped,
      skippedHiddenLayerCurves: 0,
      skippedInstanceDefinitionCurves: skipped,
      extremeDefinitionCurveBudgetApplied: applied,
    }),
  }
}
