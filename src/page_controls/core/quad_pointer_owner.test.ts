/*
 * Checks which view may take a new finger while the four views are shown and iso is the active
 * one.
 */
import { expect, test } from 'vitest'
import { resolveQuadViewPointerOwner } from './quad_pointer_owner.ts'

test.each([
  ['in the active view', 'iso', [], { accepted: true, activate: false }],
  ['in another view', 'top', [], { accepted: true, activate: true }],
  ['beside the finger that is down', 'iso', ['iso'], { accepted: true, activate: false }],
  ['in another view than the finger that is down', 'top', ['iso'], { accepted: false, activate: false }],
  ['outside of the views', '', [], { accepted: false, activate: false }],
] as const)('a finger %s', (_where, candidateView, activePointerViews, expected) => {
  // For 'top' with 'iso' already down, the owner is 'iso', so the press is refused and nothing is
  // activated.
  const press = { quadViewActive: true, activeView: 'iso', candidateView, activePointerViews } as const
  expect(resolveQuadViewPointerOwner(press)).toEqual(expected)
})
