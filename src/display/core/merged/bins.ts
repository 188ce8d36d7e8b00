/** Items that are drawn together. */
export interface Bin<Item> {
  key: string
  /** Null in the place of one that was taken out. */
  items: (Item | null)[]
  count: number
  /** Of all its items. */
  size: number
}

/** An item knows its bin, and its place among the others there. */
export interface BinItem<Item> {
  readonly size: number
  bin: Bin<Item>
  part: number
}

/**
 * Sorts items into bins: equal keys share bins of limited size. A change to one item then costs the rebuild of one bin,
 * however many items there are.
 */
export interface Bins<Item> {
  put(item: Item, key: string): void
  /** `leavesGap`: what was made of the bin still holds for the others. */
  take(item: Item, leavesGap?: boolean): void
  /** Back into the gap that it left. */
  putBack(item: Item, bin: Bin<Item>, part: number): void
  /** What is made of so little costs little to make anew. */
  isSmall(made: { readonly size: number }): boolean
  /** Whether a bin that gets this key had better give its items to another one: both are small, and each costs a draw. */
  joinsSmallBin(bin: Bin<Item>, key: string): boolean
  /** All items of a bin have another key now. The bin itself did not change. */
  rename(bin: Bin<Item>, key: string): void
  /** What was made of it is to be made anew, of the same items. */
  renew(bin: Bin<Item>): void
  /** All items of a bin that is to be made anew go to another such one, if it has room. */
  joinRenewed(bin: Bin<Item>): void
  isChanged(bin: Bin<Item>): boolean
  /** The bins that changed since the last call, without gaps. Those that are empty are forgotten with it. */
  takeChanged(): Bin<Item>[]
  clear(): void
}

/** Bins that hold less than one in so many of what they may hold are small. */
const smallShare = 16

export const emptyBin = <Item>(key: string): Bin<Item> => ({ key, items: [], count: 0, size: 0 })

/** `isLeft`: all items of a bin are about to leave it, and take along what was made of it. */
export function createBins<Item extends BinItem<Item>>(
  capacity: number,
  isLeft: (bin: Bin<Item>) => boolean,
): Bins<Item> {
  const binsByKey = new Map<string, Bin<Item>[]>()
  const changed = new Set<Bin<Item>>()

  const isSmall = ({ size }: { readonly size: number }) => size * smallShare < capacity

  /** Large ones that are made already are left as they are. */
  const hasRoom = (bin: Bin<Item>, size: number) =>
    bin.size + size <= capacity && (changed.has(bin) || (isSmall(bin) && !isLeft(bin)))

  function knownWithRoom(key: string, size: number): Bin<Item> | undefined {
    const known = binsByKey.get(key)
    // Thousands of items come one after the other.
    const last = known?.at(-1)
    return last && hasRoom(last, size) ? last : known?.findLast((bin) => hasRoom(bin, size))
  }

  function binWithRoom(key: string, size: number): Bin<Item> {
    const known = knownWithRoom(key, size)
    if (known) return known
    const bin = emptyBin<Item>(key)
    binsByKey.set(key, [...(binsByKey.get(key) ?? []), bin])
    return bin
  }

  function keepOnly(key: string, isKept: (bin: Bin<Item>) => boolean) {
    const rest = binsByKey.get(key)?.filter(isKept) ?? []
    if (rest.length > 0) binsByKey.set(key, rest)
    else binsByKey.delete(key)
  }

  function place(item: Item, bin: Bin<Item>, part: number) {
    item.bin = bin
    item.part = part
    bin.items[part] = item
    bin.count++
    bin.size += item.size
  }

  function closeGaps(bin: Bin<Item>) {
    if (bin.count === bin.items.length) return
    bin.items = bin.items.filter((item) => item !== null)
    for (const [part, item] of bin.items.entries()) item!.part = part
  }

  return {
    put(item, key) {
      const bin = binWithRoom(key, item.size)
      place(item, bin, bin.items.length)
      changed.add(bin)
    },
    take(item, leavesGap = false) {
      const { bin, part, size } = item
      bin.items[part] = null
      bin.count--
      bin.size -= size
      if (!leavesGap || bin.count === 0) changed.add(bin)
    },
    putBack: place,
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
    renew: (bin) => void changed.add(bin),
    joinRenewed(bin) {
      const hasRoomForAll = (other: Bin<Item>) =>
        other !== bin && other.count > 0 && changed.has(other) && other.size + bin.size <= capacity
      const other = binsByKey.get(bin.key)?.find(hasRoomForAll)
      if (!other) return
      for (const item of bin.items) if (item) place(item, other, other.items.length)
      Object.assign(bin, emptyBin<Item>(bin.key))
    },
    isChanged: (bin) => changed.has(bin),
    takeChanged() {
      const result = [...changed]
      changed.clear()
      for (const bin of result) {
        closeGaps(bin)
        if (bin.count === 0) keepOnly(bin.key, ({ count }) => count > 0)
      }
      return result
    },
    clear() {
      binsByKey.clear()
      changed.clear()
    },
  }
}
