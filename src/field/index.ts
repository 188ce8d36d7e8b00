/*
 * Assembles the field tools of an app into one flat object, first making the pieces that several
 * of them need, so that the site issues and the site screenshot read the same marked views.
 */
import type { App } from './app.ts'
import { hearNotices } from './heard_notices.ts'
import { createMarksDeletion } from './issues/marks_deletion.ts'
import { createSiteIssues } from './issues/site_issues.ts'
import { createCaptureDialog } from './output/capture_dialog.ts'
import { createCaptureSave } from './output/capture_save.ts'
import { createScreenshotPanel } from './output/screenshot_panel.ts'
import { createSiteScreenshot } from './output/site_screenshot.ts'
import { createTiledCapture } from './output/tiled_capture.ts'
import type { FieldParts } from './parts.ts'
import { createFieldPanel } from './search/field_panel.ts'
import { createTextFindReplaceDialog } from './search/text_find_replace.ts'

export function createField(app: App): FieldParts {
  const markedViews = app.markupTools.markedViews
  const { makeSiteScreenshot, siteScreenshotTitle } = createSiteScreenshot(app, markedViews)
  // The dialog and the saving get the same instance, so both refer to one capture.
  const tiledCapture = createTiledCapture(app)
  hearNotices(app)
  // Should two parts return the same name, the later one replaces the earlier.
  return {
    ...createFieldPanel(app),
    ...createMarksDeletion(app),
    ...createTextFindReplaceDialog(app),
    ...createSiteIssues(app, markedViews),
    ...createScreenshotPanel(app, makeSiteScreenshot),
    ...createCaptureDialog(app, tiledCapture),
    ...createCaptureSave(app, tiledCapture, siteScreenshotTitle),
  }
}
