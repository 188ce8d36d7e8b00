/*
 * Connects the buttons, forms and dialogs of editing to the edit module, which does the work.
 * Handlers read the session when an event comes, not when they are wired, so they act on the model
 * and selection of that moment. Calling the wiring twice would add the inline listeners twice, and
 * one click on undo would then run two steps.
 */
import { typedIn } from '../../page/elements/element_state.ts'
import { wireDialogKeys } from '../../shell/dialogs.ts'
import { onBackdropTap, onClick, onDataClick } from '../../shell/wiring/listeners.ts'
import type { App } from '../app.ts'

/** Undo, the transform gizmo with its panel, and the dialogs of the edit commands. */
export function wireEditingControls(app: App) {
  wireHistoryAndCommands(app)
  wireTransformPanel(app)
  wireRotation(app)
  wireProperties(app)
  wireGeometryParameters(app)
}

function wireHistoryAndCommands({ ui, session, shell, edit }: App) {
  // Nobody knows before how much a step changes.
  const modelSize = () => session.opened.renderableObjects.length
  // The object count is taken inside the click handler, so it belongs to the model open at that
  // time. The step itself is passed as a function for announceWork to run.
  ui.undoSessionEdit.addEventListener('click', () =>
    shell.announceWork('正在撤销，请稍候…', modelSize(), () => edit.runHistoryStep('undo')),
  )
  ui.redoSessionEdit.addEventListener('click', () =>
    shell.announceWork('正在重做，请稍候…', modelSize(), () => edit.runHistoryStep('redo')),
  )
  ui.restoreDeletedObjects.addEventListener('click', () => {
    shell.closeFloatingMenus()
    edit.restoreSessionDeletedObjects()
  })
  ui.advancedModelingCommands.addEventListener('click', (event) => edit.handleAdvancedCommandClick(event))
  ui.surfacePictureInput.addEventListener('change', () => {
    // The file list can be empty after a change, in which case picture is undefined and nothing is
    // loaded.
    const picture = ui.surfacePictureInput.files?.[0]
    if (picture) edit.loadPictureSurfaceImage(picture)
  })
  ui.applyTextEdit.addEventListener('click', () => edit.commitTextEdit())
  ui.batchAnnotationColor.addEventListener('input', () => edit.noteBatchColorPicked())
  ui.applyBatchAnnotationStyle.addEventListener('click', () => edit.commitBatchAnnotationStyle())
}

function wireTransformPanel({ ui, session, edit }: App) {
  ui.toggleTransformGizmo.addEventListener('click', () =>
    edit.setTransformGizmoEnabled(!session.edit.transformGizmoEnabled),
  )
  ui.closeTransformPanel.addEventListener('click', () => edit.closeTransformPanel())
  ui.transformSpace.addEventListener('click', () => edit.toggleTransformSpace())
  ui.transformReset.addEventListener('click', () => edit.resetSessionAdjustments())

  // Backdrop, both buttons and the dialog keys share this one way out, so each of them asks for
  // the focus to be restored.
  const close = () => edit.closeTransformPrecisionDialog({ restoreFocus: true })
  onBackdropTap(ui.transformPrecisionBackdrop, close)
  onClick([ui.closeTransformPrecision, ui.cancelTransformPrecision], close)
  wireDialogKeys(ui.transformPrecisionDialog, close)
  ui.transformPrecisionForm.addEventListener('submit', (event) => edit.applyPrecisionInput(event))
  // Data attributes hold strings. Number turns a direction of "-1" into -1 before it is passed on.
  onDataClick(ui.transformPrecisionDirection, 'direction', (direction) =>
    edit.setPrecisionDirection(Number(direction)),
  )
  // An error message refers to the former input, so it goes with the first new keystroke.
  ui.transformPrecisionInput.addEventListener('input', () => {
    ui.transformPrecisionError.textContent = ''
  })
}

function wireRotation({ ui, edit }: App) {
  // The flag tells hideRotate3dDialog that the angle was given up. Submitting takes the other
  // path, through applyRotate3dAngle.
  const cancel = () => edit.hideRotate3dDialog({ cancelled: true })
  ui.rotate3dForm.addEventListener('submit', (event) => edit.applyRotate3dAngle(event))
  onBackdropTap(ui.rotate3dBackdrop, cancel)
  onClick([ui.closeRotate3dDialog, ui.cancelRotate3dDialog], cancel)
  wireDialogKeys(ui.rotate3dDialog, cancel)
}

function wireProperties({ ui, shell, edit }: App) {
  const close = () => edit.closeObjectPropertiesDialog({ restoreFocus: true })
  // The two buttons close at once, while the backdrop and the dialog keys go through leaveDialog,
  // which receives close as its callback.
  const leave = () => shell.leaveDialog(ui.objectPropertiesDialog, close)
  onClick([ui.closeObjectProperties, ui.cancelObjectProperties], close)
  ui.objectPropertiesBackdrop.addEventListener('click', leave)
  wireDialogKeys(ui.objectPropertiesDialog, leave)
  ui.objectPropertiesForm.addEventListener('submit', (event) => edit.submitObjectProperties(event))

  const { objectPropertiesColorSource: source, objectPropertiesColor: color } = ui
  source.addEventListener('change', () => {
    color.disabled = false
  })
  // Picking a colour makes the object's own colour the source. Setting a value from script fires
  // no change event, so the listener above does not run.
  color.addEventListener('input', () => {
    source.value = 'object'
  })
}

function wireGeometryParameters({ ui, session, edit }: App) {
  const close = () => edit.closeGeometryParameterDialog()
  onClick([ui.closeGeometryParameter, ui.cancelGeometryParameter, ui.geometryParameterBackdrop], close)
  wireDialogKeys(ui.geometryParameterDialog, close)
  ui.geometryParameterForm.addEventListener('submit', (event) => {
    // Stops the browser from submitting the form itself.
    event.preventDefault()
    const { geometryParameterValue: distance, geometryParameterCount: count } = ui
    // The entries are functions, so just the command named in the session runs. Its result decides
    // about the dialog: a false one leaves it open with the input intact.
    const commands = {
      '': () => false,
      'offset-curve': () => edit.offsetSelectedCurves(distance.value),
      'offset-surface': () => edit.offsetSelectedSurfaces(distance.value),
      // With an empty field the placeholder counts as the input: a placeholder of "10" rebuilds
      // with "10".
      rebuild: () => edit.rebuildSelectedGeometry(typedIn(count) || count.placeholder),
    }
    // Another number may do.
    if (commands[session.edit.geometryParameterCommand]()) close()
  })
}
