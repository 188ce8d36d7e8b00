import { type Object3D, Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import { dataOf, renderOriginOf } from '../base/model/object_data.ts'
import { isRenderable } from '../base/model/object_kinds.ts'
import type { App } from './app.ts'

/** The object's id in the file, which is the same when the file is opened again; else its id in this scene. */
export function bindingObjectKey(object: Object3D | null | undefined): string {
  return (object && (dataOf(object).attributes?.id || object.uuid)) ?? ''
}

/** Finds the objects of the model by their keys. Marks of a missing object ask for it in every frame. */
export function createObjectKeys({ session }: App) {
  /** By the model's list of drawn objects: what is drawn in the session joins it, every other change replaces it. */
  const indexes = new WeakMap<
    readonly Object3D[],
    { readonly count: number; readonly byKey: ReadonlyMap<string, Object3D[]> }
  >()

  function objectsWithKey(key: string): readonly Object3D[] {
    const { currentModel, renderableObjects } = session.opened
    let index = indexes.get(renderableObjects)
    if (index?.count !== renderableObjects.length) {
      index = { count: renderableObjects.length, byKey: indexByKey(currentModel) }
      indexes.set(renderableObjects, index)
    }
    return index.byKey.get(key) ?? []
  }

  /**
   * The members of a block have the same key in all its copies: the right one carries the local point to the place where it
   * was when it was stored.
   */
  function objectCarrying(key: string, localPoint: Point3, storedPoint: Point3): CarriedPoint | null {
    const carried = objectsWithKey(key).flatMap((object) =>
      localPointsOf(object, localPoint).map((point) => ({ object, localPoint: point })),
    )
    if (carried.length < 2) return carried[0] ?? null
    const place = new Vector3(...storedPoint)
    const distances = carried.map(({ object, localPoint: point }) => {
      object.updateWorldMatrix(true, false)
      return new Vector3(...point).applyMatrix4(object.matrixWorld).distanceTo(place)
    })
    return carried[distances.indexOf(Math.min(...distances))]!
  }

  return { objectsWithKey, objectCarrying }
}

export interface CarriedPoint {
  readonly object: Object3D
  readonly localPoint: Point3
}

/** In marks that an earlier version stored, the points of most objects count from the model's origin, not from their own. */
function localPointsOf(object: Object3D, localPoint: Point3): Point3[] {
  const origin = renderOriginOf(object)
  if (!origin) return [localPoint]
  return [localPoint, localPoint.map((value, axis) => value - origin[axis]!) as unknown as Point3]
}

/** What is drawn comes before the groups that hold it. */
function indexByKey(model: Object3D | null): ReadonlyMap<string, Object3D[]> {
  const objects: Object3D[] = []
  model?.traverse((object) => objects.push(object))
  const index = new Map<string, Object3D[]>()
  for (const object of [...objects.filter(isRenderable), ...objects.filter((node) => !isRenderable(node))]) {
    const key = bindingObjectKey(object)
    const known = index.get(key)
    if (known) known.push(object)
    else index.set(key, [object])
  }
  return index
}
