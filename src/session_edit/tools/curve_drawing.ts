/*
 * Runs the drawing tools for points and curves. A table describes each kind by its prompts and by
 * how tapped points become the points of the curve. Starting a tool hands the shell a record with
 * the points of the current curve and the objects made so far; taps add to the points, and the
 * last prompt or the finish command turns them into an object. The points are then emptied, so the
 * same tool can go on with the next object until it is finished or cancelled.
 */
import { type Object3D, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import {
  arcPoints,
  circlePoints,
  type PlaneAxes,
  rectangleCorners,
  smoothCurvePoints,
} from '../core/drawn_curves.ts'
import { curveOnSurface } from '../core/surface_curve.ts'
import type { SessionCurveType } from '../geometry/session_geometry.ts'
import type { ToolParts } from './index.ts'
import { createSurfaceFinder } from './surface_finder.ts'

/**
 * The number of steps is also the number of points: a kind with two steps is complete at the
 * second tap. A kind without steps may be closed at its start and waits for the finish command.
 */
interface DrawingKind {
  readonly title: string
  /** The name of what is drawn. */
  readonly name: string
  /** What each point is asked for with. Without steps the user says when the curve is complete. */
  readonly steps?: readonly string[]
  /** The points that the curve is drawn with; those that were tapped when not given. */
  readonly points?: (tapped: readonly Vector3[], plane: PlaneFrame) => Vector3[]
  /** The curve takes places on surfaces only, and lies on them between these, too. */
  readonly isOnSurface?: true
  /** The curve is round, and only drawn with straight steps. */
  readonly round?: true
}

const axesOf = ({ xAxis, yAxis }: PlaneFrame): PlaneAxes => ({
  x: new Vector3(...xAxis),
  y: new Vector3(...yAxis),
})

const twoPoints = (first: string) => [first, '第1点已确定，请点击第2点']

const drawingKinds = {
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
    // The first corner is repeated at the end, as a line is drawn open: four corners give five
    // points.
    points: ([corner, opposite], plane) => {
      const corners = rectangleCorners(corner!, opposite!, plane)
      return [...corners, ...corners.slice(0, 1)]
    },
  },
  circle: {
    title: '绘制圆',
    name: '圆',
    steps: twoPoints('点击圆心'),
    // The second tap lies on the rim and so sets the radius.
    points: ([center, rim], plane) => circlePoints(center!, rim!, axesOf(plane)),
    round: true,
  },
  arc: {
    title: '绘制圆弧',
    name: '圆弧',
    steps: ['点击圆心', '圆心已确定，请点击起点', '起点已确定，请点击终点'],
    points: ([center, start, end], plane) => arcPoints(center!, start!, end!, axesOf(plane)),
    round: true,
  },
  'control-curve': {
    title: '控制点曲线',
    name: '控制点曲线',
    // This kind and the next share one function and differ only in the spacing they ask for.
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
    isOnSurface: true,
    round: true,
  },
} satisfies Record<string, DrawingKind>

export type CurveDrawingMode = keyof typeof drawingKinds

/**
 * Widens the entry to the common type, so that optional fields such as steps can be read for any
 * kind, also one that leaves them out.
 */
const kindOf = (mode: CurveDrawingMode): DrawingKind => drawingKinds[mode]

export const curveDrawingModes = Object.keys(drawingKinds) as CurveDrawingMode[]

interface CurveDrawing extends RunningTool {
  readonly mode: CurveDrawingMode
  /**
   * The points of the curve in progress. The array is emptied in place and never replaced, as the
   * methods of the running tool all share it.
   */
  readonly points: Vector3[]
  /** What was drawn; undone objects too. */
  readonly done: Object3D[]
}

/** Draws points and curves tap by tap, on the model or on the workplane. */
export function createCurveDrawing(app: App, { geometry, tapTools }: ToolParts) {
  const { shell, edit, views } = app
  const { findSurface } = createSurfaceFinder(app)

  function startCurveDrawing(kind: CurveDrawingMode) {
    if (!tapTools.requireModel()) return
    edit.setTransformGizmoEnabled(false, { announce: false })
    const drawing: CurveDrawing = {
      mode: kind,
      points: [],
      done: [],
      previewsSnap: true,
      // These methods reach the record they are part of. That works because the shell calls them
      // only once the record exists.
      takeTap: (tap) => takeTap(drawing, tap),
      showGuide: () => showPrompt(drawing),
      startToClose: () => startToClose(drawing),
      undoStep: () => drawing.points.pop(),
      finish: () => finish(drawing),
      // Cancelling makes no curve of the pending points, but objects that were completed earlier
      // stay in the model.
      cancel: () => finish(drawing, 'cancel'),
    }
    shell.startTool(drawing)
    shell.showToast('新物件仅保留在本次查看')
  }

  // Closing takes at least three points and a kind without fixed steps; a curve that is already
  // closed offers no start again.
  function startToClose({ mode, points }: CurveDrawing): Vector3 | null {
    const mayClose = !kindOf(mode).steps && points.length > 2 && !isClosed(points)
    return mayClose ? points[0]! : null
  }

  function showPrompt({ mode, points, done }: CurveDrawing) {
    const { title, steps } = kindOf(mode)
    const completedCount = geometry.keptOf(done).length
    const count = points.length
    // There is a prompt for every count that can occur here: a kind with steps never keeps as many
    // points as it has steps, since completing empties them or takes the last one back.
    const step = steps ? steps[count] : nextStep(points)
    const isFirstStep = completedCount === 0 && count === 0
    shell.showToolGuide(
      title,
      isFirstStep ? `${step}；优先捕捉模型，否则落在当前工作平面；${views.navigationHintText()}` : step!,
      {
        made: { word: '已创建', count: completedCount, unit: '个' },
        stepLabel: String(steps ? completedCount : count),
      },
    )
  }

  function takeTap(drawing: CurveDrawing, tap: PointerRecord) {
    const { mode, points } = drawing
    // An arc that ends where it starts is a circle.
    const last = mode === 'arc' && points.length === 2 ? undefined : points.at(-1)
    // The arc passes no previous point for its third tap, so that its end may fall on its start.
    const picked = tapTools.pickNextPoint(last, tap)
    const isBackAtStart = picked?.snapped && picked.snap.candidate?.isStart
    // A tap back on the start of the curve is let through even if the snap found no surface there,
    // or a curve on a surface could not be closed.
    if (picked && kindOf(mode).isOnSurface && !isOnSurface(picked) && !isBackAtStart) {
      shell.showToast('曲面上内插点必须点击曲面；请开启“面交点”物件锁点')
    } else if (picked) {
      tapTools.takePoint(points, picked, tap)
      // Kinds without steps have no length to compare with, so a tap never completes them.
      if (points.length === kindOf(mode).steps?.length) completeCurve(drawing)
    }
  }

  /** Makes the object that the taken points stand for. Where they make none, the last one is asked for again. */
  function completeCurve({ mode, points, done }: CurveDrawing) {
    const object = makeObject(mode, points)
    const { name } = kindOf(mode)
    if (!object) {
      // Only the last point goes: a circle whose rim makes no circle keeps its center and asks for
      // the rim again.
      points.pop()
      shell.showToast(`所点位置无法形成${name}，请重新指定`)
      return
    }
    // Emptied once the object is made, and before it is added, so the tool is ready for the next
    // one even when adding is refused.
    points.length = 0
    // An object that was not added must not be counted as made.
    if (!geometry.addToModel(`添加${name}`, [object])) return
    done.push(object)
    const unseen = geometry.unseenNote([object])
    if (unseen) shell.showToast(`已创建${unseen}`)
  }

  function makeObject(kind: CurveDrawingMode, tapped: readonly Vector3[]): Object3D | null {
    if (kind === 'add-point') return geometry.makePoint(tapped[0]!)
    const { name, points, round, isOnSurface } = kindOf(kind)
    const type: SessionCurveType = round ? 'NurbsCurve' : 'PolylineCurve'
    // The plane is worked out only for kinds with their own way to make points. A polyline has
    // none and falls back to the tapped points below.
    const drawn = isOnSurface ? onSurface(tapped) : points?.(tapped, tapTools.planeOf(tapped))
    return geometry.makeCurve(name, drawn ?? tapped, { type })
  }

  // Where a place has no surface normal, the direction towards the eye stands in for it.
  const onSurface = (tapped: readonly Vector3[]) =>
    curveOnSurface(
      tapped.map((point) => ({ point, normal: tapTools.surfaceNormal(point) ?? tapTools.towardsEye() })),
      findSurface,
    )

  function finish(drawing: CurveDrawing, outcome: 'finish' | 'cancel' = 'finish') {
    const isOpenEnded = !kindOf(drawing.mode).steps
    const isFinished = outcome === 'finish'
    // Counted before the curve is completed, because that empties the points.
    const pending = drawing.points.length
    if (isFinished && isOpenEnded && pending > 1) completeCurve(drawing)
    // A circle with only its center tapped loses that point, and so does a polyline with a single
    // point. A polyline with three points is completed on finish, and nothing is reported as
    // dropped.
    const isDropped = pending > 0 && (!isOpenEnded || pending === 1)
    shell.setToolMode('select')
    const done = isFinished ? '绘制完成' : '已退出'
    const dropped = isDropped ? '；未完成的点已丢弃' : ''
    // Objects that were undone in the meantime do not count towards the number in the message.
    const kept = geometry.keptOf(drawing.done)
    const unseen = geometry.unseenNote(kept)
    shell.showToast(`${done}，保留 ${kept.length} 个新物件${dropped}（仅本次查看）${unseen}`)
  }

  return { startCurveDrawing }
}

/**
 * The last point must equal the first exactly; one that is merely near does not close the curve.
 * A, B, C, A is closed, while A, B, A is too short.
 */
const isClosed = (points: readonly Vector3[]) => points.length > 3 && points[0]!.equals(points.at(-1)!)

function nextStep(points: readonly Vector3[]): string {
  if (points.length === 0) return '点击第1个点'
  if (isClosed(points)) return '已回到起点，曲线已闭合；请点“完成”'
  return `已确定 ${points.length} 个点，继续点击或完成`
}

/** Corners and edges of a surface lie on it, too. */
const isOnSurface = (picked: ToolPoint) =>
  picked.snapped && picked.snap.ok && kindFlags(picked.snap.candidate.object).isMesh === true
