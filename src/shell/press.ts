import { awaitLongPress } from '../base/interaction/long_press.ts'
import { doubleTapMs, longPressMs, type PointerLike } from '../base/interaction/pointer_samples.ts'
import type { App, Module } from './app.ts'
import { guardAgainstClickOf } from './core/side_panel_presses.ts'
import type { FirstTap } from './records.ts'
import type { Finger } from './state.ts'

/** The second tap of a double tap must still find what the first one leaves to be done. */
const secondTapDelayMs = doubleTapMs + 20

/**
 * The press in progress: it may become a long one, be the first tap of a double tap, and leave something to be done a little later.
 * The recognisers follow the fingers; whoever ends a gesture, from within or from outside, does it here.
 */
export function createPress({ session, notices }: App) {
  const state = session.shell

  function startLongPress(work: () => void) {
    dropLongPress()
    state.longPressFired = false
    state.longPress = awaitLongPress(longPressMs, () => {
      state.longPress = null
      state.longPressFired = true
      work()
    })
  }

  function takeDueLongPress() {
    state.longPress?.lift()
  }

  function dropLongPress() {
    state.longPress?.drop()
    state.longPress = null
  }

  function putFingerDown(pointerId: number, place: Pick<Finger, 'view' | 'x' | 'y'>) {
    dropTap()
    state.fingers.set(pointerId, { ...place, mayTap: false, onlyActivates: false })
  }

  function awaitTap(pointerId: number, { onlyActivates }: Pick<Finger, 'onlyActivates'>) {
    const finger = state.fingers.get(pointerId)
    if (finger) Object.assign(finger, { mayTap: !onlyActivates, onlyActivates })
  }

  function liftFinger(pointerId: number): Finger | undefined {
    const finger = state.fingers.get(pointerId)
    state.fingers.delete(pointerId)
    return finger
  }

  function dropTap() {
    for (const finger of state.fingers.values()) finger.mayTap = false
  }

  function startMoving() {
    dropTap()
    endDoubleTap()
    dropLongPress()
  }

  function endPress(): boolean {
    dropTap()
    dropLongPress()
    const fired = state.longPressFired
    state.longPressFired = false
    return fired
  }

  function endDoubleTap() {
    state.doubleTapState = null
  }

  function keepFirstTap(tap: FirstTap | null) {
    state.doubleTapState = tap
  }

  function endGestures() {
    dropClickGuard()
    endPress()
    endDoubleTap()
    notices.tell('gesturesEnded')
  }

  function dropClickGuard() {
    state.ghostClickGuard = null
  }

  function guardAgainstOwnClick(tap: PointerLike) {
    state.ghostClickGuard = guardAgainstClickOf(tap)
  }

  function unlessTappedAgain(work: () => void) {
    dropDeferredWork()
    state.deferredWorkTimer = window.setTimeout(() => {
      state.deferredWorkTimer = 0
      work()
    }, secondTapDelayMs)
  }

  function dropDeferredWork() {
    window.clearTimeout(state.deferredWorkTimer)
    state.deferredWorkTimer = 0
  }

  return {
    putFingerDown,
    awaitTap,
    liftFinger,
    startMoving,
    dropClickGuard,
    startLongPress,
    takeDueLongPress,
    dropLongPress,
    endPress,
    endDoubleTap,
    keepFirstTap,
    endGestures,
    guardAgainstOwnClick,
    unlessTappedAgain,
    dropDeferredWork,
  } satisfies Module
}
