/*
 * Runs the sheet of quick settings that opens for one view. The view and context in
 * session.pageControls say what the sheet is about, and the handlers of its buttons ask subject()
 * for them first, doing nothing when it is closed. Opening stores both, shows the sheet and fills
 * it from the session. A button then changes something through another module of the app, and
 * either closes the sheet or syncs it again, so that its rows show the new state.
 */
import { swallow } from '../base/interaction/pointer_samples.ts'
import { type DisplayMode, normalizeDisplayMode } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import { displayModeTitles, viewTitles, viewTitlesEn } from '../base/view/view_names.ts'
import { setPressed, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { ViewTitleChips } from './view_title_chips.ts'

/**
 * Must agree with session.views.quadViewActive when the sheet opens; closePickerOfOtherViews
 * closes it once the two differ.
 */
type Context = 'single' | 'quad'

/**
 * Keeps no state of its own: isOn reads the setting afresh, so a change made elsewhere shows at
 * the next sync.
 */
interface QuickSwitch {
  isOn(): boolean
  set(on: boolean): void
}

/**
 * The on/off display settings that switchOf may write by name.
 */
type SwitchedSetting =
  | 'axisGizmoEnabled'
  | 'modelEdgesEnabled'
  | 'annotationsEnabled'
  | 'faceColorsEnabled'
  | 'curveObjectsEnabled'

/** The quick settings of one view: how it shows the model, where it looks, and switches that hold for all views. */
export function createViewPicker(
  {
    ui,
    session,
    display,
    shell,
    pageControls,

    planeTools,
    navigation,
    selection,
    field,
    edit,
    opened,
    markList,
  }: App,
  { updateQuadViewTiles }: ViewTitleChips,
) {
  const state = session.pageControls
  const settings = () => session.shell.displaySettings
  // Starts with a controller that has no listeners, so the first opening can abort it like any
  // later one.
  let openingPress = new AbortController()

  function openQuadViewModePicker(
    view: ViewKey,
    { context = session.views.quadViewActive ? 'quad' : 'single' }: { context?: Context } = {},
  ) {
    // Refused without a model, or when the caller's context doesn't fit the views on screen.
    if (!session.opened.currentModel || (context === 'quad') !== session.views.quadViewActive) return
    if (context === 'quad') navigation.activateQuadView(view, { announce: false })
    // Has to precede the sync below, which reads both through subject() and would otherwise find
    // the sheet closed.
    Object.assign(state, { modePickerView: view, modePickerContext: context })
    field.closeCaptureDialog({ restoreFocus: false })
    setShown(ui.quadViewModePicker, true)
    ignoreOpeningPress()
    syncQuadViewModePicker()
    // By the next frame the sheet is shown and the sync has marked the current mode, which is the
    // option that takes the focus.
    requestAnimationFrame(() =>
      ui.quadViewModeOptions
        .querySelector<HTMLElement>('[aria-checked="true"]')
        ?.focus({ preventScroll: true }),
    )
  }

  /** The sheet opens under a finger that is still down. When it lifts, some web views click what they find there. */
  function ignoreOpeningPress() {
    forgetOpeningPress()
    // A new controller for each opening, because listeners added with an aborted signal are never
    // attached.
    openingPress = new AbortController()
    // Capturing lets the sheet swallow the click before the button under the finger hears it.
    const options = { capture: true, signal: openingPress.signal }
    const ignore = (event: MouseEvent) => {
      // Clicks without a count come from the keyboard.
      if (event.detail > 0) swallow(event)
    }
    ui.quadViewModePicker.addEventListener('click', ignore, options)
    // A new press on the sheet is meant for it. Its pointerdown comes before its click, so the
    // guard is gone in time.
    ui.quadViewModePicker.addEventListener('pointerdown', forgetOpeningPress, options)
  }

  /** Without a reason the browser makes an error for it, which remembers its callers, and with them a model that is just closed. */
  function forgetOpeningPress() {
    openingPress.abort('forgotten')
  }

  function closePickerOfOtherViews() {
    const { modePickerContext: context } = state
    // A sheet opened from the single title has context 'single'. Once four views are active, the
    // comparison reads false !== true and it closes. The focus isn't given back, as the views it
    // came from have changed.
    if (context !== '' && (context === 'quad') !== session.views.quadViewActive)
      closeQuadViewModePicker({ restoreFocus: false })
  }

  function closeQuadViewModePicker({ restoreFocus = true }: { restoreFocus?: boolean } = {}) {
    // Read before both are cleared below, since the way back to the opener depends on them.
    const { modePickerView: view, modePickerContext: context } = state
    setShown(ui.quadViewModePicker, false)
    forgetOpeningPress()
    Object.assign(state, { modePickerView: '', modePickerContext: '' })
    // After the clearing, so that tiles and title are drawn for a closed sheet.
    updateQuadViewTiles()
    pageControls.updateSingleViewTitle()
    if (!restoreFocus || context === '') return
    const opener =
      context === 'single'
        ? ui.singleViewTitle
        : ui.quadViewOverlay.querySelector<HTMLElement>(`[data-quad-view="${view}"]`)
    requestAnimationFrame(() => opener?.focus())
  }

  /** What the open sheet is about; null when it is closed. */
  function subject(): { view: ViewKey; context: Context; mode: DisplayMode } | null {
    const { modePickerView: view, modePickerContext: context } = state
    if (view === '' || context === '') return null
    // Each of the four views has a mode of its own, while the single view uses the general display
    // setting.
    const mode = context === 'quad' ? session.views.quadViewDisplayModes[view] : settings().displayMode
    return { view, context, mode: normalizeDisplayMode(mode) }
  }

  function syncQuadViewModePicker() {
    const open = subject()
    if (!open) return
    const { view, context, mode } = open
    ui.quadViewModePickerTitle.textContent = `${viewTitles[view]}快捷设置`
    ui.quadViewModePickerCurrent.textContent = `${viewTitlesEn[view]} · ${displayModeTitles[mode]}`
    for (const option of ui.quadViewModeOptions.querySelectorAll<HTMLElement>('[data-quad-mode]')) {
      // Both sides of the comparison are normalised, so an option matches even if its markup or
      // the stored setting uses another form of the mode.
      const offered = normalizeDisplayMode(option.dataset['quadMode'])
      option.setAttribute('aria-checked', String(offered === mode))
      option.setAttribute(
        'aria-label',
        `${displayModeTitles[offered]}${offered === mode ? '，当前模式' : ''}`,
      )
    }
    syncPrimaryActions(context)
    syncQuickOptions()
    updateQuadViewTiles()
    pageControls.updateSingleViewTitle()
  }

  function syncPrimaryActions(context: Context) {
    const actions = ui.quadViewPrimaryActions
    // The markup must hold every action asked for here; a missing one makes the sync throw.
    const find = (name: string) => actions.querySelector<HTMLElement>(`[data-quad-action="${name}"]`)!
    // Missing bounds and empty bounds both count as no selection.
    const hasSelection = selection.primarySelectionBounds()?.isEmpty() === false
    relabel(find('focus'), {
      title: hasSelection ? '对焦选中' : '显示全部',
      hint: hasSelection ? '当前选择回到中心' : '全部物件回到中心',
    })
    const { dynamicBoundsEnabled, quadViewsLinked } = settings()
    relabel(find('bounds'), { hint: dynamicBoundsEnabled ? '已开启 · 仅导航时' : '已关闭' })
    setPressed(find('bounds'), dynamicBoundsEnabled)
    setPressed(find('linked'), quadViewsLinked)
    actions.classList.toggle('single-context', context === 'single')
    // What is hidden here is also refused by runQuadViewPrimaryAction for the same context.
    setShown(find('maximize'), context === 'quad')
    setShown(find('linked'), context === 'quad')
    setShown(find('quad'), context === 'single')
  }

  function syncQuickOptions() {
    // A name in the markup that has no switch shows as not pressed.
    for (const option of ui.quadViewQuickOptions.querySelectorAll<HTMLElement>('[data-quad-toggle]'))
      setPressed(option, quickSwitches[option.dataset['quadToggle']!]?.isOn() === true)
    const section = ui.quadViewQuickOptions.querySelector<HTMLElement>('[data-quad-action="section"]')!
    const hasPlane = session.display.sectionPlanePlaced
    section.classList.toggle('unavailable', !hasPlane)
    // Marked as disabled for assistive technology but still able to be pressed, so that
    // runQuadViewQuickAction can say what is lacking.
    section.setAttribute('aria-disabled', String(!hasPlane))
    relabel(section, { hint: hasPlane ? '显示、翻转与范围' : '请先创建剖切面' })
  }

  function setPickerDisplayMode(mode: DisplayMode) {
    const open = subject()
    if (!open) return
    // In four views the mode changes for this view alone.
    if (open.context === 'quad') navigation.setQuadDisplayMode(mode, [open.view])
    else display.changeSettings({ displayMode: mode })
    // Closing clears the stored view; the message below still has it in `open`.
    closeQuadViewModePicker()
    shell.showToast(`${viewTitles[open.view]}已设为${displayModeTitles[mode]}`)
  }

  function runQuadViewPrimaryAction(action: string) {
    const open = subject()
    if (!open) return
    const isQuad = open.context === 'quad'
    if (action === 'bounds') toggleNavigationBoxes()
    else if (action === 'quad' && !isQuad) navigation.setQuadViewEnabled(true)
    else if (action === 'maximize' && isQuad) navigation.maximizeQuadView(open.view)
    else if (action === 'focus') focusView(open.view, isQuad)
    else if (action === 'linked' && isQuad) {
      // Linking leaves the sheet open, so it has to be synced to show the new state.
      navigation.setQuadViewsLinked(!settings().quadViewsLinked)
      syncQuadViewModePicker()
    }
  }

  function toggleNavigationBoxes() {
    // Taken before the change, so the setting and the message agree: from false, `on` is true for
    // both.
    const on = !settings().dynamicBoundsEnabled
    display.changeSettings({ dynamicBoundsEnabled: on })
    syncQuadViewModePicker()
    shell.showToast(
      on ? '边框方块已开启：转动、平移和缩放时简化，停止后恢复模型；编辑时保持真实显示' : '边框方块已关闭',
    )
  }

  function focusView(view: ViewKey, isQuad: boolean) {
    // Selected measurements count as a selection even where there is no box to focus.
    const hasSelection =
      markList.selectedMeasurements().length > 0 || navigation.focusTargetBox()?.isEmpty() === false
    // First, or what is framed would keep clear of the sheet.
    closeQuadViewModePicker()
    const framed = isQuad
      ? navigation.frameQuadView(view)
      : navigation.frameForDoubleTap(hasSelection ? 'selection' : '')
    // The result has three outcomes: nothing framed gives the reason or a general message,
    // 'selection' names the selection, and anything else the whole model.
    if (!framed) shell.showToast(opened.describeEmptyView() || '当前没有可见物件可供对焦')
    else shell.showToast(`${viewTitles[view]}${framed === 'selection' ? '已对焦当前选择' : '已显示全部模型'}`)
  }

  // Switches that hold for all views

  const quickSwitches: Readonly<Record<string, QuickSwitch>> = {
    grid: {
      // Grid and gizmo go through setters of their own; the gizmo's state lies in session.edit,
      // not in the display settings.
      isOn: () => settings().worldGridEnabled,
      set: (on) => display.setWorldGridEnabled(on),
    },
    axis: switchOf('axisGizmoEnabled', '已显示全部视窗坐标轴图标', '已隐藏全部视窗坐标轴图标'),
    edges: switchOf('modelEdgesEnabled', '已开启模型边缘线', '已关闭模型边缘线'),
    annotations: switchOf('annotationsEnabled', '已显示文字与注解', '已隐藏文字与注解'),
    backfaces: switchOf('faceColorsEnabled', '已开启独立背面颜色', '已关闭独立背面颜色；背面与正面一致'),
    curves: switchOf('curveObjectsEnabled', '已显示曲线物件', '已隐藏曲线物件'),
    gumball: {
      isOn: () => session.edit.transformGizmoEnabled,
      set: (on) => edit.setTransformGizmoEnabled(on, { announce: true }),
    },
  }

  // Being a function declaration, it can already be called in the table above.
  function switchOf(field: SwitchedSetting, onText: string, offText: string): QuickSwitch {
    return {
      isOn: () => settings()[field],
      set(on) {
        // Curves are the one setting here that is passed on as meant for this model.
        display.changeSettings({ [field]: on }, { forThisModel: field === 'curveObjectsEnabled' })
        // Asked after the change, and only when something was switched off, as that may leave
        // nothing to see. Hiding curves in such a view adds the reason to the message and keeps it
        // up for 9000 ms.
        const emptyView = on ? '' : opened.describeEmptyView()
        shell.showToast(
          (on ? onText : offText) + (emptyView && `；${emptyView}`),
          emptyView ? 9000 : undefined,
        )
      },
    }
  }

  function toggleQuadViewQuickOption(toggle: string) {
    if (!subject()) return
    const quickSwitch = quickSwitches[toggle]
    // An unknown name sets nothing, and the sync then merely repeats what is shown.
    quickSwitch?.set(!quickSwitch.isOn())
    syncQuadViewModePicker()
  }

  function runQuadViewQuickAction(action: string) {
    const open = subject()
    if (!open) return
    // Without a plane the sheet stays open under the message. The other actions close it first and
    // leave the focus to what they open.
    if (action === 'section' && !session.display.sectionPlanePlaced) {
      shell.showToast('当前没有剖切面，请先在“视图”中创建剖切面', 4800)
    } else if (action === 'section') {
      closeQuadViewModePicker({ restoreFocus: false })
      planeTools.openSectionPlaneFeature()
    } else if (action === 'settings') {
      closeQuadViewModePicker({ restoreFocus: false })
      pageControls.openSettingsPanel()
    } else if (action === 'hd-capture') {
      closeQuadViewModePicker({ restoreFocus: false })
      // View and context come from `open`, as the stored ones were cleared by closing.
      field.openCaptureDialog(open.view, open.context)
    }
  }

  return {
    closePickerOfOtherViews,
    openQuadViewModePicker,
    closeQuadViewModePicker,
    setPickerDisplayMode,
    runQuadViewPrimaryAction,
    toggleQuadViewQuickOption,
    runQuadViewQuickAction,
  } satisfies Module
}

/** The two lines of an action; its icon stays. */
function relabel(action: HTMLElement, { title, hint }: { title?: string; hint: string }) {
  // Without a title the first line stays, as for the bounds action, whose hint alone changes.
  if (title) action.querySelector('strong')!.textContent = title
  action.querySelector('small')!.textContent = hint
}
