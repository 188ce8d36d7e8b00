/*
 * Takes one capture from the first checks to the closing toast. Calls that can't succeed are
 * turned away before anything changes; the others mark the field session as busy, close the
 * dialog, let the page paint, render the tiles and save the picture. Errors from those waiting
 * steps end in a toast, not in a rejected promise. The busy flag lives in the shared session, so
 * it outlasts a single call.
 */
import type { ViewKey } from '../../base/view/view_keys.ts'
import { viewTitles } from '../../base/view/view_names.ts'
import type { App, Module } from '../app.ts'
import { downloadFileName, viewLostText } from '../core/output_texts.ts'
import type { CaptureContext, CaptureSettings } from '../records.ts'
import { savePicture, stillBusy } from './host_pictures.ts'
import { nextPaint } from './next_paint.ts'
import type { TiledCapture } from './tiled_capture.ts'

const failureMessageMs = 5600

/** Makes a high-resolution capture and hands it to the album, one at a time. */
export function createCaptureSave(
  { ui, session, shell, field }: App,
  { renderTiledCapture }: TiledCapture,
  siteScreenshotTitle: () => string,
) {
  const state = session.field

  async function saveHighResolutionCapture(
    view: ViewKey,
    context: CaptureContext,
    settings: CaptureSettings,
  ) {
    if (state.viewCaptureBusy) {
      shell.showToast(stillBusy)
      return
    }
    const model = session.opened.currentModel
    // The context has to fit the layout: 'quad' passes only while the quad view is active, and
    // another context only while it is not.
    if (!model || (context === 'quad') !== session.views.quadViewActive) {
      shell.showToast('当前没有可截取的活动视窗')
      return
    }
    if (session.shell.renderer.getContext().isContextLost()) {
      shell.showToast(viewLostText)
      return
    }
    // Set before the first `await`, so a second call made during the rendering already meets the
    // busy check.
    setBusy(true)
    field.closeCaptureDialog({ restoreFocus: false })
    shell.showToast('正在生成高清PNG…')
    // Another panel may be selected before the picture is there.
    const title = `${siteScreenshotTitle()} · ${viewTitles[view]}高清截取`
    const fileName = downloadFileName(`Tavik3DM_${viewTitles[view]}_高清`, session.opened.openFileInfo?.name)
    try {
      await nextPaint()
      // The model may be replaced during the wait; throwing here leads to the toast and the reset
      // below.
      if (session.opened.currentModel !== model) throw new Error('模型已切换，请重新打开截取设置')
      const { dataUrl, width, height } = await renderTiledCapture(view, context, settings)
      const place = await savePicture(dataUrl, title, fileName)
      shell.showToast(`高清PNG已${place === 'album' ? '保存' : '下载'}：${width}×${height}`)
    } catch (error) {
      console.error(error)
      const reason = (error as Error)?.message || '未知错误'
      shell.showToast(`高清截取失败：${reason}；请降低分辨率后重试`, failureMessageMs)
    }
    // Reached after success and failure alike, because the `catch` doesn't throw again.
    setBusy(false)
  }

  function setBusy(busy: boolean) {
    state.viewCaptureBusy = busy
    ui.quadCaptureSave.disabled = busy
    ui.quadCaptureSave.textContent = busy ? '正在生成高清PNG…' : '保存PNG'
  }

  return { saveHighResolutionCapture } satisfies Module
}
