/*
 * Carries the display settings from the session into the style sheet's variables, the renderer,
 * the scene and the controls. One function applies nearly everything and saves at the end; the
 * gizmo size and the rotation snap have functions of their own, which it doesn't call. Several
 * steps correct a setting and write it back before use, so the session holds what is really shown.
 */
import { emptyViewportBackgroundColor } from '../../display/core/file_appearance.ts'
import { setPressed } from '../../page/elements/element_state.ts'
import type { App } from '../app.ts'
import { hexToRgb, isLightColor } from '../core/colors.ts'
import { normalizeGlassPanelRgb } from '../core/glass_color.ts'
import { renderPixelRatio } from '../core/resolution.ts'
import { clampGlassPanelOpacity, clampTransformGizmoSize } from '../core/settings_record.ts'

/** Brings the settings into the page and the scene. */
export function createSettingsApplication({ ui, session, shell, display, navigation, edit }: App) {
  const state = session.shell

  /** Called through `shell.applyDisplaySettings`. */
  function applyDisplaySettingsToScene({ rebuildMaterials = true } = {}) {
    display.requestRedraw({ markup: true, fullFrame: true })
    applyGlassPanelStyle()
    applyBackground()
    applyPixelRatio()
    shell.resizeViewport()
    // The costly step, which a caller can leave out when no material depends on the change. All
    // other steps run either way.
    if (rebuildMaterials) shell.runDisplayModePass()
    display.applyDisplayModeLights()
    shell.runAnnotationLabelPass()
    // A missing setting counts as on, but without a model there is no grid.
    session.display.worldGridGroup.visible =
      session.loading.currentModel !== null && state.displaySettings.worldGridEnabled !== false
    display.syncWorldGridControls()
    display.refreshEdgeMaterials()
    navigation.updateAxisGizmoVisibility()
    navigation.updateSingleViewTitle()
    shell.saveDisplaySettings()
  }

  function applyBackground() {
    const modelOpen = session.loading.currentModel !== null
    const color = modelOpen ? state.displaySettings.backgroundColor : emptyViewportBackgroundColor
    state.renderer.setClearColor(color, 1)
    // More than decoration: when a lost graphics context comes back, the renderer takes its clear
    // colour from this style.
    ui.viewport.style.backgroundColor = color
    ui.viewport.classList.toggle('model-open', modelOpen)
    ui.viewport.classList.toggle('light-bg', isLightColor(color))
  }

  function applyPixelRatio() {
    const { renderer, displaySettings } = state
    const context = renderer.getContext()
    // A viewport without a layout has a width and height of 0; the window's size is used then.
    const ratio = renderPixelRatio({
      quality: displaySettings.quality,
      devicePixelRatio: window.devicePixelRatio,
      width: ui.viewport.clientWidth || window.innerWidth,
      height: ui.viewport.clientHeight || window.innerHeight,
      maximumBufferSize: context.getParameter(context.MAX_RENDERBUFFER_SIZE),
    })
    // Setting even the same ratio would blank the canvas.
    if (ratio !== renderer.getPixelRatio()) renderer.setPixelRatio(ratio)
  }

  /** Base colour and opacity of toolbar, menus, panels and dialogs; the style sheet mixes the rest. */
  function applyGlassPanelStyle() {
    const settings = state.displaySettings
    settings.glassPanelColor = normalizeGlassPanelRgb(settings.glassPanelColor)
    settings.glassPanelOpacity = clampGlassPanelOpacity(settings.glassPanelOpacity)
    const { r, g, b } = hexToRgb(settings.glassPanelColor)
    // With a setting of 80, panels and menus get 0.80, while dialogs are raised from 0.85 to the
    // floor of 0.900. At 100 the sum of 1.05 is cut to 1.000.
    const opacity = settings.glassPanelOpacity / 100
    const page = document.documentElement.style
    page.setProperty('--glass-panel-rgb', `${r}, ${g}, ${b}`)
    page.setProperty('--glass-compact-opacity', opacity.toFixed(2))
    page.setProperty('--glass-menu-opacity', opacity.toFixed(2))
    // Dialogs lie over other panels, so they are never as clear as those.
    page.setProperty('--glass-modal-opacity', Math.min(1, Math.max(0.9, opacity + 0.05)).toFixed(3))
  }

  function applyTransformGizmoSize() {
    const size = clampTransformGizmoSize(state.displaySettings.transformGizmoSize)
    // Only the slider and its label get the rounded percentage, such as 125 for a size of 1.25.
    // The setting and the gizmo keep the exact size. Nothing is saved here.
    const percent = Math.round(size * 100)
    state.displaySettings.transformGizmoSize = size
    edit.setGizmoSize(size)
    ui.transformGizmoSize.value = String(percent)
    ui.transformGizmoSizeValue.textContent = `${percent}%`
    display.requestRedraw()
  }

  function applyOrthogonalRotationSnap() {
    // Here a missing setting counts as off, unlike the grid's.
    const on = state.displaySettings.orthogonalRotationSnapEnabled === true
    edit.setGizmoRotationSnap(on)
    setPressed(ui.orthogonalRotationToggle, on)
    ui.orthogonalRotationToggle.title = on ? 'F8 正交旋转已开启（90°）' : 'F8 正交旋转已关闭'
  }

  function setOrthogonalRotationSnap(on: boolean, { announce = true } = {}) {
    // A drag that began without the snap would end at an angle that neither the old nor the new setting allows.
    if (edit.hasGizmoGesture()) edit.cancelGizmoGesture({ restoreSelection: true, resync: true })
    // Must come before the next call, which reads the setting from the state rather than taking it
    // as an argument.
    state.displaySettings.orthogonalRotationSnapEnabled = on
    applyOrthogonalRotationSnap()
    edit.refreshTransformPanel()
    shell.saveDisplaySettings()
    // Without the announcement the change is still applied and saved; only the toast is left out.
    if (!announce) return
    shell.showToast(on ? 'F8 正交旋转已开启：拖动旋转按 90° 捕捉' : 'F8 正交旋转已关闭：拖动旋转恢复自由角度')
  }

  return {
    applyDisplaySettingsToScene,
    applyGlassPanelStyle,
    applyTransformGizmoSize,
    applyOrthogonalRotationSnap,
    setOrthogonalRotationSnap,
  }
}

export type SettingsApplication = ReturnType<typeof createSettingsApplication>
