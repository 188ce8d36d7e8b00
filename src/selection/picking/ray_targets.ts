import { type BufferGeometry, type Mesh, type Object3D, type Ray, Sphere } from 'three'
import { isEdgeOverlay } from '../../base/model/object_data.ts'
import { isRenderable, kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'

interface RayTargets {
  /** What the model looked like when this was collected. */
  readonly revision: number
  readonly objects: readonly Object3D[]
  /** Centre and radius of each object, four numbers in world units. */
  readonly spheres: Float64Array
  /** Labels turn and grow with the camera; they are always asked. */
  readonly labels: readonly Object3D[]
}

/**
 * Finds the few objects that a ray can hit at all. Asking each of 20,000 panels takes longer than a frame has, so their
 * spheres are kept side by side in one array until the model changes.
 */
export function createRayTargets({ session }: App) {
  const targetsByModel = new WeakMap<Object3D, RayTargets>()

  function targetsOf(model: Object3D): RayTargets {
    const revision = session.display.nonEdgeRenderRevision
    const known = targetsByModel.get(model)
    if (known?.revision === revision) return known
    const targets = { revision, ...collectTargets(model) }
    targetsByModel.set(model, targets)
    return targets
  }

  function objectsNear(ray: Ray, radius: number, isWanted: (object: Object3D) => boolean): Object3D[] {
    const { currentModel } = session.loading
    if (!currentModel) return []
    const { objects, spheres, labels } = targetsOf(currentModel)
    const wantedLabels = labels.filter(isWanted)
    for (const label of wantedLabels) label.updateWorldMatrix(true, false)
    const near = objects.filter((_, index) => isSphereNear(spheres, index * 4, ray, radius))
    return [...wantedLabels, ...near.filter(isWanted)]
  }

  return { objectsNear }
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
  return { objects, spheres, labels }
}

function isSphereNear(
  spheres: Float64Array,
  at: number,
  { origin, direction }: Ray,
  radius: number,
): boolean {
  const x = spheres[at]! - origin.x
  const y = spheres[at + 1]! - origin.y
  const z = spheres[at + 2]! - origin.z
  const along = x * direction.x + y * direction.y + z * direction.z
  const squared = x * x + y * y + z * z
  const reach = spheres[at + 3]! + radius
  // The second term covers what the difference of two large squares loses.
  return squared - along * along <= reach * reach + squared * 1e-12
}
