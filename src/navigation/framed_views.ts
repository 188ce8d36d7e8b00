import type { ViewKey, ViewportKey } from '../base/view/view_keys.ts'
import { isShown } from '../page/elements/element_state.ts'
import { cameraOf, controlsOf } from '../views/view_cameras.ts'
import type { App, Module } from './app.ts'
import { isSameSight, type Sight, sightOf } from './core/view_sight.ts'
import type { Uncovering } from './uncovering.ts'

interface Framing {
  readonly sight: Sight
  readonly show: () => void
  /** It takes the middle of the view once the panel closes. */
  readonly awaitsRoom: boolean
}

/**
 * A view that was brought to something fits it anew when the phone is turned or a panel gives its room back, for as long as nobody
 * has moved the view.
 */
export function createFramedViews(
  { ui, session, display }: App,
  { isFocusUncovered, coverFocus }: Uncovering,
) {
  const state = session.views
  const framings = new Map<ViewportKey, Framing>()

  const sidePanels = () => [ui.layersPanel, ui.fieldPanel, ui.settingsPanel]
  const isPanelOpen = () =>
    isShown(ui.sectionClippingPanel) || sidePanels().some((panel) => panel.classList.contains('open'))

  const sightIn = (view: ViewportKey): Sight => sightOf(cameraOf(state, view), controlsOf(state, view).target)

  /** `show` brings the view to the same again. */
  function noteFraming(view: ViewportKey, show: () => void) {
    framings.set(view, { sight: sightIn(view), show, awaitsRoom: false })
  }

  /** What is looked for in a panel stays where it was found: marks on the screen may point there. An opened model goes to the middle. */
  function awaitRoom() {
    const framing = framings.get('single')
    if (framing) framings.set('single', { ...framing, sight: sightIn('single'), awaitsRoom: isPanelOpen() })
  }

  const framingOf = (view: ViewportKey) => framings.get(view)

  let isDrawnOver: (quadView: ViewKey | '') => boolean = () => false

  /** What was drawn on the screen would no longer point at the same. */
  function isAsFramed(view: ViewportKey): boolean {
    const framing = framings.get(view)
    const quadView = view === 'single' ? '' : view
    return framing !== undefined && !isDrawnOver(quadView) && isSameSight(framing.sight, sightIn(view))
  }

  function fitAgain(view: ViewportKey) {
    const { show } = framings.get(view)!
    const wasUncovered = isFocusUncovered(view)
    const scale = session.display.workingBounds.clone()
    show()
    display.setWorkingBounds(scale)
    if (!wasUncovered) coverFocus(view)
    noteFraming(view, show)
    if (view === 'single') awaitRoom()
  }

  return {
    leaveWhileDrawnOver: (check: typeof isDrawnOver) => {
      isDrawnOver = check
    },
    noteFraming,
    awaitRoom,
    framingOf,
    isAsFramed,
    fitAgain,
    isPanelOpen,
  } satisfies Module
}

export type FramedViews = ReturnType<typeof createFramedViews>
