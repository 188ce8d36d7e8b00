/*
 * Selects the objects of one category, or the measurement marks, which take a path of their own
 * through the mark list. For objects, the shared collector turns the renderable objects into
 * roots, using the category, visibility, lock and closed-curve tests passed to it. The roots are
 * then resolved without their groups and selected together. Both paths report their result in a
 * toast, and an empty result returns before the selection is touched.
 */
import type { Line, Object3D } from 'three'
import { meetsItself } from '../base/geometry/polyline.ts'
import { readLineWorldPoints } from '../base/model/drawn_geometry.ts'
import { dataOf } from '../base/model/object_data.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App, Module } from './app.ts'
import { collectCategoryRoots } from './core/collectors.ts'
import type { ObjectCategories } from './object_categories.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/**
 * Used for the toast only: a category without an entry is still selected and is called '对象'.
 */
const foundLabels: Readonly<Record<string, string>> = {
  point: '点物件',
  curve: '曲线',
  'open-curve': '开放曲线',
  'closed-curve': '封闭曲线',
  dimension: '尺寸标注',
  text: '文字',
  textdot: '注解点',
  surface: '单一曲面',
  polysurface: '多重曲面',
  mesh: '网格物件',
  block: '图块',
  hatch: '填充',
}

/** Selects every object of one category, whatever the filter says. */
export function createSelectByType(app: App, categories: ObjectCategories, { isSeen }: SelectableObjects) {
  const { session, shell, selection, opened, markList, notices } = app

  function selectByType(category: string) {
    // Measurements come from the mark list, so this branch goes before the demand for an open
    // model.
    if (category === 'measurement') selectMeasurements()
    else if (opened.requireOpenModel()) selectObjects(category)
  }

  function selectMeasurements() {
    shell.closeFloatingMenus()
    // Marks whose object was removed are neither selected nor counted.
    const marks = session.markList.markupRecords.filter(
      (markup) => markup.type === 'measurement' && !markList.isMarkupOnRemovedObject(markup),
    )
    if (marks.length === 0) {
      shell.showToast('当前没有测量命令产生的标注')
      return
    }
    selection.clearSelection()
    shell.setToolMode('select')
    markList.selectMarkups(marks.map(({ id }) => id))
    notices.tell('marksChanged')
    shell.vibrate(18)
    shell.showToast(`已选取 ${marks.length} 个测量标注，可批量改字号或删除`)
  }

  function selectObjects(category: string) {
    const { roots, skippedLocked } = opened.withPassCache(() =>
      collectCategoryRoots(session.opened.renderableObjects, category, {
        categoryOf: categories.categoryOf,
        rootOf: categories.categoryRootOf,
        isVisible: isSeen,
        isLocked: opened.isEffectivelyLocked,
        isClosedCurve,
      }),
    )
    if (roots.length === 0) {
      const locked = skippedLocked > 0 ? `，另有 ${skippedLocked} 项已锁定` : ''
      shell.showToast(`当前可见范围没有可选对象${locked}`)
      return
    }
    selection.selectItems(itemsOf(roots), category)
    const skipped = skippedLocked > 0 ? `；跳过 ${skippedLocked} 个锁定项` : ''
    shell.showToast(`已选取 ${roots.length} 个${foundLabels[category] ?? '对象'}${skipped}`)
    selection.finishPendingCommand()
  }

  /** Of a group only the objects of the category. */
  function itemsOf(roots: readonly Object3D[]): SelectionItem[] {
    return opened.withSelectAllCache(() =>
      roots.map(selection.resolveWithoutGroup).filter((item) => item !== null),
    )
  }

  function isClosedCurve(root: Object3D): boolean {
    // One closed line among the drawables is enough; a root that draws no line counts as open.
    return opened
      .collectDrawableObjects(root)
      .some((member) => kindFlags(member).isLine && isClosedLine(member as Line, root))
  }

  return { selectByType } satisfies Module
}

/** The file knows best, but says it of the whole curve: a segment that was taken out of it is judged by its ends. */
function isClosedLine(line: Line, root: Object3D): boolean {
  // The line's own attributes go first; the root's step in only where the line has none.
  const { attributes = dataOf(root).attributes, tavikCurveExplosionId } = dataOf(line)
  const stated = tavikCurveExplosionId ? undefined : attributes?.geometry?.isClosed
  // Only a missing statement falls back to the points: a stated false stays false even when the
  // first and last point coincide.
  return stated ?? meetsItself(readLineWorldPoints(line))
}
