import type { Object3D } from 'three'

/**
 * What a module knows of the open model beside the session state. It hangs on the model: with another one the module begins anew, and
 * nobody has to remember to let go of the closed one.
 */
export function keptWithModel<Known extends object>(
  modelNow: () => Object3D | null,
  begin: () => Known,
): () => Known {
  const known = new WeakMap<Object3D, Known>()
  return () => {
    const model = modelNow()
    const found = (model && known.get(model)) ?? begin()
    if (model) known.set(model, found)
    return found
  }
}
