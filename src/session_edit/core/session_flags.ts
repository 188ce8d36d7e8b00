import type { Object3D } from 'three'
import type { ModelLoadingState } from '../../model_loading/state.ts'

/** What the user set on single objects in this session. */
type SessionFlags = Pick<ModelLoadingState, 'hiddenObjects' | 'isolatedObjects' | 'objectLockOverrides'>

/** What stands in the place of an object, or was copied from it, is hidden, isolated and locked like it. */
export function passOnSessionFlags(flags: SessionFlags, source: Object3D, heir: Object3D) {
  const { hiddenObjects, isolatedObjects, objectLockOverrides } = flags
  const lock = objectLockOverrides.get(source)
  if (hiddenObjects.has(source)) hiddenObjects.add(heir)
  if (isolatedObjects.has(source)) isolatedObjects.add(heir)
  if (lock !== undefined) objectLockOverrides.set(heir, lock)
}

/** For an object that leaves the scene. */
export function dropSessionFlags(flags: SessionFlags, object: Object3D) {
  flags.hiddenObjects.delete(object)
  flags.isolatedObjects.delete(object)
  flags.objectLockOverrides.delete(object)
}
