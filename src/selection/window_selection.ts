/*
 * Turns a finished selection rectangle into selected items. The direction of the drag gives the
 * mode, and each selectable item is tested by the screen outline of all its members together. If
 * something is caught, it is selected, reported and offered to a command that waits; otherwise the
 * former selection stays and a toast tells why.
 */
import { type Object3D, Vector3 } from 'three'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { InteractionContext } from '../views/records.ts'
import type { App, Module } from './app.ts'
import { drawnBox } from './core/drawable_box.ts'
import {
  createScreenOutline,
  isTooSmall,
  rectBetween,
  rectPassesWindow,
  type ScreenRect,
  windowModeOf,
} from './core/window_geometry.ts'
import type { SelectableObjects } from './selectable_objects.ts'

/** A label counts as this far around its anchor. */
const labelMarginPx = 12

/** What a finished window selects. */
export function createWindowSelection(
  { session, shell, selection, opened, display }: App,
  { isSelectable, allowedPartsOf }: SelectableObjects,
) {
  const state = session.selection

  function finishWindowSelection() {
    const gesture = state.rectangleGesture
    // A rectangle with another purpose, such as zooming, is left in place and not ended here.
    if (gesture?.purpose !== 'select') return
    const { startX, startY, currentX, currentY, interactionContext } = gesture
    selection.endRectangleGesture()
    const window = rectBetween(startX, startY, currentX, currentY)
    if (isTooSmall(window)) {
      shell.showToast('框选范围太小，已取消')
      return
    }
    const mode = windowModeOf(startX, currentX)
    const isCaught = (objects: readonly Object3D[]) => {
      const rect = screenRectOfObjects(objects, interactionContext)
      // Null means that nothing of the item is drawn, so even a window over everything leaves it
      // out.
      return rect !== null && rectPassesWindow(window, rect, mode)
    }
    const items = selectableItems().filter(({ members }) => isCaught(members))
    if (items.length === 0) {
      shell.showToast(mode === 'contain' ? '框内没有被完整包含的对象' : '框选范围没有碰到可选对象')
      return
    }
    selection.selectItems(items, 'window')
    shell.showToast(
      `${mode === 'contain' ? '完整包含' : '碰到即选'}：已选 ${selection.selectedObjectCount()} 个对象`,
    )
    // After the selection has changed, since a waiting command counts what is selected now.
    // Without force, one that takes several objects only updates its guide.
    selection.finishPendingCommand()
  }

  function selectableItems(): SelectionItem[] {
    const items = new Map<unknown, SelectionItem>()
    /** What belongs to an item that was found: a block is resolved once, not for each of its members. */
    const known = new Set<Object3D>()
    for (const object of session.opened.renderableObjects) {
      if (known.has(object) || !isSelectable(object)) continue
      const item = selection.resolveSelectionItem(object)
      if (!item) continue
      for (const member of item.members) known.add(member)
      // Several objects may resolve to the same key; the first item found is kept, and the map
      // keeps the order of the renderable objects.
      if (!items.has(item.key)) items.set(item.key, item)
    }
    // Restricted last, when the items are whole; one item may give several parts or none.
    return [...items.values()].flatMap(allowedPartsOf)
  }

  function screenRectOfObjects(
    objects: readonly Object3D[],
    { camera, rect }: InteractionContext,
  ): ScreenRect | null {
    const outline = createScreenOutline(camera, rect.width, rect.height)
    for (const object of objects) {
      if (!opened.isDrawnNow(object)) continue
      if (kindFlags(object).isSprite) {
        // A sprite is measured by its anchor and a fixed margin in pixels, not by a box in the
        // model.
        outline.addPoint(object.getWorldPosition(new Vector3()), labelMarginPx)
      } else {
        const box = display.boxKeptBySection(object, drawnBox(object))
        // A member that the section removes entirely adds nothing, so the outline covers just what
        // is left to see.
        if (!box.isEmpty()) outline.addBox(box)
      }
    }
    return outline.result()
  }

  return { finishWindowSelection } satisfies Module
}
