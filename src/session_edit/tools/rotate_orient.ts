/*
 * Turns the selection by an angle about a tapped axis, or carries three reference points onto
 * three targets. Both modes capture the selection first and collect taps in one list until their
 * number of points is reached. Three-point placement then moves the objects directly, while a
 * rotation opens a dialog and waits for the typed angle. The dialog's handlers get no tool passed
 * in, so they look up the running one. Both ways end in the shared carryOut, which moves all
 * objects or none.
 */
import type { Vector3 } from 'three'
import { formatLength } from '../../base/geometry/formats.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { ownTool, type RunningTool } from '../../base/interaction/running_tool.ts'
import { angleRange } from '../../base/interaction/typed_number.ts'
import { setShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { moveByThreePoints, staysInPlace, turnAboutLine } from '../core/point_transforms.ts'
import type { ToolParts } from './index.ts'
import type { PlannedTransform } from './planned_transform.ts'

/**
 * `pointCount` decides when the taps are complete: two ends of an axis, or three references
 * followed by three targets.
 */
const texts = {
  rotate3d: { title: '旋转3D', word: '旋转', pointCount: 2 },
  orient3pt: { title: '三点定位', word: '定位', pointCount: 6 },
}

interface RotateOrient extends RunningTool {
  readonly mode: keyof typeof texts
  readonly plan: PlannedTransform
  /** The ends of the axis, or three reference points and their three targets. */
  readonly points: Vector3[]
}

/** Turns the selection about a line through two tapped points, or brings three of its points onto three others. */
export function createRotateOrient(
  { ui, session, shell, edit, opened }: App,
  { plannedTransforms, tapTools }: ToolParts,
) {
  const { planSelection, carryOut } = plannedTransforms
  // Gives the running tool only if its mode is one of those in `texts`, so the dialog can't act on
  // a foreign tool.
  const runningTransform = () => ownTool<RotateOrient>(session.shell.runningTool, (mode) => mode in texts)

  function startRotateOrient(mode: RotateOrient['mode']) {
    const plan = planSelection(texts[mode].word, '当前选择无法安全变换')
    if (!plan) return
    // Comes after the plan, so a refused start leaves the gizmo as it was.
    edit.disableTransformGizmo()
    const tool: RotateOrient = {
      mode,
      movesSelection: true,
      plan,
      points: [],
      previewsSnap: true,
      takeTap: (tap) => takeTap(tool, tap),
      showGuide: () => showPrompt(tool),
      undoStep: () => tool.points.pop(),
      cancel,
      // The dialog is of use only with this tool's axis, so it goes when the tool is dropped.
      drop: () => setShown(ui.rotate3dDialog, false),
    }
    shell.startTool(tool)
  }

  function showPrompt({ mode, points }: RotateOrient) {
    const { title, pointCount } = texts[mode]
    const taken = points.length
    // The dialog asks for the angle.
    if (taken === pointCount) {
      shell.hideToolGuide()
      return
    }
    const isTurn = mode === 'rotate3d'
    const turnText = taken === 0 ? '请指定旋转轴起点' : '请指定轴终点'
    // With one point taken this reads 2/3 of the references; with four taken, 2/3 of the targets.
    const point = taken < 3 ? `参考点 ${taken + 1}/3` : `目标点 ${taken - 2}/3`
    const text = isTurn ? turnText : `请指定${point}`
    const hint = isTurn ? '可捕捉模型或当前工作平面' : '三个参考点将对应三个目标点'
    shell.showToolGuide(title, taken === 0 ? `${text}；${hint}` : text, {
      step: taken + 1,
      total: pointCount,
    })
  }

  function takeTap(running: RotateOrient, tap: PointerRecord) {
    const { mode, points } = running
    // The ends of an axis, or the points of one of the two triangles.
    const figure = points.length < 3 ? points : points.slice(3)
    // With three points taken `figure` is empty, so the first target is picked without a previous
    // point instead of being related to the last reference.
    const picked = tapTools.pickNextPoint(figure.at(-1), tap)
    if (!picked) return
    tapTools.takePoint(points, picked, tap, figure)
    // Relies on takePoint having added to `points` itself: from the fourth point on, `figure` is
    // only a copy.
    if (points.length < texts[mode].pointCount) return
    if (mode === 'rotate3d') openAngleDialog(running)
    else orient(running)
  }

  function orient({ plan, points }: RotateOrient) {
    const references = points.slice(0, 3)
    const matrix = moveByThreePoints(references, points.slice(3))
    if (!matrix || staysInPlace(references, matrix)) {
      // Cuts off the three targets and keeps the references, so the next tap counts as the fourth
      // point again.
      points.length = 3
      shell.showToast(`${matrix ? '物件已在目标位置' : '三个点不能共线'}；请重新指定三个目标点`)
      return
    }
    const isDone = carryOut(plan, matrix, `三点定位 ${plan.before.roots.length} 个物件`)
    shell.showToast(isDone ? '三点定位完成；保持原尺寸，仅本次查看' : modelChanged)
  }

  function openAngleDialog({ points }: RotateOrient) {
    // Both ends exist, because takeTap opens the dialog only once two points are there.
    const length = points[0]!.distanceTo(points[1]!)
    ui.rotate3dAxisSummary.textContent = `旋转轴长度 ${formatLength(length, opened.millimetersPerModelUnit())}`
    setShown(ui.rotate3dDialog, true)
    ui.rotate3dAngle.focus()
    // Selects the old number, so that typing replaces it.
    ui.rotate3dAngle.select()
  }

  function applyRotate3dAngle(event: Event) {
    // Keeps the browser from its own response to the event, such as loading the page anew when a
    // form is submitted.
    event.preventDefault()
    const running = runningTransform()
    if (running?.mode !== 'rotate3d') return
    const { plan, points } = running
    const angle = shell.takeNumber(ui.rotate3dAngle.value, angleRange)
    // Without a usable number nothing is moved, and the tool keeps its axis for another try.
    if (angle === null) return
    const matrix = turnAboutLine(points[0]!, points[1]!, angle)
    const isDone = carryOut(plan, matrix, `旋转3D ${plan.before.roots.length} 个物件`)
    shell.showToast(isDone ? `已绕三维轴旋转 ${angle}°（仅本次查看）` : modelChanged)
  }

  function hideRotate3dDialog({ cancelled = false } = {}) {
    setShown(ui.rotate3dDialog, false)
    // Cancels only while one of these tools runs; otherwise closing the dialog would switch the
    // mode and report a cancellation for nothing.
    if (cancelled && runningTransform()) cancel()
  }

  function cancel() {
    shell.setToolMode('select')
    shell.showToast('已取消三维变换，物件没有改变')
  }

  return { startRotateOrient, applyRotate3dAngle, hideRotate3dDialog } satisfies Module
}

/**
 * May stand below its uses, since they read it only when a handler runs, after the module has been
 * loaded.
 */
const modelChanged = '物件层级已变化，本次变换已取消'
