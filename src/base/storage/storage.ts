/**
 * The part of the web view's local storage that the page uses. Snapshots with pictures do fill the storage up, and a web
 * view may refuse it altogether; neither may end the handler that wanted to remember something.
 */
export type TextStore = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

/** A store that also says what it holds. */
export type ListedStore = TextStore & Pick<Storage, 'length' | 'key'>

export function readStoredText(store: TextStore | null, key: string): string | null {
  try {
    return store?.getItem(key) ?? null
  } catch {
    return null
  }
}

export function writeStoredText(store: TextStore | null, key: string, text: string): boolean {
  return attempt(store, key, (found) => found.setItem(key, text))
}

export function removeStoredText(store: TextStore | null, key: string): boolean {
  return attempt(store, key, (found) => found.removeItem(key))
}

/** The keys that begin with a text; none where the storage can't be read. */
export function storedKeys(store: ListedStore | null, begin: string): string[] {
  try {
    const keys = Array.from({ length: store?.length ?? 0 }, (_, index) => store!.key(index) ?? '')
    return keys.filter((key) => key.startsWith(begin))
  } catch {
    return []
  }
}

function attempt(store: TextStore | null, key: string, change: (store: TextStore) => void): boolean {
  try {
    if (!store) return false
    change(store)
    return true
  } catch (error) {
    console.error(`Nothing was stored under ${key}`, error)
    return false
  }
}

/** The page's own storage; none where the web view refuses it (even reading the property may throw). */
export function pageStorage(): ListedStore | null {
  try {
    return globalThis.localStorage ?? null
  } catch {
    return null
  }
}
