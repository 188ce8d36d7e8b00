/*
 * Joins network status, notice checks, privacy consent and the tutorial, and connects them to the
 * page's buttons and to events of the window. A click or a host event is passed to the part that
 * keeps the matching state, and the parts reach each other through the arguments they are created
 * with. Loading the stored state and wiring the listeners are separate steps for the caller, and
 * what other page controls need is handed on at the end.
 */
import { isShown, setShown } from '../../page/elements/element_state.ts'
import { recordUsageEvent } from '../../shell/online/usage_events.ts'
import type { SidePanels } from '../../shell/side_panels.ts'
import type { App, Module } from '../app.ts'
import { createNetworkStatus } from './network_status.ts'
import { createNoticeChecks } from './notice_checks.ts'
import { createPrivacy, privacyChoiceReminder } from './privacy.ts'
import { createPrivacyConsent } from './privacy_consent.ts'
import { createTutorial } from './tutorial.ts'

/** Everything that the page asks of the host app's online services, and the panels that show it. */
export function createOnline(app: App, sidePanels: SidePanels) {
  const { ui, shell } = app
  // The order follows who needs whom: the notice checks ask the network part, and the privacy part
  // works with the three made before it.
  const network = createNetworkStatus(app)
  const notices = createNoticeChecks(app, network)
  const consent = createPrivacyConsent(app)
  const privacy = createPrivacy(app, sidePanels, { consent, network, notices })
  const tutorial = createTutorial(app, sidePanels)

  // Other panels are closed first, then the texts are brought up to date, and only then is the
  // panel shown, so it does not open with old contents.
  function openAboutPanel() {
    shell.closeFloatingMenus()
    shell.closeLayersAndFieldPanels()
    shell.closeSidePanels()
    network.readNetworkState()
    privacy.renderPrivacyStatus()
    notices.renderOnlineCheckTimes()
    setShown(ui.aboutPanel, true)
    // An element that is not laid out cannot be scrolled, so this has to come after the panel is
    // shown.
    ui.aboutPanel.scrollTop = 0
    shell.refreshScrim()
  }

  // The order decides what one press closes. A policy text can be opened from the privacy choice,
  // so it goes first and leaves the choice standing. The choice itself is not closed by a press
  // beside it; the user only gets a reminder.
  function closePanelsOnShadePress() {
    if (isShown(ui.policyDocumentPanel)) {
      privacy.closePolicyDocument()
    } else if (isShown(ui.privacyChoicePanel)) {
      shell.showToast(privacyChoiceReminder)
    } else {
      shell.closeLayersAndFieldPanels()
      // Only who has had the tutorial before the eyes has seen it.
      if (isShown(ui.tutorialPanel)) tutorial.closeTutorial(true)
      shell.closeSidePanels()
    }
  }

  // The network state set here is the web view's own flag; the host is asked later, through
  // readNetworkState.
  function loadOnlineState() {
    notices.loadOnlineCheckTimes()
    consent.loadPrivacyChoice()
    network.loadNetworkState()
  }

  function wireOnlineControls() {
    wirePrivacyControls()
    wireTutorialControls()
    wireHostEvents()
    ui.aboutButton.addEventListener('click', openAboutPanel)
    ui.scrim.addEventListener('click', closePanelsOnShadePress)
    for (const button of [ui.closeSettings, ui.closeAbout, ui.acceptAbout])
      button.addEventListener('click', sidePanels.closeSidePanels)
    // Wrapped in a function because the click event would otherwise arrive as the options; it has
    // no manual field, so the check would run as an automatic one.
    ui.checkUpdateButton.addEventListener('click', () => notices.runNoticeCheck({ manual: true }))
  }

  function wirePrivacyControls() {
    // The notice checks and the network text compare the stored choice with exactly 'accepted';
    // any other value counts as no consent.
    ui.acceptPrivacyChoice.addEventListener('click', () => privacy.applyPrivacyChoice('accepted'))
    ui.declinePrivacyChoice.addEventListener('click', () => privacy.applyPrivacyChoice('withdrawn'))
    ui.managePrivacyChoice.addEventListener('click', privacy.withdrawConsent)
    for (const button of [ui.openPrivacyPolicyFromChoice, ui.openPrivacyPolicyFromAbout])
      button.addEventListener('click', () => privacy.showPolicyDocument('privacy'))
    for (const button of [ui.openUserAgreementFromChoice, ui.openUserAgreementFromAbout])
      button.addEventListener('click', () => privacy.showPolicyDocument('agreement'))
    for (const button of [ui.closePolicyDocument, ui.confirmPolicyDocument])
      button.addEventListener('click', privacy.closePolicyDocument)
  }

  function wireTutorialControls() {
    for (const button of [ui.helpButton, ui.aboutHelpButton])
      button.addEventListener('click', tutorial.openTutorial)
    for (const button of [ui.closeTutorial, ui.finishTutorial])
      button.addEventListener('click', () => tutorial.closeTutorial(true))
    ui.tutorialSearch.addEventListener('input', tutorial.filterTutorialTopics)
    for (const button of [ui.clearTutorialSearch, ui.resetTutorialSearch])
      button.addEventListener('click', () => tutorial.resetTutorialSearch({ focus: true }))
    // One listener serves all chapters. A click may land on something inside a button, so the
    // nearest element with the attribute is looked up; a click between the buttons finds none and
    // does nothing.
    ui.tutorialQuickNav.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('[data-tutorial-target]')
      if (button) tutorial.jumpToTutorialChapter(button)
    })
  }

  function wireHostEvents() {
    // Takes the detail out of the event and leaves its type unknown, because its shape is up to
    // the host.
    const onHostEvent = (name: string, handle: (detail: unknown) => void) =>
      window.addEventListener(name, (event) => handle((event as CustomEvent).detail))
    // Marked as forced, so it is shown at once and starts the short time in which general notices
    // are dropped.
    onHostEvent('tavik-online-notice-result', (detail) => notices.handleNoticeEvent(detail, { forced: true }))
    onHostEvent('tavik-remote-notice', (detail) => notices.handleNoticeEvent(detail))
    onHostEvent('tavik-update-status', (detail) => notices.handleNoticeEvent(detail))
    // A change of network is also a chance for an automatic check. That check tests consent,
    // connection and the 12 hours itself, so a connection that comes and goes does not ask the
    // host each time.
    onHostEvent('tavik-network-state', (detail) => {
      network.handleNetworkEvent(detail)
      notices.runAutomaticNoticeCheck()
    })
    window.addEventListener('online', () => {
      network.readNetworkState()
      notices.runAutomaticNoticeCheck()
    })
    // The browser's event carries no state, so one is made up here in the form the host would
    // send.
    window.addEventListener('offline', () => network.renderNetworkState({ ok: true, online: false }))
  }

  return {
    loadOnlineState,
    wireOnlineControls,
    recordUsageEvent,
    readNetworkState: network.readNetworkState,
    renderOnlineCheckTimes: notices.renderOnlineCheckTimes,
    runAutomaticNoticeCheck: notices.runAutomaticNoticeCheck,
    syncPrivacyChoice: consent.syncPrivacyChoice,
    openPrivacyChoice: privacy.openPrivacyChoice,
    renderPrivacyStatus: privacy.renderPrivacyStatus,
    closePolicyDocument: privacy.closePolicyDocument,
    isTutorialSeen: tutorial.isTutorialSeen,
    openTutorial: tutorial.openTutorial,
    closeTutorial: tutorial.closeTutorial,
  } satisfies Module
}
