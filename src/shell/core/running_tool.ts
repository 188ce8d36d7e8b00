import type { Vector3 } from 'three'
import type { Point3 } from '../../measure/records.ts'
import type { PointerRecord } from '../../selection/records.ts'
import type { ToolMode } from './tool_mode_sets.ts'

/**
 * What the page asks of the tool that runs. The tool's own module makes it when the tool starts, together with whatever else
 * the tool holds while it runs; all of it goes when the tool ends, however that happens.
 */
export interface RunningTool {
  /** Its name. The button that carries it looks pressed. */
  readonly mode: ToolMode
  /** Takes a tap, also one that it can't use: it then says so. The guide and the points are shown anew afterwards. */
  takeTap(tap: PointerRecord): void
  /** While the finger is still in its place, the point is shown that a tap would snap to. */
  readonly previewsSnap?: true
  /** World points that were taken; they are drawn with their numbers. */
  readonly points?: readonly (Vector3 | Point3)[]
  /** Fills the step guide for the next tap. */
  showGuide(): void
  /** Takes back what the last tap gave. The guide and the points are shown anew afterwards. */
  undoStep?(): void
  /** The user says that it is enough. */
  finish?(): void
  /** The user gives up: ends the tool and says what is left of its work. */
  cancel(): void
  /** Lets go of what would stay behind when the tool ends, whoever ends it. */
  drop?(): void
}

/** The running tool as the module made it that asks; null while another module's tool runs. */
export function ownTool<Own extends RunningTool>(
  running: RunningTool | null,
  isOwn: (mode: string) => boolean,
): Own | null {
  return running && isOwn(running.mode) ? (running as Own) : null
}
