/*
 * Checks the selection window and the screen outlines it can be compared with. The first half
 * works on plain pixel rectangles: containing or touching, the mode that the drag direction gives,
 * and the least size. The second half projects boxes and points through real cameras onto a view
 * of 200 by 100 pixels.
 */
import { Box3, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'
import { describe, expect, test } from 'vitest'
import {
  createScreenOutline,
  isTooSmall,
  rectBetween,
  rectPassesWindow,
  windowModeOf,
} from './window_geometry.ts'

describe('a window', () => {
  // Drawn from the bottom right to the top left, so the cases also need the corners put in order.
  // Edges belong to the window: a rectangle that shares just the corner 200, 300 is touched, one
  // that starts at 201 is not.
  const window = rectBetween(200, 300, 100, 100)
  test.each([
    ['inside', rectBetween(110, 110, 190, 290), true, true],
    ['as large as the window', window, true, true],
    ['half outside', rectBetween(150, 150, 250, 200), false, true],
    ['touching a corner', rectBetween(200, 300, 260, 400), false, true],
    ['around the window', rectBetween(0, 0, 400, 400), false, true],
    ['beside it', rectBetween(201, 100, 260, 300), false, false],
    ['above it', rectBetween(100, 10, 200, 99), false, false],
  ])('%s', (_case, rect, contained, touched) => {
    expect(rectPassesWindow(window, rect, 'contain')).toBe(contained)
    expect(rectPassesWindow(window, rect, 'cross')).toBe(touched)
  })

  test('its direction chooses the mode; straight down it contains', () => {
    expect([windowModeOf(10, 50), windowModeOf(10, 10), windowModeOf(50, 10)]).toEqual([
      'contain',
      'contain',
      'cross',
    ])
  })

  test('needs 12 pixels in both directions', () => {
    expect(isTooSmall(rectBetween(0, 0, 12, 12))).toBe(false)
    expect(isTooSmall(rectBetween(0, 0, 300, 11))).toBe(true)
    expect(isTooSmall(rectBetween(0, 0, 11, 300))).toBe(true)
  })
})

describe('the outline on the screen', () => {
  const box = (y: number) => new Box3(new Vector3(-1, y, -1), new Vector3(1, y + 2, 1))
  const outlineOf = (camera: PerspectiveCamera | OrthographicCamera, y: number) => {
    // `lookAt` reads `up`, so it has to be set first; the default of y would run along the view
    // direction.
    camera.up.set(0, 0, 1)
    camera.lookAt(0, 1, 0)
    const outline = createScreenOutline(camera, 200, 100)
    outline.addBox(box(y))
    const rect = outline.result()
    // Adding 0 turns a rounded -0 into 0, which `toEqual` tells apart.
    return rect && [rect.left, rect.right, rect.top, rect.bottom].map((side) => Math.round(side) + 0)
  }

  test('holds the near side of a box, which looks larger than the far one', () => {
    // At 90 degrees the near face, one unit away, fills the height, and with an aspect of 2 half
    // the width: 50 to 150. The far face, at three units, would reach only from about 83 to 117.
    const rect = outlineOf(new PerspectiveCamera(90, 2, 0.1, 100), 1)
    expect(rect).toEqual([50, 150, 0, 100])
  })

  test('what lies behind the viewer has none', () => {
    expect(outlineOf(new PerspectiveCamera(90, 2, 0.1, 100), -20)).toBeNull()
    // A parallel view shows it: its camera may stand inside the model.
    expect(outlineOf(new OrthographicCamera(-10, 10, 5, -5, -50, 50), -20)).toEqual([90, 110, 40, 60])
  })

  test('a label gets room around its anchor', () => {
    const camera = new OrthographicCamera(-10, 10, 5, -5, 0, 50)
    const outline = createScreenOutline(camera, 200, 100)
    outline.addPoint(new Vector3(0, 0, -1), 12)
    expect(outline.result()).toEqual({ left: 88, right: 112, top: 38, bottom: 62 })
  })
})
