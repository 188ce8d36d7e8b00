import type { Object3D } from 'three'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import type { FieldServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface FieldParts extends FieldServices {
  /** After objects were moved: a text names the panel on which it lies now. */
  renumberMoved(roots: readonly Object3D[]): void

  /** Gives up an index build that is still to come. */
  cancelSearchIndexBuild(): void

  emptyFilterFields(): void

  /** Empties the panel's inputs and results. */
  resetFieldPanel(): void

  /** Shows the dialog, and what it finds for a text. */
  openTextFindReplace(query?: string): void

  /**
   * After drawing, and before a picture or an issue: what stands on the screen is about one component, and points at it in this
   * view.
   */
  claimMarks(): void

  /** The same after a snapshot of the view: a note about another component than its marks goes into the list. */
  claimRestoredMarks(): void

  /**
   * After another component was selected, or shown: what was marked and noted for the last one goes. What was for this one comes
   * back where it points at it.
   */
  followSelection(): void

  /** Before a locked component is shown: what was marked and noted for another one goes. */
  followLocked(roots: readonly Object3D[]): void

  /** Before one of the four views takes the place of the single one: what was drawn over that goes, and waits in the list. */
  putAsideSingleView(): void

  /** Brings deleted markups back, and if need be shows the component and the view that they belong to. */
  returnMarkups(markups: readonly MarkupRecord[]): void

  /** Redraws the list. */
  renderSiteIssueList(): void

  /** A note in the field that belongs to no issue yet. */
  hasUnsavedNote(): boolean

  resetTextFindReplace(): void
}
