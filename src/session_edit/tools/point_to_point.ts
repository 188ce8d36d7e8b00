/*
 * Moves or copies the selected objects by the vector between two tapped points. The selection is
 * captured before the tool starts, and nothing is changed until the second point is accepted. The
 * first tap locks the base, the second yields a translation matrix, and the mode decides whether
 * that goes to the shared carryOut or to an edit that makes copies. Undoing a step takes the base
 * away again, so that the next tap sets a new one.
 */
import { Matrix4, type Object3D, type Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import { snapTypeLabel } from '../../base/view/snap_types.ts'
import type { ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'
import type { ToolParts } from './index.ts'
import type { PlannedTransform } from './planned_transform.ts'

/**
 * The keys are the modes of the tool, and the values are the verbs put into its messages.
 */
const words = { 'move-point': '移动', 'copy-point': '复制' }

interface PointToPoint extends RunningTool {
  readonly mode: keyof typeof words
  readonly plan: PlannedTransform
  /** The base point, once it was tapped. */
  readonly points: Vector3[]
  /** What the base was found on, as the user reads it. */
  baseSource: string
}

/** Moves the selection, or copies of it, by the way from one tapped point to another. */
export function createPointToPoint(
  { session, shell, selection, markupTools, edit, views }: App,
  { copies, plannedTransforms, tapTools }: ToolParts,
) {
  const { planSelection, carryOut } = plannedTransforms

  function startPointToPoint(mode: PointToPoint['mode']) {
    const word = words[mode]
    const plan = planSelection(word, `当前选择无法安全${word}，请重新选择后再试`)
    // planSelection has told the user the reason already, so there is nothing to add.
    if (!plan) return
    const tool: PointToPoint = {
      mode,
      movesSelection: true,
      plan,
      points: [],
      baseSource: '',
      previewsSnap: true,
      takeTap: (tap) => takeTap(tool, tap),
      showGuide: () => showPrompt(tool),
      undoStep: () => clearBase(tool),
      cancel,
    }
    shell.startTool(tool)
  }

  function showPrompt({ mode, points }: PointToPoint) {
    // The base alone tells the two steps apart: without it the guide shows step 1 of 2, with it
    // step 2.
    const hasBase = points.length > 0
    const text = hasBase
      ? '请点击目标点'
      : `请点击基点，可捕捉点、端点、顶点、边、面或工作平面；${views.navigationHintText()}`
    shell.showToolGuide(`点到点${words[mode]}`, text, {
      step: hasBase ? 2 : 1,
      total: 2,
      undoLabel: '重选基点',
    })
  }

  function takeTap(running: PointToPoint, tap: PointerRecord) {
    const picked = tapTools.pickPoint(tap)
    if (!picked) return
    const { point } = picked
    const source = sourceOf(picked)
    const [base] = running.points
    // A snapped point may bring its own duration; a free point, or a duration that is missing or
    // zero, gets 14.
    shell.vibrate((picked.snapped && picked.snap.feedback?.hapticDurationMs) || 14)
    // Called before the base is pushed, so the list holds just the points from before this tap.
    tapTools.notePoint(running.points, picked, tap)
    if (!base) {
      running.points.push(point)
      running.baseSource = source
      selection.dropSnapPreview()
      shell.showToast(`基点已锁定（${source}）`)
    } else if (!tapTools.isSeenApart(base, point)) {
      // The base stays locked, so only the target has to be tapped again.
      shell.showToast('目标点与基点重合，请放大视图或重新指定目标点')
    } else {
      // A base at (1, 0, 0) and a target at (4, 2, 0) give a translation by (3, 2, 0). The clone
      // keeps the picked point itself unchanged.
      const way = new Matrix4().makeTranslation(point.clone().sub(base))
      if (running.mode === 'move-point') moveBy(running, way, source)
      else copyBy(running, way)
    }
  }

  /** What the point was found on, as the user reads it. */
  function sourceOf(picked: ToolPoint): string {
    if (picked.snapped) return snapTypeLabel(picked.snap.type, '模型位置')
    if (picked.free?.on === 'level') return '与基点平齐'
    // Only a free point on the view plane asks for that plane; when there is none, the workplane
    // names the source.
    const plane = picked.free?.on === 'view' ? markupTools.currentViewMarkupPlane() : null
    return (plane ?? markupTools.workplaneMarkupPlane(session.display.workplane))?.sourceLabel ?? ''
  }

  function moveBy({ plan, baseSource }: PointToPoint, way: Matrix4, source: string) {
    // carryOut leaves the tool in either case, so only the message depends on the result.
    if (carryOut(plan, way, `点到点移动 ${plan.before.roots.length} 个物件`))
      shell.showToast(`已完成点到点移动（${baseSource} → ${source}）；原3DM文件未改写`, 4800)
    else shell.showToast('物件层级已变化，本次移动已安全取消')
  }

  function copyBy(tool: PointToPoint, way: Matrix4) {
    const { size } = session.opened.selectedMembers
    shell.announceWork('正在复制，请稍候…', size, () => copyTo(tool, way))
  }

  function copyTo({ plan: { before } }: PointToPoint, way: Matrix4) {
    const count = before.roots.length
    const place = (placed: readonly Object3D[]) => {
      // The copies need a snapshot of their own: `before` describes the originals, which are to
      // stay where they are. A refused move is thrown, so that the edit can't go on with copies
      // left unplaced.
      const { ok, reason } = applyPivotDelta(captureTransformSnapshot(placed), new Matrix4(), way)
      if (!ok) throw new Error(`The copies cannot be moved: ${reason}`)
    }
    const refusal = edit.performEdit({
      label: `点到点复制 ${count} 个物件`,
      ...copies.copySteps(before.roots, { place }),
    })
    shell.setToolMode('select')
    // Must come before the next check, which would take 'failed' for a refusal of the structure
    // and show the wrong message.
    if (refusal === 'failed') return
    if (refusal) shell.showToast('当前物件包含手机端无法安全复制的结构，本次操作未执行')
    else shell.showToast(`已复制 ${count} 个物件到目标点；副本仅保存在本次查看，原3DM文件未改写`, 5200)
  }

  function clearBase({ points }: PointToPoint) {
    // Without a base pop gives undefined and no message appears. `baseSource` may keep its old
    // text, as the next base overwrites it.
    if (points.pop()) shell.showToast('基点已清除')
  }

  // Nothing has to be restored, because the objects stay untouched until a target is accepted.
  function cancel() {
    shell.setToolMode('select')
    shell.showToast('已取消点到点移动/复制，物件没有改变')
  }

  return { startPointToPoint }
}
