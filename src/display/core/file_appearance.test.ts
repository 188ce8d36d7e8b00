/*
 * Checks what a file says about its look: the display modes of its views, its background, and the
 * modes that single objects state for themselves. Each table puts competing statements side by
 * side, so the expected value shows which one wins, or that a conflict settles nothing.
 */
import { describe, expect, test } from 'vitest'
import { viewRecord } from '../../../tests/support/decoded_records.ts'
import type { ViewRecord } from '../../base/model/decoded_document.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'
import {
  allOverridesRendered,
  effectiveDisplayMode,
  renderedModeId,
  viewportIdOf,
} from './display_mode_overrides.ts'
import { readFileBackground, readFileDisplayModes } from './file_appearance.ts'

describe('display modes of the file', () => {
  const view = (name: string, displayMode: DisplayMode, maximized = false): ViewRecord => ({
    ...viewRecord(name),
    displayMode,
    maximized,
  })

  // Ordered by precedence: a maximized view, then the perspective one, then a mode common to all.
  // Each row lacks what the rows before it were settled by.
  test.each<[string, ViewRecord[], DisplayMode | null]>([
    [
      'the view that filled the window',
      [view('Top', 'wireframe', true), view('Perspective', 'shaded')],
      'wireframe',
    ],
    ['else the perspective view', [view('Top', 'wireframe'), view('透视图', 'rendered')], 'rendered'],
    ['else what all views share', [view('Top', 'wireframe'), view('Left', 'wireframe')], 'wireframe'],
    ['nothing when they differ', [view('Top', 'wireframe'), view('Left', 'shaded')], null],
  ])('%s', (_, views, expected) => {
    expect(readFileDisplayModes(views).displayMode).toBe(expected)
  })

  // Both names lead to the same key, and two modes under one key leave it out of the result
  // instead of taking the first.
  test('two top views that differ say nothing about the top view', () => {
    const views = [view('Top', 'wireframe'), view('top_view', 'shaded'), view('Front View', 'shaded')]
    expect(readFileDisplayModes(views).quadDisplayModes).toEqual({ front: 'shaded' })
  })
})

// No views are passed, so only the settings can answer. Short hex is widened to six digits, and a
// channel of 256 makes the record no colour at all.
test.each([
  [{ viewportBackground: '#ABC' }, '#aabbcc'],
  [{ viewportBackgroundColor: { r: 1, g: 2, b: 3, a: 255 } }, '#010203'],
  [{ viewportBackgroundColor: { r: 256, g: 0, b: 0, a: 255 } }, null],
  [undefined, null],
])('the background of %j is %s', (settings, expected) => {
  expect(readFileBackground(settings, [])).toBe(expected)
})

describe('objects with a display mode of their own', () => {
  const all = '00000000-0000-0000-0000-000000000000'
  const rendered = (viewportId: string) => ({ viewportId, displayModeId: renderedModeId })
  const other = (viewportId: string) => ({
    viewportId,
    displayModeId: '8b8e07d9-0000-4000-8000-000000000000',
  })

  // The object's own list stands first, its block's second. An entry for another view, such as
  // 'w', counts as silence, so the next list is asked.
  test.each([
    ['the last word for this view counts', [[rendered('v'), other('v')]], 'shaded'],
    ['the first word for all views counts', [[rendered(all), other(all)]], 'rendered'],
    ['this view goes before all', [[other(all), rendered('v')]], 'rendered'],
    ['the object goes before its block', [[other('v')], [rendered('v')]], 'shaded'],
    ['the block speaks for a silent object', [[rendered('w')], [rendered('v')]], 'rendered'],
  ])('%s', (_, lists, expected) => {
    expect(effectiveDisplayMode(lists, 'shaded', 'v')).toBe(expected)
    // The same overrides leave a wireframe view as it is.
    expect(effectiveDisplayMode(lists, 'wireframe', 'v')).toBe('wireframe')
  })

  test('views are found by name, unless two have the same', () => {
    const views = [
      viewRecord('Top', { id: 'a' }),
      viewRecord('Front', { id: 'b' }),
      viewRecord('front view', { id: 'c' }),
    ]
    expect(viewportIdOf(views, 'top')).toBe('a')
    // 'Front' and 'front view' mean the same key, so neither id is taken.
    expect(viewportIdOf(views, 'front')).toBe('')
    // The override for 'gone' names no view of the file and doesn't count against the rest.
    // Without overrides the answer is false.
    expect(allOverridesRendered([[rendered('a'), other('gone')]], views)).toBe(true)
    expect(allOverridesRendered([[]], views)).toBe(false)
  })
})
