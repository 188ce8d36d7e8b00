/**
 * Every mode the page can be in, grouped by the tool that runs in it. To add a tool, add its record here; the type of the
 * table in `tool_modes.ts` then asks what leaving it must drop.
 */
export interface ToolRecord {
  readonly modes: readonly string[]
  /** The markup layer takes all pointer input. */
  readonly takesMarkupLayer: boolean
  /** Started from the output menu, whose button is marked while it runs. */
  readonly isOutput: boolean
  /** A snap that is shown stays when the tool starts. */
  readonly keepsSnap: boolean
  /** Takes measures, and shares the chosen label style with the others that do. */
  readonly measures?: true
}

const onView = { takesMarkupLayer: false, isOutput: false, keepsSnap: false }
const output = { takesMarkupLayer: true, isOutput: true, keepsSnap: false }
const outputWithSnap = { takesMarkupLayer: true, isOutput: true, keepsSnap: true }

export const toolRecords = {
  selecting: { modes: ['select', 'zoom-window', 'zoom-selected'], ...onView },
  unlocking: { modes: ['unlock-object'], ...onView },
  arrow: { modes: ['arrow'], ...output },
  markup: { modes: ['text', 'dot', 'leader'], ...outputWithSnap },
  pointMeasurement: { modes: ['point-coordinate', 'distance', 'angle'], ...outputWithSnap, measures: true },
  objectMeasurement: { modes: ['length', 'radius', 'area', 'face-angle'], ...output, measures: true },
  segmentLength: { modes: ['segment-length', 'joined-total-length'], ...output, measures: true },
  pointToPoint: { modes: ['move-point', 'copy-point'], ...output },
  duplicateEdge: { modes: ['duplicate-edge'], ...output },
  sectionDrawing: { modes: ['section-plane-draw'], ...outputWithSnap, isOutput: false },
  trimSplit: { modes: ['trim-curve', 'split-curve'], ...outputWithSnap },
  rotateOrient: { modes: ['rotate3d', 'orient3pt'], ...outputWithSnap },
  curveDrawing: {
    modes: [
      'add-point',
      'line-segment',
      'polyline',
      'rectangle',
      'circle',
      'arc',
      'control-curve',
      'interp-curve',
      'interp-on-surface',
    ],
    ...outputWithSnap,
  },
  /** One mode for each kind of surface: "surface-" and its key. */
  surface: { modes: [], ...outputWithSnap },
} as const satisfies Record<string, ToolRecord>

export type ToolName = keyof typeof toolRecords
export type ToolMode = (typeof toolRecords)[ToolName]['modes'][number] | `surface-${string}`

export type CurveDrawingMode = (typeof toolRecords)['curveDrawing']['modes'][number]

const toolByMode = new Map<string, ToolName>(
  Object.entries(toolRecords).flatMap(([name, { modes }]) => modes.map((mode) => [mode, name as ToolName])),
)

export function toolOfMode(mode: ToolMode): ToolName {
  return toolByMode.get(mode) ?? 'surface'
}

export function toolRecordOf(mode: ToolMode): ToolRecord {
  return toolRecords[toolOfMode(mode)]
}
