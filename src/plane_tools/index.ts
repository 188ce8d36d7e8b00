import type { App } from './app.ts'
import { hearNotices } from './heard_notices.ts'
import type { PlaneToolsParts } from './parts.ts'
import { createSectionDrawing } from './section_drawing.ts'
import { createSectionPanel } from './section_panel.ts'
import { createWorkplane } from './workplane.ts'

/** How the user makes and changes the section plane and the workplane. */
export function createPlaneTools(app: App): PlaneToolsParts {
  hearNotices(app)
  return {
    ...createSectionDrawing(app, app.display.sectionScene),
    ...createSectionPanel(app, app.display.sectionCaps, app.display.sectionScene),
    ...createWorkplane(app),
  }
}
