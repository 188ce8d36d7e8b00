/*
 * Lets the user tap edges in the model and adds each one as a line object of its own. Starting
 * needs a model, turns the transform gizmo off and hands the shell a tool whose callbacks share
 * one state object. A tap is turned into a measured edge, the edge into world points, and these
 * into a line that goes into the model at once. The tool keeps running after a failed tap, and
 * leaving it takes no copy back.
 */
import { type Object3D, Vector3 } from 'three'
import { measureChainOf, measureEdgeChainLength } from '../../base/geometry/edge_length.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import type { App } from '../app.ts'
import type { ToolParts } from './index.ts'

interface EdgeCopying extends RunningTool {
  /** The copied edges; undone ones too. */
  readonly done: Object3D[]
}

/** Copies edges of surfaces as curves of their own, one tap each. */
export function createDuplicateEdge(
  { shell, selection, views, edit }: App,
  { geometry, tapTools }: ToolParts,
) {
  function startDuplicateEdge() {
    if (!tapTools.requireModel()) return
    edit.setTransformGizmoEnabled(false, { announce: false })
    // The callbacks refer to this same object, so taps, guide and ending work on one `done` list.
    const copying: EdgeCopying = {
      mode: 'duplicate-edge',
      done: [],
      takeTap: (tap) => copyEdge(copying, tap),
      showGuide: () => showPrompt(copying),
      finish: () => finish(copying),
      cancel: () => finish(copying, 'cancel'),
    }
    shell.startTool(copying)
    shell.showToast('复制结果只保留在本次查看中')
  }

  function showPrompt({ done }: EdgeCopying) {
    // `done` isn't shortened by an undo, so the count shown goes through keptOf instead of reading
    // `done.length`.
    const count = geometry.keptOf(done).length
    shell.showToolGuide(
      '复制曲面边缘',
      count > 0 ? '继续点击边缘' : `放大后点击曲面、实体或网格边缘；${views.navigationHintText()}`,
      { made: { word: '已复制', count, unit: '条' }, stepLabel: String(count) },
    )
  }

  function copyEdge(copying: EdgeCopying, tap: PointerRecord) {
    // Edges seen near the finger go first; the mesh straight below it is asked only when they give
    // nothing.
    const found = edgeNear(tap) ?? edgeBelow(tap)
    if (!found) {
      shell.showToast('这里不是可确认的曲面边缘；请放大后点击边界或明显折角')
      return
    }
    const { edge, object } = found
    const points = edge.points.map((point) => new Vector3(...point))
    const line = geometry.makeDuplicatedEdge(points, object)
    // Either a line that can't be made or a model that doesn't take it ends the tap here, with
    // `done` untouched.
    if (!line || !geometry.addToModel(line.name, [line])) {
      shell.showToast('该边缘暂时无法复制，请换一条边重试')
      return
    }
    // Listed only once the model has the line, and before the count below, which is to include it.
    copying.done.push(line)
    shell.vibrate(18)
    const done = edge.warning ? '已按显示网格近似复制边缘' : '边缘已复制'
    const count = geometry.keptOf(copying.done).length
    const unseen = geometry.unseenNote([line])
    shell.showToast(`${done}；共 ${count} 条，可继续点击${unseen}`, edge.warning || unseen ? 4800 : 3000)
  }

  /** Half of the fingers on an outer edge come down beside the surface, or in a joint through which one sees another wall. */
  function edgeNear(tap: PointerRecord) {
    // Only the first of the edges is tried. If its chain can't be measured, the result is empty
    // and copyEdge goes on to edgeBelow.
    const [nearest] = selection.seenEdgesNear(tap)
    if (!nearest) return null
    const { object, ends } = nearest
    const edge = measureChainOf(object, ends)
    return edge && { edge, object }
  }

  function edgeBelow(tap: PointerRecord) {
    const hit = selection.meshHitAt(tap)
    const place = views.pointerLayerPoint(tap)
    // The tapped place and the projected mesh points must both be in pixels of the layer, or their
    // distances would mean nothing.
    const edge = hit && measureEdgeChainLength(hit, { place, project: views.projectToLayerPixels })
    return edge && { edge, object: hit.object }
  }

  // Serves both endings, which differ in the message alone: each copy is already an edit in the
  // model, so there is nothing to roll back.
  function finish({ done }: EdgeCopying, outcome: 'finish' | 'cancel' = 'finish') {
    const count = geometry.keptOf(done).length
    shell.setToolMode('select')
    shell.showToast(
      outcome === 'cancel'
        ? `已退出复制边缘；本次已复制的 ${count} 条曲线仍保留，可在“出图 → 修改”中撤销`
        : `复制边缘完成，共保留 ${count} 条独立曲线（仅本次查看）`,
    )
  }

  return { startDuplicateEdge }
}
