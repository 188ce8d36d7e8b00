import { Matrix4, type Object3D, type Vector3 } from 'three'
import { snapTypeLabel } from '../../selection/core/snap_choice.ts'
import type { PointerRecord } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { performEdit } from '../core/edit_history.ts'
import { isSamePoint } from '../core/point_transforms.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import type { SessionCopies } from '../history/session_copies.ts'
import type { PointTransformSession } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { PlannedTransforms } from './planned_transform.ts'

const words = { move: '移动', copy: '复制' }

/** Moves the selection, or copies of it, by the way from one tapped point to another. */
export function createPointToPoint(
  { session, shell, selection, field, edit }: App,
  { transformableRoots }: SelectionQueries,
  { copySteps }: SessionCopies,
  { planTransform, carryOut, leaveTool }: PlannedTransforms,
) {
  const state = session.edit
  const isRunning = () => session.shell.toolMode === 'move-point' || session.shell.toolMode === 'copy-point'

  function startPointToPointTransform(mode: 'move' | 'copy') {
    const word = words[mode]
    shell.closeFloatingMenus()
    const roots = session.loading.currentModel ? transformableRoots() : []
    const plan = roots.length > 0 ? planTransform(roots) : null
    if (!plan) {
      const isNothing = roots.length === 0
      shell.showToast(
        isNothing ? `请先选择需要${word}的未锁定物件` : `当前选择无法安全${word}，请重新选择后再试`,
      )
      return
    }
    shell.setToolMode(`${mode}-point`)
    state.pointTransformSession = { ...plan, mode, base: null, baseSource: '' }
    refreshPrompt(state.pointTransformSession)
  }

  function refreshPrompt({ mode, base }: PointTransformSession) {
    const text = base
      ? '请点击目标点'
      : `请点击基点，可捕捉点、端点、顶点、边、面或工作平面；${shell.navigationHintText()}`
    shell.showToolGuide(`点到点${words[mode]}`, text, {
      step: base ? 2 : 1,
      total: 2,
      canUndo: base !== null,
      action: 'point-transform-base',
      actionLabel: '重选基点',
      cancelLabel: '取消',
    })
    field.redrawMarkupLayer()
  }

  function handlePointToPointTap(tap: PointerRecord): boolean {
    const running = state.pointTransformSession
    if (!running) return false
    const picked = pickPoint(tap)
    if (!picked) return true
    const { point, source } = picked
    if (!running.base) {
      running.base = point
      running.baseSource = source
      selection.dropSnapPreview()
      refreshPrompt(running)
      shell.showToast(`基点已锁定（${source}）`)
    } else if (isSamePoint(running.base, point)) {
      shell.showToast('目标点与基点重合，请重新指定目标点')
    } else {
      const way = new Matrix4().makeTranslation(point.clone().sub(running.base))
      if (running.mode === 'move') moveBy(running, way, source)
      else copyBy(running, way)
    }
    return true
  }

  /** Says why when there is none. */
  function pickPoint(tap: PointerRecord): { point: Vector3; source: string } | null {
    const picked = selection.pickToolPoint(tap)
    const plane = field.workplaneMarkupPlane(session.display.workplane)
    if (!picked) {
      const missed = field.pickMarkupPlanePoint(tap, plane)
      shell.showToast(
        !missed.ok && missed.reason === 'parallel'
          ? '当前视线与工作平面平行，请换一个视角或点击模型位置'
          : '这里无法确定三维位置，请点击模型或当前工作平面',
      )
      return null
    }
    shell.vibrate((picked.snapped && picked.snap.feedback?.hapticDurationMs) || 14)
    const source = picked.snapped
      ? snapTypeLabel(picked.snap.type, '模型位置')
      : (plane?.sourceLabel ?? '当前工作平面')
    return { point: picked.point, source }
  }

  function moveBy(running: PointTransformSession, way: Matrix4, source: string) {
    if (carryOut(running, way, `点到点移动 ${running.before.roots.length} 个物件`)) {
      shell.showToast(`已完成点到点移动（${running.baseSource} → ${source}）；原3DM文件未改写`, 4800)
    } else {
      leaveTool()
      shell.showToast('物件层级已变化，本次移动已安全取消')
    }
  }

  function copyBy({ before }: PointTransformSession, way: Matrix4) {
    const count = before.roots.length
    const place = (copies: readonly Object3D[]) => {
      const { ok, reason } = applyPivotDelta(captureTransformSnapshot(copies), new Matrix4(), way)
      if (!ok) throw new Error(`The copies cannot be moved: ${reason}`)
    }
    const refusal = performEdit(
      { label: `点到点复制 ${count} 个物件`, ...copySteps(before.roots, { place }) },
      edit.recordSessionEdit,
    )
    leaveTool()
    if (refusal) shell.showToast('当前物件包含手机端无法安全复制的结构，本次操作未执行')
    else shell.showToast(`已复制 ${count} 个物件到目标点；副本仅保存在本次查看，原3DM文件未改写`, 5200)
  }

  function clearPointToPointBase(): boolean {
    const running = state.pointTransformSession
    if (!running?.base) return false
    running.base = null
    selection.dropSnapPreview()
    refreshPrompt(running)
    shell.showToast('基点已清除')
    return true
  }

  function cancelPointToPoint({ announce = true } = {}): boolean {
    if (!isRunning()) return false
    leaveTool()
    if (announce) shell.showToast('已取消点到点移动/复制，物件没有改变')
    return true
  }

  return { startPointToPointTransform, handlePointToPointTap, clearPointToPointBase, cancelPointToPoint }
}
