/*
 * Holds the session values behind the quick view settings, the privacy choice, network checks and
 * notices, and taps on the view titles. The factory supplies the starting point: empty strings and
 * nulls where nothing is chosen or remembered, zero for times and the sequence.
 */
import type { Object3D } from 'three'
import type { ViewKey } from '../base/view/view_keys.ts'
import { type NetworkState, type NoticeResult, normalizeNetworkState } from '../shell/core/service_records.ts'

/** This folder's slice of the session state. */
export interface PageControlsState {
  /** The view whose quick settings are open; empty when closed. */
  modePickerView: ViewKey | ''
  modePickerContext: 'quad' | 'single' | ''
  onlineCheckTimes: { lastAttemptAt: number; lastSuccessAt: number }
  /** "accepted", "withdrawn", or empty while the user has not chosen. */
  privacyChoice: '' | 'accepted' | 'withdrawn'
  networkState: NetworkState
  lastNoticeResult: NoticeResult | null
  noticeCheckSequence: number
  lastManualNoticeEventAt: number

  singleTitleClickGuardUntil: number
  /**
   * The fields are readonly, so a new tap replaces the whole record; null means that no tap is
   * remembered.
   */
  lastSingleTitleTap: {
    readonly at: number
    readonly x: number
    readonly y: number
    readonly model: Object3D | null
    readonly view: string
  } | null
  quadTitleLongPressFired: boolean
  quadTitleClickGuardUntil: number
}

/**
 * Builds a new object at each call, the nested check times included, so two sessions don't write
 * into the same one.
 */
export function createPageControlsState(): PageControlsState {
  return {
    modePickerView: '',
    modePickerContext: '',
    onlineCheckTimes: { lastAttemptAt: 0, lastSuccessAt: 0 },
    privacyChoice: '',
    networkState: normalizeNetworkState(null),
    lastNoticeResult: null,
    noticeCheckSequence: 0,
    lastManualNoticeEventAt: 0,

    singleTitleClickGuardUntil: 0,
    lastSingleTitleTap: null,
    quadTitleLongPressFired: false,
    quadTitleClickGuardUntil: 0,
  }
}
