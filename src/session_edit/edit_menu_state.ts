import { isShown, setPressed } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { canDelete, type DeletePlan } from './core/delete_plan.ts'

/** What the buttons of the edit commands allow and show; refreshed after every change of the selection or the model. */
export function createEditMenuState(
  { ui, session, selection, measure, edit }: App,
  currentDeletePlan: () => DeletePlan,
) {
  function refreshEditMenuState() {
    selection.updateSelectionToolButtons()
    const withoutModel = session.opened.currentModel === null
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
    // A look at all that is selected, after each change of it, and only for those who can read the answer.
    if (!isShown(ui.selectMenu)) return '删除选物'
    const plan = currentDeletePlan()
    return canDelete(plan) && plan.roots.length > 1 ? `删除选物（${plan.roots.length}）` : '删除选物'
  }

  function refreshEdgeAnalysisButtons() {
    const { edgeAnalysisActive: active, edgeAnalysisTargets } = session.measure
    setPressed(ui.nakedEdgeAnalysisTool, active)
    // The other buttons stand in the panel of the analysis.
    if (!active) return
    const selected = measure.selectedAnalysisRoots()
    ui.zoomNakedEdgeAnalysis.disabled = ![...edgeAnalysisTargets].some(selection.isAttachedToModel)
    ui.addNakedEdgeAnalysisObjects.disabled = selected.length === 0
    ui.removeNakedEdgeAnalysisObjects.disabled = !selected.some((root) => edgeAnalysisTargets.has(root))
  }

  return { refreshEditMenuState } satisfies Module
}
