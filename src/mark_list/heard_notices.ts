/*
 * Passes notices about reshaped, enlarged and returning views on to the mark list, whose methods
 * are looked up only when a notice comes.
 */
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ notices, markList }: App) {
  notices.hear('viewReshaped', (...shapes) => markList.moveMarkupsWithView(...shapes))
  notices.hear('viewEnlarged', (view, aspect) => markList.enlargeMarkups(view, aspect))
  notices.hear('fourViewsEntered', () => markList.returnEnlargedMarkups())
}
