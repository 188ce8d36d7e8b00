import type { EditHistory, HistoryEntry, HistoryStepResult, StepFailure, StepOutcome } from '../records.ts'

type Direction = 'undo' | 'redo'

const LONGEST_HISTORY = 100

/**
 * Does edits, undoes and redoes them. One that finds nothing to change holds up none of those before it: it is passed over, and
 * goes to the other stack, so that the order of the edits stays what it was. One that fails is taken back and stays where it is:
 * those before it were made in a model that is not there again yet. While a step runs, nothing is recorded: what it calls would
 * record itself as a new edit.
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

  const perform: EditHistory['perform'] = (entry, first = entry.redo) => {
    if (applying) return 'not-recorded'
    const outcome = attempt({ ...entry, redo: first }, 'redo')
    if (isFailure(outcome)) return outcome
    if (outcome !== true) return 'unchanged'
    return record(entry) ? '' : 'not-recorded'
  }

  function step(direction: Direction): HistoryStepResult {
    if (applying) return { ok: false, reason: 'busy' }
    const [source, target] = direction === 'undo' ? [undoStack, redoStack] : [redoStack, undoStack]
    applying = true
    try {
      for (let entry = source.at(-1); entry; entry = source.at(-1)) {
        const { label } = entry
        const outcome = attempt(entry, direction)
        if (isFailure(outcome)) return { ok: false, reason: outcome, label }
        source.pop()
        if (outcome !== 'gone') target.push(entry)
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

const isFailure = (outcome: StepOutcome | StepFailure) => outcome === 'failed' || outcome === 'half-done'

/** What a step did before it failed is taken back by the opposite step. */
function attempt({ keepFor, ...steps }: HistoryEntry, direction: Direction): StepOutcome | StepFailure {
  const opposite = direction === 'undo' ? 'redo' : 'undo'
  if (tried(() => keepFor?.(opposite)) === 'failed') return 'failed'
  const outcome = tried(steps[direction])
  if (outcome !== 'failed') return outcome
  return tried(steps[opposite]) === 'failed' ? 'half-done' : 'failed'
}

function tried<Result>(operation: () => Result): Result | 'failed' {
  try {
    return operation()
  } catch (error) {
    console.error('[Tavik session edit] step failed', error)
    return 'failed'
  }
}
