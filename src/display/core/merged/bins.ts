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
  /** `leavesGap`: what was made of the bin still holds for the others. */
  take(item: Item, bin: Bin<Item>, leavesGap?: boolean): void
  /** Back into the gap that it left. */
  putBack(item: Item, bin: Bin<Item>, size: number): void
  /** What is made of so little costs little to make anew. */
  isSmall(made: { readonly size: number }): boolean
  /** Whether a bin that gets this key had better give its items to another one: both are small, and each costs a draw. */
  joinsSmallBin(bin: Bin<Item>, key: string): boolean
  /** All items of a bin have another key now. The bin itself did not change. */
  rename(bin: Bin<Item>, key: string): void
  isChanged(bin: Bin<Item>): boolean
  /** The bins that changed since the last call. Those that are empty are forgotten with it. */
  takeChanged(): Bin<Item>[]
}

/** Bins that hold less than one in so many of what they may hold are small. */
const smallShare = 16

export function createBins<Item>(capacity: number): Bins<Item> {
  const binsByKey = new Map<string, Bin<Item>[]>()
  const changed = new Set<Bin<Item>>()

  const isSmall = ({ size }: { readonly size: number }) => size * smallShare < capacity

  /** Large ones that are made already are left as they are. */
  const knownWithRoom = (key: string, size: number) =>
    binsByKey.get(key)?.findLast((bin) => bin.size + size <= capacity && (changed.has(bin) || isSmall(bin)))

  function binWithRoom(key: string, size: number): Bin<Item> {
    const known = knownWithRoom(key, size)
    if (known) return known
    const bin = { key, items: new Map<Item, number>(), size: 0 }
    binsByKey.set(key, [...(binsByKey.get(key) ?? []), bin])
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
    take(item, bin, leavesGap = false) {
      bin.size -= bin.items.get(item) ?? 0
      bin.items.delete(item)
      if (!leavesGap || bin.items.size === 0) changed.add(bin)
    },
    putBack(item, bin, size) {
      bin.items.set(item, size)
      bin.size += size
    },
    isSmall,
    joinsSmallBin(bin, key) {
      const other = isSmall(bin) && knownWithRoom(key, bin.size)
      return Boolean(other) && isSmall(other as Bin<Item>)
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
