/*
 * Turns presses on the single view's title and on the titles in the four-view overlay into taps,
 * double taps and long presses. Each side has its own hold, which captures the pointer and times
 * the press, while the handlers here decide what the outcome means. The single title counts its
 * taps when the finger lifts and swallows the clicks, whereas the four titles leave taps to click
 * and dblclick. Guard times in session.pageControls keep the tail of one gesture from starting
 * another, also across the change from one view to four.
 */
import {
  doubleTapMs,
  inputTime,
  pointerDistance,
  quadTitleLongPressMs,
} from '../../base/interaction/pointer_samples.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'
import type { App, Module } from '../app.ts'
import { createTitleHold } from './title_hold.ts'

const singleLongPressMs = 550
/** Two taps that lie farther apart are no double tap; less than on the model, too. */
const doubleTapDistancePx = 24
/** After a gesture fired, the clicks that follow it say nothing. */
const clickGuardMs = 850
const hapticMs = 18

/**
 * The titles over the views. Single view: hold opens the quick settings, two taps open the four views. Four views: tap
 * activates, two taps maximise, hold opens that view's quick settings.
 */
export function createViewTitles({ ui, session, shell, navigation, pageControls }: App) {
  const state = session.pageControls

  // A hold knows one finger: beginning a new press on it drops the former one.
  const singleHold = createTitleHold(singleLongPressMs)
  const quadHold = createTitleHold(quadTitleLongPressMs)

  // Forgetting the first tap also silences its hint, because the waiting timer looks for that very
  // object.
  function cancelSingleTitleLongPress() {
    singleHold.end()
    state.lastSingleTitleTap = null
  }

  // The single view's title

  function startSingleTitlePress(event: PointerEvent) {
    // The second condition below keeps out further fingers and mouse buttons other than the main
    // one, whose number is 0.
    const isUsable = session.opened.currentModel && !session.views.quadViewActive
    if (!isUsable || !event.isPrimary || event.button) return
    event.preventDefault()
    event.stopPropagation()
    shell.endDoubleTap()
    singleHold.begin(event, ui.singleViewTitle, openSingleViewSettings)
  }

  // The hold has ended its press before this runs, so the lifting finger is no longer held and
  // counts as no tap.
  function openSingleViewSettings() {
    state.singleTitleClickGuardUntil = inputTime() + clickGuardMs
    state.lastSingleTitleTap = null
    pageControls.openQuadViewModePicker(session.views.singleViewPreset, { context: 'single' })
    shell.vibrate(hapticMs)
  }

  function moveSingleTitlePress(event: PointerEvent) {
    if (!singleHold.isHeldBy(event)) return
    event.preventDefault()
    event.stopPropagation()
    if (singleHold.hasMoved(event)) cancelSingleTitleLongPress()
  }

  function endSingleTitlePress(event: PointerEvent) {
    // Ending a hold releases the capture, which brings a lostpointercapture after the pointerup.
    // The hold is empty by then, so that event stops here and can't clear the tap just stored.
    if (!singleHold.isHeldBy(event)) return
    if (event.cancelable) event.preventDefault()
    event.stopPropagation()
    if (singleHold.finish(event)) handleSingleTitleTap(event)
    else state.lastSingleTitleTap = null
  }

  function handleSingleTitleTap({ clientX, clientY }: PointerEvent) {
    const now = inputTime()
    const model = session.opened.currentModel
    const isBlocked = now < state.singleTitleClickGuardUntil
    const first = state.lastSingleTitleTap
    // Cleared before the checks, so a blocked tap also breaks a pair, and after a double tap the
    // next one counts as a first.
    state.lastSingleTitleTap = null
    if (!model || session.views.quadViewActive || isBlocked) return

    const view = session.views.singleViewPreset
    // Both taps must have met the same model and view. Taps at x 100 and x 118 on one height are
    // 18 px apart and pair up; at x 130 the second becomes a new first tap.
    const isSecondTap =
      first !== null &&
      first.model === model &&
      first.view === view &&
      now - first.at <= doubleTapMs &&
      pointerDistance(first, { clientX, clientY }) <= doubleTapDistancePx
    if (!isSecondTap) {
      const tap = { at: now, x: clientX, y: clientY, model, view }
      state.lastSingleTitleTap = tap
      window.setTimeout(() => {
        // Nothing followed: whoever taps once finds out what the title is for.
        if (state.lastSingleTitleTap === tap) shell.showToast('长按切换视图和显示模式，双击打开四视窗', 4200)
      }, doubleTapMs)
      return
    }
    shell.endDoubleTap()
    state.singleTitleClickGuardUntil = now + clickGuardMs
    // The four titles need the guard too, as a late click of this tap may land on one of them.
    // With a second tap at 5000, both guards hold until 5850.
    state.quadTitleClickGuardUntil = now + clickGuardMs
    navigation.setQuadViewEnabled(true)
  }

  function ignoreSingleTitleClick(event: MouseEvent) {
    event.preventDefault()
    event.stopPropagation()
    if (event.type === 'click') shell.endDoubleTap()
  }

  // The titles of the four views

  function quadTitleAt(event: Event): { title: HTMLElement; view: ViewKey } | null {
    // The overlay hears presses beside the titles as well; those give null and are left alone.
    const title = (event.target as Element).closest<HTMLElement>('.quad-view-title')
    const view = title?.closest<HTMLElement>('[data-quad-view]')?.dataset['quadView'] as ViewKey | undefined
    return title && view ? { title, view } : null
  }

  function startQuadTitlePress(event: PointerEvent) {
    const found = quadTitleAt(event)
    if (!found || !event.isPrimary) return
    const { title, view } = found
    shell.endDoubleTap()
    event.preventDefault()
    state.quadTitleLongPressFired = false
    const first = session.navigation.lastQuadTitleClick
    // A first click that is too old must not pair with the one this press will bring.
    if (first && inputTime() - first.at > doubleTapMs) navigation.cancelQuadTitleClick()
    quadHold.begin(event, title, () => openQuadViewSettings(view))
  }

  function openQuadViewSettings(view: ViewKey) {
    // The flag covers a finger that rests longer than the guard: fired at 1000, the guard ends at
    // 1850, yet the click of a finger lifted at 2500 is still refused.
    state.quadTitleLongPressFired = true
    state.quadTitleClickGuardUntil = inputTime() + clickGuardMs
    navigation.cancelQuadTitleClick()
    pageControls.openQuadViewModePicker(view)
    shell.vibrate(hapticMs)
  }

  function moveQuadTitlePress(event: PointerEvent) {
    if (quadHold.isHeldBy(event) && quadHold.hasMoved(event)) quadHold.end()
  }

  function endQuadTitlePress(event: PointerEvent) {
    // Whether it was a tap doesn't matter here, since clickQuadTitle hears of that by itself.
    if (quadHold.isHeldBy(event)) quadHold.finish(event)
  }

  const isQuadTitleBlocked = () =>
    state.quadTitleLongPressFired || inputTime() < state.quadTitleClickGuardUntil

  /** The last one. A double click follows its second click at once, but does not tell when the finger tapped. */
  let isClickBlocked = false

  function clickQuadTitle(event: MouseEvent) {
    const found = quadTitleAt(event)
    if (!found) return
    isClickBlocked = isQuadTitleBlocked()
    if (!isClickBlocked) {
      navigation.handleQuadTitleClick(found.view)
      return
    }
    // The flag is used up by one refused click; the guard time runs on by itself.
    state.quadTitleLongPressFired = false
    navigation.cancelQuadTitleClick()
    event.preventDefault()
  }

  function doubleClickQuadTitle(event: MouseEvent) {
    const found = quadTitleAt(event)
    // The second click has maximised the view already when it came quickly enough.
    if (!found || !session.views.quadViewActive) return
    event.preventDefault()
    quadHold.end()
    navigation.cancelQuadTitleClick()
    if (!isClickBlocked) navigation.maximizeQuadView(found.view)
  }

  function install() {
    const title = ui.singleViewTitle
    title.addEventListener('pointerdown', startSingleTitlePress)
    title.addEventListener('pointermove', moveSingleTitlePress)
    for (const type of ['click', 'contextmenu', 'dblclick'] as const) {
      title.addEventListener(type, ignoreSingleTitleClick)
    }
    const overlay = ui.quadViewOverlay
    overlay.addEventListener('pointerdown', startQuadTitlePress)
    overlay.addEventListener('pointermove', moveQuadTitlePress)
    overlay.addEventListener('click', clickQuadTitle)
    overlay.addEventListener('dblclick', doubleClickQuadTitle)
    overlay.addEventListener('contextmenu', (event) => event.preventDefault())
    // A lost capture ends a press as a cancel does: neither is a pointerup, so finish never calls
    // it a tap.
    for (const type of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
      title.addEventListener(type, endSingleTitlePress)
      overlay.addEventListener(type, endQuadTitlePress)
    }
  }

  // Guard times stay as they are.
  function reset() {
    cancelSingleTitleLongPress()
    quadHold.end()
  }

  return {
    install,
    reset,
    cancelSingleTitleLongPress,
    cancelQuadTitleLongPress: quadHold.end,
  } satisfies Module
}
