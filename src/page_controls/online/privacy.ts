/*
 * Turns the user's decision on the policy into what the app does next. A choice goes through the
 * consent module first, and only its stored result leads on into the app or out of it. The status
 * texts are drawn from consent.privacyAccepted(), so they have to be rendered after a choice is
 * stored. Each change of a panel's visibility ends with refreshScrim.
 */
import { isShown, setShown } from '../../page/elements/element_state.ts'
import { privacyPolicyVersion } from '../../shell/core/privacy_acceptance.ts'
import { callOnlineService } from '../../shell/online/host_bridge.ts'
import type { SidePanels } from '../../shell/side_panels.ts'
import type { App, Module } from '../app.ts'
import type { NetworkStatus } from './network_status.ts'
import type { NoticeChecks } from './notice_checks.ts'
import type { createPrivacyConsent, PrivacyChoice } from './privacy_consent.ts'

interface Neighbours {
  consent: ReturnType<typeof createPrivacyConsent>
  network: NetworkStatus
  notices: NoticeChecks
}

/** The panel in which the user accepts the policy or leaves the app, and the two documents to read before. */
export function createPrivacy(
  { ui, shell, pageControls }: App,
  { refreshScrim }: SidePanels,
  { consent, network, notices }: Neighbours,
) {
  function openPrivacyChoice() {
    shell.closeFloatingMenus()
    shell.closeLayersAndFieldPanels()
    shell.closeSidePanels()
    renderPrivacyStatus()
    setShown(ui.privacyChoicePanel, true)
    ui.privacyChoicePanel.scrollTop = 0
    refreshScrim()
  }

  // The status is rendered between storing and branching, so it shows the result, not the wish. If
  // storing fails, neither enter nor leave runs: the panel stays as it was and the toast asks for
  // another try.
  function applyPrivacyChoice(choice: PrivacyChoice) {
    // Whoever withdraws is not counted any more, whether the app can store the choice or not.
    if (choice === 'withdrawn') callOnlineService('setAnonymousUsageConsent', false, privacyPolicyVersion)
    const stored = consent.storePrivacyChoice(choice)
    renderPrivacyStatus()
    if (!stored) shell.showToast('隐私选择未能安全保存，请重试；当前不会进入模型功能', 4200)
    else if (choice === 'accepted') enter()
    else leave()
  }

  // Reached only after an acceptance was stored. The statistics checkbox is read here and sent
  // separately, so accepting the policy doesn't imply agreeing to be counted.
  function enter() {
    const allowsStatistics = ui.anonymousUsageConsent.checked
    callOnlineService('setAnonymousUsageConsent', allowsStatistics, privacyPolicyVersion)
    setShown(ui.privacyChoicePanel, false)
    refreshScrim()
    shell.showToast(
      allowsStatistics ? '已同意必要联网，并允许匿名免费安装统计' : '已同意必要联网；匿名使用统计保持关闭',
      4600,
    )
    // The choice panel is already hidden here, so the tutorial of a first visit doesn't open
    // beneath it.
    if (!pageControls.isTutorialSeen()) pageControls.openTutorial()
    setTimeout(notices.runAutomaticNoticeCheck, 400)
  }

  /** The host ends the app. */
  function leave() {
    callOnlineService('declinePrivacyAndExit', privacyPolicyVersion)
    shell.showToast('已拒绝隐私政策，正在退出软件', 3200)
  }

  function withdrawConsent() {
    const lost = shell.unsavedWork()
    const warning = lost && `当前模型的${lost}会丢失。`
    const question = `撤回同意后会立即停止后续联网检查并退出软件。${warning}确定撤回吗？`
    // confirm blocks until it is answered; a refusal leaves the choice and the host untouched.
    if (window.confirm(question)) applyPrivacyChoice('withdrawn')
  }

  function renderPrivacyStatus() {
    const accepted = consent.privacyAccepted()
    ui.checkUpdateButton.textContent = accepted ? '检查一次' : '需先同意'
    ui.checkUpdateButton.setAttribute('aria-disabled', String(!accepted))
    ui.privacyChoiceStatus.textContent = accepted
      ? `已同意隐私政策 ${privacyPolicyVersion}；必要低频检查已启用。`
      : '尚未同意当前隐私政策；不会进行远程检查。'
    // aria-disabled marks the button as unavailable, but disabled must be false, because a
    // disabled button gets no click.
    if (!accepted) {
      // A tap then explains what is missing.
      ui.checkUpdateButton.disabled = false
      notices.dropNoticeResult()
    }
    network.showNetworkState()
  }

  function showPolicyDocument(kind: 'privacy' | 'agreement') {
    ui.policyDocumentTitle.textContent = kind === 'agreement' ? '用户协议' : '隐私政策'
    setShown(ui.privacyPolicyDocument, kind === 'privacy')
    setShown(ui.userAgreementDocument, kind === 'agreement')
    // The label depends on whether the choice panel is open underneath, since closing the document
    // uncovers that panel again.
    ui.confirmPolicyDocument.textContent = isShown(ui.privacyChoicePanel) ? '返回选择' : '返回关于页面'
    setShown(ui.policyDocumentPanel, true)
    ui.policyDocumentPanel.scrollTop = 0
    refreshScrim()
  }

  function closePolicyDocument() {
    setShown(ui.policyDocumentPanel, false)
    refreshScrim()
  }

  return {
    openPrivacyChoice,
    applyPrivacyChoice,
    withdrawConsent,
    renderPrivacyStatus,
    showPolicyDocument,
    closePolicyDocument,
  } satisfies Module
}

/** The privacy choice can only be left by choosing. */
export const privacyChoiceReminder = '请阅读政策后选择“同意并进入”或“不同意并退出”'
