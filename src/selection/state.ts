import type { Object3D } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { type SnapType, snapTypes } from '../base/view/snap_types.ts'
import type { SelectionItem } from '../shell/records.ts'
import { type SelectionCategory, selectionFilterLabels } from './core/categories.ts'
import type { RectangleGesture, SnapResult } from './records.ts'

/** This folder's slice of the session state. */
export interface SelectionState {
  previousSelection: { owner: Object3D; kind: string; items: SelectionItem[] } | null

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

  /** The rectangle that a finger draws right now. */
  rectangleGesture: RectangleGesture | null
}

export function createSelectionState(): SelectionState {
  return {
    previousSelection: null,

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

    rectangleGesture: null,
  }
}
