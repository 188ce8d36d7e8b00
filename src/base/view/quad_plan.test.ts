/*
 * Runs the decisions behind the four-view canvas on plain objects, without a page or a renderer:
 * cell layout, insets, the views of a frame, whether a frame is due, and which view owns a press.
 * The tables for frames and timing spread each row's change over one base input, so a row names
 * just the fields that decide its outcome.
 */
import { expect, test } from 'vitest'
import {
  computeQuadOverlayInsets,
  layoutQuadViews,
  planQuadViewFrame,
  resolveQuadViewPointerOwner,
  shouldRenderQuadFrame,
} from './quad_plan.ts'
import { VIEW_KEYS } from './view_keys.ts'

test('four cells cover every pixel of an odd size once', () => {
  const cells = layoutQuadViews(101, 51)
  expect(cells.map(({ view, x, y, width, height }) => [view, x, y, width, height])).toEqual([
    ['top', 0, 0, 50, 25],
    ['iso', 50, 0, 51, 25],
    ['front', 0, 25, 50, 26],
    ['right', 50, 25, 51, 26],
  ])
})

/**
 * The width only has to be above zero, or the bar would count as absent.
 */
const bar = (top: number, bottom: number) => ({ top, bottom, width: 400, height: bottom - top })

// Between the bars the content ends at 52, and the gap of 4 makes 56; below, 800 - 740 + 4 makes
// 64. In the strip, 56 is cut to 9 so that one pixel stays, which leaves 0 for the bottom.
test.each([
  ['between the bars', bar(0, 800), bar(0, 60), 52, bar(740, 800), { top: 56, bottom: 64 }],
  ['without bars', bar(0, 800), null, null, null, { top: 4, bottom: 4 }],
  ['in a strip of 10 pixels', bar(0, 10), bar(0, 60), 52, null, { top: 9, bottom: 0 }],
])('the four views lie %s', (_where, viewport, topbar, topbarContentBottom, toolbar, expected) => {
  const insets = computeQuadOverlayInsets({
    viewport,
    topbar,
    topbarContentBottom,
    toolbar,
    gap: 4,
    leftGap: 4,
    rightGap: 30.5,
  })
  // Insets round up to whole pixels, so 30.5 becomes 31.
  expect(insets).toEqual({ ...expected, left: 4, right: 31 })
})

const navigating = {
  interactionActive: true,
  sceneInteractionActive: false,
  activeView: 'iso',
  viewsLinked: true,
  followerTurn: 0,
  dirtyViews: new Set(VIEW_KEYS),
  frameInitialized: true,
} as const

// The turn counts through the views other than iso: 1 picks front, and 3 wraps round to top.
// Results keep the order of the keys, so top comes before iso.
test.each([
  ['linked views follow one by one', {}, ['top', 'iso']],
  ['the next one', { followerTurn: 1 }, ['iso', 'front']],
  ['and round again', { followerTurn: 3 }, ['top', 'iso']],
  ['views of their own wait', { viewsLinked: false }, ['iso']],
  ['a dragged object shows everywhere', { sceneInteractionActive: true }, VIEW_KEYS],
  ['clean views are left out', { dirtyViews: new Set(['front'] as const), followerTurn: 1 }, ['front']],
  ['the first frame draws all', { frameInitialized: false, dirtyViews: new Set<never>() }, VIEW_KEYS],
])('a frame while a finger moves a view: %s', (_case, change, views) => {
  expect(planQuadViewFrame({ ...navigating, ...change }).views).toEqual(views)
})

/**
 * Only 10 ms have passed, less than the interval of 16.7; a time of 1017 makes it 17.
 */
const waiting = {
  time: 1010,
  lastRenderTime: 1000,
  interactionActive: true,
  interactionJustEnded: false,
  frameInitialized: true,
  viewsDirty: true,
  markupDirty: false,
  minimumInterval: 16.7,
}

test.each([
  ['too soon after the last one', {}, false],
  ['after the interval', { time: 1017 }, true],
  ['when the finger lifts', { interactionJustEnded: true }, true],
  ['while nothing moves', { interactionActive: false }, true],
  ['with nothing to draw', { viewsDirty: false, interactionActive: false }, false],
  ['for the first time', { frameInitialized: false, viewsDirty: false }, true],
])('a frame is due %s', (_when, change, isDue) => {
  expect(shouldRenderQuadFrame({ ...waiting, ...change })).toBe(isDue)
})

// The first pointer's view owns the gesture; with no pointer down, the pressed view does.
test.each([
  ['in the active view', 'iso', [], { accepted: true, activate: false }],
  ['in another view', 'top', [], { accepted: true, activate: true }],
  ['beside the finger that is down', 'iso', ['iso'], { accepted: true, activate: false }],
  ['in another view than the finger that is down', 'top', ['iso'], { accepted: false, activate: false }],
  ['outside of the views', '', [], { accepted: false, activate: false }],
] as const)('a finger %s', (_where, candidateView, activePointerViews, expected) => {
  const press = { quadViewActive: true, activeView: 'iso', candidateView, activePointerViews } as const
  expect(resolveQuadViewPointerOwner(press)).toEqual(expected)
})
