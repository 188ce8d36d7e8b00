/*
 * Runs the screenshot panel and lets one output through at a time. Opening it first closes the
 * other panels and menus, then resets the status line. An output checks the shared
 * `session.field.screenshotBusy` and the open model, locks both buttons, waits for
 * `makeSiteScreenshot` and turns its boolean into the closing status.
 */
import { focusOpener, setExpanded, setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { stillBusy } from './host_pictures.ts'
import { nextPaint } from './next_paint.ts'

const actionStatus = { save: '正在生成相册图片…', share: '正在生成客户分享图片…' }

/** The panel that saves and shares the site screenshot, and leads to the high-resolution capture. */
export function createScreenshotPanel(
  { ui, session, shell, navigation, planeTools, savedViews }: App,
  makeSiteScreenshot: (action: 'save' | 'share') => Promise<boolean>,
) {
  const state = session.field

  function showScreenshotPanel() {
    navigation.stopAutoOrbit({ closePanel: true })
    planeTools.closeSectionPanel()
    planeTools.closeWorkplanePanel()
    savedViews.closeNamedViewsPanel()
    savedViews.closeViewSessionHistoryPanel()
    shell.closeFloatingMenus()
    setPanelOpen(true)
    showStatus('保留模型、现场标记与固定品牌水印', false)
    // A hidden button can't take focus, so this waits a frame after the panel is shown.
    requestAnimationFrame(() => ui.saveScreenshotButton.focus())
  }

  function hideScreenshotPanel({ restoreFocus = false }: { restoreFocus?: boolean } = {}) {
    setPanelOpen(false)
    if (restoreFocus) focusOpener(ui.screenshotButton)
  }

  function setPanelOpen(open: boolean) {
    setShown(ui.screenshotPanel, open)
    setExpanded(ui.screenshotButton, open)
    ui.viewport.classList.toggle('screenshot-open', open)
  }

  function showStatus(text: string, busy: boolean) {
    ui.screenshotPanelStatus.textContent = text
    for (const button of [ui.saveScreenshotButton, ui.shareScreenshotClientButton]) button.disabled = busy
  }

  async function runSiteScreenshotOutput(action: 'save' | 'share') {
    if (state.screenshotBusy) {
      shell.showToast(stillBusy)
      return
    }
    if (!session.opened.currentModel) {
      shell.showToast('请先打开模型')
      return
    }
    // Set before the first `await`: a second tap during the wait already meets the check above.
    state.screenshotBusy = true
    showStatus(actionStatus[action], true)
    // Composing the picture holds up the page, so the busy text has to appear first.
    await nextPaint()
    // Must resolve to false on failure: a rejection would skip the lines below and leave the flag
    // set and both buttons disabled.
    const done = await makeSiteScreenshot(action)
    state.screenshotBusy = false
    showStatus(done ? '图片已生成，可继续保存或分享' : '生成失败，请重试', false)
  }

  return { showScreenshotPanel, hideScreenshotPanel, runSiteScreenshotOutput } satisfies Module
}
