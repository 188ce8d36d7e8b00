/*
 * Turns the selected objects into area marks. One measurable object is marked at once; several
 * wait in the session while a dialog asks whether to mark each of them or only a sum. Either
 * answer takes the batch out of the session, which closes the dialog too, and then hands the marks
 * to the measure services. How large an area is comes from the `areas` passed in.
 */
import { formatArea } from '../base/geometry/formats.ts'
import { isBlockInstance } from '../base/model/object_kinds.ts'
import { outermostObjects } from '../base/model/outermost_objects.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import {
  type AreaTarget,
  areaComposition,
  areaNameOf,
  areaTexts,
  compositionTexts,
  sumAreas,
  totalAreaLine,
} from './core/area_targets.ts'
import type { ObjectAreas } from './object_areas.ts'
import { mostMarksAtOnce } from './selection_marking.ts'

/** Marks the areas of what is selected when the area tool starts. Of several objects the user can mark each, or their sum. */
export function createAreaBatch(
  { ui, session, shell, selection, measure, opened, notices }: App,
  areas: ObjectAreas,
) {
  const state = session.measure

  function markSelectedAreas() {
    const selected = selection.currentSelectionItems().flatMap(({ roots }) => roots)
    const roots = outermostObjects(selected, session.opened.currentModel)
    if (roots.length === 0) return
    // Objects without a measurable area are missing here, so the difference in length is the
    // number reported as skipped: 61 roots with 60 targets give 1.
    const targets = areas.areasOf(roots)
    const skippedCount = roots.length - targets.length
    const [first] = targets
    if (!first) {
      // One block among the roots is enough for the hint to click its parts, whatever else was
      // selected.
      const message = roots.some(isBlockInstance)
        ? '图块按部分计算面积：请点击要测量的玻璃、边框或面板'
        : '当前选择中没有封闭共面曲线、Surface、Brep 或 Mesh；未生成面积标记，可继续点击模型'
      shell.showToast(message, 5200)
    } else if (targets.length === 1) {
      const result = addMark(first)
      const name = areaNameOf(first.isSolid)
      shell.showToast(`已标注 1 个对象${name}${skipped(skippedCount)}：${result}`, 4300)
    } else {
      openDialog(targets, skippedCount)
    }
  }

  function openDialog(targets: readonly AreaTarget[], skippedCount: number) {
    state.areaBatchSession = { targets, skippedCount }
    const leftOut = skippedCount > 0 ? `；另有 ${skippedCount} 个开放曲线或不兼容对象会跳过` : ''
    const composition = compositionTexts(areaComposition(targets)).join('、')
    ui.areaBatchSummary.textContent = `可计算 ${targets.length} 个对象：${composition}${leftOut}。请选择分别标注或一个分类合计。`
    setShown(ui.areaBatchDialog, true)
    // An element that isn't shown can't take the focus, so this waits a frame after the dialog is
    // opened.
    requestAnimationFrame(() => ui.totalAreaBatch.focus())
  }

  function addMark(target: AreaTarget, anchor?: AreaAnchor): string {
    const { root, centroid, value, approximate, outline, isSolid } = target
    // A solid whose largest face isn't known gives 0 here, which `areaTexts` leaves out just as it
    // does null.
    const largestFace = isSolid ? areas.largestFaceOf(root) : null
    return measure.addMeasurementResult([anchor?.point ?? centroid], value, {
      prefix: `${areaNameOf(isSolid)} `,
      text: areaTexts(target, largestFace, opened.millimetersPerModelUnit()).join(' · '),
      approximate,
      details: { largestFace },
      paths: outline && [outline],
      pointObjects: anchor?.object ?? root,
      pathObjects: root,
      sourceObjects: [root],
    })
  }

  function createSeparateAreaMarks() {
    // From here on the batch is gone, even when the limit below refuses it: `markSelectedAreas`
    // must run again before the user can choose the sum instead.
    const batch = takeBatch()
    if (!batch) return
    const { targets, skippedCount } = batch
    if (targets.length > mostMarksAtOnce) {
      const message = `分别标注一次最多 ${mostMarksAtOnce} 个；当前有 ${targets.length} 个兼容对象，请分批选择`
      shell.showToast(message, 5600)
      return
    }
    for (const target of targets) addMark(target)
    showResult()
    const message = `已分别生成 ${targets.length} 个面积标记${skipped(skippedCount)}；可继续点击模型`
    shell.showToast(message, 5200)
  }

  function createTotalAreaMark() {
    const batch = takeBatch()
    if (!batch) return
    const { targets, skippedCount } = batch
    // The middle is weighted by area: 1 at x = 0 and 3 at x = 4 give 0 · 1/4 + 4 · 3/4 = 3. The
    // mark follows the first object, which exists because the dialog opens only for two or more.
    const { centroid } = sumAreas(targets)
    const result = addTotalMark(targets, { point: centroid, object: targets[0]!.root })
    showResult()
    const message = `已生成 ${targets.length} 个对象的总面积标记${skipped(skippedCount)}：${result}`
    shell.showToast(message, 5400)
  }

  /** One mark for several objects. */
  function addTotalMark(targets: readonly AreaTarget[], anchor: AreaAnchor): string {
    const { value, approximate } = sumAreas(targets)
    const line = totalAreaLine(targets, formatArea(value, opened.millimetersPerModelUnit(), approximate))
    return measure.addMeasurementResult([anchor.point], value, {
      text: line,
      approximate,
      details: { composition: areaComposition(targets), labelLines: [line] },
      pointObjects: anchor.object,
      sourceObjects: targets.map(({ root }) => root),
    })
  }

  // Runs once after the last mark of a batch, so that fifty marks are told as one change.
  function showResult() {
    measure.showMeasurementGuide()
    notices.tell('marksChanged')
  }

  // Reads before it closes, as closing sets the session to null. A second click in the dialog
  // therefore gets null and adds nothing.
  function takeBatch() {
    const batch = state.areaBatchSession
    closeAreaBatchDialog()
    return batch
  }

  function cancelAreaBatchChoice() {
    closeAreaBatchDialog()
    measure.showMeasurementGuide()
    shell.showToast('已取消本次批量面积选择；可继续点击模型测量')
  }

  function closeAreaBatchDialog() {
    state.areaBatchSession = null
    setShown(ui.areaBatchDialog, false)
  }

  return {
    markSelectedAreas,
    addMark,
    addTotalMark,
    createSeparateAreaMarks,
    createTotalAreaMark,
    cancelAreaBatchChoice,
    closeAreaBatchDialog,
  } satisfies Module
}

/** What the area tool uses of it. */
export type AreaBatch = Pick<
  ReturnType<typeof createAreaBatch>,
  'markSelectedAreas' | 'addMark' | 'addTotalMark'
>

/** Where a mark is put, and the object that it follows. */
interface AreaAnchor {
  readonly point: AreaTarget['centroid']
  readonly object: AreaTarget['root']
}

const skipped = (count: number) => (count > 0 ? `，跳过 ${count} 项` : '')
