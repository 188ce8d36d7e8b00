/** Items that are drawn together, each with its size. */
export interface Bin<Item> {
  key: string
  readonly items: Map<Item, number>
  size: number
}

/**
 * Sorts items into bins: equal keys share bins of limited size. A change to one item then costs the rebuild of one bin,
 * however many items there are.
 */
export interface Bins<Item> {
  put(item: Item, key: string, size: number): Bin<Item>
  take(item: Item, bin: Bin<Item>): void
  /** All items of a bin have another key now. The bin itself did not change. */
  rename(bin: Bin<Item>, key: string): void
  isChanged(bin: Bin<Item>): boolean
  /** The bins that changed since the last call. Those that are empty are forgotten with it. */
  takeChanged(): Bin<Item>[]
}

export function createBins<Item>(capacity: number): Bins<Item> {
  const binsByKey = new Map<string, Bin<Item>[]>()
  const changed = new Set<Bin<Item>>()

  function binWithRoom(key: string, size: number): Bin<Item> {
    const bins = binsByKey.get(key) ?? []
    // The last one nearly always has room; the others may since items were taken out.
    const known = bins.findLast((bin) => bin.size + size <= capacity)
    if (known) return known
    const bin = { key, items: new Map<Item, number>(), size: 0 }
    binsByKey.set(key, [...bins, bin])
    return bin
  }

  function keepOnly(key: string, isKept: (bin: Bin<Item>) => boolean) {
    const rest = binsByKey.get(key)?.filter(isKept) ?? []
    if (rest.length > 0) binsByKey.set(key, rest)
    else binsByKey.delete(key)
  }

  return {
    put(item, key, size) {
      const bin = binWithRoom(key, size)
      bin.items.set(item, size)
      bin.size += size
      changed.add(bin)
      return bin
    },
    take(item, bin) {
      bin.size -= bin.items.get(item) ?? 0
      bin.items.delete(item)
      changed.add(bin)
    },
    rename(bin, key) {
      keepOnly(bin.key, (other) => other !== bin)
      bin.key = key
      binsByKey.set(key, [...(binsByKey.get(key) ?? []), bin])
    },
    isChanged: (bin) => changed.has(bin),
    takeChanged() {
      const result = [...changed]
      changed.clear()
      for (const { key, items } of result) {
        if (items.size === 0) keepOnly(key, (bin) => bin.items.size > 0)
      }
      return result
    },
  }
}
