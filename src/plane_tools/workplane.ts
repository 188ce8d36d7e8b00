/*
 * Sets the workplane from a tapped face, from three tapped points, or back to the world's XY
 * plane. Starting a pick stores its mode through the selection service; taps are then routed by
 * that mode, and a finished record goes to the display through applyWorkplane. Mode and gathered
 * points live in the selection's session state, not here, so setting the empty mode is what ends a
 * pick. A tap that yields no plane leaves the pick running.
 */
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { snapTypeLabel } from '../base/view/snap_types.ts'
import {
  isSamePlace,
  workplaneFromFace,
  workplaneFromThreePoints,
  worldXYWorkplane,
} from '../display/core/workplane_geometry.ts'
import type { WorkplaneFailure, WorkplaneRecord } from '../display/records.ts'
import { setExpanded, setShown } from '../page/elements/element_state.ts'
import type { WorkplanePickMode } from '../selection/records.ts'
import type { App, Module } from './app.ts'

const sourceLabels = { 'world-xy': '世界 XY', object: '物件平面', 'three-point': '三点平面' } as const

const pickTexts = {
  object: {
    mode: '等待选择物件表面',
    status: '轻点一个可见表面',
    hint: '轻点表面后，以点击处为原点、表面法线为 Z 轴。',
  },
  'three-point': {
    mode: '等待三个定位点',
    status: '第 1/3 点：指定平面原点',
    hint: '依次指定原点、X 轴方向点、平面 Y 方向点；可捕捉点、端点、顶点、边和面。',
  },
}

/** The plane on which points are placed and drawings start; it lasts as long as the model is open. */
export function createWorkplane({
  ui,
  session,
  shell,
  selection,
  display,
  planeTools,

  navigation,
  measure,
  markupTools,
  opened,
  markList,
  notices,
}: App) {
  const state = session.selection

  // A failure changes neither the plane nor the texts and answers false, so the caller can explain
  // the reason and let the user try again.
  function applyWorkplane(
    record: WorkplaneRecord | WorkplaneFailure,
    label = record.ok ? sourceLabels[record.source] : '',
  ): boolean {
    if (!record.ok) return false
    display.setWorkplane(record)
    showTexts({ mode: label, status: `当前：${label}`, hint: '工作平面已设定，仅在本次打开中保留。' })
    return true
  }

  function showTexts({ mode, status, hint }: { mode: string; status: string; hint: string }) {
    ui.workplaneModeStatus.textContent = mode
    ui.workplaneStatus.textContent = status
    ui.workplaneStepHint.textContent = hint
  }

  function startWorkplanePick(mode: 'object' | 'three-point') {
    if (!opened.requireOpenModel(sourceLabels[mode])) return
    planeTools.closeSectionPanel()
    notices.tell('sheetOpened', 'plane')
    navigation.stopAutoOrbit({ closePanel: true })
    // A running tool or a waiting command would go on taking the taps.
    selection.cancelPendingCommand({ announce: false })
    if (session.shell.toolMode !== 'select') shell.setToolMode('select')
    setShown(ui.workplanePanel, true)
    setExpanded(ui.workplaneObjectPreviewButton, mode === 'object')
    setExpanded(ui.workplaneThreePointPreviewButton, mode === 'three-point')
    pick(mode)
    showTexts(pickTexts[mode])
  }

  // The markup layer is redrawn at every change of mode, at the end of a pick as well, so that it
  // does not keep showing the state before.
  function pick(mode: WorkplanePickMode) {
    selection.pickWorkplane(mode)
    markupTools.redrawMarkupLayer()
  }

  // The empty string is the mode that handleWorkplanePickTap reads as "no pick is running".
  const endPick = () => pick('')

  function handleWorkplanePickTap(tap: PointerRecord): boolean {
    // False leaves the tap to others. While a pick runs the answer is true even for a tap that
    // missed, so a miss does not turn into a selection or another action.
    if (!state.workplanePickMode) return false
    if (state.workplanePickMode === 'object') pickFace(tap)
    else pickPoint(tap)
    return true
  }

  function pickFace(tap: PointerRecord) {
    const hit = selection.meshHitAt(tap)
    const sample = hit && measure.sampleMeshFace(hit)
    // No hit, an unreadable face and a normal that gives no plane all end in the same message,
    // with the pick still waiting.
    const record = sample?.ok ? workplaneFromFace(sample.worldPoint, sample.worldNormal) : null
    if (!hit || !record?.ok) {
      shell.showToast('请轻点一个可读取方向的模型表面')
      return
    }
    // The key of the tapped object is added here, because the geometry function sees just a point
    // and a normal.
    applyWorkplane({ ...record, sourceObjectKey: markList.bindingObjectKey(hit.object) })
    endPick()
    shell.vibrate(18)
    shell.showToast('工作平面已贴合所选物件表面')
  }

  function pickPoint(tap: PointerRecord) {
    const snap = selection.evaluateSnap(tap, 'commit')
    if (!snap.ok) {
      shell.showToast(selection.describeNoSnap('请轻点可见模型上的点、端点、顶点、边或面'))
      return
    }
    // The number of kept points is the step: none makes this tap the origin, one makes it the X
    // direction, which must differ from the origin, and two make it the last point.
    const [origin, onX] = state.workplanePickPoints
    if (origin && onX) finishThreePoints(origin, onX, snap.point)
    else if (origin && isSamePlace(origin, snap.point)) shell.showToast('定位点重合，请重新指定')
    else takePoint(snap.point, snapTypeLabel(snap.type))
    markupTools.redrawMarkupLayer()
  }

  function takePoint(point: Point3, snapLabel: string) {
    selection.keepWorkplanePoint(point)
    // Read after the point was kept, so it is included: after the first tap the count is 1, the
    // status asks for point 2/3 and the message confirms point 1.
    const count = state.workplanePickPoints.length
    const next = count === 1 ? '指定 X 轴方向' : '指定平面 Y 方向'
    ui.workplaneStatus.textContent = `第 ${count + 1}/3 点：${next}`
    shell.vibrate(18)
    shell.showToast(`第 ${count} 点已锁定（${snapLabel}）`)
  }

  // The third point is passed in and never kept. After a failure the first two are still there,
  // and just the third is tapped again.
  function finishThreePoints(origin: Point3, onX: Point3, beside: Point3) {
    const record = workplaneFromThreePoints(origin, onX, beside)
    shell.vibrate(18)
    if (applyWorkplane(record)) {
      endPick()
      shell.showToast('三点工作平面已设定')
      return
    }
    ui.workplaneStatus.textContent = '第 3/3 点：请避开共线位置'
    shell.showToast(
      !record.ok && record.reason === 'collinear_points'
        ? '三个点不能在同一直线上，请重新指定第3点'
        : '定位点重合，请重新指定',
    )
  }

  function restoreWorldWorkplane() {
    applyWorkplane(worldXYWorkplane())
    endPick()
  }

  function closeWorkplanePanel() {
    setShown(ui.workplanePanel, false)
    setExpanded(ui.workplaneObjectPreviewButton, false)
    setExpanded(ui.workplaneThreePointPreviewButton, false)
    endPick()
  }

  // Unlike restoreWorldWorkplane, this hides the panel and sets the plane directly, without
  // writing the panel's texts.
  function resetWorkplane() {
    closeWorkplanePanel()
    display.setWorkplane(worldXYWorkplane())
  }

  return {
    startWorkplanePick,
    handleWorkplanePickTap,
    closeWorkplanePanel,
    restoreWorldWorkplane,
    resetWorkplane,
  } satisfies Module
}
