import { type Object3D, Scene, type WebGLRenderer } from 'three'
import type { RunningTool } from '../base/interaction/running_tool.ts'
import type { RenderPassCache, SharedAnswers } from '../base/model/ancestor_cache.ts'
import { type DisplaySettings, defaultDisplaySettings } from '../base/view/settings_record.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import type { FirstTap } from '../navigation/records.ts'
import { type PickerColor, pickerColorFromHex } from './core/picker_color.ts'
import { type NetworkState, type NoticeResult, normalizeNetworkState } from './core/service_records.ts'
import type { GhostClickGuard } from './core/side_panel_presses.ts'

/** A command that waits until enough objects are selected. */
export interface PendingCommand {
  /** The command's name for the user. */
  readonly label: string
  /** Runs once the selection qualifies, and reads the selection itself. */
  readonly execute: () => void
  readonly minimum: number
  /** Replaces the count of selected objects as the test. */
  readonly isReady: (() => boolean) | null
  readonly notReadyMessage: string
  /** Its button stands in the select menu; else in the output menu. */
  readonly inSelectMenu: boolean
}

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

/** What the last full material rebuild was made from; see the render passes. */
export interface DisplayModeSwitchRecord {
  readonly model: Object3D | null
  readonly renderables: readonly Object3D[]
  readonly count: number
  readonly signature: string
  readonly mode: string
}

/** Answers shared by all objects of one select-all. */
export interface SelectAllCache {
  readonly model: Object3D
  readonly values: SharedAnswers<Object3D, readonly Object3D[]>
  /** Selection items by block instance. */
  readonly items: SharedAnswers<Object3D, unknown>
}

/** This subsystem's slice of the session state. */
export interface ShellState {
  /** The settings in force; its fields are changed in place and the whole record is saved after each change. */
  displaySettings: DisplaySettings
  /** What the user chose last, while the settings hold what the open file or a restored view brought along. */
  chosenSettings: DisplaySettings
  onlineCheckTimes: { lastAttemptAt: number; lastSuccessAt: number }
  /** "accepted", "withdrawn", or empty while the user has not chosen. */
  privacyChoice: '' | 'accepted' | 'withdrawn'
  networkState: NetworkState
  lastNoticeResult: NoticeResult | null
  noticeCheckSequence: number
  lastManualNoticeEventAt: number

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
  pendingCommand: PendingCommand | null
  outputMenuTab: 'markup' | 'measure' | 'modify' | 'model'
  /** Closes the open confirmation dialog as cancelled; none while no such dialog is open. */
  confirmDialogCloser: (() => void) | null

  // The gesture in progress. Others end it through the services, all of it or a part.

  readonly fingers: Map<number, Finger>
  /** Null, or the first tap of a possible double tap. Every other gesture drops it. */
  doubleTapState: FirstTap | null
  /** Pointers whose press only closed a menu or a side panel; the rest of them is swallowed. */
  readonly dismissPointers: Set<number>
  /** Swallows the click that a tap on the view still sends, when something else lies under the finger by then. */
  ghostClickGuard: GhostClickGuard | null
  /** Clears the selection a little after a tap on nothing; 0 when none is pending. */
  clearSelectionTimer: number

  singleTitleClickGuardUntil: number
  lastSingleTitleTap: {
    readonly at: number
    readonly x: number
    readonly y: number
    readonly model: Object3D | null
    readonly view: string
  } | null
  quadTitleLongPressFired: boolean
  quadTitleClickGuardUntil: number

  statusLineTimer: number
  toastHideTimer: number
  /** None when the web view offers no media queries. */
  reducedMotionQuery: MediaQueryList | null

  displayModeSwitchRecord: DisplayModeSwitchRecord | null
  renderPassCache: RenderPassCache | null
  selectAllCache: SelectAllCache | null
}

export function createShellState(): ShellState {
  return {
    displaySettings: { ...defaultDisplaySettings },
    chosenSettings: { ...defaultDisplaySettings },
    onlineCheckTimes: { lastAttemptAt: 0, lastSuccessAt: 0 },
    privacyChoice: '',
    networkState: normalizeNetworkState(null),
    lastNoticeResult: null,
    noticeCheckSequence: 0,
    lastManualNoticeEventAt: 0,

    colorPickerTarget: null,
    colorPickerReturnFocus: null,
    colorPickerOriginal: '#ff7a1a',
    colorPickerColor: pickerColorFromHex('#ff7a1a'),
    colorPickerDragPointer: null,

    renderer: null as unknown as WebGLRenderer,
    scene: new Scene(),

    toolMode: 'select',
    runningTool: null,
    pendingCommand: null,
    outputMenuTab: 'markup',
    confirmDialogCloser: null,

    fingers: new Map(),
    doubleTapState: null,
    dismissPointers: new Set(),
    ghostClickGuard: null,
    clearSelectionTimer: 0,

    singleTitleClickGuardUntil: 0,
    lastSingleTitleTap: null,
    quadTitleLongPressFired: false,
    quadTitleClickGuardUntil: 0,

    statusLineTimer: 0,
    toastHideTimer: 0,
    reducedMotionQuery:
      typeof matchMedia === 'function' ? matchMedia('(prefers-reduced-motion: reduce)') : null,

    displayModeSwitchRecord: null,
    renderPassCache: null,
    selectAllCache: null,
  }
}
