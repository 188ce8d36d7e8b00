import type { Camera } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MarkupRecord, TextMarkupType } from '../base/markup/markup_record.ts'
import type { QuadViewCell } from '../base/view/quad_layout.ts'
import type { MarkupToolsServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface MarkupToolsParts extends MarkupToolsServices {
  /** Whether a running tool shows points that it has taken. */
  hasDraftPoints(): boolean

  /** Rebuilds the markup overlay of the quad views after they were drawn. */
  redrawQuadViewMarkups(views: readonly { readonly camera: Camera; readonly cell: QuadViewCell }[]): void

  /** Places the pending text, dot or leader at a tap; true when the tap was taken. */
  placeMarkupAtTap(tap: PointerRecord): boolean

  /** Opens the dialog for an existing markup, or for the text of a new one that has its place. */
  openMarkupTextDialog(options: {
    markup?: MarkupRecord
    point?: Partial<MarkupRecord>
    type?: TextMarkupType
  }): void
}
