/*
 * Every method here leaves the model as it is, and `isKeptBySection` answers true for whatever it
 * is asked.
 */
import type { App } from '../app.ts'

/** Cuts the model with the section plane. */
export function createSectionClipping(_app: App) {
  return {
    createSectionObjects() {},
    resetSectionPlaneHandle() {},
    applySectionClipping() {},
    restoreSectionMaterials() {},
    scheduleSectionRefresh() {},
    scheduleSectionCapRebuild() {},
    updateSectionPlaneMarker() {},
    isKeptBySection: () => true,
  }
}
