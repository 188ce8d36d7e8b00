import type { App } from '../app.ts'

/** The panel of the section plane and its commands. */
export function createSectionPanel(_app: App) {
  return {
    openSectionPlaneFeature() {},
    openSectionPanel() {},
    closeSectionPanel() {},
    syncSectionPanel() {},
    applySectionPanelInputs() {},
    toggleSectionPlane() {},
    recenterSectionPlane() {},
    previewSectionDepth() {},
    resetSectionPlane() {},
    deleteSectionPlane: () => false,
  }
}
