/*
 * Puts the mark list together from its modules, and ties it to navigation and to the notices. The
 * modules share their state through the session; the tests added with countAsGone are kept here.
 */
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import { followsTheModel } from '../base/markup/markup_record.ts'
import type { App } from './app.ts'
import { createBindings } from './bindings.ts'
import { hearNotices } from './heard_notices.ts'
import { createMarkupList } from './markup_list.ts'
import { createMarkupPlaces } from './markup_places.ts'
import { createMarkupSelection } from './markup_selection.ts'
import { bindingObjectKey } from './object_keys.ts'
import type { MarkListParts } from './parts.ts'

/** The marks over the model: which there are, and which are selected. */
export function createMarkList(app: App): MarkListParts {
  const bindings = createBindings(app)
  const { bindPointToObject, bindingWorldPoint } = bindings
  // A mark that follows the model doesn't count here, only one that is fixed in this very view.
  app.navigation.leaveWhileDrawnOver((quadView) =>
    app.session.markList.markupRecords.some(
      (markup) => !followsTheModel(markup) && (markup.screenQuadView ?? '') === quadView,
    ),
  )
  hearNotices(app)
  const goneFor: ((markup: MarkupRecord) => boolean)[] = []
  return {
    ...createMarkupList(app),
    ...createMarkupSelection(app),
    bindings,
    places: createMarkupPlaces(app),
    bindPointToObject,
    bindingWorldPoint,
    bindingObjectKey,
    countAsGone: (isGone) => void goneFor.push(isGone),
    // Goes through goneFor at each call, so a test that is added later counts for older markups
    // too.
    isMarkupOnRemovedObject: (markup) =>
      bindings.isMarkupOnRemovedObject(markup) || goneFor.some((isGone) => isGone(markup)),
  }
}
