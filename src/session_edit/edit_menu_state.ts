import { setPressed } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import { canDelete, type DeletePlan } from './core/delete_plan.ts'

/** What the buttons of the edit commands allow and show; refreshed after every change of the selection or the model. */
export function createEditMenuState(
  { ui, session, selection, measure, edit }: App,
  currentDeletePlan: () => DeletePlan,
) {
  function refreshEditMenuState() {
    selection.updateSelectionToolButtons()
    const withoutModel = session.loading.currentModel === null
    for (const button of [
      ui.groupSelection,
      ui.ungroupSelection,
      ui.resetSelectionTransform,
      ui.transformReset,
      ui.deleteSelectedObjects,
      ui.objectPropertiesTool,
      ui.moveSelectionPointToPoint,
      ui.copySelectionPointToPoint,
      ui.rotate3dTool,
      ui.orient3PtTool,
      ui.trimCurveTool,
      ui.splitCurveTool,
      ui.directionAnalysisTool,
      ui.reverseDirectionTool,
      ui.nakedEdgeAnalysisTool,
      ui.duplicateSurfaceEdgeTool,
    ]) {
      button.disabled = withoutModel
    }
    setPressed(ui.toggleTransformGizmo, session.edit.transformGizmoEnabled)
    ui.deleteSelectedObjectsLabel.textContent = deleteLabel()
    ui.restoreDeletedObjects.disabled = session.edit.deletedRoots.size === 0
    refreshEdgeAnalysisButtons()
    edit.refreshHistoryButtons()
  }

  function deleteLabel(): string {
    if (session.display.sectionPlanePlaced && session.display.sectionPlaneSelected) return '删除剖切面'
    const plan = currentDeletePlan()
    return canDelete(plan) && plan.roots.length > 1 ? `删除选物（${plan.roots.length}）` : '删除选物'
  }

  function refreshEdgeAnalysisButtons() {
    const { edgeAnalysisActive: active, edgeAnalysisTargets } = session.measure
    const analysed = [...edgeAnalysisTargets].filter(selection.isAttachedToModel)
    const selected = measure.selectedAnalysisRoots()
    setPressed(ui.nakedEdgeAnalysisTool, active)
    ui.zoomNakedEdgeAnalysis.disabled = (active ? analysed : selected).length === 0
    ui.addNakedEdgeAnalysisObjects.disabled = !active || selected.length === 0
    ui.removeNakedEdgeAnalysisObjects.disabled =
      !active || !selected.some((root) => edgeAnalysisTargets.has(root))
  }

  return { refreshEditMenuState }
}
