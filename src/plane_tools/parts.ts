import type { EditRefusal } from '../session_edit/records.ts'
import type { PlaneToolsServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface PlaneToolsParts extends PlaneToolsServices {
  /** False when none is being drawn. */
  cancelSectionPlaneDrawing(options?: { announce?: boolean }): boolean

  openSectionPanel(): void

  /** Fills the panel from the state and shows or hides the plane's frame. */
  syncSectionPanel(): void

  /** Whatever puts another plane in the place of the present one is a step of the undo history. */
  replaceSectionPlane(label: string, replace: () => void): '' | EditRefusal

  /** Drops the plane without a word. */
  resetSectionPlane(): void

  /** Back to the world's XY plane, grid hidden. */
  resetWorkplane(): void
}
