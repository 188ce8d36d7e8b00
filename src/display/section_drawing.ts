import type { App } from '../app.ts'

/** Makes a new section plane: the choice of its direction, then two corners of its frame. */
export function createSectionDrawing(_app: App) {
  return {
    openSectionPlaneCreateDialog() {},
    closeSectionPlaneCreateDialog() {},
    startSectionPlaneDrawing() {},
    handleSectionDrawTap: () => false,
    showSectionDrawingPrompt() {},
    cancelSectionPlaneDrawing: () => false,
  }
}
