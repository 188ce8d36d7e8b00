import {
  type NetworkState,
  normalizeNetworkState,
  parseServiceRecord,
} from '../../shell/core/service_records.ts'
import { callOnlineService } from '../../shell/online/host_bridge.ts'
import type { App, Module } from '../app.ts'

const STATE_TEXTS = { online: '网络已连接', offline: '当前离线', unknown: '网络状态未知' } as const
const BADGE_STYLES = ['is-online', 'is-offline', 'is-update', 'is-error', 'is-unknown']

/** What the host says about the network, shown in the about panel and as the dot on its button. */
export function createNetworkStatus({ ui, session: { pageControls } }: App) {
  /** Before the host is asked, the web view's own flag has to do. */
  function loadNetworkState() {
    pageControls.networkState = normalizeNetworkState({ online: navigator.onLine })
  }

  function readNetworkState(): NetworkState {
    const answer = callOnlineService('getNetworkStateJson')
    return renderNetworkState(
      answer.code === 'not_configured' ? { ok: true, online: navigator.onLine } : answer,
    )
  }

  function renderNetworkState(answer: unknown): NetworkState {
    pageControls.networkState = normalizeNetworkState(answer)
    showNetworkState()
    return pageControls.networkState
  }

  function showNetworkState() {
    const accepted = pageControls.privacyChoice === 'accepted'
    const { message, state } = pageControls.networkState
    const text = accepted ? message || STATE_TEXTS[state] : '等待隐私同意 · 同意前不会进行远程检查'
    ui.networkStatusText.textContent = text
    ui.aboutButton.setAttribute('aria-label', `软件信息与我的软件状态；${text}`)
    renderNetworkBadge(accepted ? state : 'unknown')
  }

  function renderNetworkBadge(state: NetworkState['state']) {
    ui.networkBadge.classList.remove(...BADGE_STYLES)
    ui.networkBadge.classList.add(pageControls.lastNoticeResult?.hasUpdate ? 'is-update' : `is-${state}`)
  }

  /** The host's event carries the state itself, or holds it in a field. */
  function handleNetworkEvent(detail: unknown) {
    const record = parseServiceRecord(detail)
    renderNetworkState(record.network ?? record.stateDetail ?? record)
  }

  return {
    loadNetworkState,
    readNetworkState,
    renderNetworkState,
    showNetworkState,
    renderNetworkBadge,
    handleNetworkEvent,
  } satisfies Module
}

export type NetworkStatus = ReturnType<typeof createNetworkStatus>
