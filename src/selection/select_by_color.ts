/*
 * Selects objects by the colour they show. The dialog opens with a colour taken from the current
 * selection; submitting it walks the renderable objects, compares each display colour with the
 * chosen one and resolves the matches to selection items. Colour, tolerance and the switch for
 * hidden objects live only in the dialog's inputs, which are read afresh at each submit. Locked
 * matches are left out and counted for the toast.
 */
import type { Material, Mesh, Object3D } from 'three'
import { dataOf, isReplaced } from '../base/model/object_data.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { colorRecordToHex, isSixDigitColor } from '../base/view/colors.ts'
import { focusOpener, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { colorWithinTolerance } from './core/color_distance.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** Selects what looks alike: a colour, a tolerance, and every object that shows it. */
export function createSelectByColor(app: App, { isSeen }: SelectableObjects) {
  const { ui, session, shell, selection, opened } = app

  function openSelectByColorDialog() {
    if (!opened.requireOpenModel()) return
    // Members without a known colour give an empty string and are passed over, so white is the
    // start value only when no selected member has one.
    const shown = [...session.opened.selectedMembers].map(objectDisplayColor).find((color) => color !== '')
    ui.selectByColorValue.value = shown ?? '#ffffff'
    ui.selectByColorToleranceValue.textContent = `${ui.selectByColorTolerance.value}%`
    setDialogShown(true)
    ui.selectByColorValue.focus()
  }

  function closeSelectByColorDialog({ restoreFocus = false }: { restoreFocus?: boolean } = {}) {
    setDialogShown(false)
    if (restoreFocus) focusOpener(ui.selectByColorTool)
  }

  function setDialogShown(shown: boolean) {
    setShown(ui.selectByColorDialog, shown)
    ui.selectByColorDialog.setAttribute('aria-hidden', String(!shown))
  }

  function selectByColor(event: Event) {
    event.preventDefault()
    if (!session.opened.currentModel) return
    const color = ui.selectByColorValue.value
    const { items, skippedLocked } = gatherItemsOfColor(color)
    closeSelectByColorDialog()
    const skipped = skippedLocked > 0 ? `；跳过 ${skippedLocked} 个锁定项` : ''
    // Without a match the current selection and any pending command stay as they were.
    if (items.length === 0) {
      shell.showToast(`没有找到匹配 ${color.toUpperCase()} 的可选物件${skipped}`)
      return
    }
    selection.selectItems(items, 'color')
    shell.vibrate(18)
    shell.showToast(`已按颜色选取 ${selection.selectedObjectCount()} 个物件${skipped}`)
    selection.finishPendingCommand()
  }

  function gatherItemsOfColor(color: string) {
    const tolerance = ui.selectByColorTolerance.value
    const includeHidden = ui.selectByColorIncludeHidden.checked
    const items: SelectionItem[] = []
    /** Every object of an item that was looked at, with whether that was locked: a block is judged once. */
    const judged = new Map<Object3D, boolean>()
    let skippedLocked = 0
    for (const object of session.opened.renderableObjects) {
      if (opened.isAnnotationObject(object)) continue
      // What was deleted or taken apart in the session is hidden as well, but gone for good.
      const isThere = includeHidden
        ? selection.isAttachedToModel(object) && !isReplaced(object)
        : isSeen(object)
      if (!isThere || !colorWithinTolerance(objectDisplayColor(object), color, tolerance)) continue
      if (opened.isEffectivelyLocked(object)) {
        skippedLocked++
        continue
      }
      // Several matching parts of one block yield one item. Three matching panels of a block with
      // a locked fourth part push nothing: the first panel stores the verdict, the other two reuse
      // it, and each adds one to the skipped count, so 3 is reported.
      if (!judged.has(object)) {
        const item = includeHidden ? selection.resolveWhole(object) : selection.resolveSelectionItem(object)
        if (!item) continue
        const locked = [...item.roots, ...item.members].some(opened.isEffectivelyLocked)
        // The object is entered itself too, since its verdict is read right below even if the
        // item's members should not list it.
        for (const member of [object, ...item.members]) judged.set(member, locked)
        if (!locked) items.push(item)
      }
      if (judged.get(object)) skippedLocked++
    }
    return { items, skippedLocked }
  }

  /** "#" and six digits in lower case; empty when unknown. The session's colours come first, then the file's. */
  function objectDisplayColor(object: Object3D): string {
    const { tavikObjectColorOverride, attributes, tavikBaseMaterial } = dataOf(object)
    const layerIndex = opened.colorLayerOf(object)
    // The first candidate that is a six-digit colour wins; the others fall through. The base
    // material goes before the current one because highlighting a selected mesh replaces its
    // material.
    const color = [
      tavikObjectColorOverride,
      session.opened.layerSessionColors.get(layerIndex),
      colorRecordToHex(attributes?.drawColor, ''),
      colorRecordToHex(opened.modelLayers()[layerIndex]?.color, ''),
      materialColor(tavikBaseMaterial ?? (object as Mesh).material),
    ].find(isSixDigitColor)
    return color?.toLowerCase() ?? ''
  }

  return { openSelectByColorDialog, closeSelectByColorDialog, selectByColor } satisfies Module
}

function materialColor(slot: Material | Material[] | undefined): string | undefined {
  // A slot holds one material, a list or nothing; flattening treats them alike. Without a coloured
  // material the result is undefined, which the search above skips.
  const colored = [slot].flat().find((material) => material && 'color' in material)
  return colored && `#${(colored as unknown as { color: { getHexString(): string } }).color.getHexString()}`
}
