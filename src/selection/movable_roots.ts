/*
 * Tells whether a selection is locked, which object locks it, and which roots can be moved. The
 * search for roots starts with the lock check, so one locked root or member empties the result for
 * the whole selection. It goes through a once-per-pass wrapper, while the lock questions are asked
 * anew within a pass cache.
 */
import type { Object3D } from 'three'
import { oncePerPass } from '../base/model/once_per_pass.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App, Module } from './app.ts'

/** What of the selection can be moved and edited: nothing as soon as any of it is locked. */
export function createMovableRoots({ session, opened }: App) {
  function selectionHasLocked(items: readonly SelectionItem[] = session.opened.selectionItems): boolean {
    const isLocked = opened.isEffectivelyLocked
    return opened.withPassCache(() =>
      items.some(({ roots, members }) => roots.some(isLocked) || members.some(isLocked)),
    )
  }

  function describeLocked(items: readonly SelectionItem[] = session.opened.selectionItems): string {
    const objects = items.flatMap(({ roots, members }) => [...roots, ...members])
    // Names the first locked object in item order, an item's roots before its members.
    const locked = opened.withPassCache(() => objects.find(opened.isEffectivelyLocked))
    if (!locked) return ''
    const layer = opened.layerIndicesOf(locked).find(opened.isLayerLocked)
    // Compared with undefined, as layer index 0 would count as false.
    const place = layer === undefined ? '' : `所在图层“${opened.layerDisplayName(layer)}”`
    return `“${opened.objectDisplayName(locked)}”${place}已锁定`
  }

  const rootsOfSelection = oncePerPass(
    () => session.opened.renderPassCache,
    () => session.opened.selectionItems,
    findTransformableRoots,
  )

  // Copied, so that a caller can change its array without touching the pass's shared result.
  const transformableRoots = (): Object3D[] => [...opened.withPassCache(rootsOfSelection)]

  function findTransformableRoots(items: readonly SelectionItem[]): Object3D[] {
    if (selectionHasLocked(items)) return []
    const { currentModel } = session.opened
    return opened.groups.outermostMutableRoots(
      items.flatMap(({ roots }) => roots),
      {
        stopAt: currentModel,
        canTransform: (object) => object !== currentModel && object !== session.display.gizmoPivot,
      },
    )
  }

  return { selectionHasLocked, describeLocked, transformableRoots } satisfies Module
}
