import type { Object3D } from 'three'
import type { SurfaceLogicalGroup } from '../../base/model/selection_item.ts'

/**
 * Surfaces that the user joined: they are selected and moved as one, while each keeps its own geometry. The program cannot
 * sew surfaces together.
 */
export function createSurfaceGroups() {
  const groupOfRoot = new Map<Object3D, SurfaceLogicalGroup>()
  let nextNumber = 1

  /** The group that the surface was joined into. */
  function logicalGroupFrom(root: Object3D): SurfaceLogicalGroup | null {
    return groupOfRoot.get(root) ?? null
  }

  /** Null when one of the surfaces belongs to another group. */
  function createLogicalGroup(roots: readonly Object3D[]): SurfaceLogicalGroup | null {
    if (roots.some((root) => groupOfRoot.has(root))) return null
    const group = { id: `surface-logical-group-${nextNumber++}`, roots }
    for (const root of roots) groupOfRoot.set(root, group)
    return group
  }

  /** Dissolves every group that one of the surfaces belongs to; false when there was none. */
  function dissolveLogicalGroupsOf(surfaces: readonly Object3D[]): boolean {
    const groups = new Set(surfaces.flatMap((surface) => groupOfRoot.get(surface) ?? []))
    for (const { roots } of groups) for (const root of roots) groupOfRoot.delete(root)
    return groups.size > 0
  }

  const isChanged = (isThere: (object: Object3D) => boolean) => [...groupOfRoot.keys()].some(isThere)

  function reset() {
    groupOfRoot.clear()
    nextNumber = 1
  }

  return { logicalGroupFrom, createLogicalGroup, dissolveLogicalGroupsOf, isChanged, reset }
}

export type SurfaceGroups = ReturnType<typeof createSurfaceGroups>
