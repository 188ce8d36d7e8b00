/*
 * Ties the buttons of the modify menu to what they run. A click is looked up by the button's data
 * attribute and handed to the selection, along with what the command needs and the message for
 * when that is missing. Some commands then act at once; the three that need a number open a shared
 * dialog first and leave their key in session.edit.geometryParameterCommand until it is closed.
 */
import { lengthUnit } from '../../base/geometry/units.ts'
import { setShown } from '../../page/elements/element_state.ts'
import type { SelectionCommandOptions } from '../../selection/services.ts'
import type { App, Module } from '../app.ts'
import type { SessionEditState } from '../state.ts'
import type { createAlignment } from './alignment.ts'
import type { GeometryCommands } from './geometry_commands.ts'

type ParameterCommand = Exclude<SessionEditState['geometryParameterCommand'], ''>

/**
 * What a command needs is a number of objects or a function that answers whether it is ready; left
 * out, it counts as 1.
 */
interface AdvancedCommand extends SelectionCommandOptions {
  readonly label: string
  readonly run: () => void
}

/** The commands that ask for a number before they run. */
const parameterTexts = {
  'offset-curve': { command: 'Offset', title: '偏移曲线', summary: '在曲线所在平面内偏移；负值偏向另一侧' },
  'offset-surface': {
    command: 'OffsetSrf',
    title: '偏移曲面',
    summary: '沿当前显示网格法线偏移；负值偏向另一侧',
  },
  rebuild: {
    command: 'Rebuild',
    title: '重建曲线 / 曲面',
    summary: '曲线按点数重采样；曲面建立显示副本',
  },
} as const satisfies Record<ParameterCommand, object>

/** The commands of the modify menu that bend, copy and arrange geometry, and the dialog for their numbers. */
export function createAdvancedCommands(
  { ui, session, selection, shell, opened, edit }: App,
  { alignOrDistribute }: ReturnType<typeof createAlignment>,
  geometry: GeometryCommands,
) {
  // Returns a function instead of opening the dialog, because the table below is filled long
  // before a button is clicked.
  const asking = (command: ParameterCommand) => () => openGeometryParameterDialog(command)

  const commands: Readonly<Record<string, AdvancedCommand>> = {
    'offset-curve': {
      label: '偏移曲线',
      run: asking('offset-curve'),
      // A number would not do here: one selected object is not enough when it is a surface.
      needs: () => edit.hasSelectedCurves(),
      notReadyMessage: '请选择要偏移的曲线',
    },
    'offset-surface': { label: '偏移曲面', run: asking('offset-surface') },
    rebuild: { label: '重建线/面', run: asking('rebuild') },
    'align-left': { label: '左对齐', needs: 2, run: () => alignOrDistribute('align-left') },
    'align-right': { label: '右对齐', needs: 2, run: () => alignOrDistribute('align-right') },
    'align-top': { label: '上对齐', needs: 2, run: () => alignOrDistribute('align-top') },
    'align-bottom': { label: '下对齐', needs: 2, run: () => alignOrDistribute('align-bottom') },
    'distribute-x': { label: '水平平均', needs: 3, run: () => alignOrDistribute('distribute-x') },
    'distribute-y': { label: '垂直平均', needs: 3, run: () => alignOrDistribute('distribute-y') },
    intersect: { label: '物件相交', needs: 2, run: geometry.intersectBoxes },
    project: { label: '投影曲线', run: () => geometry.projectCurves('投影') },
    pull: { label: '拉回曲线', run: () => geometry.projectCurves('拉回') },
    'extract-isocurve': { label: '抽离结构线', run: geometry.previewIsoCurves },
    untrim: { label: '取消修剪', run: geometry.untrimSurface },
    'shrink-surface': { label: '缩回曲面', run: geometry.shrinkSurface },
  }

  function handleAdvancedCommandClick(event: Event) {
    // The click may land on something inside the button, so the search goes upwards from there.
    // Without a button or a known command nothing happens.
    const button = (event.target as Element).closest<HTMLElement>('[data-advanced-command]')
    const command = commands[button?.dataset.advancedCommand ?? '']
    if (!command) return
    const { label, run, needs = 1 } = command
    // The default message follows the number: with 3 needed it reads 请至少选择 3 个物件. A command whose
    // need is a function has to bring its own message, since the function would otherwise be
    // printed into the text.
    const { notReadyMessage = needs === 1 ? '请选择要处理的物件' : `请至少选择 ${needs} 个物件` } = command
    const runFromMenu = () => {
      shell.closeFloatingMenus()
      run()
    }
    selection.startSelectionCommand(label, runFromMenu, { needs, notReadyMessage })
  }

  function openGeometryParameterDialog(command: ParameterCommand) {
    const texts = parameterTexts[command]
    // Only rebuilding takes a number of points; the two offsets take a distance. The dialog has a
    // field for each, and just one of them is shown.
    const countsPoints = command === 'rebuild'
    session.edit.geometryParameterCommand = command
    ui.geometryParameterCommand.textContent = texts.command
    ui.geometryParameterTitle.textContent = texts.title
    ui.geometryParameterSummary.textContent = texts.summary
    ui.geometryParameterValueLabel.textContent = `距离（${lengthUnit(opened.millimetersPerModelUnit())}）`
    setShown(ui.geometryParameterValueField, !countsPoints)
    setShown(ui.geometryParameterCountField, countsPoints)
    shell.setDialogOpen(ui.geometryParameterDialog, true)
    const field = countsPoints ? ui.geometryParameterCount : ui.geometryParameterValue
    // The focus waits a frame, as a field that is not displayed yet cannot take it.
    requestAnimationFrame(() => field.focus())
  }

  function closeGeometryParameterDialog() {
    // Ending the editing of a model looks at this field to tell whether there is a dialog to
    // close.
    session.edit.geometryParameterCommand = ''
    shell.setDialogOpen(ui.geometryParameterDialog, false, ui.outputButton)
  }

  return { handleAdvancedCommandClick, closeGeometryParameterDialog } satisfies Module
}
