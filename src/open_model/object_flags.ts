/*
 * Keeps the user's hiding, isolation and lock overrides for single objects in sets and a map on
 * the session. When a subtree leaves the scene, keepObjectFlags takes its flags out and remembers
 * them under its root; returnObjectFlags puts them back when it returns. Ending a hiding or an
 * isolation replaces the set instead of emptying it, and the return relies on this to notice what
 * has changed in between.
 */
import type { Object3D } from 'three'
import type { App, Module } from './app.ts'
import type { IsolationMode } from './records.ts'

/** As an object left the scene, of all that is in it. The sets tell whether the hiding or the isolation has been ended since, and another one begun. */
interface KeptFlags {
  readonly hidden: readonly Object3D[]
  /**
   * The live set itself, not a copy: it is compared by identity on return.
   */
  readonly hiddenAmong: ReadonlySet<Object3D>
  readonly isolated: readonly Object3D[]
  readonly isolatedAmong: ReadonlySet<Object3D>
  readonly locks: ReadonlyMap<Object3D, boolean>
}

/** What the user set on single objects for this viewing: hidden, shown while the others are not, locked. */
export function createObjectFlags({ session }: App) {
  // The sets are looked up on this object at each call, because isolate and showHidden put new
  // ones in their place.
  const state = session.opened
  const keptFlags = new WeakMap<Object3D, KeptFlags>()

  function setHidden(object: Object3D, hidden: boolean) {
    if (hidden) state.hiddenObjects.add(object)
    else state.hiddenObjects.delete(object)
  }

  // Undefined removes the override, so the object's lock follows the file again; false is an
  // override too and unlocks it.
  function setLockOverride(object: Object3D, locked: boolean | undefined) {
    if (locked === undefined) state.objectLockOverrides.delete(object)
    else state.objectLockOverrides.set(object, locked)
  }

  // The source keeps its own flags; the heir only gains the same ones.
  function passOnObjectFlags(source: Object3D, heir: Object3D) {
    const { hiddenObjects, isolatedObjects, objectLockOverrides } = state
    if (hiddenObjects.has(source)) hiddenObjects.add(heir)
    if (isolatedObjects.has(source)) isolatedObjects.add(heir)
    if (objectLockOverrides.has(source)) setLockOverride(heir, objectLockOverrides.get(source))
  }

  function showAmongIsolated(object: Object3D) {
    if (state.isolationMode === 'hide') state.isolatedObjects.add(object)
  }

  function dropObjectFlags(object: Object3D) {
    state.hiddenObjects.delete(object)
    state.isolatedObjects.delete(object)
    state.objectLockOverrides.delete(object)
  }

  function keepObjectFlags(root: Object3D) {
    const { hiddenObjects: hiddenAmong, isolatedObjects: isolatedAmong, objectLockOverrides } = state
    const [hidden, isolated]: Object3D[][] = [[], []]
    const locks = new Map<Object3D, boolean>()
    // Mostly there is nothing to look for among thousands of objects.
    if (hiddenAmong.size + isolatedAmong.size + objectLockOverrides.size > 0) {
      root.traverse((object) => {
        if (hiddenAmong.has(object)) hidden.push(object)
        if (isolatedAmong.has(object)) isolated.push(object)
        const lock = objectLockOverrides.get(object)
        if (lock !== undefined) locks.set(object, lock)
        // Comes after the three lookups, which would find nothing once the flags are dropped.
        dropObjectFlags(object)
      })
    }
    keptFlags.set(root, { hidden, hiddenAmong, isolated, isolatedAmong, locks })
  }

  function returnObjectFlags(root: Object3D): boolean {
    const kept = keptFlags.get(root)
    if (!kept) return false
    // If A was hidden when it left and showHidden ran since, the sets differ and A comes back
    // visible.
    if (kept.hiddenAmong === state.hiddenObjects) for (const object of kept.hidden) setHidden(object, true)
    if (kept.isolatedAmong === state.isolatedObjects) kept.isolated.forEach(showAmongIsolated)
    else if (state.isolationMode === 'hide') root.traverse(showAmongIsolated)
    for (const [object, lock] of kept.locks) setLockOverride(object, lock)
    return true
  }

  function isolate(mode: IsolationMode, objects: Iterable<Object3D> = []) {
    state.isolationMode = mode
    // Always a new set, which marks a new isolation for returnObjectFlags and does not share the
    // caller's collection.
    state.isolatedObjects = new Set(objects)
  }

  function showHidden({ alsoOfFile = false } = {}) {
    state.hiddenObjects = new Set()
    if (alsoOfFile) state.showAllOverride = true
  }

  /** Ghosting lasts as long as the selection that it sets apart. */
  function endGhosting() {
    if (state.isolationMode === 'ghost') state.isolationMode = 'normal'
  }

  function isHideIsolationActive(): boolean {
    // Mode 'hide' with nothing isolated does not count as active.
    return state.isolationMode === 'hide' && state.isolatedObjects.size > 0
  }

  return {
    isolate,
    showHidden,
    endGhosting,
    isHideIsolationActive,
    setHidden,
    setLockOverride,
    passOnObjectFlags,
    showAmongIsolated,
    dropObjectFlags,
    keepObjectFlags,
    returnObjectFlags,
  } satisfies Module
}
