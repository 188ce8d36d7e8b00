/*
 * Runs one search through the find dialog on a fake page and checks the toast it answers with. The
 * shown texts can't match the query and the hidden ones would, so the answer tells whether hidden
 * texts were looked through.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import type { TextRecord } from '../../session_edit/labels/text_replace_host.ts'
import { createTextFindReplaceDialog } from './text_find_replace.ts'

afterEach(() => vi.unstubAllGlobals())

const textsOf = (count: number, text: string, hidden: boolean): TextRecord[] =>
  Array.from({ length: count }, (_, index) => ({
    id: `${text} ${index}`,
    text,
    kind: 'textdot',
    editable: true,
    locked: false,
    hidden,
    layerName: '',
  }))

// With 5000 + 20 texts the total is over the limit, so the 20 hidden ones are dropped and nothing
// is found. With 5001 shown, dropping them isn't enough and the search is refused.
test.each([
  [5000, 0, '没有找到匹配文字。'],
  [5000, 20, '没有找到匹配文字。只查找了当前显示的文字。'],
  [5001, 20, '当前文件有 5001 个可查找文字对象，超过单次安全上限 5000 个，请先按图层或选择范围缩小范围。'],
])('a search through %i shown and %i hidden texts says what it left out', (shown, hidden, answer) => {
  const { app, calls } = createRecordingApp()
  const ui = createFakeUi()
  vi.stubGlobal('document', { createElement: () => ({}) })
  Object.assign(ui.textFindReplaceResults, { replaceChildren() {} })
  Object.assign(ui.textFindInput, { value: '桩 7' })
  app.edit.listTextRecords = () => [...textsOf(shown, '轴 A', false), ...textsOf(hidden, '桩 7', true)]
  createTextFindReplaceDialog({ ...app, ui }).createTextFindReplace()
  ;(ui.textFindNextButton as unknown as { send(type: string): void }).send('click')
  expect(calls.filter(([name]) => name === 'shell.showToast')).toEqual([['shell.showToast', answer]])
})
