import type { Matrix4 } from 'three'
import { formatLength } from '../../measure/core/formats.ts'
import { setShown } from '../../page/elements/element_state.ts'
import type { PointerRecord } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { moveByThreePoints, turnAboutLine } from '../core/point_transforms.ts'
import type { RotateSession } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { PlannedTransforms } from './planned_transform.ts'

const titles = { rotate3d: '旋转3D', orient3pt: '三点定位' }

/** Turns the selection about a line through two tapped points, or brings three of its points onto three others. */
export function createRotateOrient(
  { ui, session, shell, selection, measure, field, edit }: App,
  { transformableRoots }: SelectionQueries,
  { planTransform, carryOut, leaveTool }: PlannedTransforms,
) {
  const state = session.edit
  const isRunning = () => session.shell.toolMode === 'rotate3d' || session.shell.toolMode === 'orient3pt'

  function startRotateOrient(kind: RotateSession['kind']) {
    shell.closeFloatingMenus()
    const roots = session.loading.currentModel ? transformableRoots() : []
    if (roots.length === 0) {
      shell.showToast(`请先选择需要${kind === 'rotate3d' ? '旋转' : '定位'}的未锁定物件`)
      return
    }
    const plan = planTransform(roots)
    if (!plan) {
      shell.showToast('当前选择无法安全变换')
      return
    }
    edit.disableTransformGizmo()
    shell.setToolMode(kind)
    state.rotateSession = { ...plan, kind, points: [] }
    showRotateOrientPrompt()
  }

  function showRotateOrientPrompt() {
    if (!state.rotateSession) return
    const { kind, points } = state.rotateSession
    const taken = points.length
    const isTurn = kind === 'rotate3d'
    const turnText = taken === 0 ? '请指定旋转轴起点' : '请指定轴终点'
    const point = taken < 3 ? `参考点 ${taken + 1}/3` : `目标点 ${taken - 2}/3`
    const text = isTurn ? turnText : `请指定${point}`
    const hint = isTurn ? '可捕捉模型或当前工作平面' : '三个参考点将对应三个目标点'
    shell.showToolGuide(titles[kind], taken === 0 ? `${text}；${hint}` : text, {
      step: taken + 1,
      total: isTurn ? 2 : 6,
      canUndo: taken > 0,
      cancelLabel: '取消',
    })
  }

  function handleRotateOrientTap(tap: PointerRecord): boolean {
    const running = state.rotateSession
    if (!running) return false
    const { kind, points } = running
    const picked = selection.pickToolPoint(tap)
    if (!picked) {
      shell.showToast('当前位置无法确定三维点，请调整视角后重试')
      return true
    }
    points.push(picked.point)
    selection.dropSnapPreview()
    shell.vibrate(14)
    if (kind === 'rotate3d' && points.length === 2) openAngleDialog(running)
    else if (points.length === 6) orient(running)
    else showRotateOrientPrompt()
    field.redrawMarkupLayer()
    return true
  }

  function orient(running: RotateSession) {
    const { points, before } = running
    const matrix = moveByThreePoints(points.slice(0, 3), points.slice(3))
    if (matrix) {
      const isDone = apply(running, matrix, `三点定位 ${before.roots.length} 个物件`)
      if (isDone) shell.showToast('三点定位完成；保持原尺寸，仅本次查看')
      return
    }
    points.length = 3
    showRotateOrientPrompt()
    shell.showToast('三个点不能共线；请重新指定三个目标点')
  }

  function apply(running: RotateSession, matrix: Matrix4, label: string): boolean {
    if (carryOut(running, matrix, label)) return true
    leaveTool()
    shell.showToast('物件层级已变化，本次变换已取消')
    return false
  }

  function openAngleDialog({ points }: RotateSession) {
    shell.hideToolGuide()
    const length = points[0]!.distanceTo(points[1]!)
    ui.rotate3dAxisSummary.textContent = `旋转轴长度 ${formatLength(length, measure.millimetersPerModelUnit())}`
    setShown(ui.rotate3dDialog, true)
    ui.rotate3dAngle.focus()
    ui.rotate3dAngle.select()
  }

  function applyRotate3dAngle(event: Event) {
    event.preventDefault()
    const running = state.rotateSession
    if (running?.kind !== 'rotate3d') return
    const angle = Number(ui.rotate3dAngle.value)
    const [start, end] = running.points
    const matrix = start && end ? turnAboutLine(start, end, angle) : null
    if (!matrix) {
      shell.showToast('请输入有效角度，并确认旋转轴两点不重合')
      return
    }
    // Leaving the tool hides the dialog.
    const isDone = apply(running, matrix, `旋转3D ${running.before.roots.length} 个物件`)
    if (isDone) shell.showToast(`已绕三维轴旋转 ${angle}°（仅本次查看）`)
  }

  function hideRotate3dDialog({ cancelled = false } = {}) {
    setShown(ui.rotate3dDialog, false)
    if (cancelled) cancelRotateOrient()
  }

  function cancelRotateOrient({ announce = true } = {}): boolean {
    if (!isRunning()) return false
    leaveTool()
    if (announce) shell.showToast('已取消三维变换，物件没有改变')
    return true
  }

  return {
    startRotateOrient,
    showRotateOrientPrompt,
    handleRotateOrientTap,
    applyRotate3dAngle,
    hideRotate3dDialog,
    cancelRotateOrient,
  }
}
