/*
 * Maps button ids to commands and wires their clicks. A press first asks the record's instead
 * branch, if it has one; otherwise the label, the action and the remaining options go to
 * startSelectionCommand, which gets the conditions along with the command. Conditions are
 * functions, or a plain number in one case, so they can be judged at the press and not when the
 * table is built.
 */
import type { UiElements } from '../page/ui_elements.ts'
import type { SelectionCommandOptions } from '../selection/services.ts'
import type { App } from './app.ts'

interface CommandButton extends SelectionCommandOptions {
  readonly label: string
  /** Without it, the button starts the tool that it names in `data-tool`. */
  readonly run?: () => void
  /** What the press does while something else than the command is meant. */
  readonly instead?: { readonly when: () => boolean; readonly run: () => void }
}

/** One record for each button whose command works on the selection. */
export function createCommandButtons(app: App) {
  const { ui, session, selection, layerTools, planeTools, measure, edit, opened } = app

  // The action word goes into the message only; the trim and split buttons share the same
  // condition.
  const curvesFor = (action: string): SelectionCommandOptions => ({
    needs: () => edit.hasSelectedCurves(),
    notReadyMessage: `请选择要${action}的曲线`,
  })
  const curvesOrSurfaces: SelectionCommandOptions = {
    needs: () => edit.hasSelectedCurvesOrMeshes(),
    notReadyMessage: '请选择曲线或曲面物件',
  }

  /** Says which command lacks a model. */
  const withoutModel = (feature: string) => ({ when: () => !opened.requireOpenModel(feature), run() {} })

  // Keys are limited to known element ids, so a misspelt one fails type checking. In the records
  // that use withoutModel, the test itself reports the lack of a model and the empty run then ends
  // the press.
  const commandButtons: { readonly [Id in keyof UiElements]?: CommandButton } = {
    hideSelectionTool: {
      label: '隐藏选物',
      run: () => layerTools.hideCurrentComponent(),
      inSelectMenu: true,
    },
    objectPropertiesTool: {
      label: '物件属性',
      run: () => edit.openObjectPropertiesDialog(),
      inSelectMenu: true,
    },
    deleteSelectedObjects: {
      label: '删除选物',
      run: () => void edit.deleteSelectionForSession(),
      needs: () => edit.canDeleteSelection(),
      notReadyMessage: '请选择未锁定的模型物件',
      inSelectMenu: true,
      instead: {
        // Both flags must hold: a plane that is selected but not placed leaves the press to the
        // selected objects.
        when: () => session.display.sectionPlaneSelected && session.display.sectionPlanePlaced,
        run: () => planeTools.deleteSectionPlane(),
      },
    },

    moveSelectionPointToPoint: { label: '移动' },
    copySelectionPointToPoint: { label: '复制' },
    rotate3dTool: { label: '旋转3D' },
    orient3PtTool: { label: '三点定位' },
    resetSelectionTransform: {
      label: '还原调整',
      run: () => edit.resetSessionAdjustments(),
      // The targets are fetched inside the function, so the check concerns the selection of that
      // moment.
      needs: () => edit.hasSessionTransforms(edit.transformTargets().roots),
      notReadyMessage: '请选择本次查看中已移动、旋转或缩放的物件',
    },

    trimCurveTool: { label: '修剪', ...curvesFor('修剪') },
    splitCurveTool: { label: '分割', ...curvesFor('分割') },
    reverseDirectionTool: {
      label: '反转方向',
      run: () => edit.reverseSelectionDirection(),
      ...curvesOrSurfaces,
      // Must stand after the spread, whose own needs would otherwise win. It adds that nothing
      // locked may be selected, which direction analysis does not ask.
      needs: () => edit.hasSelectedCurvesOrMeshes() && !selection.selectionHasLocked(),
    },
    directionAnalysisTool: {
      label: '方向分析',
      run: () => edit.toggleDirectionAnalysis(),
      ...curvesOrSurfaces,
      instead: {
        // While the overlay exists, the press switches it off directly, without asking for a
        // suitable selection.
        when: () => session.edit.directionAnalysisOverlay !== null,
        run: () => edit.toggleDirectionAnalysis(),
      },
    },
    nakedEdgeAnalysisTool: {
      label: '边缘分析',
      run: () => measure.startEdgeAnalysis(),
      needs: () => measure.selectedAnalysisRoots().length > 0,
      notReadyMessage: '请选择曲面、多重曲面或网格物件',
      instead: {
        // A running analysis can thus be stopped even if nothing is selected any more.
        when: () => session.measure.edgeAnalysisActive,
        run: () => measure.stopEdgeAnalysis({ announce: true }),
      },
    },
    minimumBoundingBoxTool: {
      label: '最小包围盒',
      run: () => edit.createMinimumBoundingBox(),
      notReadyMessage: '请先选择要建立最小包围盒的物件',
    },

    groupSelection: {
      label: '临时群组',
      run: () => edit.groupSelectionTemporarily(),
      needs: 2,
      notReadyMessage: '临时群组至少需要选择 2 个物件',
    },
    ungroupSelection: {
      label: '解散群组',
      run: () => edit.dissolveSelectedGroup(),
      needs: () => edit.isGroupSelection(),
      notReadyMessage: '请选择一个临时群组或组合物件',
    },
    explodeSurfacesPreviewButton: {
      label: '炸开',
      run: () => edit.explodeSelection(),
      instead: withoutModel('炸开'),
    },
    joinSurfacesPreviewButton: {
      label: '组合',
      run: () => edit.joinSelection(),
      needs: () => edit.canJoinSelection(),
      takesSeveral: true,
      notReadyMessage: '组合至少需要选择 2 个同类物件',
      instead: withoutModel('组合'),
    },
  }

  function wireCommandButtons() {
    for (const [id, button] of Object.entries(commandButtons)) {
      const element = ui[id as keyof UiElements]
      // The tool name is read at the press. Only records without run get here, so only their
      // buttons need the data attribute.
      const startTool = () => edit.startDrawingTool(element.dataset.tool!)
      // The label, run and instead are taken out, so options holds just what the selection command
      // understands.
      const { label, run = startTool, instead, ...options } = button
      element.addEventListener('click', () => {
        // The alternative comes before the command's own conditions, so an unmet need cannot block
        // it.
        if (instead?.when()) instead.run()
        else selection.startSelectionCommand(label, run, options)
      })
    }
  }

  return { wireCommandButtons }
}
