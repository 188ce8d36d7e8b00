import { millimetersPerUnitCode } from '../../base/geometry/units.ts'
import type { BrepMeshOptions } from '../brep/face_tools.ts'

/** How far a mesh may stand off its surface: in millimetres, and as a share of the face's diagonal. */
const TOLERANCES: Record<string, [millimeters: number, relative: number]> = {
  performance: [1, 0.004],
  balanced: [0.5, 0.002],
  high: [0.2, 0.001],
  ultra: [0.05, 0.0005],
}

/** Units that aren't known count as millimetres. */
export function faceMeshOptions(
  displayQuality: string,
  unitCode: number,
  absoluteTolerance: number,
): BrepMeshOptions {
  const [millimeters, relativeTolerance] = TOLERANCES[displayQuality] ?? TOLERANCES['balanced']!
  const scale = millimetersPerUnitCode(unitCode) ?? 1
  const displayTolerance = millimeters / scale
  const tolerance = Math.max(1e-6 / scale, Math.min(absoluteTolerance || 0, displayTolerance * 0.1))
  return { displayTolerance, relativeTolerance, tolerance }
}
