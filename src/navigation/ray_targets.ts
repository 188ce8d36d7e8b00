import { Box3, type BufferGeometry, type Mesh, type Object3D, type Ray, Sphere, Vector3 } from 'three'
import { finish, forEachInSteps } from '../base/interaction/steps.ts'
import { isEdgeOverlay } from '../base/model/object_data.ts'
import { isRenderable, kindFlags, treeOf } from '../base/model/object_kinds.ts'
import type { App, Module } from './app.ts'

interface RayTargets {
  /** What the model looked like when this was collected. */
  readonly revision: number
  readonly objects: readonly Object3D[]
  /** Where the objects stand, each with `numbersEach` numbers. */
  readonly spheres: Float64Array
  /** The same around each so many objects that follow each other: the parts of a panel, or its neighbours. */
  readonly groups: Float64Array
  /** Labels turn and grow with the camera; they are always asked. */
  readonly labels: readonly Object3D[]
  /** What was found in the last beam. */
  around?: { readonly beam: Beam; readonly found: readonly Found[] }
}

/** A group that a beam may meet, and where in the list those of its objects stand that it may meet. */
interface Found {
  readonly group: number
  readonly places: readonly number[]
}

const groupSize = 32

/** Centre and radius in world units, then 1 where there are lines or points: a finger meets these from beside. */
const numbersEach = 5

/** The room around a ray: `radius` wide where it starts, and wider by `slope` with each unit of its length. */
export interface Beam {
  readonly ray: Ray
  readonly radius: number
  readonly slope: number
  /** So much wider it is for lines and points. */
  readonly thinRadius?: number
}

/**
 * Finds the few objects that a ray can hit at all. Asking each of 20,000 panels takes longer than a frame has, so their
 * spheres are kept side by side in one array until the model changes. Even so the rays around one finger would take too long
 * together: they look through what was found in the beam that holds them all.
 */
export function createRayTargets({ session }: App) {
  const targetsByModel = new WeakMap<Object3D, RayTargets>()

  const targetsOf = (model: Object3D) => finish(lookThrough(model))

  function* lookThrough(model: Object3D): Generator<void, RayTargets> {
    const known = targetsByModel.get(model)
    if (known?.revision === session.display.nonEdgeRenderRevision) return known
    const revision = session.display.nonEdgeRenderRevision
    const targets = { revision, ...(yield* collectTargets(model)) }
    targetsByModel.set(model, targets)
    return targets
  }

  /** The first ray after a change of a large model would take long. */
  function* lookThroughModel(): Generator<void, void> {
    const { currentModel } = session.opened
    if (currentModel) yield* lookThrough(currentModel)
  }

  /** Until the model changes, rays in this beam meet only what is in it. */
  function lookAround({ ray, radius, slope }: Beam) {
    const { currentModel } = session.opened
    if (!currentModel) return
    const all = targetsOf(currentModel)
    const beam = { ray: ray.clone(), radius, slope }
    if (all.around && isBeamWithin(beam, all.around.beam)) return
    all.around = { beam, found: find(beam, all) }
  }

  function objectsIn(beam: Beam, isWanted: (object: Object3D) => boolean): Object3D[] {
    const { currentModel } = session.opened
    if (!currentModel) return []
    const all = targetsOf(currentModel)
    const wanted = all.labels.filter(isWanted)
    for (const label of wanted) label.updateWorldMatrix(true, false)
    for (const { places } of find(beam, all)) {
      for (const place of places) {
        const object = all.objects[place]!
        if (isWanted(object)) wanted.push(object)
      }
    }
    return wanted
  }

  return { lookThroughModel, lookAround, objectsIn } satisfies Module
}

function* collectTargets(model: Object3D): Generator<void, Omit<RayTargets, 'revision'>> {
  const objects: Object3D[] = []
  const labels: Object3D[] = []
  // A pick may follow an edit at once, before the next frame has brought the matrices up to date.
  model.updateMatrixWorld()
  yield* forEachInSteps(treeOf(model), (node) => {
    if (!isRenderable(node) || isEdgeOverlay(node)) return
    if (kindFlags(node).isSprite) labels.push(node)
    else objects.push(node)
  })
  const spheres = new Float64Array(objects.length * numbersEach)
  const sphere = new Sphere()
  yield* forEachInSteps(objects.entries(), ([index, object]) => {
    const geometry: BufferGeometry = (object as Mesh).geometry
    if (!geometry.boundingSphere) geometry.computeBoundingSphere()
    sphere.copy(geometry.boundingSphere!).applyMatrix4(object.matrixWorld)
    const { center, radius } = sphere
    const isThin = Number(!kindFlags(object).isMesh)
    spheres.set([center.x, center.y, center.z, radius, isThin], index * numbersEach)
  })
  return { objects, spheres, groups: spheresAround(spheres), labels }
}

function spheresAround(spheres: Float64Array): Float64Array {
  const groups = new Float64Array(Math.ceil(spheres.length / numbersEach / groupSize) * numbersEach)
  const box = new Box3()
  const one = new Sphere()
  const part = new Box3()
  for (let at = 0; at < groups.length; at += numbersEach) {
    const own = spheres.subarray(at * groupSize, (at + numbersEach) * groupSize)
    let hasThin = 0
    box.makeEmpty()
    for (let place = 0; place < own.length; place += numbersEach) {
      one.center.fromArray(own, place)
      one.radius = own[place + 3]!
      hasThin = Math.max(hasThin, own[place + 4]!)
      // An object without any point has none.
      if (one.radius >= 0) box.union(one.getBoundingBox(part))
    }
    box.getBoundingSphere(one)
    groups.set([one.center.x, one.center.y, one.center.z, one.radius, hasThin], at)
  }
  return groups
}

function find(beam: Beam, { objects, spheres, groups, around }: RayTargets): Found[] {
  const found: Found[] = []
  const look = (group: number, placesOf: (group: number) => readonly number[]) => {
    if (!meets(beam, groups, group)) return
    const places = placesOf(group).filter((place) => meets(beam, spheres, place))
    if (places.length > 0) found.push({ group, places })
  }
  if (around && isBeamWithin(beam, around.beam)) {
    for (const { group, places } of around.found) look(group, () => places)
  } else {
    const allOf = (group: number) => {
      const first = group * groupSize
      return Array.from({ length: Math.min(groupSize, objects.length - first) }, (_, index) => first + index)
    }
    for (let group = 0; group < groups.length / numbersEach; group++) look(group, allOf)
  }
  return found
}

function meets({ ray, radius, slope, thinRadius = 0 }: Beam, spheres: Float64Array, place: number): boolean {
  const { origin, direction } = ray
  const at = place * numbersEach
  const x = spheres[at]! - origin.x
  const y = spheres[at + 1]! - origin.y
  const z = spheres[at + 2]! - origin.z
  const along = x * direction.x + y * direction.y + z * direction.z
  const squared = x * x + y * y + z * z
  const width = radius + thinRadius * spheres[at + 4]! + slope * Math.abs(along)
  const reach = spheres[at + 3]! * (1 + slope) + width
  // The second term covers what the difference of two large squares loses.
  return squared - along * along <= reach * reach + squared * 1e-12
}

const offset = new Vector3()

function isBeamWithin(inner: Beam, outer: Beam): boolean {
  const { origin, direction } = outer.ray
  offset.copy(inner.ray.origin).sub(origin)
  const aside = offset.addScaledVector(direction, -offset.dot(direction)).length()
  const turn = inner.ray.direction.distanceTo(direction)
  const { radius, thinRadius = 0 } = inner
  return aside + radius + thinRadius <= outer.radius * (1 + 1e-9) && turn + inner.slope <= outer.slope + 1e-12
}
