import type { EditHistory, EditRefusal, HistoryEntry, HistoryStepResult, StepOutcome } from '../records.ts'

const LONGEST_HISTORY = 100

/**
 * Does edits, undoes and redoes them. No edit ever holds up those before it: one that finds nothing to change is passed over,
 * and one that fails is taken back and left behind. Each goes to the other stack nevertheless, so that the order of the edits
 * stays what it was. While a step runs, nothing is recorded: what it calls would record itself as a new edit.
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

  function perform(entry: HistoryEntry, first = entry.redo): '' | EditRefusal {
    if (applying) return 'not-recorded'
    const outcome = attempt(first, entry.undo)
    if (outcome instanceof Error) return 'failed'
    if (outcome !== true) return 'unchanged'
    return record(entry) ? '' : 'not-recorded'
  }

  function step(direction: 'undo' | 'redo'): HistoryStepResult {
    if (applying) return { ok: false, reason: 'busy' }
    const [source, target] = direction === 'undo' ? [undoStack, redoStack] : [redoStack, undoStack]
    applying = true
    try {
      for (let entry = source.pop(); entry; entry = source.pop()) {
        const { label } = entry
        const outcome = attempt(entry[direction], entry[direction === 'undo' ? 'redo' : 'undo'])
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
    perform,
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

/** What an operation did before it failed is taken back, as far as that can be done. */
function attempt(operation: () => StepOutcome, takeBack: () => StepOutcome): StepOutcome | Error {
  try {
    return operation()
  } catch (thrown) {
    console.error('[Tavik session edit] edit failed', thrown)
    try {
      takeBack()
    } catch (left) {
      console.error('[Tavik session edit] edit not taken back', left)
    }
    return thrown instanceof Error ? thrown : new Error(String(thrown))
  }
}
