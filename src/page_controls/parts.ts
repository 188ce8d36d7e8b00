import type { DisplayMode } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { PageControlsServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface PageControlsParts extends PageControlsServices {
  openSettingsPanel(): void

  closePolicyDocument(): void

  /** Marks the buttons of the current tool and view as pressed. */
  refreshToolPressedStates(): void

  /** Every gesture lets go of its fingers. */
  resetGestures(): void

  /** Forgets every finger on the model; so do the views' controls. */
  resetQuadPointerGestures(): void

  cancelSingleTitleLongPress(): void

  updateSingleViewTitle(): void

  openQuadViewModePicker(view: ViewKey, options?: { context?: 'single' | 'quad' }): void

  closeQuadViewModePicker(options?: { restoreFocus?: boolean }): void

  setPickerDisplayMode(mode: DisplayMode): void

  runQuadViewPrimaryAction(action: string): void

  toggleQuadViewQuickOption(toggle: string): void

  runQuadViewQuickAction(action: string): void

  updateQuadViewTiles(): void

  /** The quick settings of a view that is no more shown close. */
  closePickerOfOtherViews(): void

  /** Draws one frame; the time is the animation frame's, in milliseconds. */
  runFrame(time: number): void
}
