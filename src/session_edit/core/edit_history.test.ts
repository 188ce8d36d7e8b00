import { expect, test } from 'vitest'
import type { HistoryEntry } from '../records.ts'
import { createEditHistory, objectsGone } from './edit_history.ts'

/** An edit that writes what it does into a list. */
function edit(label: string, log: string[] = []): HistoryEntry {
  return { label, undo: () => void log.push(`-${label}`), redo: () => void log.push(`+${label}`) }
}

test('steps run newest first, and a new edit ends what could be redone', () => {
  const log: string[] = []
  const history = createEditHistory()
  for (const label of ['a', 'b', 'c']) history.record(edit(label, log))
  history.undo()
  history.undo()
  history.redo()
  expect(log).toEqual(['-c', '-b', '+b'])
  expect(history.snapshot()).toMatchObject({ undoLabel: 'b', redoLabel: 'c', undoCount: 2, redoCount: 1 })
  history.record(edit(''))
  expect(history.redo()).toEqual({ ok: false, reason: 'empty' })
  expect(history.snapshot().undoLabel).toBe('编辑')
})

test('only the newest hundred edits are kept', () => {
  const history = createEditHistory()
  for (let number = 1; number <= 101; number++) history.record(edit(String(number)))
  let last = ''
  for (let step = history.undo(); step.ok; step = history.undo()) last = step.label!
  expect([last, history.snapshot().redoCount]).toEqual(['2', 100])
})

const refusals = [
  ['answers false', () => false, 'rejected'],
  ['names a reason', () => ({ ok: false, reason: 'model-changed' }), 'model-changed'],
  [
    'fails',
    () => {
      throw new Error('gone')
    },
    'exception',
  ],
] as const

test.each(refusals)('an edit that %s stays where it is', (_, undo, reason) => {
  const history = createEditHistory()
  history.record(edit('older'))
  history.record({ ...edit('newer'), undo })
  expect(history.undo()).toMatchObject({ ok: false, reason, label: 'newer' })
  expect(history.snapshot()).toMatchObject({ undoCount: 2, redoCount: 0, applying: false })
})

test('an edit whose objects are gone is passed over', () => {
  const history = createEditHistory()
  history.record(edit('older'))
  history.record({ ...edit('newer'), undo: () => ({ ok: false, reason: objectsGone }) })
  expect(history.undo()).toMatchObject({ ok: true, label: 'older' })
  expect(history.snapshot()).toMatchObject({ undoCount: 0, redoCount: 1 })
})

test('nothing is recorded, stepped or cleared from inside a step', () => {
  const history = createEditHistory()
  const inside: unknown[] = []
  history.record({
    ...edit('outer'),
    undo: () => void inside.push(history.record(edit('inner')), history.redo().reason, history.clear()),
  })
  expect(history.undo().ok).toBe(true)
  expect(inside).toEqual([false, 'busy', false])
  expect(history.redo().label).toBe('outer')
})
