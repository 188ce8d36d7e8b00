/*
 * Merges the results of the shell's factories and a handful of standalone functions into one flat
 * object. Each factory gets the same app, so the parts share state through it and not through
 * arguments passed between them here. The one helper written out below turns a style property into
 * a usable number.
 */
import type { App } from './app.ts'
import { createColorPicker } from './color_picker.ts'
import { setDialogOpen, trapDialogFocus, wireDialogKeys } from './dialogs.ts'
import { replaceFeatureIcon } from './feature_icons.ts'
import { createFeedback } from './feedback.ts'
import { installKeyboardSafeDialogs } from './keyboard_safe_dialogs.ts'
import { createMenus } from './menus.ts'
import { recordUsageEvent } from './online/usage_events.ts'
import type { ShellParts } from './parts.ts'
import { createPress } from './press.ts'
import { createQuestions } from './questions.ts'
import { createRendererSetup } from './renderer.ts'
import { createSettingsStore } from './settings/store.ts'
import { createSidePanels } from './side_panels.ts'
import { createToolGuide } from './tool_guide.ts'
import { createToolModes } from './tool_modes.ts'
import { createTypedNumbers } from './typed_numbers.ts'
import { createUnsavedWork } from './unsaved_work.ts'

/** What everybody uses: messages, questions, dialogs, menus, the step guide, the running tool, settings. */
export function createShell(app: App): ShellParts {
  // The spreads share one namespace: if two factories return the same key, the later one silently
  // wins, so a new method needs a name that no other part uses.
  return {
    ...createFeedback(app),
    ...createRendererSetup(app),
    ...createSettingsStore(app),
    ...createTypedNumbers(app),
    ...createQuestions(app),
    ...createSidePanels(app),
    ...createColorPicker(app),
    installKeyboardSafeDialogs,
    trapDialogFocus,
    setDialogOpen,
    wireDialogKeys,
    replaceFeatureIcon,
    recordUsageEvent,
    ...createMenus(app),
    ...createToolModes(app),
    ...createToolGuide(app),
    ...createPress(app),
    ...createUnsavedWork(app),
    safeAreaInsetPx,
  }
}

/** The page's style sheet keeps the display's cut-outs as lengths in pixels. */
function safeAreaInsetPx(side: 'left' | 'right' | 'top' | 'bottom'): number {
  // Text such as "24px" parses to 24. A property that is not set parses to NaN and becomes 0, and
  // a negative length is raised to 0, so callers can add the result without checking it.
  const length = getComputedStyle(document.documentElement).getPropertyValue(`--tavik-safe-${side}`)
  return Math.max(0, Number.parseFloat(length) || 0)
}
