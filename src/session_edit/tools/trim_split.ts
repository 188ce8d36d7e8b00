import { type Line, type Object3D, Vector3 } from 'three'
import { meetsItself } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { snapTypes } from '../../base/view/snap_types.ts'
import { reachBeside } from '../../measure/core/finger.ts'
import type { CurveHit } from '../../selection/records.ts'
import type { App } from '../app.ts'
import {
  isUnseenStart,
  liesOnPolyline,
  splitLoop,
  splitPolyline,
  trimPolyline,
} from '../core/polyline_cuts.ts'
import { curveTypeOf } from '../geometry/session_geometry.ts'
import { type AimedPlace, createCurveCrossings } from './curve_crossings.ts'
import type { ToolParts } from './index.ts'

const toolTexts = {
  'trim-curve': {
    name: '修剪',
    prompt: '在同一条曲线上依次点击两个修剪位置，删除两点之间的部分',
    second: '请在同一条曲线上点击第2个修剪位置',
    next: '继续在另一条曲线上指定两个修剪位置',
    done: '两点之间的曲线段已修剪，可撤销',
    tooClose: '两个修剪位置过近或会删除整条曲线，请重新选择',
  },
  'split-curve': {
    name: '分割',
    prompt: '点击曲线上的分割位置；可连续处理多条曲线',
    second: '闭合曲线要在两处断开，请在同一条曲线上点击第2个分割位置',
    next: '继续点击曲线上的分割位置；完成 / 取消退出',
    done: '曲线已分成两个独立会话曲线，可撤销',
    tooClose: '两个分割位置过近，请重新选择',
  },
}

/** A finger may come down so far beside the place that it means: places that show closer together are one. */
const aimPx = 12

/** The steps that an arc is drawn with pass beside it by less, as a part of its length. */
const besideSteps = 1e-4

interface TappedPlace {
  /** A corner, an end or a crossing where the finger came down on one. */
  readonly point: Vector3
  /** On the curve below the finger. */
  readonly below: Vector3
}

interface CurveCutting extends RunningTool {
  readonly mode: keyof typeof toolTexts
  /** The first of the two places of a trim, or at which a closed curve is split. */
  first: (TappedPlace & { readonly curve: Object3D }) | null
  /** What was selected when the tool was started, and the pieces of what was cut: at a crossing they are meant. */
  readonly meant: Set<Object3D>
  /** A piece of each curve that was cut; undone ones too. */
  readonly done: Object3D[]
}

/** Cuts curves where they are tapped. The curve itself stays as it is: it is hidden, and its pieces stand in its place. */
export function createTrimSplit(app: App, { queries, selected, geometry, steps, tapTools }: ToolParts) {
  const { session, shell, selection, views, opened, edit } = app
  const { crossingNear } = createCurveCrossings(app)

  function startTrimSplit(mode: CurveCutting['mode']) {
    if (!tapTools.requireModel()) return
    const cutting: CurveCutting = {
      mode,
      first: null,
      meant: new Set(session.opened.selectedMembers),
      done: [],
      get points() {
        const first = firstPlace(this)
        return first ? [first.point] : []
      },
      takeTap: (tap) => takeTap(cutting, tap),
      showGuide: () => showPrompt(cutting),
      undoStep() {
        cutting.first = null
      },
      finish: () => finish(cutting),
      cancel: () => finish(cutting, 'cancel'),
    }
    shell.startTool(cutting)
    shell.showToast(`${toolTexts[mode].name}只改变本次查看；NURBS按当前显示采样线处理`)
  }

  /** An undo between the taps may have taken the curve away. */
  const firstPlace = ({ first }: CurveCutting) =>
    first && selection.isAttachedToModel(first.curve) ? first : null

  function showPrompt(cutting: CurveCutting) {
    const { name, prompt, second, next } = toolTexts[cutting.mode]
    const count = geometry.keptOf(cutting.done).length
    if (firstPlace(cutting)) {
      shell.showToolGuide(`${name}曲线 · 第1个位置已确定`, second, {
        step: 2,
        total: 2,
      })
      return
    }
    shell.showToolGuide(`${name}曲线`, count > 0 ? next : prompt, {
      made: { word: '已完成', count, unit: '条' },
      stepLabel: String(count),
    })
  }

  function takeTap(cutting: CurveCutting, tap: PointerRecord) {
    const hit = curveBelow(cutting, tap)
    const curve = hit?.object
    if (!curve || !selected.isCurve(curve)) shell.showToast('请点击要处理的曲线')
    else if (!queries.isOnItsOwn(curve)) shell.showToast('图块内曲线请先炸开图块后再处理')
    else cutAt(cutting, curve, tappedPlace(curve, tap, new Vector3(...hit.point)))
  }

  /** On a crossing a finger covers several curves. A second place is to be on the curve of the first. */
  function curveBelow(cutting: CurveCutting, tap: PointerRecord): CurveHit | undefined {
    const hits = selection.seenCurvesNear(tap)
    const farthest = reachBeside(hits[0]?.distancePx ?? 0)
    const first = firstPlace(cutting)
    const isMeant = ({ object, distancePx }: CurveHit) =>
      distancePx < farthest && (first ? object === first.curve : cutting.meant.has(object))
    return hits.find(isMeant) ?? hits[0]
  }

  function tappedPlace(curve: Line, tap: PointerRecord, below: Vector3): TappedPlace {
    const aimed = aimedPlace(curve, tap)
    return { point: aimed && !tapTools.isSeenApart(aimed, below, aimPx) ? aimed : below, below }
  }

  /** The corner, end or crossing that the finger is nearest to. */
  function aimedPlace(curve: Line, tap: PointerRecord): Vector3 | null {
    if (!session.selection.objectSnapSettings.enabled) return null
    const corner = cornerNear(curve, tap)
    const crossing = crossingNear(curve, tap)
    const isCrossing = crossing && (!corner || crossing.missPx < corner.missPx)
    return (isCrossing ? crossing : corner)?.point ?? null
  }

  /** Also that of another object, where it lies on the curve. */
  function cornerNear(curve: Line, tap: PointerRecord): AimedPlace | null {
    const snap = selection.evaluateSnap(tap, 'commit')
    selection.dropSnapPreview()
    if (!snap.ok || snapTypes[snap.type].priority > 0) return null
    const point = new Vector3(...snap.point)
    const points = readLineWorldPoints(curve)
    if (!liesOnPolyline(points, point) || isUnseenStart(points, point)) return null
    const [at, { x, y }] = [views.pointerLayerPoint(tap), snap.candidate.screenPoint]
    return { point, missPx: Math.hypot(x - at.x, y - at.y) }
  }

  /** At a crossing the second tap says which of the curves the first one meant. */
  function firstPlaceOn(cutting: CurveCutting, curve: Line, points: readonly Vector3[]) {
    const first = firstPlace(cutting)
    if (!first || first.curve === curve || !liesOnPolyline(points, first.point, besideSteps)) return first
    return { curve, point: first.point, below: first.point }
  }

  /** Fingers on both sides of one corner mean what lies between them. A tap that is repeated means nothing more. */
  function placesApart(first: TappedPlace, second: TappedPlace) {
    const places = [
      [first.point, second.point],
      [first.below, second.below],
    ] as const
    return places.find(([one, other]) => tapTools.isSeenApart(one, other, aimPx))
  }

  function cutAt(cutting: CurveCutting, curve: Line, place: TappedPlace) {
    const points = readLineWorldPoints(curve)
    const first = firstPlaceOn(cutting, curve, points)
    const isSplit = cutting.mode === 'split-curve'
    if (first && first.curve !== curve) {
      shell.showToast(`第二个${toolTexts[cutting.mode].name}位置必须在同一条曲线上`)
    } else if (isSplit && !meetsItself(points)) {
      const split = splitPolyline(points, place.point)
      if (split.ok) replaceCurve(cutting, curve, split.pieces)
      else shell.showToast(split.reason === 'endpoint' ? '分割点不能落在曲线端点' : '该曲线无法在此处分割')
    } else if (!first) {
      cutting.first = { curve, ...place }
      shell.vibrate(14)
    } else {
      const cut = isSplit ? splitLoop : trimPolyline
      const apart = placesApart(first, place)
      const pieces = apart ? cut(points, ...apart) : []
      if (pieces.length > 0) replaceCurve(cutting, curve, pieces)
      else shell.showToast(toolTexts[cutting.mode].tooClose)
    }
  }

  function replaceCurve(cutting: CurveCutting, curve: Line, pieces: readonly (readonly Vector3[])[]) {
    const { name, done } = toolTexts[cutting.mode]
    const options = { type: curveTypeOf(curve), source: curve }
    const made = pieces.flatMap((points) => geometry.makeCurve(name, points, options) ?? [])
    if (made.length === 0) return

    // While the cut is undone, the curve may come apart, or go with the other segments that it is joined with.
    const showPieces = () =>
      steps.isInModel(curve)
        ? steps.changePresence([curve, ...made], () => {
            opened.markSessionRemoved(queries.withParts([curve]))
            geometry.attach(made, [curve])
            edit.reselectObjects(made.slice(0, 1), 'curve', { preserveView: true })
          })
        : 'gone'
    const showCurve = () =>
      steps.changePresence([curve, ...made], () => {
        opened.unmarkSessionRemoved(queries.withParts([curve]))
        geometry.detach(made, [curve])
        edit.reselectObjects([curve], 'curve', { preserveView: true })
      })
    if (edit.performEdit({ label: `${name}曲线`, undo: showCurve, redo: showPieces })) return
    cutting.done.push(made[0]!)
    for (const piece of made) cutting.meant.add(piece)
    cutting.first = null
    shell.vibrate(18)
    shell.showToast(`${done}${geometry.unseenNote(made)}`)
  }

  function finish({ done }: CurveCutting, outcome: 'finish' | 'cancel' = 'finish') {
    shell.setToolMode('select')
    const ended = outcome === 'cancel' ? '已退出' : '处理完成'
    shell.showToast(`${ended}；保留 ${geometry.keptOf(done).length} 项曲线编辑（仅本次查看）`)
  }

  return { startTrimSplit }
}
