/*
 * Copies session state onto the title button of the single view and the tiles of the quad view:
 * names, display mode, pressed, expanded and aria states. The updates are one-way and nothing here
 * watches the session, so the functions must be called again after a change of view, mode, model
 * or picker. Both read the shared picker state to decide which title counts as expanded.
 */
import { normalizeDisplayMode } from '../base/view/display_modes.ts'
import { isViewKey } from '../base/view/view_keys.ts'
import { displayModeTitles, viewTitles, viewTitlesEn } from '../base/view/view_names.ts'
import { setExpanded, setPressed, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/** What the titles over the views say, and which view they mark as the active one. */
export function createViewTitleChips({ ui, session, pageControls }: App) {
  const state = session.pageControls

  function updateSingleViewTitle() {
    const view = session.views.singleViewPreset
    const mode = displayModeTitles[normalizeDisplayMode(session.shell.displaySettings.displayMode)]
    const shown = session.opened.currentModel !== null && !session.views.quadViewActive
    // Runs before the title is hidden, so a press begun on it is not carried on without it.
    if (!shown) pageControls.cancelSingleTitleLongPress()
    setShown(ui.singleViewTitle, shown)
    ui.singleViewTitle.disabled = !shown
    ui.singleViewTitleZh.textContent = viewTitles[view]
    ui.singleViewTitleEn.textContent = viewTitlesEn[view]
    ui.singleViewModeLabel.textContent = mode
    setExpanded(ui.singleViewTitle, state.modePickerContext === 'single')
    ui.singleViewTitle.setAttribute(
      'aria-label',
      `${viewTitles[view]}，${viewTitlesEn[view]}，${mode}模式；双击切换四视窗；长按打开视窗快捷设置`,
    )
  }

  function updateQuadViewTiles() {
    for (const tile of ui.quadViewOverlay.querySelectorAll<HTMLElement>('[data-quad-view]')) {
      const view = tile.dataset['quadView']
      // The attribute is free text or missing. The check lets the value index the mode and title
      // tables below; other tiles stay untouched.
      if (!isViewKey(view)) continue
      const mode = normalizeDisplayMode(session.views.quadViewDisplayModes[view])
      const isActive = view === session.views.activeQuadView
      tile.dataset['quadDisplayMode'] = mode
      setPressed(tile, isActive)
      tile.setAttribute('aria-current', String(isActive))
      // Both conditions are needed: the context 'single' expands no tile, even if modePickerView
      // names one.
      setExpanded(tile, state.modePickerContext === 'quad' && state.modePickerView === view)
      tile.querySelector('[data-quad-mode-label]')!.textContent = displayModeTitles[mode]
      const activity = isActive ? '当前活动视窗，' : ''
      tile.setAttribute(
        'aria-label',
        `${viewTitles[view]}，${activity}当前${displayModeTitles[mode]}；单击激活，双击放大，长按打开快捷设置`,
      )
    }
  }

  return { updateSingleViewTitle, updateQuadViewTiles } satisfies Module
}

export type ViewTitleChips = ReturnType<typeof createViewTitleChips>
