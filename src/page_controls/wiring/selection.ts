/*
 * Registers the listeners behind the select menu and its dialogs. The exported function hands the
 * same app to three local ones, which share no state. Most handlers pass straight on to
 * `selection`, but the snap and filter dialogs are opened and closed right here. Nothing removes
 * the listeners, so a second call on the same app would add them all again.
 */
import { setDialogOpen, wireDialogKeys } from '../../shell/dialogs.ts'
import { onClick, onDataClick } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** The select menu, and the dialogs for colour, snapping and the selection filter. */
export function wireSelectionControls(app: App) {
  wireSelectMenu(app)
  wireSelectByColor(app)
  wireSnapAndFilter(app)
}

function wireSelectMenu({ ui, session, selection }: App) {
  onDataClick(ui.selectMenu, 'select-kind', (kind) => selection.selectByType(kind))
  ui.selectPreviousObjectsTool.addEventListener('click', () => selection.selectPrevious())
  ui.selectAllObjectsTool.addEventListener('click', () => selection.selectAllVisible())
  ui.invertObjectSelectionTool.addEventListener('click', () => selection.invertSelection())
  // The current value is read at the click, so the toggle stays right when something else has
  // changed the setting.
  ui.continuousAddSelectionTool.addEventListener('click', () =>
    selection.setContinuousAdd(!session.selection.continuousAddSelection),
  )
  ui.focusSelected.addEventListener('click', () => selection.zoomToSelection())
}

function wireSelectByColor({ ui, selection }: App) {
  ui.selectByColorTool.addEventListener('click', () => selection.openSelectByColorDialog())
  // Moving the control only updates the label, so 15 reads as `15%`; the selection itself waits
  // for the submit.
  ui.selectByColorTolerance.addEventListener('input', () => {
    ui.selectByColorToleranceValue.textContent = `${ui.selectByColorTolerance.value}%`
  })
  ui.selectByColorForm.addEventListener('submit', (event) => selection.selectByColor(event))
  const close = () => selection.closeSelectByColorDialog({ restoreFocus: true })
  onClick([ui.closeSelectByColor, ui.cancelSelectByColor, ui.selectByColorBackdrop], close)
  wireDialogKeys(ui.selectByColorDialog, close)
}

function wireSnapAndFilter({ ui, shell, selection }: App) {
  const wireDialog = (dialog: HTMLElement, tool: HTMLElement, closers: readonly HTMLElement[]) => {
    tool.addEventListener('click', () => {
      shell.closeFloatingMenus()
      setDialogOpen(dialog, true)
    })
    const close = () => setDialogOpen(dialog, false, tool)
    onClick(closers, close)
    wireDialogKeys(dialog, close)
  }
  wireDialog(ui.objectSnapDialog, ui.objectSnapTool, [
    ui.closeObjectSnap,
    ui.objectSnapBackdrop,
    ui.doneObjectSnap,
  ])
  wireDialog(ui.selectionFilterDialog, ui.selectionFilterTool, [
    ui.closeSelectionFilter,
    ui.selectionFilterBackdrop,
    ui.doneSelectionFilter,
  ])

  // `change` events bubble, so one listener on the container covers the checkboxes in it. Choices
  // apply at once, and the done buttons merely close their dialogs.
  for (const control of [ui.objectSnapEnabled, ui.objectSnapOptions]) {
    control.addEventListener('change', () => selection.readObjectSnapOptions())
  }
  for (const control of [ui.selectionFilterEnabled, ui.selectionFilterOptions]) {
    control.addEventListener('change', () => selection.applySelectionFilter())
  }
  // A script that sets `checked` fires no `change` event, so the listeners above hear of an
  // inversion only if `invertCheckboxes` sends one itself.
  ui.invertObjectSnaps.addEventListener('click', () => selection.invertCheckboxes(ui.objectSnapOptions))
  ui.invertSelectionFilters.addEventListener('click', () =>
    selection.invertCheckboxes(ui.selectionFilterOptions),
  )
  selection.installExclusiveLongPress(ui.objectSnapOptions)
  selection.installExclusiveLongPress(ui.selectionFilterOptions)
}
