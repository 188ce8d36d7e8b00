import { Box3, type BufferGeometry, type Mesh, type Object3D, type Ray, Sphere, Vector3 } from 'three'
import { isEdgeOverlay } from '../../base/model/object_data.ts'
import { isRenderable, kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'

interface RayTargets {
  /** What the model looked like when this was collected. */
  readonly revision: number
  readonly objects: readonly Object3D[]
  /** Centre and radius of each object, four numbers in world units. */
  readonly spheres: Float64Array
  /** The same around each so many objects that follow each other: the parts of a panel, or its neighbours. */
  readonly groups: Float64Array
  /** Labels turn and grow with the camera; they are always asked. */
  readonly labels: readonly Object3D[]
}

const groupSize = 32

interface ModelTargets extends RayTargets {
  /** What was found in the last beam. */
  around?: RayTargets & { readonly beam: Beam }
}

/** The room around a ray: `radius` wide where it starts, and wider by `slope` with each unit of its length. */
export interface Beam {
  readonly ray: Ray
  readonly radius: number
  readonly slope: number
}

/**
 * Finds the few objects that a ray can hit at all. Asking each of 20,000 panels takes longer than a frame has, so their
 * spheres are kept side by side in one array until the model changes. Even so the rays around one finger would take too long
 * together: they look through what was found in the beam that holds them all.
 */
export function createRayTargets({ session }: App) {
  const targetsByModel = new WeakMap<Object3D, ModelTargets>()

  function targetsOf(model: Object3D): ModelTargets {
    const revision = session.display.nonEdgeRenderRevision
    const known = targetsByModel.get(model)
    if (known?.revision === revision) return known
    const targets = { revision, ...collectTargets(model) }
    targetsByModel.set(model, targets)
    return targets
  }

  /** The first ray after a change of a large model would take long. */
  function lookThroughModel() {
    const { currentModel } = session.loading
    if (currentModel) targetsOf(currentModel)
  }

  /** Until the model changes, rays in this beam meet only what is in it. */
  function lookAround({ ray, radius, slope }: Beam) {
    const { currentModel } = session.loading
    if (!currentModel) return
    const all = targetsOf(currentModel)
    const beam = { ray: ray.clone(), radius, slope }
    if (all.around && isBeamWithin(beam, all.around.beam)) return
    all.around = { ...targetsIn(beam, all), beam }
  }

  function objectsIn(beam: Beam, isWanted: (object: Object3D) => boolean): Object3D[] {
    const { currentModel } = session.loading
    if (!currentModel) return []
    const all = targetsOf(currentModel)
    const { around } = all
    const near = around && isBeamWithin(beam, around.beam) ? around : all
    const wanted = near.labels.filter(isWanted)
    for (const label of wanted) label.updateWorldMatrix(true, false)
    for (const index of placesIn(beam, near)) {
      const object = near.objects[index]!
      if (isWanted(object)) wanted.push(object)
    }
    return wanted
  }

  return { lookThroughModel, lookAround, objectsIn }
}

function collectTargets(model: Object3D): Omit<RayTargets, 'revision'> {
  const objects: Object3D[] = []
  const labels: Object3D[] = []
  // A pick may follow an edit at once, before the next frame has brought the matrices up to date.
  model.updateMatrixWorld()
  model.traverse((node) => {
    if (!isRenderable(node) || isEdgeOverlay(node)) return
    if (kindFlags(node).isSprite) labels.push(node)
    else objects.push(node)
  })
  const spheres = new Float64Array(objects.length * 4)
  const sphere = new Sphere()
  objects.forEach((object, index) => {
    const geometry: BufferGeometry = (object as Mesh).geometry
    if (!geometry.boundingSphere) geometry.computeBoundingSphere()
    sphere.copy(geometry.boundingSphere!).applyMatrix4(object.matrixWorld)
    spheres.set([sphere.center.x, sphere.center.y, sphere.center.z, sphere.radius], index * 4)
  })
  return { objects, spheres, groups: spheresAround(spheres), labels }
}

function spheresAround(spheres: Float64Array): Float64Array {
  const groups = new Float64Array(Math.ceil(spheres.length / 4 / groupSize) * 4)
  const box = new Box3()
  const one = new Sphere()
  const part = new Box3()
  for (let at = 0; at < groups.length; at += 4) {
    const own = spheres.subarray(at * groupSize, (at + 4) * groupSize)
    box.makeEmpty()
    for (let place = 0; place < own.length; place += 4) {
      one.center.fromArray(own, place)
      one.radius = own[place + 3]!
      // An object without any point has none.
      if (one.radius >= 0) box.union(one.getBoundingBox(part))
    }
    box.getBoundingSphere(one)
    groups.set([one.center.x, one.center.y, one.center.z, one.radius], at)
  }
  return groups
}

/** Where in the list the objects stand that the beam may meet. */
function placesIn(beam: Beam, { spheres, groups }: RayTargets): number[] {
  const found: number[] = []
  for (const group of spheresMet(beam, groups, 0, groups.length / 4)) {
    const first = group * groupSize
    found.push(...spheresMet(beam, spheres, first, Math.min(first + groupSize, spheres.length / 4)))
  }
  return found
}

function spheresMet({ ray, radius, slope }: Beam, spheres: Float64Array, first: number, end: number) {
  const { origin, direction } = ray
  const found: number[] = []
  for (let index = first; index < end; index++) {
    const at = index * 4
    const x = spheres[at]! - origin.x
    const y = spheres[at + 1]! - origin.y
    const z = spheres[at + 2]! - origin.z
    const along = x * direction.x + y * direction.y + z * direction.z
    const squared = x * x + y * y + z * z
    const reach = spheres[at + 3]! * (1 + slope) + radius + slope * Math.abs(along)
    // The second term covers what the difference of two large squares loses.
    if (squared - along * along <= reach * reach + squared * 1e-12) found.push(index)
  }
  return found
}

function targetsIn(beam: Beam, targets: RayTargets): RayTargets {
  const { revision, objects, spheres, labels } = targets
  const places = placesIn(beam, targets)
  const ownSpheres = new Float64Array(places.length * 4)
  places.forEach((place, index) => {
    for (let part = 0; part < 4; part++) ownSpheres[index * 4 + part] = spheres[place * 4 + part]!
  })
  const groups = spheresAround(ownSpheres)
  return { revision, objects: places.map((place) => objects[place]!), spheres: ownSpheres, groups, labels }
}

const offset = new Vector3()

function isBeamWithin(inner: Beam, outer: Beam): boolean {
  const { origin, direction } = outer.ray
  offset.copy(inner.ray.origin).sub(origin)
  const aside = offset.addScaledVector(direction, -offset.dot(direction)).length()
  const turn = inner.ray.direction.distanceTo(direction)
  return aside + inner.radius <= outer.radius * (1 + 1e-9) && turn + inner.slope <= outer.slope + 1e-12
}
