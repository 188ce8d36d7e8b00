/*
 * Computes the smallest box around the selected objects, draws its edges as grouped lines and adds
 * a measurement mark for each of its dimensions. Lines and marks carry the same group id, which
 * links a mark back to its box. The group is made before the edit is performed; the edit then
 * attaches the lines and creates the marks, and undo and redo take away or put back those same
 * objects.
 */
import { type Object3D, Vector3 } from 'three'
import { formatLength } from '../../base/geometry/formats.ts'
import { type MeasurementMark, newMarkupId } from '../../base/markup/markup_record.ts'
import { dataOf } from '../../base/model/object_data.ts'
import type { App, Module } from '../app.ts'
import { computeMinimumBox, type MinimumBox } from '../core/minimum_box.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { SessionStructure } from '../structure/session_structure.ts'
import type { SessionGeometry } from './session_geometry.ts'

/** The smallest box around the selection: twelve lines in a group, and a dimension for each side. */
export function createMinimumBoxCommand(
  { session, shell, selection, measure, markupTools, markList, edit, opened }: App,
  { groups }: SessionStructure,
  geometry: SessionGeometry,
  { changePresence }: EditSteps,
) {
  function createMinimumBoundingBox() {
    shell.closeFloatingMenus()
    const roots = selection.transformableRoots()
    if (roots.length === 0) {
      shell.showToast('请先选择要建立最小包围盒的物件')
      return
    }
    // Hidden objects and those removed in this session must not widen the box.
    const isShown = (object: Object3D) => object.visible && !opened.isSessionRemoved(object)
    const box = computeMinimumBox(roots, isShown)
    if (!box) {
      shell.showToast('当前选择没有可用于建立最小包围盒的实际几何')
      return
    }
    // An edge for which no curve can be made yields an empty list and drops out.
    const lines = box.edges.flatMap(
      (edge) =>
        geometry.makeCurve(
          '最小包围盒',
          edge.map((point) => new Vector3(...point)),
          { source: roots[0] },
        ) ?? [],
    )
    const groupId = `minimum-bounding-box-${newMarkupId()}`
    // Nothing has been attached to the model yet, so stopping here leaves no lines on show.
    if (!groupLines(lines, groupId)) {
      shell.showToast('最小包围盒线框建立不完整，本次未生成结果')
      return
    }
    // Filled by `make` and read by `undo` and `redo`, so they handle exactly the marks that were
    // created.
    const marks: MeasurementMark[] = []
    // Taken before the edit, because undo and redo select these items again whatever is selected
    // by then.
    const madeFrom = selection.currentSelectionItems()
    const undo = () =>
      changePresence(lines, () => {
        takeAway(lines, marks)
        geometry.selectAgain(madeFrom)
      })
    const redo = () =>
      changePresence(lines, () => {
        putBack(lines, marks)
        geometry.selectAgain(madeFrom)
      })
    const make = () => {
      geometry.attach(lines)
      // One by one: if a later one fails, the others are taken back.
      for (const side of box.dimensions) marks.push(markSide(side, lines, groupId))
      return true
    }
    const refusal = edit.performEdit({ label: '建立最小包围盒与长宽高', undo, redo }, make)
    if (refusal === 'not-recorded') shell.showToast('当前撤销记录不可用，最小包围盒已取消')
    // With any refusal the success message is skipped; only the missing undo record gets a message
    // here.
    if (refusal) return
    // The selection stays: what the user notes or shares next is about the panel that was measured, not about the box.
    markupTools.redrawMarkupLayer()
    shell.vibrate(24)
    const unseen = geometry.unseenNote(lines)
    shell.showToast(
      `已建立所选物件的最小方向包围盒，并标注长、宽、高；线框默认为一个群组，可撤销${unseen}`,
      6200,
    )
  }

  /** A flat object has a flat box: the lines along its thickness have no length and are left out. */
  function groupLines(lines: readonly Object3D[], id: string): boolean {
    // The id goes on the lines themselves, so that a mark can find them later.
    for (const line of lines) dataOf(line).tavikMinimumBoundingBoxGroupId = id
    const entries = lines.map((line) => ({ roots: [line] }))
    return groups.createTemporaryGroup(entries, { id, stopAt: session.opened.currentModel }).ok
  }

  function markSide(
    { label, value, isApproximate, start, end }: MinimumBox['dimensions'][number],
    lines: readonly Object3D[],
    groupId: string,
  ): MeasurementMark {
    return measure.createMeasurementMark('distance', [start, end], value, {
      prefix: `${label} `,
      text: formatLength(value, opened.millimetersPerModelUnit(), isApproximate),
      approximate: isApproximate,
      pointObjects: lines[0]!,
      sourceObjects: lines,
      displayStyle: 'annotation',
      details: {
        method: 'minimum-oriented-bounding-box',
        dimension: label,
        minimumBoundingBoxGroupId: groupId,
      },
    })
  }

  // Marks go together with their lines; otherwise dimensions would stay on screen without a box.
  function takeAway(lines: readonly Object3D[], marks: readonly MeasurementMark[]) {
    markList.removeMarkups(marks)
    geometry.detach(lines)
    markupTools.redrawMarkupLayer()
  }

  function putBack(lines: readonly Object3D[], marks: readonly MeasurementMark[]) {
    geometry.attach(lines)
    markList.addMarkups(marks)
    markupTools.redrawMarkupLayer()
  }

  // One line is enough: selecting it as a session group brings in the others.
  const selectGroupOf = (line: Object3D) =>
    edit.reselectObjects([line], 'session-group', { preserveView: true })

  function selectMinimumBoundingBoxOfMark({ details }: MeasurementMark): boolean {
    const groupId = details?.minimumBoundingBoxGroupId
    // Only a line with a parent counts, so a box that was undone is not found. The check on
    // `groupId` matters too: without it, a mark with no id would match the first drawn curve that
    // has none either.
    const line = [...session.edit.drawnCurveObjects].find(
      (object) => object.parent && groupId && dataOf(object).tavikMinimumBoundingBoxGroupId === groupId,
    )
    if (!line) return false
    selectGroupOf(line)
    shell.showToast('已选中最小包围盒整组；线框与长宽高保持关联')
    return true
  }

  // Registered so that choosing a dimension can select the box it belongs to.
  markupTools.selectInstead(selectMinimumBoundingBoxOfMark)
  return { createMinimumBoundingBox } satisfies Module
}
