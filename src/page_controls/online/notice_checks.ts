/*
 * Runs a notice check from consent to the text on the page. A check passes runNoticeCheck and
 * askHost; the host answers at once, or later through an event that reaches handleNoticeEvent, and
 * both ways end in applyNoticeResult. Check times, the last result and a sequence number live in
 * the session's state, and the times are also stored. The sequence number tells a waiting timeout
 * whether its check is still the current one.
 */
import { pageStorage, readStoredText, writeStoredText } from '../../base/storage/storage.ts'
import { type NoticeResult, normalizeNoticeResult } from '../../shell/core/service_records.ts'
import { callOnlineService } from '../../shell/online/host_bridge.ts'
import type { App, Module } from '../app.ts'
import type { NetworkStatus } from './network_status.ts'

const storageKey = 'tavik-online-services-v1'

const AUTOMATIC_CHECK_INTERVAL_MS = 12 * 60 * 60 * 1000
/** How long a check whose answer comes later may take before the user is told that there was none. */
const ANSWER_TIMEOUT_MS = 12_000
/** The host sends a manual check's answer also as a general notice; that one is dropped. */
const QUIET_AFTER_MANUAL_ANSWER_MS = 1500

/** Asks the host for official notices and versions, by hand or every 12 hours, and shows what it answers. */
export function createNoticeChecks({ ui, session, pageControls, shell }: App, network: NetworkStatus) {
  const state = session.pageControls

  function loadOnlineCheckTimes() {
    const text = readStoredText(pageStorage(), storageKey)
    state.onlineCheckTimes = readCheckTimes(text)
    // Kept at once: a time from the future counts as now, and must not count as now again at every later start.
    if (text) writeStoredText(pageStorage(), storageKey, JSON.stringify(state.onlineCheckTimes))
  }

  // Changes, stores and shows the times in one step, so that page and storage agree.
  function changeCheckTimes(times: Partial<typeof state.onlineCheckTimes>) {
    Object.assign(state.onlineCheckTimes, times)
    writeStoredText(pageStorage(), storageKey, JSON.stringify(state.onlineCheckTimes))
    renderOnlineCheckTimes()
  }

  function renderOnlineCheckTimes() {
    const { lastAttemptAt, lastSuccessAt } = state.onlineCheckTimes
    ui.lastUpdateCheckText.textContent = [
      formatCheckTime(lastAttemptAt, '最近尝试'),
      formatCheckTime(lastSuccessAt, '最近成功'),
    ].join(' · ')
  }

  const privacyAccepted = () => state.privacyChoice === 'accepted'
  // Counts from the last attempt, not the last success, so a failed check also waits 12 hours. A
  // stored 0 makes a check due at once; a time in the future would hold it back until the clock
  // had caught up.
  const isAutomaticCheckDue = () =>
    Date.now() - state.onlineCheckTimes.lastAttemptAt >= AUTOMATIC_CHECK_INTERVAL_MS

  function runAutomaticNoticeCheck() {
    if (privacyAccepted() && navigator.onLine && isAutomaticCheckDue()) runNoticeCheck()
  }

  // The limits hold for each caller: consent always, the interval unless the check is manual.
  // Without consent the host is not asked even for the network state.
  function runNoticeCheck({ manual = false } = {}) {
    if (!privacyAccepted()) {
      pageControls.renderPrivacyStatus()
      if (manual) shell.showToast('请先阅读并同意当前隐私政策，之后才能执行联网校验', 5200)
      return
    }
    // Asks the host anew, which also refreshes the network text and the badge. Only a definite
    // 'offline' stops the check; an unknown state lets it go on.
    if (network.readNetworkState().state === 'offline') {
      applyNoticeResult({ ok: false, code: 'offline', online: false, checkedAt: Date.now() })
      if (manual) shell.showToast('当前没有可用网络')
      return
    }
    if (manual || isAutomaticCheckDue()) askHost(manual)
  }

  function askHost(manual: boolean) {
    // Each check takes a new number. If another check, an event or a withdrawn consent raises it
    // again, the timeout below finds a different number and does nothing.
    const sequence = ++state.noticeCheckSequence
    // Stored before the host is asked, so a check that is never answered still counts as an
    // attempt.
    changeCheckTimes({ lastAttemptAt: Date.now() })
    ui.checkUpdateButton.disabled = true
    showResultText(manual ? '正在执行本次官方通知检查…' : '正在自动检查官方版本与功能公告…')

    const answer = callOnlineService(manual ? 'checkRemoteNotice' : 'checkRemoteNoticeAutomatically')
    // 'queued' in either field means that the answer comes later as an event. Anything else is the
    // answer itself, so the button is released without a timeout.
    if (answer.code !== 'queued' && answer.status !== 'queued') {
      applyNoticeResult(answer, { announce: !manual })
      ui.checkUpdateButton.disabled = false
      return
    }
    setTimeout(() => {
      if (sequence === state.noticeCheckSequence) giveUpWaiting()
    }, ANSWER_TIMEOUT_MS)
  }

  function giveUpWaiting() {
    ui.checkUpdateButton.disabled = false
    // Both waiting texts of askHost contain this word, and a new wording must keep it. A second
    // check that finds the phone offline replaces the text without raising the number; that newer
    // text is left in place here.
    if (!ui.updateResultText.textContent?.includes('正在')) return
    showResultText('尚未收到通知服务响应，请稍后重试；不能据此判断当前是否为最新版。', 'is-error')
  }

  function applyNoticeResult(answer: unknown, { announce = false } = {}): NoticeResult {
    const result = normalizeNoticeResult(answer)
    const { lastAttemptAt, lastSuccessAt } = state.onlineCheckTimes
    state.lastNoticeResult = result
    // Times only move forward: with an attempt at 5000, an answer dated 4000 leaves 5000. A failed
    // answer does not touch the last success.
    changeCheckTimes({
      lastAttemptAt: Math.max(lastAttemptAt, result.checkedAt),
      lastSuccessAt: result.ok ? Math.max(lastSuccessAt, result.checkedAt) : lastSuccessAt,
    })
    const { text, style } = describeNoticeResult(result)
    showResultText(text, style)
    if (style === 'is-update' && announce)
      shell.showToast('发现新的官方版本或功能公告，可在右上角“i”中查看', 5200)
    // Must come after lastNoticeResult is set, because the badge shows an update in preference to
    // the network state.
    network.renderNetworkBadge(state.networkState.state)
    return result
  }

  function showResultText(text: string, style?: ResultStyle) {
    // Both styles are removed first, so a text without a style does not keep that of the one
    // before.
    ui.updateResultText.classList.remove('is-update', 'is-error')
    if (style) ui.updateResultText.classList.add(style)
    ui.updateResultText.textContent = text
  }

  /** A notice from the host; `forced`: the answer of a manual check. */
  function handleNoticeEvent(detail: unknown, { forced = false } = {}) {
    if (!privacyAccepted()) return
    // After a manual answer at 10000, a general notice at 11400 is dropped and one at 11500 is
    // handled. Forced answers are not held back.
    if (forced) state.lastManualNoticeEventAt = Date.now()
    else if (Date.now() - state.lastManualNoticeEventAt < QUIET_AFTER_MANUAL_ANSWER_MS) return
    // Ends the wait of a running check, whose timeout would otherwise report a missing answer.
    state.noticeCheckSequence++
    ui.checkUpdateButton.disabled = false
    applyNoticeResult(detail, { announce: true })
  }

  /** Without consent nothing of an earlier check stays, and a check that still runs is no longer waited for. */
  function dropNoticeResult() {
    state.lastNoticeResult = null
    state.noticeCheckSequence++
    showResultText('请先阅读并同意隐私政策与必要联网服务；拒绝后将退出软件。', 'is-error')
  }

  return {
    loadOnlineCheckTimes,
    renderOnlineCheckTimes,
    runNoticeCheck,
    runAutomaticNoticeCheck,
    handleNoticeEvent,
    dropNoticeResult,
  } satisfies Module
}

export type NoticeChecks = ReturnType<typeof createNoticeChecks>

type ResultStyle = 'is-update' | 'is-error'

/**
 * The order of the cases matters: a missing configuration and a missing network have fixed texts
 * that win over the host's message, and a reported update is shown even if the answer is not ok.
 */
export function describeNoticeResult(result: NoticeResult): { text: string; style?: ResultStyle } {
  const { code, hasUpdate, latestVersion, message, title } = result
  if (!result.configured) return { text: '公告服务待配置', style: 'is-error' }
  if (code === 'offline')
    return { text: '当前没有网络，未执行公告检查；恢复联网后可再试。', style: 'is-error' }
  if (hasUpdate) {
    // The space belongs to the version, so '2.10' gives '发现新版本 2.10：', and without a version the
    // colon follows directly.
    const version = latestVersion && ` ${latestVersion}`
    const news = message || title || '已有新的官方版本或功能公告。'
    return { text: `发现新版本${version}：${news}`, style: 'is-update' }
  }
  if (!result.ok)
    return {
      text: message || '通知检查未完成，请稍后重试；不能据此判断当前是否为最新版。',
      style: 'is-error',
    }
  return { text: message || title || '官方通知检查已完成，当前没有新的公告。' }
}

export function formatCheckTime(time: number, label = '上次检查'): string {
  // 0 stands for a check that never was; readCheckTimes also gives it for values it cannot read.
  if (!Number.isFinite(time) || time <= 0) return `${label}：尚无`
  // The h23 cycle counts hours from 0, so half past midnight reads 00:30 and not 24:30.
  const text = new Date(time).toLocaleString('zh-CN', {
    month: 'numeric',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    hourCycle: 'h23',
  })
  return `${label}：${text}`
}

/** The phone's clock may have been ahead when they were stored. */
export function readCheckTimes(
  text: string | null,
  now = Date.now(),
): { lastAttemptAt: number; lastSuccessAt: number } {
  // A missing field becomes NaN and then 0, while a number stored as text is still accepted.
  const past = (value: unknown) => (Number.isFinite(Number(value)) ? Math.min(Number(value), now) : 0)
  try {
    const stored = JSON.parse(text || '{}') as Record<string, unknown>
    return { lastAttemptAt: past(stored.lastAttemptAt), lastSuccessAt: past(stored.lastSuccessAt) }
  } catch {
    return { lastAttemptAt: 0, lastSuccessAt: 0 }
  }
}
