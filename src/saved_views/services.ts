import type { VersionOffer } from '../base/storage/version_offers.ts'
import type { ViewSessionRecord } from './core/view_session_format.ts'

/** What the folders above may call. */
export interface SavedViewsServices {
  // Named views and view snapshots

  openNamedViewsPanel(): void

  closeNamedViewsPanel(options?: { restoreFocus?: boolean }): void

  /** Saves the current camera under the name typed in the panel. */
  saveNamedView(): void

  /** Asks first when the oldest one would go. */
  saveViewSnapshot(): Promise<void>

  openViewSessionHistoryPanel(): void

  closeViewSessionHistoryPanel(options?: { restoreFocus?: boolean }): void

  updateViewSessionButtons(): void

  /** Of other versions of the open file, which this one may take over. */
  offeredSnapshots(): readonly VersionOffer<ViewSessionRecord>[]
}
