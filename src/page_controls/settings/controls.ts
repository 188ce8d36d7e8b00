/*
 * Binds the settings panel to the display settings record in both directions. Wiring gives nearly
 * every control a listener that reads, cleans and passes on its value through
 * display.changeSettings, and puts a function into a shared list that shows the record's value in
 * the control. syncSettingsControls runs that list, so wiring has to come before it. The helpers
 * for switches, choices, colours and sliders differ in how they read and show, and all end in
 * connect.
 */
import { toHexColor } from '../../base/view/colors.ts'
import { normalizeDisplayMode } from '../../base/view/display_modes.ts'
import {
  clampAxisGizmoLength,
  clampAxisGizmoLineWidth,
  clampEdgeWidth,
  clampEnvironmentBrightness,
  clampGlassPanelOpacity,
  clampTextDotScale,
  clampTransformGizmoSize,
  type DisplaySettings,
  defaultDisplaySettings,
  normalizeAnnotationFacing,
  normalizeAnnotationOptimizationMode,
  normalizeAxisGizmoPosition,
  normalizeDisplayQuality,
  normalizeWorldGridDensity,
  normalizeWorldGridStyle,
} from '../../base/view/settings_record.ts'
import { normalizeGlassPanelRgb } from '../../display/core/glass_color.ts'
import type { SidePanels } from '../../shell/side_panels.ts'
import type { App, Module } from '../app.ts'

const modeNames = {
  wireframe: '线框（曲面边缘与接缝）',
  shaded: '着色',
  rendered: '渲染',
  transparent: '半透明',
} as const

const qualityToasts = {
  performance: '已切换流畅模式',
  balanced: '已切换标准模式',
  high: '高精细已启用；重新打开后曲线采样生效，Brep/网格仍受3DM保存网格限制',
  ultra: '超高精细已启用；重新打开后曲线最高采样，Brep/网格仍受3DM保存网格限制',
} as const

type Field = keyof DisplaySettings
/**
 * Picks the fields whose type accepts any Value. FieldOf<string> contains the colours but not
 * displayMode, because not every string is a mode; so connectColor can't be given a field that is
 * a choice.
 */
type FieldOf<Value> = { [F in Field]: Value extends DisplaySettings[F] ? F : never }[Field]

interface Reaction<Value> {
  /** Runs before the setting changes. */
  first?: (value: Value) => void
  /** Said after it. */
  toast?: (value: Value) => string
}

/** The controls of the settings: each shows a field of the record and changes it. What follows a change stands there too. */
export function createSettingsControls(app: App, { refreshScrim }: SidePanels) {
  const { ui, session, display, shell, opened, layerTools, navigation, edit } = app
  const settings = () => session.shell.displaySettings
  // Filled while wiring, one entry per connected control plus one for the disabled state of the
  // edge colour.
  const shown: (() => void)[] = []

  // To be called once: a second call would add each listener and each entry of shown again, and a
  // change would then be applied twice.
  function wireSettingsControls() {
    wireModeAndLights()
    wireColors()
    wireAxisGizmoAndGrid()
    wireAnnotations()
    wireEdges()
    // The slider counts in percent while the record holds a factor, so this control calls connect
    // itself. A slider at 110 is read as 1.1; showing 1.1 gives 110.00000000000001 after the
    // multiplication, which Math.round brings back to 110.
    connect('transformGizmoSize', ui.transformGizmoSize, 'input', {
      read: () => clampTransformGizmoSize(Number(ui.transformGizmoSize.value) / 100),
      show(size) {
        const share = Math.round(clampTransformGizmoSize(size) * 100)
        ui.transformGizmoSize.value = String(share)
        ui.transformGizmoSizeValue.textContent = percent(share)
      },
    })
    // One listener per group catches the clicks that bubble up from its presets.
    for (const presets of ui.settingsPanel.querySelectorAll<HTMLElement>('.color-presets'))
      presets.addEventListener('click', (event) => applyColorPreset(presets, event.target as Element))
    ui.resetSettings.addEventListener('click', resetDisplaySettings)
    ui.settingsButton.addEventListener('click', openSettingsPanel)
  }

  function wireModeAndLights() {
    // While the four views are active, the chosen mode is passed to them as well, before the
    // record changes.
    connectChoice('displayMode', ui.displayModeSelect, normalizeDisplayMode, {
      // The four views have modes of their own.
      first: (mode) => session.views.quadViewActive && navigation.setQuadDisplayMode(mode),
      toast: (mode) => `已切换为${modeNames[mode]}模式`,
    })
    connectSwitch('renderFileLights', ui.renderFileLights)
    connectSwitch('renderShadows', ui.renderShadows)
    connectSwitch('renderEnvironment', ui.renderEnvironment)
    connectSlider('environmentBrightness', ui.environmentBrightness, clampEnvironmentBrightness, {
      output: ui.environmentBrightnessValue,
      text: percent,
    })
    connectChoice('quality', ui.qualitySelect, normalizeDisplayQuality, {
      toast: (quality) => qualityToasts[quality],
    })
  }

  function wireColors() {
    // Switching on with a model open calls takeFileAppearance before the field changes. Switching
    // off, or on without a model, changes only the field.
    connectSwitch('followFileAppearance', ui.followFileAppearance, {
      first: (follows) => follows && session.opened.currentModel && display.takeFileAppearance(),
    })
    connectColor('backgroundColor', ui.backgroundColor)
    // Brings its own normalizer in place of the default one built on toHexColor.
    connectColor('glassPanelColor', ui.glassPanelColor, normalizeGlassPanelRgb)
    connectSlider('glassPanelOpacity', ui.glassPanelOpacity, clampGlassPanelOpacity, {
      output: ui.glassPanelOpacityValue,
      text: percent,
    })
    connectSwitch('darkObjectEnhancement', ui.darkObjectEnhancement, {
      toast: (on) =>
        on
          ? '已提亮黑色与近黑色曲面；曲线、点、纹理与原文件颜色数据不变'
          : '已关闭暗色面提亮；正反面识别设置保持不变',
    })
    connectColor('darkObjectColor', ui.darkObjectColor)
    connectColor('selectedObjectColor', ui.selectionColor)
    connectColor('lockedObjectColor', ui.lockedObjectColor)
    connectSwitch('faceColorsEnabled', ui.faceColorsEnabled, {
      toast: (on) =>
        on ? '已开启背面颜色；正面继续使用物件或图层原色' : '已关闭背面颜色；背面与正面使用同一颜色',
    })
    connectColor('backFaceColor', ui.backFaceColor)
  }

  function wireAxisGizmoAndGrid() {
    connectSlider('axisGizmoLength', ui.axisGizmoLength, clampAxisGizmoLength, {
      output: ui.axisGizmoLengthValue,
      text: (length) => `${Math.round(length)} px`,
    })
    connectSlider('axisGizmoLineWidth', ui.axisGizmoLineWidth, clampAxisGizmoLineWidth, {
      output: ui.axisGizmoLineWidthValue,
      text: axisWidthText,
    })
    connectChoice('axisGizmoPosition', ui.axisGizmoPosition, normalizeAxisGizmoPosition, {
      toast: () => `坐标轴已移到${chosenText(ui.axisGizmoPosition, '指定位置')}`,
    })
    // Doesn't go through connect, so shown has no entry for this switch; syncSettingsControls
    // calls display.syncWorldGridControls besides.
    ui.worldGridEnabled.addEventListener('change', () =>
      display.setWorldGridEnabled(ui.worldGridEnabled.checked),
    )
    // The toast takes the name from the select's chosen option, so the wording stays that of the
    // panel.
    connectChoice('worldGridDensity', ui.worldGridDensity, normalizeWorldGridDensity, {
      toast: () => `格线密度已切换为${chosenText(ui.worldGridDensity, '标准')}`,
    })
    connectChoice('worldGridStyle', ui.worldGridStyle, normalizeWorldGridStyle, {
      toast: () => `格线样式已切换为${chosenText(ui.worldGridStyle, 'Rhino 透明白线')}`,
    })
  }

  function wireAnnotations() {
    connectSwitch('annotationsEnabled', ui.annotationsEnabled)
    connectSlider('textDotScale', ui.textDotScale, clampTextDotScale)
    connectChoice(
      'annotationDisplayOptimizationMode',
      ui.annotationDisplayOptimizationSelect,
      normalizeAnnotationOptimizationMode,
      {
        toast: (mode) =>
          mode === 'rhino'
            ? '标注显示优化已切换为 Rhino 原始比例'
            : '标注显示优化已开启自动适配；不会修改3DM数据',
      },
    )
    connectSwitch('annotationModelSpaceScalingEnabled', ui.annotationModelSpaceScalingEnabled, {
      toast: (on) => (on ? '已启用模型空间缩放' : '已关闭模型空间缩放；3DM原始数据保持不变'),
    })
    connectChoice('annotationFacingMode', ui.annotationFacingSelect, normalizeAnnotationFacing, {
      toast: (facing) =>
        facing === 'plane' ? '文字与标注文字已跟随Rhino原始平面' : '文字与标注文字已切换为永远正对用户',
    })
  }

  function wireEdges() {
    connectSwitch('modelEdgesEnabled', ui.modelEdgesEnabled, {
      toast: (on) => (on ? '已开启模型边缘线' : '已关闭模型边缘线'),
    })
    connectSwitch('meshFrameEnabled', ui.meshFrameEnabled, {
      toast: (on) => (on ? '网格框线已开启：显示网格边缘与明显折角' : '网格框线已关闭：仅显示网格外轮廓'),
    })
    connectSwitch('modelEdgeFollowLayerColor', ui.modelEdgeFollowLayerColor, {
      toast: (on) => (on ? '边缘线已跟随3DM图层颜色' : '边缘线已使用统一颜色'),
    })
    connectColor('modelEdgeColor', ui.modelEdgeColor)
    // The single edge colour has no use while edges follow their layers, so its control is
    // disabled then. This happens when the list is run, not in the listener of the switch.
    shown.push(() => {
      ui.modelEdgeColor.disabled = settings().modelEdgeFollowLayerColor
    })
    connectSlider('modelEdgeWidth', ui.modelEdgeWidth, clampEdgeWidth, {
      output: ui.modelEdgeWidthValue,
      text: edgeWidthText,
    })
    connectColor('nakedEdgeColor', ui.nakedEdgeColor)
  }

  // The kinds of controls

  function connectSwitch(field: FieldOf<boolean>, control: HTMLInputElement, reaction?: Reaction<boolean>) {
    const show = (on: boolean) => {
      control.checked = on
    }
    // The reaction is spread last and adds first and toast; its type has no read or show, so it
    // can't replace those.
    connect(field, control, 'change', { read: () => control.checked, show, ...reaction })
  }

  function connectChoice<F extends Field>(
    field: F,
    control: HTMLSelectElement,
    normalize: (value: unknown) => DisplaySettings[F],
    reaction?: Reaction<DisplaySettings[F]>,
  ) {
    // Normalizes on showing too, so a value in the record that isn't a valid choice still selects
    // an option the rest of the code knows.
    const show = (value: DisplaySettings[F]) => {
      control.value = String(normalize(value))
    }
    connect(field, control, 'change', { read: () => normalize(control.value), show, ...reaction })
  }

  // The default normalizer hands toHexColor the default colour of this very field, so each colour
  // control has its own second argument without naming it.
  function connectColor(
    field: FieldOf<string>,
    control: HTMLInputElement,
    normalize = (color: string) => toHexColor(color, defaultDisplaySettings[field]),
  ) {
    const show = (color: string) => {
      control.value = normalize(color)
    }
    // Listens to input rather than change, so the model follows while the user is still moving
    // through the colour picker.
    connect(field, control, 'input', { read: () => normalize(control.value), show })
  }

  // Clamps on reading and on showing. The clamp receives the control's text when reading and a
  // number when showing, hence its unknown parameter. Without shownAs the slider has no text
  // beside it.
  function connectSlider(
    field: FieldOf<number>,
    control: HTMLInputElement,
    clamp: (value: unknown) => number,
    shownAs?: { output: HTMLElement; text: (value: number) => string },
  ) {
    const show = (value: number) => {
      control.value = String(clamp(value))
      if (shownAs) shownAs.output.textContent = shownAs.text(clamp(value))
    }
    connect(field, control, 'input', { read: () => clamp(control.value), show })
  }

  // The one place where a control meets the record. A change runs in a fixed order: read the
  // cleaned value, call first while the old setting still stands, change the record, then show the
  // toast.
  function connect<F extends Field>(
    field: F,
    control: HTMLElement,
    event: 'input' | 'change',
    {
      read,
      show,
      first,
      toast,
    }: {
      read: () => DisplaySettings[F]
      show: (value: DisplaySettings[F]) => void
    } & Reaction<DisplaySettings[F]>,
  ) {
    // Reads the record when the entry runs, not when it is added, so it shows the settings of that
    // moment, even if the record object was replaced.
    shown.push(() => show(settings()[field]))
    control.addEventListener(event, () => {
      const value = read()
      first?.(value)
      // Passes only the one field; a slider moved here can't carry stale values of other settings
      // along.
      display.changeSettings({ [field]: value })
      if (toast) shell.showToast(toast(value))
    })
  }

  /** Setting a control from here fires no event. */
  function syncSettingsControls() {
    // Because no event fires, showing the record doesn't run the listeners, so there is no loop
    // back into changeSettings and no toast.
    for (const show of shown) show()
    display.syncWorldGridControls()
    navigation.updateQuadViewLinkToggle()
  }

  function openSettingsPanel() {
    shell.closeFloatingMenus()
    edit.setTransformPanelVisible(false)
    shell.closeLayersAndFieldPanels()
    shell.closeSidePanels()
    // The controls are brought up to date before the panel opens, so changes made elsewhere are
    // visible at once.
    syncSettingsControls()
    ui.settingsPanel.classList.add('open')
    refreshScrim()
  }

  // Nothing happens until the question is answered, and any refusal ends it here with all settings
  // kept. After that the remembered layer colours and stored settings are forgotten first, and
  // then the full set of defaults goes through the same changeSettings as a single control's
  // change.
  async function resetDisplaySettings() {
    const question = {
      title: '恢复默认显示',
      hint: '本机保存的显示设置',
      text: '颜色、线宽、文字大小等全部显示设置会恢复为默认，不能撤销。模型和标记不变。',
      confirmLabel: '恢复默认',
      cancelName: '保留当前设置',
    }
    if (!(await shell.askUser(question))) return
    opened.forgetLayerColors()
    shell.forgetSettings()
    display.changeSettings(defaultDisplaySettings)
    // The layer list is drawn again after its colours were forgotten; without a model there is
    // none to draw.
    if (session.opened.currentModel) layerTools.renderLayerPanel()
    shell.showToast('显示设置已恢复为默认浅蓝背景')
  }

  return { wireSettingsControls, syncSettingsControls, openSettingsPanel } satisfies Module
}

/** A preset stands for a colour typed into the control it belongs to. */
function applyColorPreset(presets: HTMLElement, pressed: Element) {
  // closest also finds the preset when the press landed on an element inside it. A press on the
  // gap between presets finds no colour, and the function returns without changing anything.
  const color = pressed.closest<HTMLElement>('[data-color]')?.dataset.color
  const control = document.getElementById(presets.dataset.colorTarget ?? '')
  if (!color || !(control instanceof HTMLInputElement)) return
  control.value = color
  // Setting value from a script fires no event, so this one is sent by hand; it reaches the
  // listener from connectColor, which normalizes and stores the colour as if it had been picked.
  control.dispatchEvent(new Event('input', { bubbles: true }))
}

function chosenText(select: HTMLSelectElement, fallback: string): string {
  // Falls back when nothing is selected and also when the chosen option has no text.
  return select.selectedOptions[0]?.text || fallback
}

function percent(value: number): string {
  return `${Math.round(value)}%`
}

/** "0.75 px", "1.50 px", "2 px". */
function edgeWidthText(width: number): string {
  // Removes the decimals only when both are zero: 2 becomes "2.00" and then "2", while 1.5 stays
  // "1.50".
  return `${width.toFixed(2).replace(/\.00$/, '')} px`
}

/** "1.25 px", "1.5 px", "2.0 px". */
function axisWidthText(width: number): string {
  // Removes just one trailing zero, so one decimal is always left: 2 becomes "2.00" and then
  // "2.0", and 1.25 stays whole.
  return `${width.toFixed(2).replace(/0$/, '')} px`
}
