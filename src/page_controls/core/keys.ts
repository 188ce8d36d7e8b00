export interface KeyPress {
  readonly key: string
  readonly code?: string
  readonly repeat?: boolean
  readonly ctrlKey: boolean
  readonly metaKey: boolean
  readonly altKey: boolean
  readonly shiftKey: boolean
  readonly target: unknown
}

/** Keys typed here belong to the field, not to the page. */
function isEditableTarget(target: unknown): boolean {
  const element = target as Partial<HTMLElement> | null
  if (!element) return false
  if (/^(input|textarea|select)$/i.test(element.tagName ?? '') || element.isContentEditable) return true
  return /^(true|plaintext-only)$/i.test(element.getAttribute?.('contenteditable') ?? '')
}

/** F8 alone switches the quarter-turn snap; held down it counts once. */
export function isOrthogonalSnapToggleKey(press: KeyPress): boolean {
  const name = (press.key || press.code || '').toUpperCase()
  const isModified = press.ctrlKey || press.metaKey || press.altKey || press.shiftKey
  return name === 'F8' && !press.repeat && !isModified && !isEditableTarget(press.target)
}

/** Which way a key goes through the session's edits; none for every other key. */
export function historyStepOf(press: KeyPress): 'undo' | 'redo' | null {
  if (!(press.ctrlKey || press.metaKey) || press.altKey || isEditableTarget(press.target)) return null
  const key = press.key.toLowerCase()
  if (key === 'y') return 'redo'
  if (key !== 'z') return null
  return press.shiftKey ? 'redo' : 'undo'
}
