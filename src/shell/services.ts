import type { Camera, Object3D } from 'three'
import type { PointerLike } from '../base/interaction/pointer_samples.ts'
import type { RunningTool, SelectingMode } from '../base/interaction/running_tool.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { Appearance, DisplaySettings } from '../base/view/settings_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { FirstTap } from '../navigation/records.ts'
import type { UsageEventId, UsageOutcome } from './core/service_records.ts'
import type { Question } from './questions.ts'
import type { Work } from './unsaved_work.ts'

export interface ToolGuideOptions {
  step?: number
  total?: number
  /** Shown instead of step and total. */
  stepLabel?: string
  /** How much the tool has made so far; stands in the title unless it is nothing. */
  made?: { readonly word: string; readonly count: number; readonly unit: string }
  /** When not given: whether the running tool has points and can take them back. */
  canUndo?: boolean
  /** When not given: whether the running tool waits for the user to say that it is enough. */
  canFinish?: boolean
  undoLabel?: string
  cancelLabel?: string
}

export interface SelectionCommandOptions {
  /** How many objects the command needs; 1 when not given. */
  minimum?: number
  /** The command's own test of the selection, in place of the count. */
  isReady?: (() => boolean) | null
  /** Said when the user forces the command with a selection that does not do. */
  notReadyMessage?: string
  /** The command's button stands in the select menu; else in the output menu. */
  inSelectMenu?: boolean
}

/** What the neighbours may call. Plain state is read from `session.shell`. */
export interface ShellServices {
  // Start-up, in the order in which start_up.ts calls these

  /** Puts the two-colour icons of the main features into their buttons. */
  mountFeatureIcons(): void
  /** Keeps the dialog with the focused text field above the on-screen keyboard. */
  installKeyboardSafeDialogs(): void
  /** Reads settings, check times and privacy choice from storage, and the network state from the web view. */
  readStoredState(): void
  /** Makes the renderer on the page's canvas. */
  createRenderer(): void
  /** Installs the window's guards that swallow the rest of a press which only closed a side panel. */
  installPressGuards(): void
  /** Installs every listener of the canvas, the markup layer, the quad views and the view titles. */
  installPointerListeners(): void
  /** Wires every button, field and window event. */
  wireControls(): void
  /** Gives the host's back button its page function. */
  installBackButton(): void
  /** Makes the next frame be drawn afresh after the page was hidden or the graphics context was lost. */
  installIdleFrameInvalidations(): void

  // When the model goes

  /** Answers an open question with no, drops a waiting command and ends the running tool. */
  forgetModel(): void

  /** What the user made with the open model and would lose with it, named in Chinese; empty for nothing. */
  unsavedWork(): string
  /** Replaces or clears these kinds of work: at once, or after the user agreed when some of it is saved nowhere. */
  replaceWork(action: string, replaced: readonly Work[], replace: () => void): void

  // Frames

  /** The browser is about to show a frame of the page: that of the model is drawn, or left for the next one. */
  runAnimationFrame(time: number): void
  /** Draws one frame; the time is the animation frame's, in milliseconds. */
  runFrame(time: number): void
  /** Fits the drawing buffer and the cameras to the viewport element. */
  resizeViewport(): void

  // Messages

  /** Shows one line at the bottom; a new text replaces the old one. 2800 ms when no duration is given. */
  showToast(text: string, durationMs?: number): void
  /** Runs work on objects; with many of them the text is shown first, and stays until the work is done or says more. */
  announceWork(text: string, objectCount: number, work: () => void): void
  /** Shows one line under the top bar for at least 1200 ms; an empty text hides it. 4800 ms when not given. */
  showStatusLine(text: string, durationMs?: number): void
  /** A short vibration, where the phone offers one. */
  vibrate(durationMs: number): void

  // Step guide

  /** Fills and shows the bar that leads through a tool's steps. */
  showToolGuide(title: string, text: string, options?: ToolGuideOptions): void
  hideToolGuide(): void
  /** How one finger moves the view in the current tool, to be added to a prompt. */
  navigationHintText(): string
  /** Shows the guide and the taken points of the running tool anew. */
  showToolProgress(): void

  // Menus and panels

  /** Closes the file, view, select and output menus. */
  closeFloatingMenus(): void
  anyFloatingMenuOpen(): boolean
  /** Closes the menus; without a model says so, naming the feature, and answers false. */
  requireOpenModel(feature: string): boolean
  /** Closes the settings, tutorial, about and policy panels, and the dialogs that must not stay open under them. */
  closeSidePanels(): void
  closeLayersAndFieldPanels(): void
  /** The layers or the field panel is open. */
  isSidePanelOpen(): boolean
  openSettingsPanel(): void
  openTutorial(): void
  closeTutorial(markSeen?: boolean): void
  closePolicyDocument(): void
  closeColorPicker(): void
  /** Marks the buttons of the current tool and view as pressed. */
  refreshToolPressedStates(): void

  // Dialogs

  /** Asks before something is lost; false when the user cancels. */
  askUser(question: Question): Promise<boolean>
  /**
   * For a touch beside a dialog, the back button and Escape: closes it at once, or after a question when the user has typed a text
   * there. The dialog writes the text that it opens with by `openWithText`.
   */
  leaveDialog(dialog: HTMLElement, close: () => void): void
  /** Keeps Tab inside the dialog. */
  trapDialogFocus(event: KeyboardEvent, dialog: HTMLElement): void
  /** Shows or hides a dialog; opening focuses its first field, closing gives the focus back. */
  setDialogOpen(dialog: HTMLElement, open: boolean, returnFocus?: HTMLElement | null): void
  /** Keeps Tab inside the dialog and closes it on Escape. */
  wireDialogKeys(dialog: HTMLElement, close: () => void): void
  replaceFeatureIcon(
    button: HTMLElement,
    icon: string,
    options?: { decorative?: boolean; size?: number },
  ): void

  // Tools and commands that wait for a selection

  /** Ends the tool that runs, starts this one and shows its guide. */
  startTool(tool: RunningTool): void
  /** Ends the tool that runs and switches to the mode. */
  setToolMode(mode: SelectingMode): void
  /** Runs the command when the selection qualifies, else waits for it. False without a model. */
  startSelectionCommand(label: string, execute: () => void, options?: SelectionCommandOptions): boolean
  /** Says what the waiting command still needs; nothing without one. */
  showCommandPrompt(): void
  /** After a pick: runs the waiting command when it is ready. False when none waits. */
  finishPendingCommand(options?: { force?: boolean }): boolean
  cancelPendingCommand(options?: { announce?: boolean }): boolean

  // Whole-model passes; nobody calls the wrapped operations directly

  /** All passes inside share what they find out about objects and their ancestors. None may be regrouped meanwhile. */
  withPassCache<Result>(passes: () => Result): Result
  /** The same for passes that pause, as while a model is opened. */
  withPassCacheInSteps<Result>(passes: Generator<void, Result>): Generator<void, Result>

  /** Rebuilds the records of these objects and of what is below them; answers what is drawn of them. */
  runRecordBuildPass(changed: readonly Object3D[]): readonly Object3D[]
  /** Rebuilds the materials for the display mode. */
  runDisplayModePass(options?: { refreshHighlights?: boolean }): void
  /** The same with pauses; inside `withPassCacheInSteps`. */
  displayModePassInSteps(options?: { refreshHighlights?: boolean }): Generator<void, void>
  /** Colours selected and locked objects. */
  runMaterialPass(): void
  /** Decides what is drawn: of the whole model, or of these objects when nothing else changed. */
  runVisibilityPass(changed?: readonly Object3D[]): void
  /** Fits the camera's near and far planes to what is visible. */
  runClipRangePass(): void
  /** Places annotation texts anew. */
  runAnnotationLabelPass(): void
  /** Chooses size and detail of annotation texts for the camera. */
  runAnnotationScalePass(): void
  /** Draws the scene in one display mode, for a quad view or a capture. */
  runQuadDisplayModePass(mode: DisplayMode, camera: Camera, options?: { dynamicBounds?: boolean }): void
  /** The view's picture for a snapshot, from a fresh frame; empty when it failed. */
  captureViewSessionThumbnailSafely(): string
  /** Runs the select-all gathering with answers shared between the members of a block. */
  withSelectAllCache<T>(gather: () => T): T

  // Settings

  /**
   * Changes settings, does what has to follow, and saves them. With `forThisModel` they hold only until another model is
   * opened.
   */
  changeSettings(changes: Partial<DisplaySettings>, options?: { forThisModel?: boolean }): void
  /** Brings all settings into a page or a model that was only just opened, and saves them. */
  applyDisplaySettings(): void
  /** False when storage refused. */
  saveDisplaySettings(): boolean
  /** The open model looks as given, and for the rest as the user chose last. */
  wearAppearance(given?: Partial<Appearance>): void
  /** Shows the settings in their controls. */
  syncSettingsControls(): void
  /** Quarter-turn snap of the rotation handles. */
  setOrthogonalRotationSnap(on: boolean, options?: { announce?: boolean }): void

  // The gesture in progress

  /** The finger on the view does nothing more when it is lifted. True when its long press has done something already. */
  endPress(): boolean
  /** The next tap is a first one. */
  endDoubleTap(): void
  /** Lets go of every finger and of whatever it was doing: nobody waits for its release. */
  endGestures(): void
  /** A tap that a second one may follow; none when the second one was it. */
  keepFirstTap(tap: FirstTap | null): void
  /** Clears the selection after a tap on nothing, unless a second tap wants it back. */
  clearSelectionLater(): void
  cancelDeferredSelectionClear(): void
  /** For a tap on the model that opens a dialog: the click that the browser sends after it presses nothing there. */
  guardAgainstOwnClick(tap: PointerLike): void

  // Pointers

  /** Forgets every finger on the model; so do the views' controls. */
  resetQuadPointerGestures(): void
  /** Whether this tap would be the second of a double tap that frames the view. Changes nothing. */
  registerViewTap(event: PointerLike, view?: ViewKey | 'single'): boolean
  cancelSingleTitleLongPress(): void
  cancelQuadTitleLongPress(): void

  // Online services

  /** Hands an anonymous event to the host; whether the call was made. */
  recordUsageEvent(event: UsageEventId, outcome?: UsageOutcome, durationMs?: number): boolean
  /** Asks the host for the user's consent and keeps the page's copy in step with it. */
  syncPrivacyChoice(): void
  renderPrivacyStatus(): void
  openPrivacyChoice(): void
  renderOnlineCheckTimes(): void
  readNetworkState(): void
  runAutomaticNoticeCheck(): void
  /** The tutorial was closed by the user in this or an earlier session. */
  isTutorialSeen(): boolean
}
