/*
 * Puts a choice of label style before the start of a measuring tool. The wanted tool is kept in
 * the session state while a dialog is open; the answer then starts it or gives it up. Coordinates
 * have a dialog of their own, and the other tools share one whose texts are filled in at each
 * opening.
 */
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { MeasurementKinds } from './kinds/index.ts'
import type { MeasurementKind, MeasuringTool, SegmentLengthTool } from './records.ts'
import { segmentLengthTexts } from './segment_length.ts'

interface ToolStarters {
  startMeasurement(kind: MeasurementKind): void
  startSegmentLengthTool(tool: SegmentLengthTool): void
}

/** Whoever measures says first how the labels shall look. */
export function createStyleDialogs(
  { ui, session, shell, measure, notices }: App,
  kinds: MeasurementKinds,
  { startMeasurement, startSegmentLengthTool }: ToolStarters,
) {
  const state = session.measure
  const isMeasurementKind = (tool: string): tool is MeasurementKind => tool in kinds

  // An unknown name changes nothing and gives false, so the caller can try it elsewhere.
  function startMeasuringTool(tool: string): boolean {
    const isKnown = isSegmentLengthTool(tool) || isMeasurementKind(tool)
    if (isKnown) openStyleDialog(tool)
    return isKnown
  }

  function openStyleDialog(tool: MeasuringTool) {
    shell.setToolMode('select')
    notices.tell('marksChanged')
    state.toolWaitingForStyle = tool
    const style = isSegmentLengthTool(tool) ? segmentLengthTexts[tool].style : kinds[tool].style
    const isOfCoordinates = style === 'coordinates'
    if (!isOfCoordinates) {
      ui.areaStyleTitle.textContent = style.title
      ui.areaStyleSummary.textContent = `注解点直接落在${style.place}；文本为橙色高对比显示。本次连续命令沿用选择，再次启动可重选。`
      ui.areaAnnotationSample.textContent = style.sample
      ui.areaTextSample.textContent = style.sample
    }
    const [dialog, firstChoice] = isOfCoordinates
      ? [ui.pointCoordinateStyleDialog, ui.choosePointCoordinateAnnotation]
      : [ui.areaStyleDialog, ui.chooseAreaAnnotation]
    setShown(dialog, true)
    // A hidden element can't take the focus, so this waits for the next frame after the dialog is
    // shown.
    requestAnimationFrame(() => firstChoice.focus())
  }

  function chooseMeasurementStyle(style: 'annotation' | 'text') {
    // Has to be read before the dialog is closed, because closing empties it and no tool would
    // start.
    const tool = state.toolWaitingForStyle
    measure.closeMeasurementStyleDialog()
    // Set before the start, so that the style is already in the session when the tool marks a
    // selection at once.
    state.measurementLabelStyle = style
    if (isSegmentLengthTool(tool)) startSegmentLengthTool(tool)
    else if (tool) startMeasurement(tool)
  }

  function cancelMeasurementStyle() {
    // Also read before closing, or the message would lose the name for point coordinates.
    const name = state.toolWaitingForStyle === 'point-coordinate' ? '点坐标' : '测量标记'
    measure.closeMeasurementStyleDialog()
    ui.outputButton.focus()
    shell.showToast(`已取消${name}样式选择`)
  }

  // Hides both dialogs, so callers needn't know which one is open.
  function closeMeasurementStyleDialog() {
    setShown(ui.areaStyleDialog, false)
    setShown(ui.pointCoordinateStyleDialog, false)
    state.toolWaitingForStyle = ''
  }

  return {
    startMeasuringTool,
    chooseMeasurementStyle,
    cancelMeasurementStyle,
    closeMeasurementStyleDialog,
  } satisfies Module
}

const isSegmentLengthTool = (tool: string): tool is SegmentLengthTool => tool in segmentLengthTexts
