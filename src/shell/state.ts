import { Scene, type WebGLRenderer } from 'three'
import type { LongPress } from '../base/interaction/long_press.ts'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import { type DisplaySettings, defaultDisplaySettings } from '../base/view/settings_record.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import { type PickerColor, pickerColorFromHex } from './core/picker_color.ts'
import type { GhostClickGuard } from './core/side_panel_presses.ts'
import type { FirstTap } from './records.ts'

/** One that is down on the model. */
export interface Finger {
  readonly view: ViewportKey
  /** Where it came down, in client pixels. */
  readonly x: number
  readonly y: number
  /** It is alone and has not moved yet. */
  mayTap: boolean
  /** Its tap chooses the view in which the running tool takes the next point. */
  onlyActivates: boolean
}

/** This folder's slice of the session state. */
export interface ShellState {
  /** The settings in force; its fields are changed in place and the whole record is saved after each change. */
  displaySettings: DisplaySettings
  /** What the user chose last, while the settings hold what the open file or a restored view brought along. */
  chosenSettings: DisplaySettings

  colorPickerTarget: HTMLInputElement | null
  colorPickerReturnFocus: HTMLElement | null
  colorPickerOriginal: string
  colorPickerColor: PickerColor
  colorPickerDragPointer: number | null

  /** Made by the first steps of the start-up; there from then on. */
  renderer: WebGLRenderer
  readonly scene: Scene

  /** Written by `startTool` and `setToolMode` alone. */
  toolMode: string
  /** Null in the modes in which the user selects. */
  runningTool: RunningTool | null
  outputMenuTab: 'markup' | 'measure' | 'modify' | 'model'
  /** Closes the open confirmation dialog as cancelled; none while no such dialog is open. */
  confirmDialogCloser: (() => void) | null

  // The gesture in progress. Others end it through the services, all of it or a part.

  readonly fingers: Map<number, Finger>
  /** Null, or the first tap of a possible double tap. Every other gesture drops it. */
  doubleTapState: FirstTap | null
  /** Swallows the click that a tap on the view still sends, when something else lies under the finger by then. */
  ghostClickGuard: GhostClickGuard | null
  /** What may become a long press. */
  longPress: LongPress | null
  /** The long press of the current press has fired: its release is no tap. */
  longPressFired: boolean
  /** Does what a tap left to be done, when no second one comes; 0 when nothing is. */
  deferredWorkTimer: number

  statusLineTimer: number
  toastHideTimer: number
  /** None when the web view offers no media queries. */
  reducedMotionQuery: MediaQueryList | null
}

export function createShellState(): ShellState {
  return {
    displaySettings: { ...defaultDisplaySettings },
    chosenSettings: { ...defaultDisplaySettings },

    colorPickerTarget: null,
    colorPickerReturnFocus: null,
    colorPickerOriginal: '#ff7a1a',
    colorPickerColor: pickerColorFromHex('#ff7a1a'),
    colorPickerDragPointer: null,

    renderer: null as unknown as WebGLRenderer,
    scene: new Scene(),

    toolMode: 'select',
    runningTool: null,
    outputMenuTab: 'markup',
    confirmDialogCloser: null,

    fingers: new Map(),
    doubleTapState: null,
    ghostClickGuard: null,
    longPress: null,
    longPressFired: false,
    deferredWorkTimer: 0,

    statusLineTimer: 0,
    toastHideTimer: 0,
    reducedMotionQuery:
      typeof matchMedia === 'function' ? matchMedia('(prefers-reduced-motion: reduce)') : null,
  }
}
