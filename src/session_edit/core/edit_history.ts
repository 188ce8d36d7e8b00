import type { EditHistory, HistoryEntry, HistoryStepResult } from '../records.ts'

const LONGEST_HISTORY = 100

/**
 * Undo and redo over edits that have been applied already. No edit ever holds up those before it: one that finds nothing to
 * change is passed over, and one that fails is left behind. Each goes to the other stack nevertheless, so that the order of
 * the edits stays what it was. While an operation runs, nothing is recorded: what it calls would record itself as a new edit.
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
    if (applying) return { ok: false, reason: 'busy' }
    const [source, target] = direction === 'undo' ? [undoStack, redoStack] : [redoStack, undoStack]
    applying = true
    try {
      for (let entry = source.pop(); entry; entry = source.pop()) {
        const { label } = entry
        const outcome = attempt(entry[direction])
        if (outcome !== 'gone') target.push(entry)
        if (outcome instanceof Error) return { ok: false, reason: 'exception', label, error: outcome }
        if (outcome === true) return { ok: true, reason: '', label }
      }
    } finally {
      applying = false
    }
    return { ok: false, reason: 'empty' }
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
      changesModel: undoStack.some(({ sparesModel }) => !sparesModel),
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
export function performEdit(
  entry: HistoryEntry,
  record: (entry: HistoryEntry) => boolean,
): '' | 'unchanged' | 'failed' | 'not-recorded' {
  const outcome = attempt(entry.redo)
  if (outcome instanceof Error) return 'failed'
  if (outcome !== true) return 'unchanged'
  if (record(entry)) return ''
  entry.undo()
  return 'not-recorded'
}

function attempt<Outcome>(operation: () => Outcome): Outcome | Error {
  try {
    return operation()
  } catch (thrown) {
    console.error('[Tavik session edit] edit failed', thrown)
    return thrown instanceof Error ? thrown : new Error(String(thrown))
  }
}
