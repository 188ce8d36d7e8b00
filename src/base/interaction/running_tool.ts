import type { Vector3 } from 'three'
import type { Point3 } from '../geometry/points.ts'
import { axisAlignedViews } from '../view/view_keys.ts'
import type { PointerRecord } from './pointer_samples.ts'

/** The modes in which no tool runs: the taps select, or a drag frames a part of the view. */
export type SelectingMode = 'select' | 'zoom-selected' | 'zoom-window'

/**
 * What the page asks of the tool that runs. The tool's own module makes it when the tool starts, together with whatever else
 * the tool holds while it runs; all of it goes when the tool ends, however that happens.
 */
export interface RunningTool {
  /** Its name. The button that carries it looks pressed. */
  readonly mode: string
  /** Where its button stands, if not in the output menu: the menu of a running tool is marked, too. */
  readonly menu?: 'select' | 'view'
  /** It changes the places of selected objects at its end; nothing else may move them until then. */
  readonly movesSelection?: true

  /** Hears of every finger that comes down on the view, long before it is known whether it will be a tap. */
  takePress?(press: PointerRecord): void
  /** Takes a tap, also one that it can't use: it then says so. The guide and the points are shown anew afterwards. */
  takeTap(tap: PointerRecord): void
  /** While the finger is still in its place, the point is shown that a tap would snap to. */
  readonly previewsSnap?: boolean
  /**
   * What its points are the ends or the sides of. A tap may show that those before it meant other points, which the tool then has
   * to take over.
   */
  readonly measures?: 'distance' | 'angle'
  /** What a finger does that leaves its place, if it doesn't move the view. "stroke": it draws an arrow. */
  readonly drag?: 'stroke' | 'nothing'
  /** The canvas keeps the fingers, as while selecting. Under all other tools the markup layer has them. */
  readonly onCanvas?: true

  /** World points that were taken; they are drawn with their numbers. */
  readonly points?: readonly (Vector3 | Point3)[]
  /** Its points are the corners of a panel: once three are known, a place beside the model lies in their plane. */
  readonly makesPanel?: true
  /** The start of a line that the next tap may close: it catches the finger as a corner of the model does. */
  startToClose?(): Vector3 | null
  /** Fills the step guide for the next tap. */
  showGuide?(): void
  /** Takes back what the last tap gave. The guide and the points are shown anew afterwards. */
  undoStep?(): void
  /** The user says that it is enough. */
  finish?(): void
  /** The user gives up: ends the tool and says what is left of its work. */
  cancel(): void
  /**
   * A finger was taken away, the page lost the focus, the views change or another file comes. For a tool that should not
   * outlast that; others go on.
   */
  interrupt?(): void
  /** Called when the tool ends, whoever ends it: lets go of what would stay behind. */
  drop?(): void
}

/** The running tool as the module made it that asks; null while another module's tool runs. */
export function ownTool<Own extends RunningTool>(
  running: RunningTool | null,
  isOwn: (mode: string) => boolean,
): Own | null {
  return running && isOwn(running.mode) ? (running as Own) : null
}

/** True for a tool whose taps land on the markup layer, which it shares with the view's controls. */
export function isPickTool(tool: RunningTool | null): boolean {
  return tool !== null && !tool.onCanvas
}

/** True for the pick tools that leave one-finger drags to the view. */
export function allowsNavigationWhilePicking(tool: RunningTool | null): boolean {
  return isPickTool(tool) && !tool!.drag
}

/** What one finger does in a view while the tool picks. */
export function pickToolNavigationMode(tool: RunningTool | null, view = 'iso'): 'pan' | 'rotate' | 'none' {
  if (!allowsNavigationWhilePicking(tool)) return 'none'
  // Turning a view that looks along an axis would lose the drawing's plane.
  return axisAlignedViews.has(view) ? 'pan' : 'rotate'
}
