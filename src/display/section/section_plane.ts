/*
 * Keeps the placed plane's handle, settings and selection in the shared display state. Only the
 * depth preview asks for a refresh itself; after placing or changing the plane, the caller has to
 * see to it that the cut follows.
 */
import type { SectionSnapshot } from '../../base/view/section_snapshot.ts'
import type { App, Module } from '../app.ts'
import { initialSectionPlaneState, normalizeSectionState } from '../core/section/section_geometry.ts'
import type { SectionPlaneState } from '../records.ts'
import type { SectionCaps } from './section_caps.ts'
import type { SectionClipping } from './section_clipping.ts'

/** The plane that the user placed, and how it cuts. */
export function createSectionPlane(
  { session, display, notices }: App,
  { clearSectionCaps }: SectionCaps,
  { cancelSectionRefresh, restoreSectionMaterials }: SectionClipping,
) {
  const state = session.display

  function placeSectionPlane(
    { position, quaternion, scale }: Pick<SectionSnapshot, 'position' | 'quaternion' | 'scale'>,
    settings: object,
  ) {
    const { sectionPlaneHandle: handle } = state
    handle.position.fromArray(position)
    handle.quaternion.fromArray(quaternion).normalize()
    handle.scale.fromArray(scale)
    handle.updateMatrixWorld()
    // Unlike in a change, the settings are not merged with the former ones, so nothing of the
    // plane before is carried over from here.
    state.sectionPlaneState = normalizeSectionState(settings)
    state.sectionPlanePlaced = true
  }

  function changeSectionPlane(changes: Partial<SectionPlaneState>) {
    state.sectionPlaneState = normalizeSectionState({ ...state.sectionPlaneState, ...changes })
  }

  function previewSectionDepth(depthMillimeters: number) {
    // Written straight into the present state, without normalizing, so the caller has to pass a
    // usable depth.
    state.sectionPlaneState.depthMillimeters = depthMillimeters
    display.scheduleSectionRefresh()
  }

  function setSectionPlaneSelected(selected: boolean) {
    if (state.sectionPlaneSelected === selected) return
    state.sectionPlaneSelected = selected
    notices.tell('sectionPlaneSelected')
  }

  function removeSectionPlane() {
    // This comes first, since a refresh still waiting for its frame would apply the clipping again
    // after the removal.
    cancelSectionRefresh()
    restoreSectionMaterials()
    // Restoring the materials only hides the caps; their geometries are released here.
    clearSectionCaps()
    // Emptied in place, because the clipping works on this same list when the next plane is
    // placed.
    state.sectionClippingPlanes.length = 0
    state.sectionPlaneState = initialSectionPlaneState()
    state.sectionPlanePlaced = false
    state.sectionPlaneSelected = false
  }

  return {
    placeSectionPlane,
    changeSectionPlane,
    previewSectionDepth,
    setSectionPlaneSelected,
    removeSectionPlane,
  } satisfies Module
}
