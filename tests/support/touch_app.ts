import { Group } from 'three'
import { vi } from 'vitest'
import { createRectangleGestures } from '../../src/selection/rectangle_gesture.ts'
import { createPointerWiring } from '../../src/shell/pointer_wiring.ts'
import { createFakeUi, type FakeElement, fakeElement } from './fake_elements.ts'
import { createRecordingApp } from './recording_app.ts'

/**
 * One thing that happens to a finger, `x` pixels beside the middle of the view, or to the page. Without its capture a finger
 * lies above something else, and one that vanishes is lifted without a word.
 */
export type Step =
  | readonly [what: 'down' | 'move' | 'up' | 'cancel' | 'loseCapture' | 'vanish', finger: number, x?: number]
  | readonly [what: 'wait', milliseconds: number]
  | readonly [what: 'blur']

/**
 * An app without a page whose view can be touched: everything that follows fingers is real, and what comes of them stands in
 * `arrived`. Needs fake timers.
 */
export function createTouchApp(view: 'single' | 'iso', { isObjectUnderFinger = true } = {}) {
  const { app: recording, calls } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  const { ui, session, display, selection, navigation } = app
  const input = Object.assign(fakeElement(), { dataset: { quadInput: 'iso' } })
  const surface = view === 'single' ? (ui.canvas as unknown as FakeElement) : input
  Object.assign(ui.quadViewOverlay, { querySelectorAll: () => [input] })
  const page = Object.assign(fakeElement(), {
    setTimeout: (...given: Parameters<typeof setTimeout>) => setTimeout(...given),
    clearTimeout: (timer: number) => clearTimeout(timer),
  })
  vi.stubGlobal('window', page)

  session.loading.currentModel = new Group()
  session.navigation.quadViewActive = view !== 'single'
  const arrived: string[] = []
  const context = { rect: { left: 0, top: 0, width: 400, height: 800 }, view, quad: view !== 'single' }
  Object.assign(display, { navigationActivity: { clear() {} } })
  Object.assign(navigation, { quadViewInputElement: () => input })
  Object.assign(selection, createRectangleGestures(app), {
    interactionContextOf: () => ({ ...context, controls: {} }),
    pickObjectAt: () => (isObjectUnderFinger ? new Group() : null),
    toggleInSelection: () => arrived.push('long press'),
    handleSelectTap: () => arrived.push('tap'),
    finishWindowSelection() {
      arrived.push('window')
      selection.endRectangleGesture()
    },
  })
  const wiring = createPointerWiring(app)
  Object.assign(app.shell, wiring)
  wiring.installPressGuards()
  wiring.installPointerListeners()

  const fingers = new Map<number, { readonly isPrimary: boolean; isCaptured: boolean }>()

  function send(type: string, pointerId: number, x = 0) {
    const { isPrimary, isCaptured } = fingers.get(pointerId)!
    const event = {
      type,
      pointerId,
      pointerType: 'touch',
      isPrimary,
      button: 0,
      clientX: 200 + x,
      clientY: 400,
      timeStamp: performance.now(),
      isSwallowed: false,
      target: Object.assign(surface, { closest: () => surface }),
      composedPath: () => (isCaptured ? [surface] : []),
      preventDefault() {},
      stopPropagation() {},
      stopImmediatePropagation() {
        this.isSwallowed = true
      },
    }
    page.send(type, event)
    if (isCaptured) surface.send(type, event)
  }

  function play(steps: readonly Step[]) {
    for (const [what, finger = 0, x] of steps) {
      if (what === 'wait') vi.advanceTimersByTime(finger)
      else if (what === 'blur') page.send('blur')
      else if (what === 'vanish') fingers.delete(finger)
      else if (what === 'loseCapture') {
        send('lostpointercapture', finger)
        fingers.get(finger)!.isCaptured = false
      } else {
        if (what === 'down') fingers.set(finger, { isPrimary: fingers.size === 0, isCaptured: true })
        send(`pointer${what}`, finger, x)
        if (what !== 'up' && what !== 'cancel') continue
        send('lostpointercapture', finger)
        fingers.delete(finger)
      }
    }
  }

  return { app, calls, arrived, play }
}
