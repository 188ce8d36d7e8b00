import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { MarkupDrag, MarkupStroke } from './records.ts'

/** This folder's slice of the session state. */
export interface MarkListState {
  /** The session's markups, measurements among them. */
  markupRecords: MarkupRecord[]
  /** The primary selected markup; empty when none. */
  selectedMarkupId: string
  selectedMarkupIds: Set<string>
  /** The markup being dragged in "select". */
  markupDrag: MarkupDrag | null
  /** The arrow or screen leader being drawn. */
  markupStrokeDraft: MarkupStroke | null

  /** The text dialog: where a new markup goes, or which one is edited. */
  markupDialogPoint: Partial<MarkupRecord> | null
}

export function createMarkListState(): MarkListState {
  return {
    markupRecords: [],
    selectedMarkupId: '',
    selectedMarkupIds: new Set(),
    markupDrag: null,
    markupStrokeDraft: null,
    markupDialogPoint: null,
  }
}
