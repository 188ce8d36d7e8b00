import type { App } from '../../src/app.ts'
import { hearNotices as hearDisplay } from '../../src/display/heard_notices.ts'
import { hearNotices as hearField } from '../../src/field/heard_notices.ts'
import { hearNotices as hearLayerTools } from '../../src/layer_tools/heard_notices.ts'
import { hearNotices as hearMarkList } from '../../src/mark_list/heard_notices.ts'
import { hearNotices as hearMarkupTools } from '../../src/markup_tools/heard_notices.ts'
import { hearNotices as hearMeasure } from '../../src/measure/heard_notices.ts'
import { hearNotices as hearNavigation } from '../../src/navigation/heard_notices.ts'
import { hearNotices as hearOpening } from '../../src/opening/heard_notices.ts'
import { hearNotices as hearPageControls } from '../../src/page_controls/heard_notices.ts'
import { hearNotices as hearPlaneTools } from '../../src/plane_tools/heard_notices.ts'
import { hearNotices as hearSavedViews } from '../../src/saved_views/heard_notices.ts'
import { hearNotices as hearSelection } from '../../src/selection/heard_notices.ts'
import { hearNotices as hearSessionEdit } from '../../src/session_edit/heard_notices.ts'

/** From the ground up, as the app is put together. */
const floors = [
  hearDisplay,
  hearNavigation,
  hearMarkList,
  hearSelection,
  hearMeasure,
  hearMarkupTools,
  hearSessionEdit,
  hearPlaneTools,
  hearLayerTools,
  hearSavedViews,
  hearField,
  hearOpening,
  hearPageControls,
]

/** Lets the folders of an app without a page hear what happens, which then shows in the services that they call. */
export function hearAllNotices(app: App) {
  for (const hearNotices of floors) hearNotices(app)
}
