import { Group } from 'three'
import { vi } from 'vitest'
import { createPointerWiring } from '../../src/page_controls/touch/pointer_wiring.ts'
import { createRectangleGestures } from '../../src/selection/rectangle_gesture.ts'
import { createPress } from '../../src/shell/press.ts'
import { createFakeUi, type FakeElement, fakeElement } from './fake_elements.ts'
import { hearAllNotices } from './heard_notices.ts'
import { createRecordingApp } from './recording_app.ts'

/**
 * An app without a page whose view can be touched: everything that follows fingers is real, and what comes of them stands in
 * `arrived`. Needs fake timers.
 */
export function createTouchApp(
  view: 'single' | 'iso',
  {
    isObjectUnderFinger = true,
    runsTool = false,
  }: { isObjectUnderFinger?: boolean; runsTool?: boolean } = {},
) {
  const { app: recording } = createRecordingApp()
  const app = { ...recording, ui: createFakeUi() }
  const { ui, session, display, selection, views, navigation } = app
  const input = Object.assign(fakeElement(), { dataset: { quadInput: 'iso' } })
  const singleView = (runsTool ? ui.markupLayer : ui.canvas) as unknown as FakeElement
  const surface = view === 'single' ? singleView : input
  Object.assign(ui.viewport, { querySelectorAll: () => [ui.canvas, ui.markupLayer, input] })
  const page = Object.assign(fakeElement(), {
    setTimeout: (...given: Parameters<typeof setTimeout>) => setTimeout(...given),
    clearTimeout: (timer: number) => clearTimeout(timer),
  })
  vi.stubGlobal('window', page)
  vi.stubGlobal('requestAnimationFrame', (frame: () => void) => setTimeout(frame, 16))
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => clearTimeout(frame))

  session.opened.currentModel = new Group()
  session.views.quadViewActive = view !== 'single'
  const arrived: string[] = []
  /** Events that the controls of the view do not hear. */
  const withheld: string[] = []
  const context = { rect: { left: 0, top: 0, width: 400, height: 800 }, view, quad: view !== 'single' }
  Object.assign(display, { navigationActivity: { clear() {} } })
  Object.assign(navigation, { quadViewInputElement: () => input })
  Object.assign(selection, createRectangleGestures(app), {
    pickObjectAt: () => (isObjectUnderFinger ? new Group() : null),
    toggleInSelection: () => arrived.push('long press'),
    handleSelectTap: () => arrived.push('tap'),
    finishWindowSelection() {
      arrived.push('window')
      selection.endRectangleGesture()
    },
  })
  Object.assign(app.shell, createPress(app))
  hearAllNotices(app)
  Object.assign(views, { interactionContextOf: () => ({ ...context, controls: {} }) })
  if (runsTool) {
    const tool = { mode: 'distance', takeTap: () => arrived.push('point'), cancel() {} }
    Object.assign(session.shell, { toolMode: tool.mode, runningTool: tool })
  }
  const wiring = createPointerWiring(app)
  Object.assign(app.pageControls, wiring)
  wiring.installPressGuards()
  wiring.installPointerListeners()

  const fingers = new Map<
    number,
    { readonly isPrimary: boolean; readonly pressedAt: number; isCaptured: boolean }
  >()

  function send(type: string, pointerId: number, x = 0, timeStamp = performance.now()) {
    const { isPrimary, isCaptured } = fingers.get(pointerId)!
    const event = {
      type,
      pointerId,
      pointerType: 'touch',
      isPrimary,
      button: 0,
      clientX: 200 + x,
      clientY: 400,
      timeStamp,
      isSwallowed: false,
      target: Object.assign(surface, {
        closest: (what: string) => (what === '[data-markup-id]' ? null : surface),
      }),
      composedPath: () => (isCaptured ? [surface] : []),
      preventDefault() {},
      stopPropagation: () => withheld.push(type),
      stopImmediatePropagation() {
        this.isSwallowed = true
      },
    }
    vi.stubGlobal('event', event)
    page.send(type, event)
    if (isCaptured) surface.send(type, event)
    vi.stubGlobal('event', undefined)
  }

  /**
   * Plays a line like "down 1, wait 520, move 1 to 40, up 1 at 40": fingers by number, places in pixels beside the middle of
   * the view. A finger that has lost its capture lies above something else; one that vanishes is lifted without a word. What a busy
   * page hears of at another time than it happened says when that was: "up 1 at 0 after 100", in milliseconds from when it came down.
   */
  function play(line: string) {
    for (const step of line.split(', ')) {
      const [what, subject, , place, , heldMs] = step.split(' ')
      const finger = Number(subject)
      if (what === 'wait') vi.advanceTimersByTime(finger)
      else if (what === 'blur') page.send('blur')
      else if (what === 'vanish') fingers.delete(finger)
      else if (what === 'loseCapture') {
        send('lostpointercapture', finger)
        fingers.get(finger)!.isCaptured = false
      } else {
        if (what === 'down') {
          const isPrimary = fingers.size === 0
          fingers.set(finger, { isPrimary, pressedAt: performance.now(), isCaptured: true })
        }
        const at = heldMs ? fingers.get(finger)!.pressedAt + Number(heldMs) : undefined
        send(`pointer${what}`, finger, Number(place ?? 0), at)
        if (what !== 'up' && what !== 'cancel') continue
        send('lostpointercapture', finger)
        fingers.delete(finger)
      }
    }
  }

  /** What the page still believes to be in progress; nothing when all fingers are gone. */
  function leftovers(): unknown[] {
    const { shell, selection } = session
    const held = shell.fingers.keys()
    const begun = [shell.longPress, shell.longPressFired, selection.rectangleGesture]
    return [...held, ...begun.filter(Boolean)]
  }

  return { app, arrived, withheld, play, leftovers }
}
