/*
 * Turns the selection in session.opened into the card over the view and the lines of the field
 * panel. Each render with a primary object counts the selection anew and keeps the summary under
 * the array of items, where later questions about count and kinds find it. It therefore has to run
 * after the selection was written. Other modules add measured lines through describeWith, and
 * these appear only while the field panel is open.
 */
import { type Object3D, Vector3 } from 'three'
import { formatLengthNumber } from '../base/geometry/formats.ts'
import { dataOf } from '../base/model/object_data.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { componentTags } from './core/component_tags.ts'
import { joinFamilyWord } from './core/join_words.ts'
import { type SelectionSummary, summarizeSelection, typeCountText } from './core/summary.ts'
import type { SelectionBounds } from './selection_bounds.ts'

/**
 * The cut is made before blank values are dropped, so a block with blanks among its first eight
 * shows fewer.
 */
const shownUserStrings = 8

/** The card over the view and the list in the field panel. All texts come from the file and go in as text. */
export function createSelectionDetails(
  { ui, session, opened, selection, notices }: App,
  { selectionExtent }: SelectionBounds,
) {
  const state = session.opened
  /** Messages and dialogs name the same count as the card, right after it was written. */
  const shownSummaries = new WeakMap<readonly SelectionItem[], SelectionSummary>()

  // Called in the order in which they were added; there is no way to take one out again.
  const describers: ((objects: readonly Object3D[]) => string[])[] = []

  function renderSelectionDetails() {
    const primary = state.primarySelectedObject
    ui.viewport.classList.toggle('has-selection', primary !== null)
    // Runs without a selection as well, so that the buttons follow a clear too.
    const { selectionLocked } = selection.updateSelectionToolButtons()
    if (primary) {
      const summary = countAnew()
      // A group of which one object is selected still gets the lines for several.
      const several = summary.objectCount > 1 || summary.groupCount > 0
      const lines = several ? severalLines(summary, selectionLocked) : singleLines(primary, selectionLocked)
      // Both lists are joined before the mapping, so that only the very first line gets index 0
      // and becomes the heading.
      ui.selectedDetails.replaceChildren(...[...lines, ...sizeLines(primary)].map(asElement))
      fillCard(primary, summary, several)
    } else {
      // Only the list is reset here; the card is hidden by clearSelection.
      ui.selectedDetails.textContent = '请点击模型，或输入板号定位'
    }
    notices.tell('selectionDescribed')
  }

  function countAnew(): SelectionSummary {
    const summary = summarizeSelection(state.selectionItems, session.opened.currentModel, {
      typeOf: opened.objectTypeOf,
      brepFaceCountOf: opened.findBrepFaceCount,
    })
    // The key is the array itself: a new selection array has no summary yet, and entries of
    // dropped arrays can be collected. If object types change under the same array, the old
    // summary stays until the next render.
    shownSummaries.set(state.selectionItems, summary)
    return summary
  }

  /** As the card has it. */
  const currentSummary = () => shownSummaries.get(state.selectionItems) ?? countAnew()

  function selectedKinds(): string {
    const summary = currentSummary()
    const [kind, ...others] = summary.counts.filter(({ count }) => count > 0)
    // Counts of 3 and 0 with nothing unknown give just the label of the first kind. Counts of 3
    // and 1, or any unknown object, give the text with all counts.
    return kind && others.length === 0 && summary.unknownCount === 0 ? kind.label : typeCountText(summary)
  }

  const selectedObjectCount = () => currentSummary().objectCount

  function fillCard(primary: Object3D, summary: SelectionSummary, several: boolean) {
    const kind = state.selectionKind
    // A single item with a kind, such as a group or a text, also gets the count as its title in
    // place of its name.
    const showsCount = several || summary.selectionCount > 1 || kind !== ''
    ui.objectInfoTitle.textContent = showsCount ? countTitle(summary) : opened.objectDisplayName(primary)
    const kinds = [typeCountText(summary) || '暂未识别物件类型', ...leftOutNote()].join(' · ')
    // What is noted now is about the one that was tapped last.
    const meant = state.selectionItems.length > 1 ? `${selection.nameSelection()} · ` : ''
    ui.objectInfoLine.textContent = showsCount ? meant + kinds : placeAndType(primary)
    ui.objectInfo.classList.toggle('is-multi', showsCount)
    setShown(ui.objectInfo, true)
  }

  // Roots that have left the model are not counted as hidden. Of a group of five with one deleted
  // and two selected, 4 - 2 = 2 are reported; where only deleted ones are missing, there is no
  // note.
  function leftOutNote(): string[] {
    const count = state.selectionItems
      .filter(({ roots, allRoots }) => allRoots.length > roots.length)
      .reduce(
        (sum, { roots, allRoots }) =>
          sum + allRoots.filter(selection.isAttachedToModel).length - roots.length,
        0,
      )
    return count > 0 ? [`组内另有 ${count} 个隐藏或锁定，未选中`] : []
  }

  /** On a narrow phone the end is cut off: what people look for comes first. */
  function placeAndType(primary: Object3D): string {
    const layer = layerText(primary)
    const component = state.selectedComponentRecord
    // A floor that the layer text already contains is not repeated.
    const floors = component ? componentTags(component).floors.filter((floor) => !layer.includes(floor)) : []
    return [
      `图层：${layer}`,
      ...(floors.length > 0 ? [`楼层：${floors.join('、')}`] : []),
      `原始：${opened.objectTypeLabel(primary)}`,
      opened.describeRenderKind(primary),
    ].join(' · ')
  }

  function countTitle({ objectCount, groupCount }: SelectionSummary): string {
    // The two group kinds are the ones that groupKind assigns when a single group is written.
    const count = `${objectCount} 个物件`
    if (state.selectionKind === 'session-group') return `临时群组 · ${count}`
    if (state.selectionKind === 'session-join') return `组合${joinWord()} · ${count}`
    return `已选 ${count}${groupCount > 0 ? ` · ${groupCount}组` : ''}`
  }

  function joinWord(): string {
    const [item] = state.selectionItems
    const joinKind = item?.surfaceLogicalGroup ? 'surface' : item?.sessionGroup?.joinedAs
    return joinFamilyWord(joinKind ?? '')
  }

  function layerText(primary: Object3D): string {
    // A component can lie on several layers and then shows them all; without a record the object's
    // own layer is used.
    const paths = state.selectedComponentRecord?.layerPaths ?? []
    return paths.length > 0 ? paths.join(' / ') : opened.objectLayerPath(primary)
  }

  function lockLine(locked: boolean): string {
    return `锁定状态：${locked ? '已锁定（不可选择或编辑）' : '未锁定'}`
  }

  function severalLines(summary: SelectionSummary, locked: boolean): string[] {
    const { objectCount, groupCount, groupObjectCount } = summary
    const grouped = groupCount > 0
    return [
      `已选 ${objectCount} 个物件${grouped ? `（${groupCount} 组）` : ''}`,
      `物件类型：${typeCountText(summary) || '暂未识别'}`,
      ...(grouped ? [`群组：${groupCount} 组 · 组内实际物件：${groupObjectCount} 个`] : []),
      ...leftOutNote(),
      lockLine(locked),
    ]
  }

  function singleLines(primary: Object3D, locked: boolean): string[] {
    return [
      opened.objectDisplayName(primary),
      `图层：${layerText(primary)}`,
      `原始类型：${opened.objectTypeLabel(primary)}`,
      lockLine(locked),
      ...blockLines(primary),
    ]
  }

  function blockLines(object: Object3D): string[] {
    const { instanceDefinition: definition, userStrings = [] } = dataOf(object)
    // Objects that are not placed blocks add no lines, even if they have user strings.
    if (!definition) return []
    return [
      `图块定义：${definition.name || '未命名图块'}`,
      ...(definition.description ? [`图块说明：${definition.description}`] : []),
      `图块内容：${definition.renderedObjectCount} 个显示对象`,
      ...userStrings
        .slice(0, shownUserStrings)
        .filter(([, value]) => value.trim() !== '')
        .map(([key, value]) => `${key}：${value}`),
    ]
  }

  /** Measuring costs a pass over every triangle, so only while the list is seen. */
  function sizeLines(primary: Object3D): string[] {
    if (!ui.fieldPanel.classList.contains('open')) return []
    // Returns before any measuring, so the describers are not asked about such texts either.
    if (isOnlyScreenText(primary)) return ['显示方式：屏幕清晰文字（选中后增强显示）']
    const unit = opened.millimetersPerModelUnit()
    const lines: string[] = []
    // Without an extent the size line is left out, but the describers still run.
    const box = selectionExtent()
    if (box) {
      const sides = box.getSize(new Vector3()).toArray()
      const text = sides.map((side) => formatLengthNumber(side, unit)).join(' × ')
      lines.push(`包围尺寸 X×Y×Z：${text}${unit ? ' mm' : '（文件未定义可换算单位）'}`)
    }
    return [...lines, ...describers.flatMap((describe) => describe(measuredRoots(primary)))]
  }

  /** Of a placed block the component knows the parts; of a group also those that are not selected with it. */
  function measuredRoots(primary: Object3D): readonly Object3D[] {
    const [item] = state.selectionItems
    const parts =
      item?.groupingKind === 'rhino-component' ? item.roots : state.selectedComponentRecord?.objects
    // The first list that is not empty wins. For a single plain object writeSelection stores no
    // roots, so the parts of its component come next, and the primary object itself is the last
    // resort.
    const candidates = [state.selectionRoots, parts ?? []]
    return candidates.find((roots) => roots.length > 0) ?? [primary]
  }

  function isOnlyScreenText(object: Object3D): boolean {
    // An annotation without drawable parts passes as well, since every is true for an empty list.
    // One part in 'world' mode or one that is no sprite is enough to have it measured.
    return (
      opened.isAnnotationObject(object) &&
      opened
        .collectDrawableObjects(object)
        .every((part) => 'isSprite' in part && dataOf(part).tavikLabelMode !== 'world')
    )
  }

  return {
    // Void keeps the new length that push returns from reaching the caller.
    describeWith: (describe: (typeof describers)[number]) => void describers.push(describe),
    renderSelectionDetails,
    selectedObjectCount,
    selectedKinds,
  } satisfies Module
}

function asElement(text: string, index: number): HTMLElement {
  const line = document.createElement(index === 0 ? 'strong' : 'span')
  line.textContent = text
  return line
}
