import type { ViewKey } from '../base/view/view_keys.ts'
import type { CaptureContext, CaptureSession, CaptureSettings } from './records.ts'

/** What the folders above may call. */
export interface FieldServices {
  // Panel-number search

  /** Opens the field panel and closes what would lie over it. */
  openFieldPanel(): void

  /** Runs the search of the search box. */
  runFieldSearch(): void

  /** Builds the search index: at once, or in idle time for a large model. */
  scheduleSearchIndexBuild(): void

  /** Shows only what passes the filters. */
  applyFilters(): void

  // Find and replace

  /** Makes the dialog that finds and replaces texts. */
  createTextFindReplace(): void

  /** Hides the dialog. */
  closeTextFindReplace(): void

  /** True while the dialog is shown. */
  isTextFindReplaceOpen(): boolean

  // Site issues

  /** Reads the issues of the open file and lists them. */
  loadSiteIssues(): void

  /** Stores the current view as an issue. */
  saveSiteIssue(): void

  /** The phone may end a hidden page: until it is seen again, unsaved marks and notes stand among the stored issues. */
  keepUnsavedWhileHidden(isHidden: boolean): void

  /** The same after typing a note, which says nothing about the view. */
  claimNote(): void

  /** With each frame: marks on the screen leave with the view that they were drawn in, and come back with it. */
  followView(): void

  // Images

  /** Shows the screenshot panel. */
  showScreenshotPanel(): void

  /** Hides the screenshot panel. */
  hideScreenshotPanel(options?: { restoreFocus?: boolean }): void

  /** Makes the site screenshot and saves or shares it. */
  runSiteScreenshotOutput(action: 'save' | 'share'): Promise<void>

  /** Opens the high-resolution capture for a view. */
  openCaptureDialog(view: ViewKey, context: CaptureContext): void

  /** Hides the capture dialog and drops its session. */
  closeCaptureDialog(options?: { restoreFocus?: boolean }): void

  /** Takes the chosen preset into the size fields. */
  applyCapturePreset(): void

  /** Keeps the aspect while a side is typed, and shows the size or why it is refused. */
  updateCaptureSize(edited?: 'width' | 'height'): { ok: boolean; reason?: string }

  /** Renders the small preview. */
  refreshCapturePreview(): Promise<void>

  /** The dialog's settings. */
  readCaptureSettings(): CaptureSettings

  /** The open capture session with its chosen view, while model, view and layout still match. */
  activeCaptureSession(): (CaptureSession & { readonly view: ViewKey }) | null

  /** Makes a capture of a view and saves it, one at a time. */
  saveHighResolutionCapture(view: ViewKey, context: CaptureContext, settings: CaptureSettings): Promise<void>

  /** Deletes the selected markups. */
  deleteSelectedMarkups(): void
}
