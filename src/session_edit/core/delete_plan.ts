import type { Object3D } from 'three'

/** What a session delete takes away: the selected roots, and the roots with everything that belongs to them. */
export interface DeletePlan {
  readonly roots: readonly Object3D[]
  readonly targets: readonly Object3D[]
  /** One locked object refuses the whole delete. */
  readonly lockedCount: number
}

/** The model itself is never part of the plan. */
export function planSessionDelete(
  items: readonly { readonly roots: readonly Object3D[]; readonly members: readonly Object3D[] }[],
  model: Object3D | null,
  isLocked: (object: Object3D) => boolean,
): DeletePlan {
  const withoutModel = (objects: readonly Object3D[]) => [
    ...new Set(objects.filter((object) => object !== model)),
  ]
  const roots = withoutModel(items.flatMap((item) => item.roots))
  const targets = withoutModel(items.flatMap((item) => [...item.roots, ...item.members]))
  return { roots, targets, lockedCount: targets.filter(isLocked).length }
}

export function canDelete({ roots, lockedCount }: DeletePlan): boolean {
  return roots.length > 0 && lockedCount === 0
}
