import type { ShellServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface ShellParts extends ShellServices {
  /** Keeps Tab inside the dialog. */
  trapDialogFocus(event: KeyboardEvent, dialog: HTMLElement): void
}
