import type { Object3D } from 'three'
import { cameraPose } from '../base/view/camera_math.ts'
import type { App, Module } from './app.ts'
import { membershipOf } from './core/family_members.ts'
import type { SelectionTransition } from './records.ts'

/**
 * A selection change usually alters the look of a few objects. While it runs, the first highlight pass covers only those,
 * and the first visibility pass is left out when the camera stood still.
 */
export function createSelectionPasses({ session, notices, display, opened }: App) {
  const state = session.display
  /** The selection changes whose first highlight pass has run, and whether it covered only what changed. */
  const highlighted = new WeakMap<object, 'whole' | 'changed'>()
  /** Those whose first visibility pass has run. */
  const shown = new WeakSet<object>()

  /** Members among which there is no annotation: each change asks about the former and the new ones, and asks twice. */
  const plainMembers = new WeakSet<Iterable<Object3D>>()

  function runSelectionTransition<T>(change: () => T): T {
    const outer = state.selectionTransition
    const camera = session.views.activeCamera
    state.selectionTransition = {
      model: session.opened.currentModel,
      mode: session.opened.isolationMode,
      previous: presentMembers(),
      camera,
      pose: cameraPose(camera),
    }
    try {
      return change()
    } finally {
      state.selectionTransition = outer
    }
  }

  /** Undo may have taken some of them out of the scene: how they look is nothing to anybody. */
  function presentMembers(): Object3D[] {
    const { currentModel } = session.opened
    const present = [...session.opened.selectedMembers].filter((member) =>
      opened.isDescendantOf(member, currentModel),
    )
    if (plainMembers.has(session.opened.selectedMembers)) plainMembers.add(present)
    return present
  }

  function canRefreshChangedMembersOnly(transition: SelectionTransition | null): boolean {
    return (
      transition !== null &&
      transition.model === session.opened.currentModel &&
      transition.mode === 'normal' &&
      session.opened.isolationMode === 'normal' &&
      !session.views.quadViewActive &&
      !state.sectionPlaneSelected &&
      !isModelCut() &&
      !hasAnnotation(transition.previous) &&
      !hasAnnotation(session.opened.selectedMembers)
    )
  }

  function hasAnnotation(objects: Iterable<Object3D>): boolean {
    if (session.opened.logicalAnnotations.length === 0 || plainMembers.has(objects)) return false
    for (const object of objects) if (opened.isAnnotationObject(object)) return true
    plainMembers.add(objects)
    return false
  }

  function fastHighlightPass() {
    const transition = session.display.selectionTransition
    if (!transition || highlighted.has(transition)) {
      display.applyHighlightMaterials()
      return
    }
    highlighted.set(transition, 'whole')
    if (!canRefreshChangedMembersOnly(transition)) {
      display.applyHighlightMaterials()
      return
    }
    const { selectedMembers } = session.opened
    const isSelected = membershipOf(selectedMembers)
    const letGo = transition.previous.filter((member) => !isSelected(member))
    const changed = [...selectedMembers, ...letGo]
    display.restyle(changed, () => {
      restrictMaterialPass(changed, () => display.applyHighlightMaterials({ letGo }))
    })
    highlighted.set(transition, 'changed')
  }

  function fastVisibilityPass(objects?: readonly Object3D[]) {
    const transition = session.display.selectionTransition
    if (!transition || shown.has(transition)) {
      recomputeVisibility(objects)
      return
    }
    shown.add(transition)
    const unchanged =
      highlighted.get(transition) === 'changed' &&
      canRefreshChangedMembersOnly(transition) &&
      transition.camera === session.views.activeCamera &&
      cameraPose(session.views.activeCamera).every((part, index) => part === transition.pose[index])
    if (!unchanged) {
      recomputeVisibility()
      return
    }
    display.scheduleAnnotationLodUpdate(true)
  }

  function recomputeVisibility(objects?: readonly Object3D[]) {
    opened.applyObjectVisibility(objects)
    // What is hidden now has no cut any more.
    if (state.sectionPlaneState.enabled) display.rebuildSectionCaps()
  }

  function restrictMaterialPass(affected: readonly Object3D[], pass: () => void) {
    const outer = state.objectsOfPass
    state.objectsOfPass = affected
    try {
      pass()
    } finally {
      state.objectsOfPass = outer
    }
  }

  function clearFilters(): boolean {
    const hadFilters = session.opened.filterTerms.length > 0
    opened.filterBy([])
    notices.tell('filtersCleared')
    if (hadFilters) display.runVisibilityPass()
    return hadFilters
  }

  function isModelCut(): boolean {
    const { sectionPlaneState, sectionMaterialStates, sectionOriginalMaterials } = state
    return sectionPlaneState.enabled || sectionMaterialStates.size > 0 || sectionOriginalMaterials.size > 0
  }

  function runPassFor(objects: readonly Object3D[], pass: () => void) {
    if (isModelCut()) pass()
    else restrictMaterialPass(objects, pass)
  }

  return {
    clearFilters,
    runSelectionTransition,
    fastHighlightPass,
    fastVisibilityPass,
    restrictMaterialPass,
    isModelCut,
    runPassFor,
  } satisfies Module
}
