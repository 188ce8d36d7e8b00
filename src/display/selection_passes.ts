import type { Object3D } from 'three'
import { cameraPose } from '../base/view/camera_math.ts'
import type { App } from './app.ts'
import { membershipOf } from './core/family_members.ts'

/**
 * A selection change usually alters the look of a few objects. While it runs, the first highlight pass covers only those,
 * and the first visibility pass is left out when the camera stood still.
 */
export function createSelectionPasses({ session, loading, display, selection }: App) {
  const state = session.display
  /** The selection changes whose first highlight pass has run, and whether it covered only what changed. */
  const highlighted = new WeakMap<object, 'whole' | 'changed'>()
  /** Those whose first visibility pass has run. */
  const shown = new WeakSet<object>()

  function fastHighlightPass() {
    const transition = session.selection.selectionTransition
    if (!transition || highlighted.has(transition)) {
      display.applyHighlightMaterials()
      return
    }
    highlighted.set(transition, 'whole')
    if (!selection.canRefreshChangedMembersOnly(transition)) {
      display.applyHighlightMaterials()
      return
    }
    const { selectedMembers } = session.selection
    const isSelected = membershipOf(selectedMembers)
    const letGo = transition.previous.filter((member) => !isSelected(member))
    const changed = [...selectedMembers, ...letGo]
    display.restyle(changed, () => {
      restrictMaterialPass(changed, () => display.applyHighlightMaterials({ letGo }))
    })
    highlighted.set(transition, 'changed')
  }

  function fastVisibilityPass(objects?: readonly Object3D[]) {
    const transition = session.selection.selectionTransition
    if (!transition || shown.has(transition)) {
      recomputeVisibility(objects)
      return
    }
    shown.add(transition)
    const unchanged =
      highlighted.get(transition) === 'changed' &&
      selection.canRefreshChangedMembersOnly(transition) &&
      transition.camera === session.navigation.activeCamera &&
      cameraPose(session.navigation.activeCamera).every((part, index) => part === transition.pose[index])
    if (!unchanged) {
      recomputeVisibility()
      return
    }
    loading.scheduleAnnotationLodUpdate(true)
  }

  function recomputeVisibility(objects?: readonly Object3D[]) {
    loading.applyObjectVisibility(objects)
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

  function isModelCut(): boolean {
    const { sectionPlaneState, sectionMaterialStates, sectionOriginalMaterials } = state
    return sectionPlaneState.enabled || sectionMaterialStates.size > 0 || sectionOriginalMaterials.size > 0
  }

  function runPassFor(objects: readonly Object3D[], pass: () => void) {
    if (isModelCut()) pass()
    else restrictMaterialPass(objects, pass)
  }

  return { fastHighlightPass, fastVisibilityPass, restrictMaterialPass, isModelCut, runPassFor }
}
