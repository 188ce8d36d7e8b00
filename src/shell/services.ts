import type { PointerLike } from '../base/interaction/pointer_samples.ts'
import type { RunningTool, SelectingMode } from '../base/interaction/running_tool.ts'
import type { NumberRange } from '../base/interaction/typed_number.ts'
import type { Appearance, DisplaySettings } from '../base/view/settings_record.ts'
import type { UsageEventId, UsageOutcome } from './core/service_records.ts'
import type { Question } from './questions.ts'
import type { FirstTap } from './records.ts'
import type { Finger } from './state.ts'
import type { Work, WorkKinds } from './unsaved_work.ts'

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

/** What the folders above may call. */
export interface ShellServices {
  // Start-up

  /** Makes the renderer on the page's canvas. */
  createRenderer(): void

  loadDisplaySettings(): void

  /** Keeps the dialog with the focused text field above the on-screen keyboard. */
  installKeyboardSafeDialogs(): void

  wireMenus(): void

  wireColorPicker(): void

  // What would be lost with the model

  /** What the user made with the open model and would lose with it, named in Chinese; empty for nothing. */
  unsavedWork(): string

  /** What a folder keeps of the user's work, and whether some of it is unsaved. */
  countAsWork(kinds: WorkKinds): void

  /** Replaces or clears these kinds of work: at once, or after the user agreed when some of it is saved nowhere. */
  replaceWork(action: string, replaced: readonly Work[], replace: () => void): void

  // Messages

  /** Shows one line at the bottom; a new text replaces the old one. 2800 ms when no duration is given. */
  showToast(text: string, durationMs?: number): void

  /** What the user typed, where it makes sense. Null where it doesn't, which the user is told with the reason. */
  takeNumber(typed: string, range: NumberRange): number | null

  /** Runs work on objects; with many of them the text is shown first, and stays until the work is done or says more. */
  announceWork(text: string, objectCount: number, work: () => void): void

  /** Shows one line under the top bar for at least 1200 ms; an empty text hides it. 4800 ms when not given. */
  showStatusLine(text: string, durationMs?: number): void

  /** A short vibration, where the phone offers one. */
  vibrate(durationMs: number): void

  // Tools and their step guide

  /** Ends the tool that runs, starts this one and shows its guide. */
  startTool(tool: RunningTool): void

  /** Ends the tool that runs and switches to the mode. */
  setToolMode(mode: SelectingMode): void

  /** Fills and shows the bar that leads through a tool's steps. */
  showToolGuide(title: string, text: string, options?: ToolGuideOptions): void

  hideToolGuide(): void

  /** Shows the guide and the taken points of the running tool anew. */
  showToolProgress(): void

  // Menus and panels

  /** Closes the file, view, select and output menus. */
  closeFloatingMenus(): void

  anyFloatingMenuOpen(): boolean

  /** Closes the settings, tutorial, about and policy panels, and the dialogs that must not stay open under them. */
  closeSidePanels(): void

  closeLayersAndFieldPanels(): void

  /** The layers or the field panel is open. */
  isSidePanelOpen(): boolean

  /** The shade lies behind whichever side panel is open. */
  refreshScrim(): void

  closeColorPicker(): void

  // Dialogs

  /** Asks before something is lost; false when the user cancels. */
  askUser(question: Question): Promise<boolean>

  /**
   * For a touch beside a dialog, the back button and Escape: closes it at once, or after a question when the user has typed a text
   * there. The dialog writes the text that it opens with by `openWithText`.
   */
  leaveDialog(dialog: HTMLElement, close: () => void): void

  /** Shows or hides a dialog; opening focuses its first field, closing gives the focus back. */
  setDialogOpen(dialog: HTMLElement, open: boolean, returnFocus?: HTMLElement | null): void

  /** Keeps Tab inside the dialog and closes it on Escape. */
  wireDialogKeys(dialog: HTMLElement, close: () => void): void

  // Settings

  /** These hold from now on; with `forThisModel` until another one is opened. */
  keepSettings(changes: Partial<DisplaySettings>, options?: { forThisModel?: boolean }): void

  /** False when storage refused. */
  saveDisplaySettings(): boolean

  /** All are as they were before the user chose any. */
  forgetSettings(): void

  /** The open model looks as given, and for the rest as the user chose last. */
  wearAppearance(given?: Partial<Appearance>): void

  // The fingers on the model

  /** It comes down on the model. No tap comes of the others any more, nor of this one unless it is awaited. */
  putFingerDown(pointerId: number, place: Pick<Finger, 'view' | 'x' | 'y'>): void

  /** The finger is alone. `onlyActivates`: its tap chooses the view in which the running tool takes the next point. */
  awaitTap(pointerId: number, options: Pick<Finger, 'onlyActivates'>): void

  /** The finger moves the view or draws: neither a tap nor a long press comes of it. */
  startMoving(): void

  /** What the finger was; none when it was not down. */
  liftFinger(pointerId: number): Finger | undefined

  // The press in progress

  /** A finger that rests so long does this; its release is no tap then. */
  startLongPress(work: () => void): void

  /** The finger is lifted where it went down: maybe it rested for long, and the page has not heard of it yet. */
  takeDueLongPress(): void

  /** The press moves or is joined by another finger: it won't become a long one any more. */
  dropLongPress(): void

  /** The finger on the view does nothing more when it is lifted. True when its long press has done something already. */
  endPress(): boolean

  /** The next tap is a first one. */
  endDoubleTap(): void

  /** Lets go of every finger and of whatever it was doing: nobody waits for its release. */
  endGestures(): void

  /** A tap that a second one may follow; none when the second one was it. */
  keepFirstTap(tap: FirstTap | null): void

  /** Does what follows from a tap, unless a second one wants what was there before. */
  unlessTappedAgain(work: () => void): void

  dropDeferredWork(): void

  /** For a tap on the model that opens a dialog: the click that the browser sends after it presses nothing there. */
  guardAgainstOwnClick(tap: PointerLike): void

  /** That click has come, or another press has a click of its own. */
  dropClickGuard(): void

  // The page and its host

  replaceFeatureIcon(
    button: HTMLElement,
    icon: string,
    options?: { decorative?: boolean; size?: number },
  ): void

  /** The device's safe area on one side, in CSS pixels. */
  safeAreaInsetPx(side: 'left' | 'right' | 'top' | 'bottom'): number

  /** Hands an anonymous event to the host; whether the call was made. */
  recordUsageEvent(event: UsageEventId, outcome?: UsageOutcome, durationMs?: number): boolean
}
