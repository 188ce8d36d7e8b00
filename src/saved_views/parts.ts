import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import type { SavedViewsServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface SavedViewsParts extends SavedViewsServices {
  /** A named view of this viewing that no snapshot holds. */
  hasUnsavedViews(views?: readonly NamedViewRecord[]): boolean
}
