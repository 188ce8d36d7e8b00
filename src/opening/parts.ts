import type { ModelOpenSource } from './records.ts'
import type { OpeningServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface OpeningParts extends OpeningServices {
  /** Opens a model from any source; true when it is shown. Never rejects: failures are told to the user. */
  openModel(source: ModelOpenSource): Promise<boolean>

  /** Tells that nothing can be drawn any more until the page is loaded anew, or takes that back. */
  tellViewLost(isLost: boolean): void

  /** Redraws the file menu's list of recent files. */
  refreshRecentFileList(): void
}
