/*
 * Plays short scripts of finger events against a touch app and compares what arrives: a tap, a
 * long press, a window selection or a point for a tool. Most gestures run in the single view and
 * in one of the four views, which must agree. Many cases also check that nothing is left over and
 * that a fresh finger still works afterwards. Time is faked, so the waits in the scripts pass at
 * once.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createTouchApp } from '../../../tests/support/touch_app.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe.each(['single', 'iso'] as const)('in the view "%s"', (view) => {
  // Each row gives a name, the script and what arrives, joined by commas; empty means nothing.
  // Positions are offsets from where the finger came down: 12 still counts as a tap, 13 is a drag,
  // even if the finger comes back. "after" gives the time of the event itself, so a release heard
  // after 520 but made at 100 remains a tap. A rest of 520 isn't final yet, because a late move
  // may still turn it into a drag; at 540 it is.
  test.each([
    ['a tap', 'down 1, up 1', 'tap'],
    ['a trembling tap', 'down 1, move 1 to 12, move 1 to -12, up 1', 'tap'],
    ['a drag', 'down 1, move 1 to 13, up 1 at 40', ''],
    ['a drag that comes back', 'down 1, move 1 to 13, move 1 to 0, up 1', ''],
    ['a flick, heard only at its end', 'down 1, up 1 at 40', ''],
    ['two fingers', 'down 1, down 2, up 2, up 1', ''],
    ['two fingers, the first lifted first', 'down 1, down 2, up 1, up 2', ''],
    ['a long press', 'down 1, wait 520, up 1', 'long press'],
    ['a long press that moves afterwards', 'down 1, wait 540, move 1 to 40, up 1 at 40', 'long press'],
    ['a drag that a busy page hears of late', 'down 1, wait 520, move 1 to 40, up 1 at 40', ''],
    ['one that it hears of after a frame', 'down 1, wait 536, move 1 to 40, up 1 at 40', ''],
    ['a quick one that it hears of at its end', 'down 1, wait 520, up 1 at 40', ''],
    ['a tap that it hears of late', 'down 1, wait 520, up 1 at 0 after 100', 'tap'],
    ['a long press that it hears of at once', 'down 1, up 1 at 0 after 520', 'long press'],
    ['a finger that moves before it rests', 'down 1, move 1 to 13, wait 600, up 1', ''],
    ['a second finger during the wait', 'down 1, wait 300, down 2, wait 600, up 2, up 1', ''],
    ['a finger that the system takes away', 'down 1, cancel 1', ''],
    ['a finger that is never heard again', 'down 1, loseCapture 1, vanish 1, wait 1000', ''],
    ['a finger that is lifted elsewhere', 'down 1, loseCapture 1, move 1 to 40, up 1 at 40', ''],
    ['a lost focus', 'down 1, blur, wait 600, up 1', ''],
  ])('%s', (_gesture, line, arrives) => {
    const { arrived, play, leftovers } = createTouchApp(view)
    play(line)
    expect(arrived.join()).toBe(arrives)
    expect(leftovers()).toEqual([])
    // A finger still listed as down would make this one the second of a pinch, and no tap would
    // arrive.
    play('down 3, up 3')
    expect(arrived.at(-1)).toBe('tap')
  })

  // A running tool gets a point even from a finger that rests for 600. The second tap of a double
  // tap is dropped if it follows after 200 at a distance of 20, but 25 away or 400 later it is a
  // point of its own. A double tap is then used up, so a third tap counts again.
  test.each([
    ['a tap', 'down 1, up 1', 'point'],
    ['a trembling tap', 'down 1, move 1 to 12, up 1 at 12', 'point'],
    ['a finger that takes its time', 'down 1, wait 600, up 1', 'point'],
    ['a double tap', 'down 1, up 1, wait 200, down 2 at 20, up 2 at 20', 'point'],
    ['two quick taps apart from each other', 'down 1, up 1, down 2 at 25, up 2 at 25', 'point,point'],
    ['two taps at one place', 'down 1, up 1, wait 400, down 2, up 2', 'point,point'],
    [
      'a tap soon after a double tap',
      'down 1, up 1, wait 200, down 2, up 2, wait 200, down 3, up 3',
      'point,point',
    ],
    ['a drag', 'down 1, move 1 to 13, move 1 to 0, up 1', ''],
    ['a flick, heard only at its end', 'down 1, up 1 at 40', ''],
    ['two fingers', 'down 1, down 2, up 1, up 2', ''],
    ['a finger that the system takes away', 'down 1, cancel 1', ''],
    ['a finger that is never heard again', 'down 1, loseCapture 1, vanish 1, wait 1000', ''],
    ['a lost focus', 'down 1, blur, up 1', ''],
  ])('while a tool takes points: %s', (_gesture, line, arrives) => {
    const { arrived, play, leftovers } = createTouchApp(view, { runsTool: true })
    play(line)
    expect(arrived.join()).toBe(arrives)
    expect(leftovers()).toEqual([])
    play('down 3, up 3')
    expect(arrived.at(-1)).toBe('point')
  })

  test('a palm that the system takes away leaves the other fingers to the view', () => {
    const { app, play } = createTouchApp(view)
    const letGo = vi.fn(() => ({ clearedPointerCount: 0 }))
    app.views.resetOrbitPointerState = letGo
    // Two fingers remain after the third is cancelled, so the controls must keep their state; they
    // are reset only when the last finger goes.
    play('down 1, down 2, down 3, cancel 3')
    expect(letGo).not.toHaveBeenCalled()
    play('cancel 1, cancel 2')
    expect(letGo).toHaveBeenCalled()
  })

  // Only a release finishes the window. The other endings drop it without selecting anything.
  test.each([
    ['finished', 'up 1 at 80', 'window'],
    ['taken away', 'cancel 1', ''],
    ['never heard again', 'loseCapture 1, vanish 1, wait 1000', ''],
    ['lost with the focus', 'blur, up 1 at 80', ''],
  ])('a window selection that is %s', (_end, line, arrives) => {
    const { app, arrived, play, leftovers } = createTouchApp(view, { isObjectUnderFinger: false })
    // Resting on an empty place until the long press is due starts the rectangle, which the next
    // move then stretches.
    play('down 1, wait 540, move 1 to 80')
    // The finger came down at 200, and 80 further makes 280.
    expect(app.session.selection.rectangleGesture?.currentX).toBe(280)
    play(line)
    expect(arrived.join()).toBe(arrives)
    expect(leftovers()).toEqual([])
    play('down 3, up 3')
    expect(arrived.at(-1)).toBe('tap')
  })

  // The traits decide who gets a small move. A tool without a drag withholds it from the view's
  // controls, so that the view stays still under the tap. With the drag "nothing" it is let
  // through, and even a move of 60 still ends in a point.
  test.each([
    ['takes points', {}, { previews: 0, isWithheld: true }, ''],
    ['shows what it snaps to', { previewsSnap: true }, { previews: 1, isWithheld: true }, ''],
    ['keeps the finger', { drag: 'nothing' }, { previews: 0, isWithheld: false }, 'point'],
  ])('a finger trembles and then drags while a tool %s', (_what, traits, expected, arrives) => {
    const { app, arrived, play, withheld } = createTouchApp(view, { runsTool: true })
    let previews = 0
    Object.assign(app.session.shell.runningTool!, traits)
    app.selection.onSnapPointerMove = () => void previews++
    play('down 1, move 1 to 5')
    expect({ previews, isWithheld: withheld.includes('pointermove') }).toEqual(expected)
    play('move 1 to 60, up 1 at 60')
    expect(arrived.join()).toBe(arrives)
  })

  test('a tap leaves the view alone while an arrow on the screen points at something in it', () => {
    const { app, play, withheld } = createTouchApp(view)
    app.session.markList.markupRecords = [{ id: 'a', type: 'arrow', color: '' }]
    play('down 1, move 1 to 5')
    expect(withheld).toContain('pointermove')
    // Emptied so that the second check sees only the long move, which is beyond a tap and must
    // reach the controls.
    withheld.length = 0
    play('move 1 to 60')
    expect(withheld).toEqual([])
  })

  // The last column is the horizontal place of the ring, or empty when it is hidden: 200 at the
  // press, 205 after a move of 5. It goes as soon as the finger can no longer tap, so a move of 13
  // hides it, but with the drag "nothing" it follows to 260.
  test.each([
    ['down 1', {}, '200px'],
    ['down 1, move 1 to 5', {}, '205px'],
    ['down 1, up 1', {}, ''],
    ['down 1, move 1 to 13', {}, ''],
    ['down 1, down 2', {}, ''],
    ['down 1, cancel 1', {}, ''],
    ['down 1, blur', {}, ''],
    ['down 1, move 1 to 60', { drag: 'nothing' }, '260px'],
    ['down 1, move 1 to 60', { drag: 'stroke' }, ''],
  ])('a ring shows where a finger is about to tap a point: %s, %o', (line, traits, place) => {
    const { app, play } = createTouchApp(view, { runsTool: true })
    Object.assign(app.session.shell.runningTool!, traits)
    play(line)
    const { classList, style } = app.ui.touchRing
    expect(classList.contains('shown') ? style.translate.split(' ')[0] : '').toBe(place)
  })

  test('a running tool hears each finger come down, and what takes it away', () => {
    const { app, play } = createTouchApp(view, { runsTool: true })
    const heard: string[] = []
    Object.assign(app.session.shell.runningTool!, {
      takePress: () => heard.push('press'),
      interrupt: () => heard.push('interruption'),
    })
    play('down 1, up 1, down 2, cancel 2, down 3, blur')
    // The lifted first finger interrupts nothing; the cancelled second one and the lost focus each
    // do.
    expect(heard).toEqual(['press', 'press', 'interruption', 'press', 'interruption'])
  })
})

test.each([
  ['a tool without points takes the first tap', [], 'point,point'],
  ['a tool that holds points takes the next one', [[0, 0, 0]], 'point'],
])('in another one of the four views %s', (_case, points, arrives) => {
  const { app, arrived, play } = createTouchApp('iso', { runsTool: true })
  const { views } = app.session
  views.activeQuadView = 'front'
  // Records the new active view, so that the second tap no longer counts as one in another view.
  app.navigation.activateQuadView = (activeQuadView) => void Object.assign(views, { activeQuadView })
  Object.assign(app.session.shell.runningTool!, { points })
  // With a point already held, the first tap only activates the view and the second gives the
  // point. The wait of 400 keeps the two from being a double tap.
  play('down 1, up 1, wait 400, down 2, up 2')
  expect(arrived.join()).toBe(arrives)
})

test.each([
  ['ends with the first tap selects nothing', true, 'point'],
  ['begins with the first tap gets no point', false, 'tap'],
])('the second tap of a double tap at a tool that %s', (_case, runsTool, arrives) => {
  const { app, arrived, play } = createTouchApp('iso', { runsTool })
  const { shell } = app.session
  play('down 1, up 1')
  // Swapped in between the two taps, so the second one meets another situation than the first. It
  // must neither select nor give a point, as it still belongs to the double tap.
  const tool = { mode: 'distance', takeTap: () => arrived.push('point'), cancel() {} }
  Object.assign(shell, { runningTool: runsTool ? null : tool })
  play('wait 200, down 2, up 2')
  expect(arrived.join()).toBe(arrives)
  // After a longer wait a tap counts again, which makes two arrivals in all.
  play('wait 400, down 3, up 3')
  expect(arrived).toHaveLength(2)
})
