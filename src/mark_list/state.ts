import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { MarkupStroke } from './records.ts'

/** This folder's slice of the session state. */
export interface MarkListState {
  /** The session's markups, measurements among them. */
  markupRecords: MarkupRecord[]
  /** The primary selected markup; empty when none. */
  selectedMarkupId: string
  selectedMarkupIds: Set<string>
  /** The arrow or screen leader being drawn. */
  markupStrokeDraft: MarkupStroke | null
  /** Where the markup goes whose text is being written. */
  markupDialogPoint: Partial<MarkupRecord> | null
}

export function createMarkListState(): MarkListState {
  return {
    markupRecords: [],
    selectedMarkupId: '',
    selectedMarkupIds: new Set(),
    markupStrokeDraft: null,
    markupDialogPoint: null,
  }
}
