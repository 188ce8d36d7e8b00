import type { Object3D } from 'three'
import type { App } from './app.ts'

/** What the user set on single objects for this viewing: hidden, shown while the others are not, locked. */
export function createObjectFlags({ session }: App) {
  const state = session.loading

  function setHidden(object: Object3D, hidden: boolean) {
    if (hidden) state.hiddenObjects.add(object)
    else state.hiddenObjects.delete(object)
  }

  function setLockOverride(object: Object3D, locked: boolean | undefined) {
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

  return { setHidden, setLockOverride, passOnObjectFlags, showAmongIsolated, dropObjectFlags }
}
