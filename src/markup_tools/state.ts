import { Group } from 'three'
import type { MarkupType } from '../base/markup/markup_record.ts'

/** This folder's slice of the session state. */
export interface MarkupToolsState {
  /** The markup whose place is being chosen in the dialogs. */
  pendingMarkupKind: '' | 'text' | 'dot' | 'leader'
  markupAnchorReturnFocus: HTMLElement | null
  markupDialogEditId: string
  markupDialogType: MarkupType

  /** Plane-anchored texts and dots, in the scene since start-up. */
  readonly planarMarkupGroup: Group
}

export function createMarkupToolsState(): MarkupToolsState {
  return {
    pendingMarkupKind: '',
    markupAnchorReturnFocus: null,
    markupDialogEditId: '',
    markupDialogType: 'text',
    planarMarkupGroup: new Group(),
  }
}
