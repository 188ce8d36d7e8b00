import { type BufferGeometry, Group, Matrix4, type Mesh, type Object3D, type Vector3 } from 'three'
import { type Bin, createBins } from './bins.ts'

/** What an object adds to a merged one. */
export interface MergeLook {
  /** Only objects with the same key can be merged. */
  readonly key: string
  /** Stays the same object for as long as nothing changed in it. */
  readonly content: object
  readonly size: number
}

/** One way of merging: the model's objects themselves, or their edge lines. */
export interface MergeKind<Source extends Object3D, Look extends MergeLook> {
  /** Largest sum of sizes in one merged object. A change to one source costs the rebuild of that much. */
  readonly capacity: number
  /** Null for what cannot be merged. */
  lookOf(source: Source): Look | null
  /** A quick test; false when in doubt. */
  isCurrent(look: Look, source: Source): boolean
  /** `origin`: the point from which the geometry's positions count. */
  merge(parts: readonly MergePart<Source, Look>[]): { drawable: Mesh | Object3D; origin: Vector3 }
}

export interface MergePart<Source, Look> {
  readonly source: Source
  readonly look: Look
  /** Where the source stands; stays as it is when that moves on. */
  readonly matrixWorld: Matrix4
}

interface Entry<Source, Look> extends MergePart<Source, Look> {
  look: Look
  /** Objects of different places are never merged with each other. */
  readonly place: '' | 'moving '
  bin: Bin<Entry<Source, Look>>
  round: number
}

/**
 * Keeps merged copies of objects in step with them. Each round names every object that is to be seen; those that changed,
 * came or went cost the rebuild of the merged objects that hold them, and of no others.
 */
export interface MergedSet<Source extends Object3D> {
  /** The merged objects. */
  readonly group: Group
  /** Names an object of this round; false when it cannot be merged. */
  add(source: Source): boolean
  /** Drops what was not named and brings the merged objects up to date. */
  endRound(): void
  /**
   * Between rounds, for objects that a finger moves: they get merged objects of their own. Objects that are not merged are
   * passed over.
   */
  follow(moved: Iterable<Object3D>): void
  /** The followed objects went on together, by this matrix since then: their merged objects go along as they are. */
  carry(step: Matrix4): void
  dispose(): void
}

export function createMergedSet<Source extends Object3D, Look extends MergeLook>(
  kind: MergeKind<Source, Look>,
): MergedSet<Source> {
  type OwnEntry = Entry<Source, Look>
  const group = new Group()
  const entries = new Map<Source, OwnEntry>()
  const bins = createBins<OwnEntry>(kind.capacity)
  const drawables = new Map<Bin<OwnEntry>, Object3D>()
  let round = 0
  let lastMatrix = new Matrix4()

  function add(source: Source, place: OwnEntry['place'] = ''): boolean {
    const known = entries.get(source)
    const stands = known?.place === place && known.matrixWorld.equals(source.matrixWorld)
    if (known && stands && kind.isCurrent(known.look, source)) {
      known.round = round
      return true
    }
    const look = kind.lookOf(source)
    if (!look) return false
    if (known && stands && known.look.key === look.key && known.look.content === look.content) {
      known.look = look
      known.round = round
      return true
    }
    if (known) bins.take(known, known.bin)
    // Most objects of a file stand where they were drawn, with the same matrix: one copy does for all of them.
    if (!lastMatrix.equals(source.matrixWorld)) lastMatrix = source.matrixWorld.clone()
    const entry = { source, look, matrixWorld: lastMatrix, place, round } as OwnEntry
    entry.bin = bins.put(entry, place + look.key, look.size)
    entries.set(source, entry)
    return true
  }

  function endRound() {
    for (const [source, entry] of entries) {
      if (entry.round === round) continue
      bins.take(entry, entry.bin)
      entries.delete(source)
    }
    round++
    rebuildChanged()
  }

  function follow(moved: Iterable<Object3D>) {
    for (const object of moved) {
      const entry = entries.get(object as Source)
      if (!entry) continue
      const { round: lastNamed } = entry
      if (add(entry.source, 'moving ')) entries.get(entry.source)!.round = lastNamed
    }
    rebuildChanged()
  }

  function carry(step: Matrix4) {
    for (const [{ items }, drawable] of drawables) {
      const [first] = items.keys()
      if (first?.place !== 'moving ') continue
      drawable.matrixAutoUpdate = false
      drawable.matrix.makeTranslation(drawable.position).premultiply(step)
      drawable.matrixWorldNeedsUpdate = true
    }
  }

  function rebuildChanged() {
    for (const bin of bins.takeChanged()) {
      removeDrawable(bin)
      if (bin.items.size > 0) addDrawable(bin)
    }
  }

  function addDrawable(bin: Bin<OwnEntry>) {
    const { drawable, origin } = kind.merge([...bin.items.keys()])
    drawable.position.copy(origin)
    drawable.raycast = () => {}
    group.add(drawable)
    drawables.set(bin, drawable)
  }

  function removeDrawable(bin: Bin<OwnEntry>) {
    const drawable = drawables.get(bin) as Mesh | undefined
    drawable?.removeFromParent()
    ;(drawable?.geometry as BufferGeometry | undefined)?.dispose()
    drawables.delete(bin)
  }

  function dispose() {
    for (const entry of entries.values()) bins.take(entry, entry.bin)
    entries.clear()
    for (const bin of bins.takeChanged()) removeDrawable(bin)
  }

  return { group, add: (source) => add(source), endRound, follow, carry, dispose }
}
