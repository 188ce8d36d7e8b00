import type { Object3D } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { type SnapType, snapTypes } from '../base/view/snap_types.ts'
import type { FieldComponentRecord } from '../field/records.ts'
import { type SelectionCategory, selectionFilterLabels } from './core/categories.ts'
import type { RectangleGesture, SelectionItem, SelectionTransition, SnapResult } from './records.ts'

/** This subsystem's slice of the session state. */
export interface SelectionState {
  /** In the order in which they were selected. */
  selectionItems: SelectionItem[]
  /** Root of the first item. */
  primarySelectedObject: Object3D | null
  /** Every highlighted object: the members of all items. */
  selectedMembers: Set<Object3D>
  /** The roots of several items or of a group; empty for a single plain object. */
  selectionRoots: Object3D[]
  /** How the selection was made; empty for a single plain object. */
  selectionKind: string
  selectionDisplayName: string
  /** The panel-number component record of a single item. */
  selectedComponentRecord: FieldComponentRecord | null
  previousSelection: { owner: Object3D; kind: string; items: SelectionItem[] } | null
  /** The selection change that runs right now. */
  selectionTransition: SelectionTransition | null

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
  /** 0 when no long press is pending. */
  longPressTimer: number
  /** The long press of the current press has fired: its release is no tap. */
  longPressFired: boolean
}

export function createSelectionState(): SelectionState {
  return {
    selectionItems: [],
    primarySelectedObject: null,
    selectedMembers: new Set(),
    selectionRoots: [],
    selectionKind: '',
    selectionDisplayName: '',
    selectedComponentRecord: null,
    previousSelection: null,
    selectionTransition: null,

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
    longPressTimer: 0,
    longPressFired: false,
  }
}
