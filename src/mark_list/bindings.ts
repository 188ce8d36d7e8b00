import { Matrix3, Matrix4, type Object3D, Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { MarkupRecord, MeasurementMark, ObjectBinding } from '../base/markup/markup_record.ts'
import type { App, Module } from './app.ts'
import { bindingObjectKey, createObjectKeys } from './object_keys.ts'

type Binding = ObjectBinding | null | undefined
type Bindings = readonly Binding[] | null | undefined

/** Where bound points are while their objects stand at these places. */
interface BoundPlaces {
  readonly points: Point3[]
  readonly objects: ReadonlyMap<Object3D, Matrix4>
}

/**
 * Ties points and normals to the objects that they were taken on, so that marks follow every edit. Whatever has no object
 * any more stays where it was when it was stored.
 */
export function createBindings(app: App) {
  const { opened } = app
  const { objectsWithKey, objectCarrying } = createObjectKeys(app)

  function bindPointsToObject(object: Object3D, points: readonly Point3[]): (ObjectBinding | null)[] {
    object.updateWorldMatrix(true, false)
    const toLocal = new Matrix4().copy(object.matrixWorld).invert()
    return points.map((point) => {
      const localPoint = new Vector3(...point).applyMatrix4(toLocal).toArray()
      // The inverse of a flattened object is all zeros.
      if (toLocal.determinant() === 0 || !localPoint.every(Number.isFinite)) return null
      return withObject({ objectKey: bindingObjectKey(object), localPoint }, object)
    })
  }

  function bindPointToObject(object: Object3D, point: Point3): ObjectBinding | null {
    return bindPointsToObject(object, [point])[0]!
  }

  function bindNormalToObject(object: Object3D, normal: Point3): ObjectBinding | null {
    object.updateWorldMatrix(true, false)
    const toLocal = new Matrix3().getNormalMatrix(object.matrixWorld).invert()
    const local = new Vector3(...normal).applyMatrix3(toLocal).normalize()
    if (!(local.lengthSq() > 0)) return null
    return withObject({ objectKey: bindingObjectKey(object), localNormal: local.toArray() }, object)
  }

  function objectAt(binding: Binding, storedPoint: Point3): Object3D | null {
    if (!binding?.localPoint) return null
    if (binding.runtimeObject) return binding.runtimeObject
    const carried = objectCarrying(binding.objectKey, binding.localPoint, storedPoint)
    if (!carried) return null
    binding.localPoint = carried.localPoint
    withObject(binding, carried.object)
    return carried.object
  }

  /** Marks are drawn in every frame, some with thousands of points, but their objects hardly ever move. */
  const lastPlaces = new WeakMap<readonly Binding[], BoundPlaces>()

  function boundPlaces(bindings: readonly Binding[], storedPoints: readonly Point3[]): BoundPlaces {
    const last = lastPlaces.get(bindings)
    if (last && [...last.objects].every(([object, place]) => worldMatrixOf(object).equals(place))) return last

    const objects = new Map<Object3D, Matrix4>()
    const points = storedPoints.map((storedPoint, index) => {
      const binding = bindings[index]
      const object = objectAt(binding, storedPoint)
      if (!object) return storedPoint
      if (!objects.has(object)) objects.set(object, worldMatrixOf(object).clone())
      const point = new Vector3(...binding!.localPoint!).applyMatrix4(object.matrixWorld).toArray()
      return point.every(Number.isFinite) ? point : storedPoint
    })
    const places = { points, objects }
    const isComplete = bindings.every((binding) => !binding?.localPoint || binding.runtimeObject)
    if (isComplete) lastPlaces.set(bindings, places)
    return places
  }

  /** Where the points are now. */
  function boundPoints(bindings: Bindings, storedPoints: readonly Point3[]): Point3[] {
    return boundPlaces(bindings ?? [], storedPoints).points
  }

  function bindingWorldPoint(binding: Binding, storedPoint: Point3): Point3 {
    return boundPoints([binding], [storedPoint])[0]!
  }

  function boundNormal(binding: Binding, storedNormal: Point3): Point3 {
    const object = binding?.runtimeObject ?? objectsWithKey(binding?.objectKey ?? '')[0]
    if (!object || !binding?.localNormal) return storedNormal
    object.updateWorldMatrix(true, false)
    const toWorld = new Matrix3().getNormalMatrix(object.matrixWorld)
    const normal = new Vector3(...binding.localNormal).applyMatrix3(toWorld).normalize()
    return normal.lengthSq() > 0 ? normal.toArray() : storedNormal
  }

  /** The objects that a markup was taken on, as far as they are found. */
  function boundObjects(markup: MarkupRecord): Set<Object3D> {
    const { points = [], pointBindings, paths, pathBindings } = markup as Partial<MeasurementMark>
    const { sourceBindings = [], normalBindings } = markup as Partial<MeasurementMark>
    const objectsAt = (bindings: Bindings, storedPoints: readonly Point3[]) => [
      ...boundPlaces(bindings ?? [], storedPoints).objects.keys(),
    ]
    const objects = new Set([
      ...(markup.worldPoint ? objectsAt([markup.worldBinding], [markup.worldPoint]) : []),
      ...objectsAt(pointBindings, points),
      ...(paths ?? []).flatMap((path, index) => objectsAt(pathBindings?.[index], path)),
    ])
    // These have no place that could tell the copies of a block apart, but they belong to the same one.
    const byKey = new Map([...objects].map((object) => [bindingObjectKey(object), object]))
    for (const binding of [...sourceBindings, ...(normalBindings ?? [])]) {
      if (!binding) continue
      const object =
        binding.runtimeObject ?? byKey.get(binding.objectKey) ?? objectsWithKey(binding.objectKey)[0]
      if (!object) continue
      withObject(binding, object)
      objects.add(object)
    }
    return objects
  }

  function isMarkupOnRemovedObject(markup: MarkupRecord): boolean {
    return [...boundObjects(markup)].some((object) => opened.isSessionRemoved(object))
  }

  return {
    bindPointsToObject,
    bindPointToObject,
    bindNormalToObject,
    boundPoints,
    bindingWorldPoint,
    boundNormal,
    boundObjects,
    isMarkupOnRemovedObject,
  } satisfies Module
}

export type MarkBindings = ReturnType<typeof createBindings>

function worldMatrixOf(object: Object3D): Matrix4 {
  object.updateWorldMatrix(true, false)
  return object.matrixWorld
}

/** Remembers the object without writing it into copies, which are made as JSON. */
export function withObject(binding: ObjectBinding, object: Object3D): ObjectBinding {
  return Object.defineProperty(binding, 'runtimeObject', { value: object, configurable: true })
}
