/*
 * Checks which key presses step through the edits and which switch the rotation snap. Every row
 * states just the fields it is about and is laid over one plain press.
 */
import { expect, test } from 'vitest'
import { historyStepOf, isOrthogonalSnapToggleKey, type KeyPress } from './keys.ts'

/**
 * The target is a bare object without getAttribute, which the check for editable fields allows for
 * by calling it optionally. The key is blank so that the row with only a code falls back to that
 * code.
 */
const plain: KeyPress = {
  key: '',
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  target: { tagName: 'BODY' },
}
const field = { tagName: 'INPUT' }

test.each([
  ['Ctrl+Z', { key: 'z', ctrlKey: true }, 'undo'],
  ['Cmd+Z', { key: 'z', metaKey: true }, 'undo'],
  ['Shift+Ctrl+Z', { key: 'Z', ctrlKey: true, shiftKey: true }, 'redo'],
  ['Ctrl+Y', { key: 'y', ctrlKey: true }, 'redo'],
  ['Ctrl+Alt+Z', { key: 'z', ctrlKey: true, altKey: true }, null],
  ['Ctrl+Z in a text field', { key: 'z', ctrlKey: true, target: field }, null],
  ['Z alone', { key: 'z' }, null],
])('%s steps through the edits', (_case, press, step) => {
  expect(historyStepOf({ ...plain, ...press })).toBe(step)
})

test.each([
  ['F8', { key: 'F8' }, true],
  ['a key known by its code only', { code: 'F8' }, true],
  ['F8 held down', { key: 'F8', repeat: true }, false],
  ['Shift+F8', { key: 'F8', shiftKey: true }, false],
  ['F8 in a text field', { key: 'F8', target: field }, false],
])('%s switches the rotation snap', (_case, press, toggles) => {
  expect(isOrthogonalSnapToggleKey({ ...plain, ...press })).toBe(toggles)
})
