import type { Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { type SnapType, snapTypes } from '../base/view/snap_types.ts'
import { type SelectionCategory, selectionFilterLabels } from './core/categories.ts'
import type { RectangleGesture, SnapResult, WorkplanePickMode } from './records.ts'

/** A command that waits until enough objects are selected. */
export interface PendingCommand {
  /** The command's name for the user. */
  readonly label: string
  /** Runs once the selection qualifies, and reads the selection itself. */
  readonly execute: () => void
  /** Where it is more than one, the user says when it is enough. */
  readonly minimum: number
  readonly isReady: () => boolean
  readonly notReadyMessage: string
  /** Its button stands in the select menu; else in the output menu. */
  readonly inSelectMenu: boolean
}

/** This folder's slice of the session state. */
export interface SelectionState {
  previousSelection: { owner: Object3D; kind: string; items: SelectionItem[] } | null

  pendingCommand: PendingCommand | null

  /** The last pick found objects but refused all of them, and said why. */
  pickRejectionNotified: boolean
  /** Taps only add, and a tap on nothing keeps the selection. */
  continuousAddSelection: boolean
  selectionFilter: { enabled: boolean; types: Set<SelectionCategory> }

  objectSnapSettings: { enabled: boolean; types: Set<SnapType> }
  /** The shown snap. Drop it with `dropSnapPreview`. */
  currentSnap: SnapResult | null
  /** The pointer that waits for the next preview frame, and that frame's handle (0 when none). */
  pendingSnapPointer: PointerRecord | null
  snapFrameRequest: number

  /** What taps choose a workplane by; empty while none is being picked. */
  workplanePickMode: WorkplanePickMode
  workplanePickPoints: readonly Point3[]

  /** The rectangle that a finger draws right now. */
  rectangleGesture: RectangleGesture | null
}

export function createSelectionState(): SelectionState {
  return {
    previousSelection: null,

    pendingCommand: null,

    pickRejectionNotified: false,
    continuousAddSelection: false,
    selectionFilter: {
      enabled: false,
      types: new Set(Object.keys(selectionFilterLabels) as SelectionCategory[]),
    },

    objectSnapSettings: {
      enabled: true,
      types: new Set(Object.keys(snapTypes) as SnapType[]),
    },
    currentSnap: null,
    pendingSnapPointer: null,
    snapFrameRequest: 0,

    workplanePickMode: '',
    workplanePickPoints: [],

    rectangleGesture: null,
  }
}
