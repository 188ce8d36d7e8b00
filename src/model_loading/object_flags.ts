/*
 * Keeps hidden, isolated and lock marks of single objects in collections on `session.loading`;
 * nothing here redraws. When an object leaves the scene, its marks move to a private WeakMap,
 * which does not keep the object alive. On its return they are restored only as far as the same
 * sets are still in force.
 */
import type { Object3D } from 'three'
import type { App } from './app.ts'

/** As an object left the scene. The sets tell whether the hiding or the isolation has been ended since, and another one begun. */
interface KeptFlags {
  readonly hiddenAmong: ReadonlySet<Object3D> | null
  readonly leftOutOf: ReadonlySet<Object3D> | null
  readonly lock: boolean | undefined
}

/** What the user set on single objects for this viewing: hidden, shown while the others are not, locked. */
export function createObjectFlags({ session }: App) {
  const state = session.loading
  const keptFlags = new WeakMap<Object3D, KeptFlags>()

  function setHidden(object: Object3D, hidden: boolean) {
    if (hidden) state.hiddenObjects.add(object)
    else state.hiddenObjects.delete(object)
  }

  function setLockOverride(object: Object3D, locked: boolean | undefined) {
    // `false` is stored like `true`, as an override of its own; only `undefined` removes the
    // entry.
    if (locked === undefined) state.objectLockOverrides.delete(object)
    else state.objectLockOverrides.set(object, locked)
  }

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

  function keepObjectFlags(object: Object3D) {
    const { hiddenObjects, isolatedObjects, objectLockOverrides } = state
    keptFlags.set(object, {
      hiddenAmong: hiddenObjects.has(object) ? hiddenObjects : null,
      leftOutOf: isolatedObjects.has(object) ? null : isolatedObjects,
      lock: objectLockOverrides.get(object),
    })
    // Must come after the record above, which reads the same collections that this takes the
    // object out of.
    dropObjectFlags(object)
  }

  function returnObjectFlags(object: Object3D): boolean {
    const kept = keptFlags.get(object)
    if (!kept) return false
    // Compared by identity: ending the hiding must put a new set in the state, not clear the old
    // one. Null matches no set.
    setHidden(object, kept.hiddenAmong === state.hiddenObjects)
    // Left out of set A, the object stays out while A is in force; under a later set B it joins B.
    if (kept.leftOutOf !== state.isolatedObjects) showAmongIsolated(object)
    setLockOverride(object, kept.lock)
    return true
  }

  return {
    setHidden,
    setLockOverride,
    passOnObjectFlags,
    showAmongIsolated,
    dropObjectFlags,
    keepObjectFlags,
    returnObjectFlags,
  }
}
