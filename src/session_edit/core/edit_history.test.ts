/*
 * Runs the edit history with fake edits that append -label when undone and +label when redone, so
 * one list shows which steps ran and in what order. What a step returns or throws decides what
 * follows: true ends the search, false passes the edit over, 'gone' drops it, and an exception
 * makes the opposite step run.
 */
import { expect, test, vi } from 'vitest'
import type { HistoryEntry } from '../records.ts'
import { createEditHistory } from './edit_history.ts'

/** An edit that writes what it does into a list. */
function edit(label: string, log: string[] = []): HistoryEntry {
  // push returns the new length, so both steps yield true, which the history takes as a change
  // made.
  return { label, undo: () => log.push(`-${label}`) > 0, redo: () => log.push(`+${label}`) > 0 }
}

test('steps run newest first, and a new edit ends what could be redone', () => {
  const log: string[] = []
  const history = createEditHistory()
  for (const label of ['a', 'b', 'c']) history.record(edit(label, log))
  history.undo()
  history.undo()
  // Both c and b are undone by now; this brings b back, leaving a and b to undo and c to redo.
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
  // Recording edit 101 pushes out edit 1, so the last undo that succeeds is edit 2, with 100 edits
  // moved across.
  for (let step = history.undo(); step.ok; step = history.undo()) last = step.label!
  expect([last, history.snapshot().redoCount]).toEqual(['2', 100])
})

test('an edit that finds nothing to change is passed over, and keeps its place in the order', () => {
  const log: string[] = []
  const history = createEditHistory()
  history.record(edit('older', log))
  // Returning false sends newer to the redo stack first; older lands above it and is therefore
  // redone first.
  history.record({ ...edit('newer', log), undo: () => false })
  expect(history.undo()).toMatchObject({ ok: true, label: 'older' })
  expect(history.undo()).toEqual({ ok: false, reason: 'empty' })
  history.redo()
  history.redo()
  expect(log).toEqual(['-older', '+older', '+newer'])
})

test('an edit of which nothing is left is forgotten', () => {
  const history = createEditHistory()
  history.record(edit('older'))
  // Unlike false, 'gone' takes the edit off one stack without putting it on the other.
  history.record({ ...edit('newer'), undo: () => 'gone' })
  expect(history.undo()).toMatchObject({ ok: true, label: 'older' })
  expect(history.snapshot()).toMatchObject({ undoCount: 0, redoCount: 1 })
})

test.each([
  ['undo', ['+newer', '-newer']],
  ['redo', ['-newer', '+newer']],
] as const)('a step that fails is taken back, and can be tried again (%s)', (direction, done) => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const log: string[] = []
  const history = createEditHistory()
  const newer = edit('newer', log)
  let isBroken = false
  // Only the direction under test can break; the opposite step must work, since it takes the
  // failed one back.
  const tryTo = (step: 'undo' | 'redo') => () => {
    if (isBroken) throw new Error('no canvas')
    return newer[step]()
  }
  history.record(edit('older', log))
  history.record({ ...newer, [direction]: tryTo(direction) })
  if (direction === 'redo') history.undo()
  const before = history.snapshot()
  // Drops the -newer left by preparing the redo case, so the list holds just the taking back and
  // the second try.
  log.length = 0
  isBroken = true
  expect(history[direction]()).toEqual({ ok: false, reason: 'failed', label: 'newer' })
  expect(history.snapshot()).toEqual(before)
  isBroken = false
  expect(history[direction]()).toMatchObject({ ok: true, label: 'newer' })
  expect(log).toEqual(done)
  errors.mockRestore()
})

test('what could not even be taken back is told as such', () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const fail = () => {
    throw new Error('no canvas')
  }
  const history = createEditHistory()
  expect(history.perform({ label: '', undo: fail, redo: fail })).toBe('half-done')
  history.record({ label: '', undo: fail, redo: fail })
  // An edit leaves its stack only after its step has not failed, so this one still counts as
  // undoable.
  expect(history.undo().reason).toBe('half-done')
  expect(history.snapshot()).toMatchObject({ undoCount: 1, redoCount: 0 })
  errors.mockRestore()
})

test('an edit that fails half-way is taken back and not recorded, one that changes nothing is only not recorded', () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const log: string[] = []
  const history = createEditHistory()
  const fail = () => {
    log.push('half')
    throw new Error('no canvas')
  }
  expect([
    history.perform(edit('done', log)),
    history.perform({ ...edit('failing', log), redo: fail }),
    history.perform(edit('idle', log), () => false),
  ]).toEqual(['', 'failed', 'unchanged'])
  // The idle edit leaves no +idle because the function passed to perform ran in place of its redo.
  expect(log).toEqual(['+done', 'half', '-failing'])
  expect(history.snapshot()).toMatchObject({ undoLabel: 'done', undoCount: 1 })
  expect(errors).toHaveBeenCalledOnce()
  errors.mockRestore()
})

test('nothing is recorded, stepped or cleared from inside a step', () => {
  const history = createEditHistory()
  const inside: unknown[] = []
  history.record({
    ...edit('outer'),
    undo: () => inside.push(history.record(edit('inner')), history.redo().reason, history.clear()) > 0,
  })
  expect(history.undo().ok).toBe(true)
  expect(inside).toEqual([false, 'busy', false])
  // The refused clear left outer on its stack, and the busy state ended with the undo, so this
  // goes through.
  expect(history.redo().label).toBe('outer')
})
