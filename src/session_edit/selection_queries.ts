import type { Object3D } from 'three'
import type { App, Module } from './app.ts'
import type { TransformTargets } from './records.ts'
import type { SessionStructure } from './structure/session_structure.ts'

/** What the edit commands ask about the selection. */
export function createSelectionQueries(
  { session, opened, selection }: App,
  { faceExplosions, curveExplosions }: SessionStructure,
) {
  function isLockedForEdit(object: Object3D): boolean {
    return (
      opened.isEffectivelyLocked(object) ||
      opened.collectDrawableObjects(object).some(opened.isEffectivelyLocked)
    )
  }

  const canGroup = (object: Object3D) => object !== session.opened.currentModel && !isLockedForEdit(object)

  /** No block makes one thing of the object and others: it is selected and edited by itself. */
  function isOnItsOwn(object: Object3D): boolean {
    const block = opened.componentBlockOf(object)
    return block === null || block === object
  }

  const explosionOf = (object: Object3D) =>
    faceExplosions.explosionOf(object) ?? curveExplosions.explosionOf(object)

  /** The parts of an object that came apart; none for a whole one. */
  const partsOf = (object: Object3D): readonly Object3D[] => explosionOf(object)?.parts ?? []

  /** The objects, also those that came apart, with their parts. */
  const withParts = (objects: readonly Object3D[]) =>
    objects.flatMap((object) => [object, ...partsOf(object)])

  /** The objects, and what stands beside them for those that came apart: it comes and goes with them. */
  const withStandIns = (objects: readonly Object3D[]) =>
    objects.flatMap((object) => {
      const explosion = explosionOf(object)
      return explosion ? [object, explosion.group] : [object]
    })

  /** An object that came apart is hidden; its parts are what the user sees of it. */
  function shownInsteadOf(objects: readonly Object3D[]): Object3D[] {
    return objects.flatMap((object) => explosionOf(object)?.parts ?? object)
  }

  function transformTargets(): TransformTargets {
    const { sectionPlanePlaced, sectionPlaneSelected, sectionPlaneState, sectionPlaneHandle } =
      session.display
    if (sectionPlanePlaced && sectionPlaneSelected && sectionPlaneState.viewportEnabled) {
      return { ok: true, roots: [sectionPlaneHandle], sectionPlane: true }
    }
    const roots = selection.transformableRoots()
    return roots.length > 0
      ? { ok: true, roots, sectionPlane: false }
      : { ok: false, reason: 'empty-selection', roots }
  }

  return {
    canGroup,
    transformTargets,
    isOnItsOwn,
    explosionOf,
    partsOf,
    withParts,
    withStandIns,
    shownInsteadOf,
  } satisfies Module
}

export type SelectionQueries = ReturnType<typeof createSelectionQueries>

/** What would be moved now is still what was meant. */
export function areSameRoots(one: readonly Object3D[], other: readonly Object3D[]): boolean {
  return one.length === other.length && one.every((root, index) => root === other[index])
}
