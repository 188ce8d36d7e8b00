/*
 * Checks which views a frame draws, each case changing a few facts of one shared frame in which a
 * finger turns `iso`, all views are linked and all are dirty.
 */
import { expect, test } from 'vitest'
import { VIEW_KEYS } from '../../base/view/view_keys.ts'
import { planQuadViewFrame } from './quad_frame_plan.ts'

const navigating = {
  interactionActive: true,
  sceneInteractionActive: false,
  activeView: 'iso',
  viewsLinked: true,
  followerTurn: 0,
  dirtyViews: new Set(VIEW_KEYS),
  frameInitialized: true,
} as const

// The other three views take turns, so turn 3 is 3 % 3 = 0, `top` again. Results keep the order of
// `VIEW_KEYS`, not active view first.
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
