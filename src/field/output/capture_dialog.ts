/*
 * Runs the dialog in which a capture is set up and previewed. The inputs on the page hold the
 * settings and are read anew for each check; the shared state holds the model, context and views
 * for which the dialog was opened. Presets write into the size inputs, a change of size is
 * validated and discards the shown picture, and a preview renders the same settings at a smaller
 * size. What depends on the chosen view goes through the active session, which is null once the
 * model or the layout no longer matches.
 */
import type { ViewKey } from '../../base/view/view_keys.ts'
import { viewTitles } from '../../base/view/view_names.ts'
import { setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import {
  type CaptureSizeCheck,
  capturePreviewSize,
  otherSideForAspect,
  presetCaptureSize,
  validateCaptureSize,
} from '../core/capture_size.ts'
import type { CaptureContext, CaptureSession, CaptureSettings } from '../records.ts'
import { nextPaint } from './next_paint.ts'
import type { TiledCapture } from './tiled_capture.ts'

const quadViews: readonly ViewKey[] = ['top', 'front', 'right', 'iso']
const presetLongEdges: Readonly<Record<string, number>> = { hd: 2000, '1080': 1080 }

/**
 * Chooses view, size and background of a high-resolution capture. It works for as long as the model and the layout of the
 * views stay what they were when it was opened.
 */
export function createCaptureDialog(
  { ui, session }: App,
  { captureDevice, viewElement, renderTiledCapture }: TiledCapture,
) {
  const state = session.field

  function openCaptureDialog(view: ViewKey, context: CaptureContext) {
    const owner = session.opened.currentModel
    // Nothing is opened without a model, or when the asked context differs from the layout on the
    // page.
    if (!owner || (context === 'quad') !== session.views.quadViewActive) return
    const views = context === 'quad' ? quadViews : [view]
    state.captureSession = { owner, context, views }
    ui.quadCaptureView.replaceChildren(...views.map((key) => new Option(viewTitles[key], key)))
    ui.quadCaptureView.value = view
    ui.quadCaptureView.disabled = views.length === 1
    const { worldGridEnabled, axisGizmoEnabled } = session.shell.displaySettings
    // A setting that is undefined counts as on; only an explicit false clears the box.
    ui.quadCaptureGrid.checked = worldGridEnabled !== false
    ui.quadCapturePlaneAxes.checked = worldGridEnabled !== false
    ui.quadCaptureWorldAxes.checked = axisGizmoEnabled !== false
    ui.quadCaptureTransparent.checked = false
    ui.quadCaptureAspect.checked = true
    ui.quadCapturePreset.value = 'hd'
    setShown(ui.quadCapturePanel, true)
    ui.quadCaptureClose.focus({ preventScroll: true })
    // The preset reads the session and the chosen view, so both are set before it. The preview
    // comes after, since it takes the size that the preset writes.
    applyCapturePreset()
    void refreshCapturePreview()
  }

  function closeCaptureDialog({ restoreFocus = true }: { restoreFocus?: boolean } = {}) {
    // This also drops a preview still under way: it no longer finds its owner in an active
    // session, and its picture is not shown.
    state.captureSession = null
    setShown(ui.quadCapturePanel, false)
    showPreview('', '点击刷新预览')
    if (restoreFocus && !session.views.quadViewActive) ui.singleViewTitle.focus()
  }

  // The stored session is compared anew at each call instead of being cleared when it goes stale.
  // One opened for the four views gives null while a single view is shown, and holds again when
  // the four return with the same model.
  function activeCaptureSession(): (CaptureSession & { readonly view: ViewKey }) | null {
    const opened = state.captureSession
    const view = opened?.views.find((key) => key === ui.quadCaptureView.value)
    const holds =
      opened?.owner === session.opened.currentModel &&
      (opened?.context === 'quad') === session.views.quadViewActive
    return opened && view && holds ? { ...opened, view } : null
  }

  function readCaptureSettings(): CaptureSettings {
    return {
      width: ui.quadCaptureWidth.value,
      height: ui.quadCaptureHeight.value,
      multiplier: ui.quadCaptureMultiplier.value,
      grid: ui.quadCaptureGrid.checked,
      worldAxes: ui.quadCaptureWorldAxes.checked,
      planeAxes: ui.quadCapturePlaneAxes.checked,
      transparent: ui.quadCaptureTransparent.checked,
    }
  }

  /** Of the chosen view on the page, in CSS pixels; null without an active session. */
  function viewSize(): { readonly width: number; readonly height: number } | null {
    const active = activeCaptureSession()
    if (!active) return null
    const { clientWidth: width, clientHeight: height } = viewElement(active.view, active.context)
    return { width, height }
  }

  function applyCapturePreset() {
    const view = viewSize()
    if (!view) return
    const preset = ui.quadCapturePreset.value
    // Custom keeps the typed width; with the aspect locked, the height is fitted to it.
    if (preset === 'custom') {
      updateCaptureSize('width')
      return
    }
    // A preset without a long edge takes the view as it stands on the screen: 800 × 600 CSS pixels
    // at a pixel ratio of 2 give 1600 × 1200.
    const longEdge = presetLongEdges[preset]
    const pixelRatio = session.shell.renderer.getPixelRatio()
    const size = longEdge
      ? presetCaptureSize(view, longEdge, captureDevice(), ui.quadCaptureTransparent.checked)
      : { width: Math.round(view.width * pixelRatio), height: Math.round(view.height * pixelRatio) }
    // Without a size for the preset the inputs stay as they were, and the check below judges
    // those. The multiplier returns to 1 so that it does not enlarge the preset once more.
    if (size) {
      ui.quadCaptureWidth.value = String(size.width)
      ui.quadCaptureHeight.value = String(size.height)
      ui.quadCaptureMultiplier.value = '1'
    }
    updateCaptureSize()
  }

  // The argument names the side that was typed. After a preset it is left out, since both sides
  // are set already and fitting one to the other could change it again.
  function updateCaptureSize(edited?: 'width' | 'height'): CaptureSizeCheck {
    if (edited && ui.quadCaptureAspect.checked) followAspect(edited)
    const check = validateCaptureSize(readCaptureSettings(), captureDevice())
    ui.quadCaptureResult.textContent = check.ok
      ? `最终：${check.width} × ${check.height} px · ${((check.width * check.height) / 1e6).toFixed(2)}百万像素`
      : check.reason
    // A capture under way keeps saving locked even when the size is valid.
    ui.quadCaptureSave.disabled = !check.ok || state.viewCaptureBusy
    showPreview('', '设置已更改 · 点击刷新预览')
    return check
  }

  function followAspect(edited: 'width' | 'height') {
    const view = viewSize()
    const [typed, follower] =
      edited === 'width'
        ? [ui.quadCaptureWidth, ui.quadCaptureHeight]
        : [ui.quadCaptureHeight, ui.quadCaptureWidth]
    // The ratio is width to height whichever side was typed, 4 / 3 for a view of 800 × 600, so the
    // edited side has to be passed along. Without a result the other input keeps its value.
    const side = view && otherSideForAspect(typed.value, view.width / view.height, edited)
    if (side) follower.value = String(side)
  }

  async function refreshCapturePreview() {
    const active = activeCaptureSession()
    if (!active || state.viewCaptureBusy) return
    const settings = readCaptureSettings()
    const check = validateCaptureSize(settings, captureDevice())
    const size = check.ok && capturePreviewSize(check.width, check.height)
    if (!size) {
      showPreview('', check.ok ? '比例过窄，无法生成小预览；仍可保存' : check.reason)
      return
    }
    const { owner, context, view } = active
    // Each reading of the settings makes a new object, so they are compared as text. The order of
    // the keys agrees because the same function builds both.
    const asked = JSON.stringify({ view, settings })
    const isStillAsked = () => {
      const current = activeCaptureSession()
      const asks = JSON.stringify({ view: current?.view, settings: readCaptureSettings() })
      return current?.owner === owner && asks === asked && !state.viewCaptureBusy
    }
    ui.quadCaptureRefresh.disabled = true
    showPreview('', '正在生成静态预览…')
    try {
      // Lets the status appear before the rendering starts. Inputs, model or layout may change
      // during either wait, so the request is tested after both.
      await nextPaint()
      if (!isStillAsked()) return
      // Only the size differs from the full capture. The multiplier is 1 because the checked size,
      // from which the small one is derived, already includes it.
      const small = { ...settings, width: String(size.width), height: String(size.height), multiplier: '1' }
      const { dataUrl } = await renderTiledCapture(view, context, small)
      if (isStillAsked()) showPreview(dataUrl, `${viewTitles[view]} · 静态预览`)
    } catch (error) {
      showPreview('', `预览失败：${(error as Error)?.message || '请重试'}`)
    } finally {
      // Runs after the early return and after a failure too; otherwise the button would stay
      // disabled.
      ui.quadCaptureRefresh.disabled = false
    }
  }

  function showPreview(dataUrl: string, status: string) {
    // An empty src would count as a broken image, so the attribute is removed.
    if (dataUrl) ui.quadCapturePreview.src = dataUrl
    else ui.quadCapturePreview.removeAttribute('src')
    setShown(ui.quadCapturePreview, dataUrl !== '')
    ui.quadCapturePreviewStatus.textContent = status
  }

  return {
    openCaptureDialog,
    closeCaptureDialog,
    applyCapturePreset,
    updateCaptureSize,
    refreshCapturePreview,
    readCaptureSettings,
    activeCaptureSession,
  } satisfies Module
}
