import type { NamedViewRecord } from '../base/view/named_view_record.ts'

/** This folder's slice of the session state. */
export interface SavedViewsState {
  /** Views saved by the user for the open model. */
  namedViews: NamedViewRecord[]
}

export function createSavedViewsState(): SavedViewsState {
  return { namedViews: [] }
}
