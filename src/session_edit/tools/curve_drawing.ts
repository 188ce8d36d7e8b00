import { type Object3D, Vector3 } from 'three'
import type { PointerRecord, ToolPoint } from '../../selection/records.ts'
import type { CurveDrawingMode } from '../../shell/core/tool_mode_sets.ts'
import type { App } from '../app.ts'
import {
  arcPoints,
  circlePoints,
  type PlaneAxes,
  rectanglePoints,
  smoothCurvePoints,
} from '../core/drawn_curves.ts'
import type { SessionCurveType, SessionGeometry } from '../geometry/session_geometry.ts'

interface DrawingKind {
  readonly title: string
  /** The name of what is drawn. */
  readonly name: string
  /** What each point is asked for with. Without steps the user says when the curve is complete. */
  readonly steps?: readonly string[]
  /** The points that the curve is drawn with; those that were tapped when not given. */
  readonly points?: (tapped: readonly Vector3[], axes: PlaneAxes) => Vector3[]
  /** The curve is round, and only drawn with straight steps. */
  readonly round?: true
}

type Tapped = readonly [Vector3, Vector3, Vector3]

const twoPoints = (first: string) => [first, '第1点已确定，请点击第2点']

const drawingKinds: Readonly<Record<CurveDrawingMode, DrawingKind>> = {
  'add-point': { title: '添加点', name: '点', steps: ['连续轻点添加独立点'] },
  'line-segment': {
    title: '画线段',
    name: '线段',
    steps: ['点击线段起点', '起点已确定，请点击终点'],
  },
  polyline: { title: '画多段线', name: '多段线' },
  rectangle: {
    title: '绘制矩形',
    name: '矩形',
    steps: twoPoints('点击矩形第1个角点'),
    points: (tapped, axes) => rectanglePoints(...(tapped as unknown as [Vector3, Vector3]), axes),
  },
  circle: {
    title: '绘制圆',
    name: '圆',
    steps: twoPoints('点击圆心'),
    points: (tapped, axes) => circlePoints(...(tapped as unknown as [Vector3, Vector3]), axes),
    round: true,
  },
  arc: {
    title: '绘制圆弧',
    name: '圆弧',
    steps: ['点击圆心', '圆心已确定，请点击起点', '起点已确定，请点击终点'],
    points: (tapped, axes) => arcPoints(...(tapped as Tapped), axes),
    round: true,
  },
  'control-curve': {
    title: '控制点曲线',
    name: '控制点曲线',
    points: (tapped) => smoothCurvePoints(tapped, 'centripetal'),
    round: true,
  },
  'interp-curve': {
    title: '内插点曲线',
    name: '内插点曲线',
    points: (tapped) => smoothCurvePoints(tapped, 'chordal'),
    round: true,
  },
  'interp-on-surface': {
    title: '曲面上内插点曲线',
    name: '曲面上内插点曲线',
    points: (tapped) => smoothCurvePoints(tapped, 'chordal'),
    round: true,
  },
}

/** Draws points and curves tap by tap, on the model or on the workplane. */
export function createCurveDrawing(
  { session, shell, selection, field, edit }: App,
  geometry: SessionGeometry,
) {
  const state = session.edit

  function startCurveDrawing(kind: CurveDrawingMode) {
    shell.closeFloatingMenus()
    if (!session.loading.currentModel) {
      shell.showToast('请先打开3DM模型')
      return
    }
    edit.setTransformGizmoEnabled(false, { announce: false })
    shell.setToolMode(kind)
    state.curveDrawingSession = { kind, points: [], done: [] }
    showCurveDrawingPrompt()
    shell.showToast('新物件仅保留在本次查看')
  }

  function showCurveDrawingPrompt() {
    const drawing = state.curveDrawingSession
    if (!drawing) return
    const { kind, points, done } = drawing
    const { title, steps } = drawingKinds[kind]
    const completedCount = geometry.keptOf(done).length
    const count = points.length
    const step = steps ? steps[count] : count > 0 ? `已确定 ${count} 个点，继续点击或完成` : '点击第1个点'
    const isFirstStep = completedCount === 0 && count === 0
    shell.showToolGuide(
      completedCount > 0 ? `${title} · 已创建 ${completedCount} 个` : title,
      isFirstStep ? `${step}；优先捕捉模型，否则落在当前工作平面；${shell.navigationHintText()}` : step!,
      {
        stepLabel: String(steps ? completedCount : count),
        canUndo: count > 0,
        canFinish: true,
        cancelLabel: '取消',
      },
    )
  }

  function handleCurveDrawingTap(tap: PointerRecord): boolean {
    const drawing = state.curveDrawingSession
    if (!drawing) return false
    const picked = selection.pickToolPoint(tap)
    if (!picked) {
      shell.showToast('当前位置无法落在模型或当前工作平面，请调整视角后重试')
    } else if (drawing.kind === 'interp-on-surface' && !isOnSurface(picked)) {
      shell.showToast('曲面上内插点必须点击曲面；请开启“面交点”物件锁点')
    } else {
      drawing.points.push(picked.point)
      if (drawing.points.length === drawingKinds[drawing.kind].steps?.length) completeCurve()
      selection.dropSnapPreview()
      showCurveDrawingPrompt()
      field.redrawMarkupLayer()
      shell.vibrate(14)
    }
    return true
  }

  /** Makes the object that the taken points stand for; those that make none are dropped. */
  function completeCurve() {
    const drawing = state.curveDrawingSession!
    const object = makeObject(drawing.kind, drawing.points.splice(0))
    const { name } = drawingKinds[drawing.kind]
    if (!object || !geometry.addToModel(`添加${name}`, [object])) return
    drawing.done.push(object)
    const unseen = geometry.unseenNote([object])
    if (unseen) shell.showToast(`已创建${unseen}`)
  }

  function makeObject(kind: CurveDrawingMode, tapped: readonly Vector3[]): Object3D | null {
    if (kind === 'add-point') return geometry.makePoint(tapped[0]!)
    const { name, points, round } = drawingKinds[kind]
    const { xAxis, yAxis } = session.display.workplane
    const axes = { x: new Vector3(...xAxis), y: new Vector3(...yAxis) }
    const type: SessionCurveType = round ? 'NurbsCurve' : 'PolylineCurve'
    return geometry.makeCurve(name, points?.(tapped, axes) ?? tapped, { type })
  }

  function finishCurveDrawing(outcome: 'finish' | 'cancel' = 'finish'): boolean {
    const drawing = state.curveDrawingSession
    if (!drawing) return false
    const isOpenEnded = !drawingKinds[drawing.kind].steps
    const isFinished = outcome === 'finish'
    const pending = drawing.points.length
    if (isFinished && isOpenEnded && pending > 1) completeCurve()
    const isDropped = pending > 0 && (!isOpenEnded || pending === 1)
    shell.setToolMode('select')
    field.redrawMarkupLayer()
    const done = isFinished ? '绘制完成' : '已退出'
    const dropped = isDropped ? '；未完成的点已丢弃' : ''
    const kept = geometry.keptOf(drawing.done)
    const unseen = geometry.unseenNote(kept)
    shell.showToast(`${done}，保留 ${kept.length} 个新物件${dropped}（仅本次查看）${unseen}`)
    return true
  }

  return { startCurveDrawing, showCurveDrawingPrompt, handleCurveDrawingTap, finishCurveDrawing }
}

const isOnSurface = (picked: ToolPoint) => picked.snapped && picked.snap.type === 'surface-intersection'
