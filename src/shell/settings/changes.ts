/*
 * Turns what the user does in the settings panel into changes of the settings record.
 * `wireSettingsControls` attaches the listeners; their handlers take the control's value, clamped
 * or normalised where it needs it, and then call the drawing and saving steps that the setting
 * requires. The plain changes are merged through `set`, while mode and background go through
 * `chooseAppearance`. The wiring may run only once: a second call would attach the handlers again,
 * and a toast would come twice.
 */
import { normalizeAnnotationOptimizationMode } from '../../display/core/annotation_policy.ts'
import { normalizeDisplayMode } from '../../display/core/display_modes.ts'
import { normalizeWorldGridDensity, normalizeWorldGridStyle } from '../../display/core/world_grid_lines.ts'
import type { App } from '../app.ts'
import { toHexColor } from '../core/colors.ts'
import { normalizeGlassPanelRgb } from '../core/glass_color.ts'
import {
  clampAxisGizmoLength,
  clampAxisGizmoLineWidth,
  clampEnvironmentBrightness,
  clampGlassPanelOpacity,
  clampTextDotScale,
  clampTransformGizmoSize,
  type DisplaySettings,
  defaultDisplaySettings,
  defaultNakedEdgeColor,
  effectiveEdgeWidth,
  normalizeAxisGizmoPosition,
} from '../core/settings_record.ts'
import type { SettingsApplication } from './apply.ts'
import { axisWidthText, edgeWidthText, percent } from './controls.ts'

/**
 * Names for the toast after a mode change. `normalizeDisplayMode` decides which key is looked up,
 * so a mode added there needs a name here too.
 */
const MODE_NAMES = {
  wireframe: '线框（曲面边缘与接缝）',
  shaded: '着色',
  rendered: '渲染',
  transparent: '半透明',
} as const

/**
 * What each control of the settings does. Every change ends with the whole record being saved, and does no more work on
 * the model than it needs: sliders and colours change it many times a second.
 */
export function createSettingsChanges(
  { ui, session, shell, loading, display, navigation }: App,
  application: SettingsApplication,
) {
  // Hold this slice, not `state.displaySettings`: a reset assigns a new record, and a kept
  // reference would go on changing the old one.
  const state = session.shell

  // Merges in place and does nothing else. Callers draw and save afterwards, so that those steps
  // find the new values in the record.
  function set(changes: Partial<DisplaySettings>) {
    Object.assign(state.displaySettings, changes)
  }

  function wireSettingsControls() {
    wireModeAndLights()
    wireBackgroundAndPanels()
    wireSurfaceColors()
    wireAxisGizmoAndGrid()
    wireAnnotations()
    wireEdges()
    // One listener serves a whole group of presets, because clicks on the swatches bubble up to
    // it.
    for (const presets of ui.settingsPanel.querySelectorAll<HTMLElement>('.color-presets'))
      presets.addEventListener('click', (event) => applyColorPreset(presets, event.target as Element))
    onInput(ui.transformGizmoSize, ({ value }) => {
      // The slider counts in percent, the record in factors: 120 becomes 1.2 before it is clamped.
      set({ transformGizmoSize: clampTransformGizmoSize(Number(value) / 100) })
      application.applyTransformGizmoSize()
      shell.saveDisplaySettings()
    })
    ui.resetSettings.addEventListener('click', resetDisplaySettings)
  }

  function wireModeAndLights() {
    onChange(ui.displayModeSelect, ({ value }) => {
      const displayMode = normalizeDisplayMode(value)
      shell.chooseAppearance({ displayMode })
      // The four views have modes of their own.
      if (session.navigation.quadViewActive) navigation.setQuadDisplayMode(displayMode)
      shell.applyDisplaySettings()
      // The new mode may need edges that the old one did without.
      display.setModelEdgesEnabled(state.displaySettings.modelEdgesEnabled)
      shell.showToast(`已切换为${MODE_NAMES[displayMode]}模式`)
    })
    // The three boxes share a handler that reads all of them, so the record matches the panel
    // whichever one was clicked.
    for (const control of [ui.renderFileLights, ui.renderShadows, ui.renderEnvironment])
      onChange(control, () => {
        set({
          renderFileLights: ui.renderFileLights.checked,
          renderShadows: ui.renderShadows.checked,
          renderEnvironment: ui.renderEnvironment.checked,
        })
        display.applyDisplayModeLights()
        shell.saveDisplaySettings()
      })
    onInput(ui.environmentBrightness, ({ value }) => {
      const environmentBrightness = clampEnvironmentBrightness(value)
      set({ environmentBrightness })
      ui.environmentBrightnessValue.textContent = percent(environmentBrightness)
      // The lights are refreshed without `applyDisplaySettings`, because this handler runs again
      // for each step of the slider.
      display.applyDisplayModeLights()
      shell.saveDisplaySettings()
    })
  }

  function wireBackgroundAndPanels() {
    onChange(ui.followFileAppearance, ({ checked }) => {
      set({ followFileAppearance: checked })
      // With no model open there is no file look to take. This comes before the sync, so that the
      // controls show what it brought.
      if (checked && session.loading.currentModel) display.takeFileAppearance()
      shell.syncSettingsControls()
      shell.applyDisplaySettings()
    })
    onInput(ui.backgroundColor, ({ value }) => {
      shell.chooseAppearance({ backgroundColor: value })
      shell.applyDisplaySettings({ rebuildMaterials: false })
      // What is selected stands out from its ground.
      if (session.selection.primarySelectedObject) shell.runMaterialPass()
    })
    onInput(ui.glassPanelColor, (control) => {
      // The normalised colour goes back into the control, so that control and record agree.
      // Assigning `value` from script fires no input event, so the handler doesn't set itself off
      // again.
      control.value = normalizeGlassPanelRgb(control.value)
      set({ glassPanelColor: control.value })
      application.applyGlassPanelStyle()
      shell.saveDisplaySettings()
    })
    onInput(ui.glassPanelOpacity, ({ value }) => {
      const glassPanelOpacity = clampGlassPanelOpacity(value)
      set({ glassPanelOpacity })
      ui.glassPanelOpacityValue.textContent = percent(glassPanelOpacity)
      application.applyGlassPanelStyle()
      shell.saveDisplaySettings()
    })
  }

  function wireSurfaceColors() {
    onChange(ui.darkObjectEnhancement, ({ checked }) => {
      set({ darkObjectEnhancement: checked })
      shell.applyDisplaySettings()
      shell.showToast(
        checked
          ? '已提亮黑色与近黑色曲面；曲线、点、纹理与原文件颜色数据不变'
          : '已关闭暗色面提亮；正反面识别设置保持不变',
      )
    })
    onInput(ui.darkObjectColor, ({ value }) => {
      set({ darkObjectColor: value })
      shell.applyDisplaySettings()
    })
    onInput(ui.selectionColor, ({ value }) => recolorHighlights({ selectedObjectColor: value }))
    onInput(ui.lockedObjectColor, ({ value }) => recolorHighlights({ lockedObjectColor: value }))
    onChange(ui.faceColorsEnabled, ({ checked }) => {
      set({ faceColorsEnabled: checked })
      shell.applyDisplaySettings()
      shell.showToast(
        checked ? '已开启背面颜色；正面继续使用物件或图层原色' : '已关闭背面颜色；背面与正面使用同一颜色',
      )
    })
    onInput(ui.backFaceColor, ({ value }) => {
      set({ backFaceColor: value })
      // While back faces have no colour of their own, a new one changes nothing in view and is
      // only saved. Switching `faceColorsEnabled` on later runs `applyDisplaySettings`, which
      // brings it into view.
      if (state.displaySettings.faceColorsEnabled) shell.applyDisplaySettings()
      else shell.saveDisplaySettings()
    })
  }

  function recolorHighlights(changes: Partial<DisplaySettings>) {
    set(changes)
    shell.runMaterialPass()
    shell.saveDisplaySettings()
  }

  function wireAxisGizmoAndGrid() {
    onInput(ui.axisGizmoLength, ({ value }) => {
      const axisGizmoLength = clampAxisGizmoLength(value)
      ui.axisGizmoLengthValue.textContent = `${Math.round(axisGizmoLength)} px`
      changeAxisGizmo({ axisGizmoLength })
    })
    onInput(ui.axisGizmoLineWidth, ({ value }) => {
      const axisGizmoLineWidth = clampAxisGizmoLineWidth(value)
      ui.axisGizmoLineWidthValue.textContent = axisWidthText(axisGizmoLineWidth)
      changeAxisGizmo({ axisGizmoLineWidth })
    })
    onChange(ui.axisGizmoPosition, (control) => {
      changeAxisGizmo({ axisGizmoPosition: normalizeAxisGizmoPosition(control.value) })
      shell.showToast(`坐标轴已移到${optionText(control, '指定位置')}`)
    })
    // The switch is handed to `display` alone; density and style below go through
    // `changeWorldGrid`, which sets, rebuilds and saves.
    onChange(ui.worldGridEnabled, ({ checked }) => display.setWorldGridEnabled(checked))
    onChange(ui.worldGridDensity, (control) => {
      changeWorldGrid({ worldGridDensity: normalizeWorldGridDensity(control.value) })
      shell.showToast(`格线密度已切换为${optionText(control, '标准')}`)
    })
    onChange(ui.worldGridStyle, (control) => {
      changeWorldGrid({ worldGridStyle: normalizeWorldGridStyle(control.value) })
      shell.showToast(`格线样式已切换为${optionText(control, 'Rhino 透明白线')}`)
    })
  }

  function changeAxisGizmo(changes: Partial<DisplaySettings>) {
    set(changes)
    navigation.applyAxisGizmoSettings()
    shell.saveDisplaySettings()
  }

  function changeWorldGrid(changes: Partial<DisplaySettings>) {
    set(changes)
    display.rebuildWorldGrid()
    shell.saveDisplaySettings()
  }

  function wireAnnotations() {
    onChange(ui.annotationsEnabled, ({ checked }) => {
      set({ annotationsEnabled: checked })
      shell.runVisibilityPass()
      shell.saveDisplaySettings()
    })
    onInput(ui.textDotScale, ({ value }) => {
      set({ textDotScale: clampTextDotScale(value) })
      shell.runAnnotationLabelPass()
      shell.runMaterialPass()
      shell.saveDisplaySettings()
    })
    onChange(ui.annotationDisplayOptimizationSelect, ({ value }) => {
      const mode = normalizeAnnotationOptimizationMode(value)
      changeAnnotationLayout({ annotationDisplayOptimizationMode: mode })
      shell.showToast(
        mode === 'rhino'
          ? '标注显示优化已切换为 Rhino 原始比例'
          : '标注显示优化已开启自动适配；不会修改3DM数据',
      )
    })
    onChange(ui.annotationModelSpaceScalingEnabled, ({ checked }) => {
      changeAnnotationLayout({ annotationModelSpaceScalingEnabled: checked })
      shell.showToast(checked ? '已启用模型空间缩放' : '已关闭模型空间缩放；3DM原始数据保持不变')
    })
    onChange(ui.annotationFacingSelect, ({ value }) => {
      // Any value other than 'camera' counts as 'plane', the same rule by which `syncAnnotations`
      // fills the select.
      const annotationFacingMode = value === 'camera' ? 'camera' : 'plane'
      changeAnnotationLayout({ annotationFacingMode })
      shell.showToast(
        annotationFacingMode === 'plane'
          ? '文字与标注文字已跟随Rhino原始平面'
          : '文字与标注文字已切换为永远正对用户',
      )
    })
  }

  // Labels are worked out before the material pass, as for the text dot scale; these options also
  // schedule a further update, which the scale goes without.
  function changeAnnotationLayout(changes: Partial<DisplaySettings>) {
    set(changes)
    shell.runAnnotationLabelPass()
    shell.runMaterialPass()
    loading.scheduleAnnotationLodUpdate(true)
    shell.saveDisplaySettings()
  }

  function wireEdges() {
    onChange(ui.modelEdgesEnabled, ({ checked }) => {
      display.setModelEdgesEnabled(checked)
      shell.saveDisplaySettings()
      shell.showToast(checked ? '已开启模型边缘线' : '已关闭模型边缘线')
    })
    onChange(ui.meshFrameEnabled, ({ checked }) => {
      set({ meshFrameEnabled: checked })
      display.restoreSectionMaterials()
      // The flag passed is the one already in force: this doesn't switch the edges, it has them
      // brought in line with the new frame setting.
      display.setModelEdgesEnabled(state.displaySettings.modelEdgesEnabled)
      shell.runMaterialPass()
      shell.saveDisplaySettings()
      shell.showToast(checked ? '网格框线已开启：显示网格边缘与明显折角' : '网格框线已关闭：仅显示网格外轮廓')
    })
    onChange(ui.modelEdgeFollowLayerColor, ({ checked }) => {
      set({ modelEdgeFollowLayerColor: checked })
      // A single edge colour has no use while edges take their layer's colour, so its control is
      // locked. `syncEdges` keeps the same rule when the panel is filled.
      ui.modelEdgeColor.disabled = checked
      display.disposeEdgeMaterialCaches()
      shell.saveDisplaySettings()
      shell.showToast(checked ? '边缘线已跟随3DM图层颜色' : '边缘线已使用统一颜色')
    })
    onInput(ui.modelEdgeColor, ({ value }) => restyleEdges({ modelEdgeColor: value }))
    onInput(ui.modelEdgeWidth, ({ value }) => {
      // `effectiveEdgeWidth` reads the width from a record, so the slider's number is wrapped in
      // one. Label and record then share its result.
      const modelEdgeWidth = effectiveEdgeWidth({ modelEdgeWidth: Number(value) })
      ui.modelEdgeWidthValue.textContent = edgeWidthText(modelEdgeWidth)
      restyleEdges({ modelEdgeWidth })
    })
    onInput(ui.nakedEdgeColor, (control) => {
      control.value = toHexColor(control.value, defaultNakedEdgeColor)
      restyleEdges({ nakedEdgeColor: control.value })
    })
  }

  function restyleEdges(changes: Partial<DisplaySettings>) {
    set(changes)
    display.refreshEdgeMaterials()
    shell.saveDisplaySettings()
  }

  /** A preset stands for a colour typed into the control it belongs to. */
  function applyColorPreset(presets: HTMLElement, pressed: Element) {
    // `closest` also accepts a click on something inside a swatch. A click that meets no
    // `data-color` on the way up ends at the check below.
    const color = pressed.closest<HTMLElement>('[data-color]')?.dataset.color
    const control = document.getElementById(presets.dataset.colorTarget ?? '')
    if (!color || !(control instanceof HTMLInputElement)) return
    control.value = color
    // Setting `value` from script fires no event, so one is sent by hand. The control's own input
    // handler then does the rest: a swatch of #ffffff aimed at the background colour runs the same
    // steps as picking white there.
    control.dispatchEvent(new Event('input', { bubbles: true }))
  }

  function resetDisplaySettings() {
    // The check needs the old record: after the assignment below, the flag would be the default
    // one.
    if (state.displaySettings.meshFrameEnabled) {
      display.restoreSectionMaterials()
      display.disposeModelEdges({ preserveOwner: true })
    }
    // A copy, since `set` changes the record in place and would otherwise alter the defaults
    // themselves, spoiling the next reset.
    state.displaySettings = { ...defaultDisplaySettings }
    shell.chooseAppearance(defaultDisplaySettings)
    // The session's layer colours go before the settings are applied; the layer panel is drawn
    // again at the end for the same reason.
    session.loading.layerSessionColors.clear()
    display.setModelEdgesEnabled(state.displaySettings.modelEdgesEnabled)
    shell.syncSettingsControls()
    display.rebuildWorldGrid()
    shell.applyDisplaySettings()
    shell.runVisibilityPass()
    shell.saveDisplaySettings()
    if (session.loading.currentModel) loading.renderLayerPanel()
    shell.showToast('显示设置已恢复为默认浅蓝背景')
  }

  return { wireSettingsControls }
}

/**
 * For switches and selects: a change event comes once the choice is made. The handler gets the
 * control with its own type, so it can also read its options.
 */
function onChange<Control extends HTMLElement>(control: Control, apply: (control: Control) => void) {
  control.addEventListener('change', () => apply(control))
}

/**
 * For sliders and colours: input events come at every step while the user drags, so whatever these
 * handlers do is repeated many times.
 */
function onInput<Control extends HTMLElement>(control: Control, apply: (control: Control) => void) {
  control.addEventListener('input', () => apply(control))
}

/**
 * `selectedOptions` is empty when no option is selected, and the `||` also covers an option
 * without text.
 */
function optionText(select: HTMLSelectElement, fallback: string): string {
  return select.selectedOptions[0]?.text || fallback
}
