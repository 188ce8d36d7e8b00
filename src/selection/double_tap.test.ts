/*
 * Plays pairs of taps against a recording app and checks what gets selected, framed and said. The
 * scene bounds, navigation, double tap and mark list modules are laid over that app one after
 * another. Each test sends two taps 200 ms apart through handleDoubleTapFraming, and what it
 * changes in between plays the part of the first tap's hit.
 */
import { Group } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createMarkList } from '../mark_list/index.ts'
import { createNavigation } from '../navigation/index.ts'
import { createDoubleTap } from './double_tap.ts'

let app: App
let calls: ReturnType<typeof createRecordingApp>['calls']
const tap = (timeStamp: number) => ({ clientX: 100, clientY: 100, pointerId: 1, timeStamp })
/**
 * A recorded call is its name followed by its arguments, so the second entry of a toast is its
 * text.
 */
const said = () => calls.filter(([name]) => name === 'shell.showToast').map(([, text]) => text)

beforeEach(() => {
  const recording = createRecordingApp()
  calls = recording.calls
  app = { ...recording.app, ui: createFakeUi() }
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.selection, createDoubleTap(app))
  // The second tap is judged by what the first one left here. Without this no pair would be
  // recognised.
  app.shell.keepFirstTap = (first) => {
    app.session.shell.doubleTapState = first
  }
  Object.assign(app.markList, createMarkList(app))
  // Set after createNavigation so that it wins. It answers with the target itself, which then
  // picks the toast.
  Object.assign(app.navigation, { frameForDoubleTap: (target: string) => target })
  app.session.opened.currentModel = new Group()
})

test('the second tap brings back and frames what was selected before the first', () => {
  const first = { key: 'a', root: new Group() } as unknown as SelectionItem
  const selection = app.session.opened
  Object.assign(selection, { primarySelectedObject: first.root, selectionItems: [first] })
  expect(app.selection.handleDoubleTapFraming(tap(1000))).toBe(false)

  // The first tap has hit another object.
  const second = { key: 'b', root: new Group() } as unknown as SelectionItem
  Object.assign(selection, { primarySelectedObject: second.root, selectionItems: [second] })
  expect(app.selection.handleDoubleTapFraming(tap(1200))).toBe(true)
  expect(calls).toContainEqual(['selection.selectItems', [first], 'mixed', { preserveView: true }])
  expect(said()).toEqual(['当前视窗已对焦当前选择'])
  expect(app.session.shell.doubleTapState).toBeNull()
})

test('with nothing selected before, everything is framed and nothing stays selected', () => {
  app.selection.handleDoubleTapFraming(tap(1000))
  expect(app.selection.handleDoubleTapFraming(tap(1200))).toBe(true)
  expect(calls.map(([name]) => name)).toContain('selection.clearSelection')
  expect(said()).toEqual(['当前视窗已显示全部模型'])
})

test('marks that were deleted in between frame nothing', () => {
  const record = { id: 'm1', type: 'measurement' }
  // The mark counts as selected but is not put into session.markList.markupRecords, where isUsable
  // looks for it, so restoring fails.
  Object.assign(app.markList, { selectedMarkups: () => [record], selectedMeasurements: () => [record] })
  app.selection.handleDoubleTapFraming(tap(1000))
  expect(app.selection.handleDoubleTapFraming(tap(1200))).toBe(true)
  expect(said()).toEqual(['原选测量标注已变化，请重新选择后对焦'])
})
