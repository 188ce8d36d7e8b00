/*
 * Turns clicks on the toolbar into calls to the other modules and paints the buttons from the
 * session state. A click travels from one shared listener to an action, a view or a tool, chosen
 * by the data attributes of the button. The pressed look isn't set by the click: it is worked out
 * anew from the session whenever the refresh is called, so it also follows changes that began
 * elsewhere.
 */
import { isTextMarkupType } from '../base/markup/markup_record.ts'
import { isViewKey, type ViewKey } from '../base/view/view_keys.ts'
import { setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/** What the buttons of the toolbar and its menus start, and which of them look pressed. */
export function createToolbar(app: App) {
  const { ui, session, shell, navigation, selection, measure, edit, field, markupTools } = app

  const actions: Readonly<Record<string, () => void>> = {
    fit() {
      const { quadViewActive, activeQuadView } = session.views
      // In the four views only the active one is framed; otherwise the single view goes back to
      // its "iso" preset.
      if (quadViewActive) navigation.frameQuadView(activeQuadView, { allOnly: true })
      else navigation.frameViewPreset('iso')
      shell.closeFloatingMenus()
    },
    'auto-orbit': () => navigation.openAutoOrbitPanel(),
    screenshot: () => field.showScreenshotPanel(),
    'zoom-selected'() {
      selection.zoomToSelection()
      shell.closeFloatingMenus()
    },
    'zoom-window'() {
      shell.setToolMode('zoom-window')
      shell.showToast('在模型画面拖出一个矩形，放大该区域')
    },
  }

  function handleToolbarClick({ target }: MouseEvent) {
    // The click may land on an icon inside a button, so the button is looked up from there; a
    // click between buttons does nothing.
    const button = (target as Element).closest('button')
    if (!button) return
    const { action, view, drawingTool, surfaceTool } = button.dataset
    // The first attribute that fits wins. A button with an action stops here even if the table has
    // no such name, and then nothing happens.
    if (action) actions[action]?.()
    else if (isViewKey(view)) showView(view)
    else if (drawingTool) startOutputTool(drawingTool)
    else if (surfaceTool) edit.startDrawingTool(`surface-${surfaceTool}`)
  }

  /** Texts, dots and leaders can be put on the screen without a model; everything else works on one. */
  function startOutputTool(tool: string) {
    shell.closeFloatingMenus()
    if (isTextMarkupType(tool)) {
      markupTools.openMarkupAnchorDialog(tool, { returnFocus: ui.outputButton })
      return
    }
    markupTools.resetMarkupPlacement()
    // Measuring is asked first and answers false for a tool that isn't its own, which then goes to
    // drawing.
    if (!session.opened.currentModel) shell.showToast('请先打开3DM模型')
    else if (!measure.startMeasuringTool(tool)) edit.startDrawingTool(tool)
  }

  function showView(view: ViewKey) {
    // The four views are left first, since the preset is meant for the single view.
    if (session.views.quadViewActive) navigation.setQuadViewEnabled(false)
    navigation.frameViewPreset(view)
    shell.closeFloatingMenus()
  }

  function refreshToolPressedStates() {
    const { toolMode } = session.shell
    const { quadViewActive, singleViewPreset } = session.views
    // While the four views are shown no preset button is pressed, whatever preset the single view
    // last had.
    for (const button of ui.toolbar.querySelectorAll<HTMLElement>('[data-view]'))
      setPressed(button, !quadViewActive && button.dataset.view === singleViewPreset)
    // With `data-tool` a button is only marked: its command asks for a selection first.
    for (const button of ui.toolbar.querySelectorAll<HTMLElement>('[data-drawing-tool], [data-tool]'))
      setPressed(button, (button.dataset.drawingTool ?? button.dataset.tool) === toolMode)
    for (const button of ui.toolbar.querySelectorAll<HTMLElement>('[data-surface-tool]'))
      setPressed(button, `surface-${button.dataset.surfaceTool}` === toolMode)
    ui.toolbar
      .querySelector('[data-action="zoom-window"]')
      ?.setAttribute('aria-pressed', String(toolMode === 'zoom-window'))
    const menu = menuOfWhatRuns()
    ui.outputButton.classList.toggle('active', menu === 'output')
    setPressed(ui.selectButton, menu === 'select')
  }

  // The order of the checks is the precedence: a waiting command, then a running tool, then the
  // plain tool mode. With neither of the first two, "zoom-window" gives "view", so neither the
  // output nor the select button lights up.
  function menuOfWhatRuns(): 'select' | 'output' | 'view' {
    const { toolMode, runningTool } = session.shell
    const { pendingCommand } = session.selection
    // A command that waits for its selection is what runs, not the selecting.
    if (pendingCommand) return pendingCommand.inSelectMenu ? 'select' : 'output'
    if (runningTool) return runningTool.menu ?? 'output'
    return toolMode === 'zoom-window' ? 'view' : 'select'
  }

  /** Texts of the file are styled in the field panel, marks of the session in a dialog of their own. */
  function changeFontSizes() {
    if (edit.collectBatchAnnotationTargets().items.length === 0) {
      edit.openBatchMeasurementSizeDialog()
      return
    }
    field.openFieldPanel()
    // The panel is opened first, and scrolling waits for the next frame. The focus must not scroll
    // by itself, or it would disturb the smooth movement.
    requestAnimationFrame(() => {
      ui.batchAnnotationEdit.scrollIntoView({ block: 'center', behavior: 'smooth' })
      ui.batchAnnotationSize.focus({ preventScroll: true })
    })
  }

  function wireToolbar() {
    ui.toolbar.addEventListener('click', handleToolbarClick)
    ui.batchMeasurementSizeTool.addEventListener('click', changeFontSizes)
    ui.batchSelectedMeasurementSize.addEventListener('click', changeFontSizes)
  }

  return { refreshToolPressedStates, wireToolbar } satisfies Module
}
