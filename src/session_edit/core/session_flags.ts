import type { Object3D } from 'three'
import type { ModelLoadingState } from '../../model_loading/state.ts'

/** What the user set on an object in this session holds as well for what stands in its place. */
export function passOnSessionFlags(
  flags: Pick<ModelLoadingState, 'hiddenObjects' | 'isolatedObjects' | 'objectLockOverrides'>,
  source: Object3D,
  heirs: readonly Object3D[],
) {
  const { hiddenObjects, isolatedObjects, objectLockOverrides } = flags
  const lock = objectLockOverrides.get(source)
  for (const heir of heirs) {
    if (hiddenObjects.has(source)) hiddenObjects.add(heir)
    if (isolatedObjects.has(source)) isolatedObjects.add(heir)
    if (lock !== undefined) objectLockOverrides.set(heir, lock)
  }
}
