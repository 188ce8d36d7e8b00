/*
 * Keeps texts in a map behind the storage interface and exposes that map, so tests can look at
 * what was written.
 */
import type { ListedStore } from '../../src/base/storage/storage.ts'

/** A web view's storage in memory; a full one takes nothing more. */
export function createTextStore(
  stored: Readonly<Record<string, string>> = {},
  { full = false } = {},
): ListedStore & { readonly texts: Map<string, string> } {
  const texts = new Map(Object.entries(stored))
  return {
    texts,
    get length() {
      return texts.size
    },
    // Keys count in the order they were first set; an index past the end gives null.
    key: (index) => [...texts.keys()][index] ?? null,
    getItem: (key) => texts.get(key) ?? null,
    setItem(key, text) {
      // Thrown before the map is touched, so even an existing key keeps its old text.
      if (full) throw new Error('full')
      texts.set(key, text)
    },
    removeItem: (key) => void texts.delete(key),
  }
}
