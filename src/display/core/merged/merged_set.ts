import { type BufferGeometry, Group, Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { finish } from '../../../base/interaction/steps.ts'
import { createWorldMatrices, type WorldMatrices } from '../matrix_copies.ts'
import { type Bin, type BinItem, createBins, emptyBin } from './bins.ts'
import { createRegions, type RegionOf } from './regions.ts'
import { createSourceEntries } from './source_entries.ts'

/** What an object adds to a merged one. */
export interface MergeTraits {
  /** Only objects with the same key can be merged. */
  readonly key: string
  /** Stays the same object for as long as nothing changed in it. */
  readonly content: object
  readonly size: number
}

/** One way of merging: the model's objects themselves, or their edge lines. */
export interface MergeKind<Source extends Object3D, Traits extends MergeTraits> {
  /** Largest sum of sizes in one merged object. A change to one source costs the rebuild of that much. */
  readonly capacity: number
  /** Null for what cannot be merged. `former`: how the source looked when it was merged; the same is given back where it still does. */
  traitsOf(source: Source, former?: Traits): Traits | null
  /** `origin`: the point from which the geometry's positions count. */
  merge(parts: readonly MergePart<Source, Traits>[]): Merged
  /** Makes a merged object look as its parts do now, whose content is the same; false when they have to be merged anew. */
  changeMaterial?(drawable: Object3D, traits: Traits): boolean
}

export interface Merged {
  readonly drawable: Mesh | Object3D
  readonly origin: Vector3
  /** Leaves out one of the parts, by its place among them, or draws it again. Where it is missing, the others are merged anew. */
  showPart?(part: number, isShown: boolean): void
}

export interface MergePart<Source, Traits> {
  readonly source: Source
  readonly traits: Traits
  /** Where the source stands; stays as it is when that moves on. */
  readonly matrixWorld: Matrix4
}

interface Entry<Source, Traits> extends MergePart<Source, Traits>, BinItem<Entry<Source, Traits>> {
  readonly parent: Object3D | null
  traits: Traits
  matrixWorld: Matrix4
  /** A finger moves it: it is merged only with what goes along. */
  readonly isFollowed: boolean
  /** Of where it was merged. Objects of different regions are never merged with each other. */
  region: string
  /** The list that it stands on, or why it stands on none. */
  on: symbol
  /** The one that was named after it. */
  next: Entry<Source, Traits> | null
}

interface Piece extends Merged {
  readonly size: number
  /** How often all its parts moved together. */
  moves: number
}

/** The gap that an object left in a merged one. */
interface Gap<Source, Traits> extends Pick<Entry<Source, Traits>, 'bin' | 'part' | 'matrixWorld'> {
  readonly piece: Piece
  readonly moves: number
  readonly content: object
}

/** A merged object of which less than one part in so many is left is merged anew, unless the others may be shown again. */
const fewestLeft = 4

/** Those of a merged object that look different now, each as the first one does or not. */
interface MaterialChange<Entry> {
  readonly entries: Entry[]
  isShared: boolean
}

/** Those of a merged object that are drawn from other data now, as surfaces that were turned inside out. */
interface ContentChange<Entry> {
  readonly entries: Entry[]
  /** From what they were merged. */
  readonly from: object[]
}

/** What became of those of a merged object that stand elsewhere now. */
interface Move<Entry> {
  /** Of the first one. */
  readonly delta: Matrix4
  readonly entries: Entry[]
  /** Where they were merged. */
  readonly from: Matrix4[]
  /** The others moved as the first one did. */
  isShared: boolean
}

/** It is not to be seen, as all that is merged with it, and waits for them to come back. */
const hidden = Symbol('hidden')
const takenBack = Symbol('taken back')
/** The set knows it no more, but one that was named before it may. */
const dropped = Symbol('dropped')

/**
 * Keeps merged copies of objects in step with them. It has a list of the objects that are to be seen, which each round writes anew
 * or changes. Those that changed, came or went cost the rebuild of small merged objects, and leave gaps in large ones, to which they
 * return when they are again as they were. Where all that were merged moved together, their merged object goes along as it is; where
 * all look different in the same way, it does so too.
 */
export interface MergedSet<Source extends Object3D> {
  /** The merged objects. */
  readonly group: Group
  /** Begins a new list. `matrices`: the same for all sets that are asked about the same objects. */
  listAll(matrices?: WorldMatrices): Round<Source>
  /** Goes on with the list of the last round, whether that was ended or not. */
  changeList(matrices?: WorldMatrices): ChangeRound<Source>
  /**
   * For objects that a finger moves, all of them as it does `pivot`: they get merged objects of their own, which the answer moves on
   * with it as they are, until the next round. Objects that are hidden or not merged are passed over.
   */
  follow(moved: readonly Object3D[], pivot: Matrix4, matrices?: WorldMatrices): (pivot: Matrix4) => void
  dispose(): void
}

export interface Round<Source extends Object3D> {
  /** Puts an object on the list; false when it cannot be merged. `stands`: it is where it was in the last round. */
  add(source: Source, stands?: boolean): boolean
  /** Drops what is not on the list, and brings the merged objects up to date. */
  end(): void
  /** The same, with a pause after each merged object. */
  endInSteps(): Generator<void, void>
}

/** Takes objects off the list; those that are added again stay. */
export interface ChangeRound<Source extends Object3D> extends Round<Source> {
  takeBack(source: Source): void
  /** All that are directly below this parent. */
  takeBackBelow(parent: Object3D): void
  /** All that are no longer below the parent that they had when they were added. */
  takeBackLeft(): void
}

export function createMergedSet<Source extends Object3D, Traits extends MergeTraits>(
  kind: MergeKind<Source, Traits>,
  millimetersPerUnit: () => number | null = () => 1,
): MergedSet<Source> {
  type OwnEntry = Entry<Source, Traits>
  const group = new Group()
  const entries = createSourceEntries<OwnEntry>()
  const materialChanges = new Map<Bin<OwnEntry>, MaterialChange<OwnEntry>>()
  const contentChanges = new Map<Bin<OwnEntry>, ContentChange<OwnEntry>>()
  const bins = createBins<OwnEntry>(
    kind.capacity,
    (bin) => materialChanges.get(bin)?.entries.length === bin.count,
  )
  const pieces = new Map<Bin<OwnEntry>, Piece>()
  const gaps = new WeakMap<Source, Gap<Source, Traits>>()
  const moves = new Map<Bin<OwnEntry>, Move<OwnEntry>>()
  /** The merged objects that a finger moves: where they were merged, and their place in the finger's pivot. */
  const followed = new Map<Object3D, { merged: Matrix4; inPivot: Matrix4 }>()
  let regions: RegionOf | null = null
  let list = Symbol('list')
  /** Named last. Most rounds name the same objects in the same order: the next one is found without a search. */
  let last: OwnEntry | null = null
  /** The known ones that may not be on the list. */
  let doubtful: Set<OwnEntry> | 'all' = new Set()

  const regionOf: RegionOf = (matrixWorld) => {
    regions ??= createRegions(matrixWorld, millimetersPerUnit())
    return regions(matrixWorld)
  }

  function entryFor(source: Source): OwnEntry | undefined {
    const next = last?.next
    return next?.source === source && next.on !== dropped ? next : entries.get(source)
  }

  function add(source: Source, stands: boolean, matrixOf: WorldMatrices, isFollowed = false): boolean {
    const known = entryFor(source)
    const traits = kind.traitsOf(source, known?.traits)
    if (!traits) {
      if (known) takeEntryBack(known)
      return false
    }
    const wasHidden = known !== undefined && known.on !== list && known.on !== takenBack
    // Others that were hidden with it need a look.
    if (wasHidden) doubtful = 'all'
    const { content } = known?.traits ?? {}
    if (
      known?.isFollowed === isFollowed &&
      (content === traits.content || (known.on !== hidden && isReplaceable(known, traits, matrixOf)))
    ) {
      const hasSameKey = known.traits.key === traits.key
      known.traits = traits
      known.on = list
      if (last && last.next !== known) last.next = known
      last = known
      if (!stands || wasHidden) noteMove(known, matrixOf(source, known.matrixWorld))
      if (!hasSameKey) noteMaterialChange(known)
      if (content !== traits.content) noteContentChange(known, content!)
      return true
    }
    if (known) leaveBin(known)
    const matrixWorld = matrixOf(source, known?.matrixWorld)
    const { size } = traits
    if (known) forget(known)
    const entry: OwnEntry = {
      source,
      parent: source.parent,
      traits,
      matrixWorld,
      isFollowed,
      region: regionOf(matrixWorld),
      size,
      bin: noBin,
      part: 0,
      on: list,
      next: known?.next ?? null,
    }
    putInBin(entry)
    entries.add(entry)
    if (last) last.next = entry
    last = entry
    return true
  }

  function forget(entry: OwnEntry) {
    entries.remove(entry)
    entry.on = dropped
  }

  function putInBin(entry: OwnEntry) {
    const gap = gapFor(entry)
    if (gap) {
      const { bin, part, piece } = gap
      bins.putBack(entry, bin, part)
      piece.showPart!(part, true)
      gaps.delete(entry.source)
    } else {
      bins.put(entry, keyOf(entry))
    }
    // What is hidden there must not be drawn with it.
    if (pieces.get(entry.bin)?.drawable.visible === false) doubtful = 'all'
  }

  function gapFor(entry: OwnEntry): Gap<Source, Traits> | null {
    const gap = gaps.get(entry.source)
    const fits =
      gap !== undefined &&
      isOpen(gap) &&
      gap.bin.key === keyOf(entry) &&
      gap.content === entry.traits.content &&
      gap.matrixWorld.equals(entry.matrixWorld)
    return fits ? gap : null
  }

  const isOpen = ({ bin, piece, moves: since }: Gap<Source, Traits>) =>
    pieces.get(bin) === piece && piece.moves === since && !bins.isChanged(bin)

  function leaveBin(
    entry: OwnEntry,
    { isHidden = false, matrixWorld = entry.matrixWorld, content = entry.traits.content } = {},
  ) {
    const { source, bin, part } = entry
    const piece = pieces.get(bin)
    const leavesGap =
      piece?.showPart !== undefined &&
      !bins.isChanged(bin) &&
      !bins.isSmall(piece) &&
      (isHidden || bin.size * fewestLeft > piece.size)
    if (leavesGap) {
      piece.showPart!(part, false)
      const former = gaps.get(source)
      // What was selected goes back to where it came from.
      if (!former || !isOpen(former))
        gaps.set(source, { bin, piece, part, matrixWorld, moves: piece.moves, content })
    }
    bins.take(entry, leavesGap)
  }

  /** Whether it fits where it was merged. */
  const isReplaceable = (
    { source, traits: former, matrixWorld }: OwnEntry,
    traits: Traits,
    matrixOf: WorldMatrices,
  ) =>
    former.key === traits.key && former.size === traits.size && matrixOf(source, matrixWorld) === matrixWorld

  function noteContentChange(entry: OwnEntry, from: object) {
    const change = contentChanges.get(entry.bin)
    if (change) {
      change.entries.push(entry)
      change.from.push(from)
    } else {
      contentChanges.set(entry.bin, { entries: [entry], from: [from] })
    }
  }

  function settleContents() {
    for (const [bin, { entries: changed, from }] of contentChanges) {
      if (bins.isChanged(bin)) continue
      if ((bin.count - changed.length) * fewestLeft < bin.count && !changed.some(gapFor)) {
        bins.renew(bin)
        // Edge lines are found in turns, and each turn was merged by itself.
        if (changed.length === bin.count) bins.joinRenewed(bin)
        continue
      }
      for (const [number, entry] of changed.entries()) {
        if (entry.on === dropped) continue
        leaveBin(entry, { content: from[number]! })
        putInBin(entry)
      }
    }
    contentChanges.clear()
  }

  function noteMove(entry: OwnEntry, to: Matrix4) {
    const { matrixWorld: from, bin } = entry
    if (to === from) return
    let move = moves.get(bin)
    if (!move) {
      const delta = moveBetween(from, to)
      move = { delta, entries: [], from: [], isShared: keepsSizes(delta) }
      moves.set(bin, move)
    }
    move.entries.push(entry)
    move.from.push(from)
    move.isShared &&= isNearly(goal.multiplyMatrices(move.delta, from), to)
    entry.matrixWorld = to
  }

  /** Answers whether any of them found another bin. */
  function settleMoves(): boolean {
    let haveLeft = false
    for (const [drawable, { merged }] of followed) placeDrawable(drawable, merged)
    followed.clear()
    for (const [bin, { delta, entries: moved, from, isShared }] of moves) {
      const piece = pieces.get(bin)
      const isMadeAnew = bins.isChanged(bin)
      const staysInRegion = (entry: OwnEntry) => regionOf(entry.matrixWorld) === entry.region
      if (!isMadeAnew && isShared && moved.length === bin.count && piece && staysInRegion(moved[0]!)) {
        placeDrawable(piece.drawable, goal.multiplyMatrices(delta, piece.drawable.matrix))
        piece.moves++
        continue
      }
      for (const [number, entry] of moved.entries()) {
        if (isMadeAnew && staysInRegion(entry)) continue
        haveLeft = true
        leaveBin(entry, { matrixWorld: from[number]! })
        entry.region = regionOf(entry.matrixWorld)
        putInBin(entry)
      }
    }
    moves.clear()
    return haveLeft
  }

  function noteMaterialChange(entry: OwnEntry) {
    const change = materialChanges.get(entry.bin)
    if (!change) {
      materialChanges.set(entry.bin, { entries: [entry], isShared: true })
      return
    }
    change.isShared &&= change.entries[0]!.traits.key === entry.traits.key
    change.entries.push(entry)
  }

  function changeMaterials(haveLeft: boolean) {
    for (const [bin, { entries: noted, isShared }] of materialChanges) {
      materialChanges.delete(bin)
      // Those that moved as well have found their place.
      const isLeft = (entry: OwnEntry) => entry.bin === bin && keyOf(entry) !== bin.key
      const changed = isShared && !haveLeft ? noted : noted.filter(isLeft)
      if (changed.length === 0 || !isLeft(changed[0]!)) continue
      const drawable = pieces.get(bin)?.drawable
      const key = keyOf(changed[0]!)
      if (
        isShared &&
        changed.length * 2 > bin.count &&
        drawable &&
        !gapFor(changed[0]!) &&
        !bins.joinsSmallBin(bin, key) &&
        kind.changeMaterial?.(drawable, changed[0]!.traits)
      ) {
        const others = changed.length === bin.count ? [] : unchangedOf(bin)
        for (const entry of others) leaveBin(entry)
        bins.rename(bin, key)
        for (const entry of others) putInBin(entry)
        continue
      }
      for (const entry of changed) {
        leaveBin(entry)
        putInBin(entry)
      }
    }
  }

  const unchangedOf = ({ items, key }: Bin<OwnEntry>) =>
    items.filter((entry) => entry?.on === list && keyOf(entry) === key) as OwnEntry[]

  function* endInSteps() {
    settleContents()
    changeMaterials(settleMoves())
    const absent = doubtful === 'all' ? findAbsent() : [...doubtful].filter(isAbsent)
    const waiting = hiddenBins(absent)
    if (doubtful === 'all') for (const { drawable } of pieces.values()) drawable.visible = true
    for (const bin of waiting) pieces.get(bin)!.drawable.visible = false
    for (const entry of absent) {
      if (waiting.has(entry.bin)) {
        entry.on = hidden
        continue
      }
      leaveBin(entry, { isHidden: true })
      forget(entry)
    }
    doubtful = new Set()
    if (last) last.next = null
    last = null
    yield* rebuildChanged()
  }

  const isAbsent = (entry: OwnEntry) => entry.on !== list

  function findAbsent(): OwnEntry[] {
    const absent: OwnEntry[] = []
    entries.forEach((entry) => {
      if (isAbsent(entry)) absent.push(entry)
    })
    return absent
  }

  function takeEntryBack(entry: OwnEntry) {
    if (isAbsent(entry)) return
    entry.on = takenBack
    if (doubtful !== 'all') doubtful.add(entry)
  }

  /**
   * Layers and isolated objects come and go: what was merged waits for them, unless they left the model. It is never merged anew
   * while they are hidden: nobody knows how they will look.
   */
  function hiddenBins(absent: readonly OwnEntry[]): Set<Bin<OwnEntry>> {
    const whole = wholeBinsOf(
      absent.filter(({ source, parent }) => parent !== null && source.parent === parent),
    )
    return new Set([...whole].filter((bin) => !bins.isChanged(bin)))
  }

  /** Those of which nothing else is merged with these. */
  function wholeBinsOf(some: readonly OwnEntry[]): Set<Bin<OwnEntry>> {
    const counts = new Map<Bin<OwnEntry>, number>()
    for (const { bin } of some) counts.set(bin, (counts.get(bin) ?? 0) + 1)
    return new Set([...counts].filter(([bin, count]) => bin.count === count).map(([bin]) => bin))
  }

  function follow(moved: readonly Object3D[], pivot: Matrix4, matrices: WorldMatrices) {
    const own = moved
      .flatMap((object) => entries.get(object as Source) ?? [])
      .filter((entry) => !isAbsent(entry))
    const whole = wholeBinsOf(own)
    for (const { source, bin } of own) if (!whole.has(bin)) add(source, false, matrices, true)
    settleContents()
    settleMoves()
    finish(rebuildChanged())
    const toPivot = pivot.clone().invert()
    for (const bin of new Set(own.map(({ source }) => entries.get(source)!.bin))) {
      const { drawable } = pieces.get(bin)!
      const { source, matrixWorld } = bin.items.find((entry) => entry !== null)!
      const inPivot = drawable.matrix.clone().premultiply(moveBetween(matrixWorld, source.matrixWorld))
      followed.set(drawable, { merged: drawable.matrix.clone(), inPivot: inPivot.premultiply(toPivot) })
    }
    carry(pivot)
    return carry
  }

  function carry(pivot: Matrix4) {
    for (const [drawable, { inPivot }] of followed)
      placeDrawable(drawable, goal.multiplyMatrices(pivot, inPivot))
  }

  function* rebuildChanged() {
    for (const bin of bins.takeChanged()) {
      removeDrawable(bin)
      if (bin.count > 0) addDrawable(bin)
      yield
    }
  }

  function addDrawable(bin: Bin<OwnEntry>) {
    const merged = kind.merge(bin.items as OwnEntry[])
    const { drawable, origin } = merged
    drawable.matrixAutoUpdate = false
    placeDrawable(drawable, goal.makeTranslation(origin))
    drawable.raycast = () => {}
    group.add(drawable)
    pieces.set(bin, Object.assign(merged, { size: bin.size, moves: 0 }))
  }

  function removeDrawable(bin: Bin<OwnEntry>) {
    const drawable = pieces.get(bin)?.drawable as Mesh | undefined
    drawable?.removeFromParent()
    ;(drawable?.geometry as BufferGeometry | undefined)?.dispose()
    pieces.delete(bin)
  }

  /** Also where merging broke off: some bins may have no merged object, and some merged objects no entries any more. */
  function dispose() {
    entries.clear()
    bins.clear()
    regions = null
    doubtful = new Set()
    last = null
    followed.clear()
    moves.clear()
    materialChanges.clear()
    contentChanges.clear()
    for (const bin of pieces.keys()) removeDrawable(bin)
  }

  const roundWith = (matrices: WorldMatrices): ChangeRound<Source> => ({
    add: (source, stands = false) => add(source, stands, matrices),
    end: () => finish(endInSteps()),
    endInSteps,
    takeBack(source) {
      const entry = entries.get(source)
      if (entry) takeEntryBack(entry)
    },
    takeBackBelow: (parent) => entries.forEachBelow(parent, takeEntryBack),
    takeBackLeft() {
      entries.forEach((entry) => {
        if (entry.source.parent !== entry.parent) takeEntryBack(entry)
      })
    },
  })

  return {
    group,
    listAll(matrices = createWorldMatrices()) {
      list = Symbol('list')
      doubtful = 'all'
      last = null
      return roundWith(matrices)
    },
    changeList: (matrices = createWorldMatrices()) => roundWith(matrices),
    follow: (moved, pivot, matrices = createWorldMatrices()) => follow(moved, pivot, matrices),
    dispose,
  }
}

/** The key of its bin. A text that was put together is compared letter by letter. */
function keyOf({ isFollowed, region, traits }: Entry<unknown, MergeTraits>): string {
  const place = isFollowed ? `moving ${region}` : region
  return place ? place + traits.key : traits.key
}

/** Of an entry that is about to get its own. */
const noBin = emptyBin<never>('')

const goal = new Matrix4()

const moveBetween = (from: Matrix4, to: Matrix4) => from.clone().invert().premultiply(to)

function placeDrawable(drawable: Object3D, matrix: Matrix4) {
  drawable.matrix.copy(matrix)
  drawable.matrixWorldNeedsUpdate = true
}

/** Texts that face the viewer have their size in what was merged. */
function keepsSizes({ elements: m }: Matrix4): boolean {
  const columns = [0, 4, 8].map((at) => new Vector3(m[at], m[at + 1], m[at + 2]))
  return columns.every((column, number) => {
    const next = columns[(number + 1) % 3]!
    return Math.abs(column.lengthSq() - 1) < 1e-9 && Math.abs(column.dot(next)) < 1e-9
  })
}

/** But for rounding. */
function isNearly({ elements: one }: Matrix4, { elements: other }: Matrix4): boolean {
  return one.every((value, at) => Math.abs(value - other[at]!) <= 1e-9 + 1e-12 * Math.abs(value))
}
