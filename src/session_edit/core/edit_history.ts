import type { EditHistory, HistoryEntry, HistoryStepResult } from '../records.ts'

const LONGEST_HISTORY = 100

/** The reason of an edit whose objects will never come back. It would refuse for ever and hold up all that came before. */
export const objectsGone = 'objects-gone'

/**
 * Undo and redo over edits that have been applied already. An edit whose operation refuses or fails stays where it is, so
 * that the user can try again. While an operation runs, nothing is recorded: what it calls would record itself as a new
 * edit.
 */
export function createEditHistory(limit = LONGEST_HISTORY): EditHistory {
  const undoStack: HistoryEntry[] = []
  const redoStack: HistoryEntry[] = []
  let applying = false

  function record(entry: HistoryEntry): boolean {
    if (applying) return false
    undoStack.push({ ...entry, label: entry.label || '编辑' })
    if (undoStack.length > limit) undoStack.shift()
    redoStack.length = 0
    return true
  }

  function step(direction: 'undo' | 'redo'): HistoryStepResult {
    const [source, target] = direction === 'undo' ? [undoStack, redoStack] : [redoStack, undoStack]
    const entry = source.at(-1)
    if (applying || !entry) return { ok: false, reason: applying ? 'busy' : 'empty' }
    const { label } = entry
    applying = true
    try {
      const result = entry[direction]()
      const refusal = refusalOf(result)
      if (refusal && refusal !== objectsGone) return { ok: false, reason: refusal, label }
      source.pop()
      if (!refusal) {
        target.push(entry)
        return { ok: true, reason: '', label, result }
      }
    } catch (thrown) {
      const error = thrown instanceof Error ? thrown : new Error(String(thrown))
      return { ok: false, reason: 'exception', label, error }
    } finally {
      applying = false
    }
    return step(direction)
  }

  function clear(): boolean {
    if (applying) return false
    undoStack.length = 0
    redoStack.length = 0
    return true
  }

  return {
    record,
    undo: () => step('undo'),
    redo: () => step('redo'),
    clear,
    snapshot: () => ({
      canUndo: undoStack.length > 0,
      canRedo: redoStack.length > 0,
      undoCount: undoStack.length,
      redoCount: redoStack.length,
      undoLabel: undoStack.at(-1)?.label ?? '',
      redoLabel: redoStack.at(-1)?.label ?? '',
      applying,
    }),
  }
}

/**
 * Does an edit that must not stand without its way back: it is applied first, and taken back when it cannot be recorded.
 * Why it was not done; empty when it was.
 */
export function performEdit(entry: HistoryEntry, record: (entry: HistoryEntry) => boolean): string {
  const refusal = refusalOf(entry.redo())
  if (refusal) return refusal
  if (record(entry)) return ''
  entry.undo()
  return 'not-recorded'
}

/** Why an operation did not do its step; empty when it did. */
function refusalOf(result: unknown): string {
  if (result === false) return 'rejected'
  const record = (result ?? {}) as { ok?: unknown; reason?: unknown }
  return record.ok === false ? String(record.reason || 'rejected') : ''
}
