import type { Object3D } from 'three'
import { resolveColorSource } from '../../base/model/color_sources.ts'
import type { ColorRecord } from '../../base/model/decoded_objects.ts'
import { dataOf, isEdgeOverlay } from '../../base/model/object_data.ts'
import { isBlockInstance } from '../../base/model/object_kinds.ts'
import { outermostObjects } from '../../base/model/outermost_objects.ts'
import type { AttributeChange, AttributeRecord } from './attribute_records.ts'
import { isSameColor } from './same_values.ts'

export type LayerRefusal =
  'no-selection' | 'invalid-layer' | 'nested-owner' | 'locked-or-deleted-selection' | 'invalid-selection'

/** What putting objects on another layer does to their attributes, and to those of the parts that follow them. */
export type LayerPlan =
  | {
      readonly ok: true
      readonly roots: readonly Object3D[]
      readonly changes: readonly AttributeChange[]
      /** False when all objects are on that layer already. */
      readonly changesLayer: boolean
    }
  | { readonly ok: false; readonly reason: LayerRefusal }

export interface LayerPlanOptions {
  readonly model: Object3D | null
  /** Null when the layer is gone. */
  readonly target: { readonly index: number; readonly color: ColorRecord | undefined } | null
  /** Inside the model and not removed. */
  isAttached(object: Object3D): boolean
  isLocked(object: Object3D): boolean
  /** False for a part of a block that is selected as a whole. */
  isOnItsOwn(object: Object3D): boolean
}

export function planLayerAssignment(selected: readonly Object3D[], options: LayerPlanOptions): LayerPlan {
  const { model, target, isAttached, isOnItsOwn } = options
  if (!model || !target) return refused('invalid-layer')
  const roots = outermostObjects(selected, model)
  if (roots.length === 0) return refused('no-selection')
  if (!roots.every((root) => root !== model && isAttached(root))) return refused('invalid-selection')
  if (roots.some((root) => hasOwner(root, model, isOnItsOwn(root)))) return refused('nested-owner')

  const walk: Walk = { options, target, changes: [], blocked: false }
  for (const root of roots) visit(root, root, true, null, walk)
  const { changes, blocked } = walk
  if (blocked) return refused('locked-or-deleted-selection')
  const changesLayer = changes.some(({ before, after }) => before?.layerIndex !== after?.layerIndex)
  return { ok: true, roots, changes, changesLayer }
}

function refused(reason: LayerRefusal): LayerPlan {
  return { ok: false, reason }
}

/** A part of something that has a layer of its own is never put on another one alone. */
function hasOwner(root: Object3D, model: Object3D, isOnItsOwn: boolean): boolean {
  for (let node = root.parent; node && node !== model; node = node.parent) {
    if (isBlockInstance(node) ? !isOnItsOwn : Number.isInteger(dataOf(node).attributes?.layerIndex))
      return true
  }
  return false
}

interface Walk {
  readonly options: LayerPlanOptions
  readonly target: NonNullable<LayerPlanOptions['target']>
  readonly changes: AttributeChange[]
  /** Something is locked or removed. */
  blocked: boolean
}

/**
 * `follows`: the object above is drawn as one thing with its root. What lies in a block keeps its layer, but may take its
 * colour from above.
 */
function visit(node: Object3D, root: Object3D, follows: boolean, colorAbove: ColorRecord | null, walk: Walk) {
  if (isEdgeOverlay(node)) return
  const { options, target, changes } = walk
  walk.blocked ||= options.isLocked(node) || !options.isAttached(node)
  const before = dataOf(node).attributes
  const owned = node === root || (follows && !isBlockInstance(node) && isPartOf(node, root))
  const colorSource = resolveColorSource(before)
  const takenColor = colorSource === 'parent' ? colorAbove : colorSource === 'layer' && owned && target.color
  const changesLayer = owned && before?.layerIndex !== target.index
  const changesColor = takenColor && !isSameColor(takenColor, before?.drawColor)

  let after = before
  if (changesLayer || changesColor) {
    const layerIndex = changesLayer ? target.index : before?.layerIndex
    const drawColor = changesColor ? takenColor : before?.drawColor
    after = { ...before, layerIndex, drawColor } as AttributeRecord
    changes.push({ object: node, before, after })
  }
  const colorBelow = after?.drawColor ?? colorAbove
  const follow = owned && !isBlockInstance(node)
  for (const child of node.children) visit(child, root, follow, colorBelow, walk)
}

/** The lines and the label of a dimension share its record or carry its id. */
function isPartOf(node: Object3D, root: Object3D): boolean {
  const { attributes, objectType } = dataOf(node)
  const own = dataOf(root).attributes
  if (!attributes) return !objectType
  return attributes === own || attributes.id === own?.id
}
