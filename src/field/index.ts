import type { App } from '../app.ts'
import { markupFontSizePx } from '../measure/core/size_scale.ts'
import { createSiteIssues } from './issues/site_issues.ts'
import { createMarkups } from './markup/index.ts'
import { createScreenshotPanel } from './output/screenshot_panel.ts'
import { createSiteScreenshot } from './output/site_screenshot.ts'
import { createFieldPanel } from './search/field_panel.ts'
import type { FieldServices } from './services.ts'

export function createField(app: App): FieldServices {
  const { makeSiteScreenshot } = createSiteScreenshot(app)
  return {
    ...createMarkups(app),
    createTextFindReplace() {},
    markupFontSizePx,
    safeAreaInsetPx,
    ...createFieldPanel(app),
    openTextFindReplace() {},
    closeTextFindReplace() {},
    resetTextFindReplace() {},
    isTextFindReplaceOpen: () => false,
    ...createSiteIssues(app),
    ...createScreenshotPanel(app, makeSiteScreenshot),
    openCaptureDialog() {},
    closeCaptureDialog() {},
    applyCapturePreset() {},
    updateCaptureSize: () => ({ ok: false }),
    refreshCapturePreview() {},
    readCaptureSettings: () => ({
      width: '',
      height: '',
      multiplier: '',
      grid: false,
      worldAxes: false,
      planeAxes: false,
      transparent: false,
    }),
    activeCaptureSession: () => null,
    saveHighResolutionCapture: async () => {},
  }
}

/** The page's style sheet keeps the display's cut-outs as lengths in pixels. */
function safeAreaInsetPx(side: 'left' | 'right' | 'top' | 'bottom'): number {
  const length = getComputedStyle(document.documentElement).getPropertyValue(`--tavik-safe-${side}`)
  return Math.max(0, Number.parseFloat(length) || 0)
}
