import type { App } from './app.ts'
import { createForgetModel } from './forget_model.ts'
import { createSiteIssues } from './issues/site_issues.ts'
import { createMarkups } from './markup/index.ts'
import { createMarkedViews } from './markup/marked_views.ts'
import { createCaptureDialog } from './output/capture_dialog.ts'
import { createCaptureSave } from './output/capture_save.ts'
import { createScreenshotPanel } from './output/screenshot_panel.ts'
import { createSiteScreenshot } from './output/site_screenshot.ts'
import { createTiledCapture } from './output/tiled_capture.ts'
import { createFieldPanel } from './search/field_panel.ts'
import { createTextFindReplaceDialog } from './search/text_find_replace.ts'
import type { FieldServices } from './services.ts'

export function createField(app: App): FieldServices {
  const markedViews = createMarkedViews(app)
  const { makeSiteScreenshot, siteScreenshotTitle } = createSiteScreenshot(app, markedViews)
  const tiledCapture = createTiledCapture(app)
  const { resetTextFindReplace, ...textFindReplace } = createTextFindReplaceDialog(app)
  return {
    ...createForgetModel(app, resetTextFindReplace),
    ...createMarkups(app),
    copyMarkupsWithView: markedViews.copyMarkupsWithView,
    safeAreaInsetPx,
    ...createFieldPanel(app),
    ...textFindReplace,
    ...createSiteIssues(app, markedViews),
    ...createScreenshotPanel(app, makeSiteScreenshot),
    ...createCaptureDialog(app, tiledCapture),
    ...createCaptureSave(app, tiledCapture, siteScreenshotTitle),
  }
}

/** The page's style sheet keeps the display's cut-outs as lengths in pixels. */
function safeAreaInsetPx(side: 'left' | 'right' | 'top' | 'bottom'): number {
  const length = getComputedStyle(document.documentElement).getPropertyValue(`--tavik-safe-${side}`)
  return Math.max(0, Number.parseFloat(length) || 0)
}
