import { Box3, type Intersection, type Mesh, type Object3D, Raycaster, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import { pixelsPerWorldUnit } from '../base/view/camera_math.ts'
import type { InteractionContexts } from '../views/interaction_context.ts'
import type { InteractionContext } from '../views/records.ts'
import type { App, Module } from './app.ts'
import { sketchesBeforeWalls } from './core/pick_choice.ts'
import { type Beam, createRayTargets } from './ray_targets.ts'

/** The ray through a pointer, and what it hits of the model. */
export function createPickRay(app: App, contexts: InteractionContexts) {
  const { session, opened, display } = app
  const raycaster = new Raycaster()
  const offset = new Vector3()
  const box = new Box3()
  const targets = createRayTargets(app)

  /** Model units that a radius on the screen covers so far from the eye; without a distance, at the point the view looks at. */
  function worldRadius(
    { camera, controls, rect }: InteractionContext,
    radiusPx: number,
    distance = Math.max((camera as { near?: number }).near ?? 0, camera.position.distanceTo(controls.target)),
  ): number {
    const pixels = pixelsPerWorldUnit(camera, Math.max(1, rect.height), distance)
    return Math.max(pixels ? radiusPx / pixels : 0, workingDiagonal() * 1e-9, 1e-6)
  }

  /** The size of what is being looked at, in model units; 0 when nothing is. */
  function workingDiagonal(): number {
    const { workingBounds } = session.display
    return workingBounds.isEmpty() ? 0 : workingBounds.min.distanceTo(workingBounds.max)
  }

  function aimRay(pointer: PointerRecord, context: InteractionContext): Raycaster {
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(contexts.pointerToNdc(pointer, context), context.camera)
    // Text dots have their size in pixels of the view.
    raycaster.params.Sprite = { viewHeight: context.rect.height }
    return raycaster
  }

  function modelHitsAt(
    pointer: PointerRecord,
    radiusPx: number,
    isWanted?: (object: Object3D) => boolean,
  ): Intersection[] {
    const context = contexts.interactionContextOf(pointer)
    return context ? modelHits(pointer, context, worldRadius(context, radiusPx), isWanted) : []
  }

  /** The library's ray ignores what is hidden or cut away; both are sorted out here. */
  function modelHits(
    pointer: PointerRecord,
    context: InteractionContext,
    radius: number,
    isWanted: (object: Object3D) => boolean = () => true,
  ): Intersection[] {
    aimRay(pointer, context)
    return castAtModel(radius, isWanted)
  }

  /** The ray from the eye through a point of the model. */
  function aimAtPoint(point: Vector3, { camera }: InteractionContext): Raycaster {
    const { origin, direction } = raycaster.ray
    origin.setFromMatrixPosition(camera.matrixWorld)
    if ('isOrthographicCamera' in camera) {
      camera.getWorldDirection(direction)
      const depth = direction.dot(offset.copy(point).sub(origin))
      origin.copy(point).addScaledVector(direction, -depth)
    } else {
      direction.copy(point).sub(origin).normalize()
    }
    return raycaster
  }

  /** What stands between the eye and a point of the model, and what the point lies on. */
  function modelHitsTowards(
    point: Vector3,
    context: InteractionContext,
    isWanted: (object: Object3D) => boolean,
  ): Intersection[] {
    const distance = aimAtPoint(point, context).ray.origin.distanceTo(point)
    return castAtModel(0, isWanted, distance)
  }

  /** What stands on the way from one place to another. */
  function modelHitsBetween(
    from: Vector3,
    to: Vector3,
    isWanted: (object: Object3D) => boolean,
  ): Intersection[] {
    const { origin, direction } = raycaster.ray
    direction.copy(to).sub(origin.copy(from)).normalize()
    return castAtModel(0, isWanted, from.distanceTo(to))
  }

  /** All that shows within a radius around a pointer. */
  function beamAround(pointer: PointerRecord, context: InteractionContext, radiusPx: number): Beam {
    const isParallel = 'isOrthographicCamera' in context.camera
    return {
      ray: aimRay(pointer, context).ray,
      radius: worldRadius(context, radiusPx),
      slope: isParallel ? 0 : worldRadius(context, radiusPx, 1),
    }
  }

  /** To be called before many rays are cast around a pointer: looking through the model takes longer than they do. */
  function lookAround(pointer: PointerRecord, context: InteractionContext, radiusPx: number) {
    targets.lookAround(beamAround(pointer, context, radiusPx))
  }

  /** All solids whose boxes show within a radius around a pointer. */
  function solidsNear(pointer: PointerRecord, context: InteractionContext, radiusPx: number): Mesh[] {
    const beam = beamAround(pointer, context, radiusPx)
    const isNear = (object: Object3D) => {
      const { geometry, matrixWorld } = object as Mesh
      if (!kindFlags(object).isMesh) return false
      if (!geometry.boundingBox) geometry.computeBoundingBox()
      box.copy(geometry.boundingBox!).applyMatrix4(matrixWorld)
      const distance = box.getCenter(offset).distanceTo(beam.ray.origin)
      return beam.ray.intersectsBox(box.expandByScalar(beam.radius + beam.slope * distance))
    }
    return targets.objectsIn(beam, isNear) as Mesh[]
  }

  function castAtModel(
    radius: number,
    isWanted: (object: Object3D) => boolean,
    farthest = Number.POSITIVE_INFINITY,
  ): Intersection[] {
    raycaster.params.Line.threshold = radius
    raycaster.params.Points.threshold = radius
    const beam = { ray: raycaster.ray, radius: 0, slope: 0, thinRadius: radius }
    // Asked of each object: a finger on a fine drawing hits thousands of segments.
    const targeted = targets.objectsIn(beam, (object) => isWanted(object) && opened.isDrawnNow(object))
    raycaster.far = farthest
    const hits = raycaster.intersectObjects(targeted, false)
    raycaster.far = Number.POSITIVE_INFINITY
    return sketchesBeforeWalls(hits.filter(({ object, point }) => display.isHitKeptBySection(object, point)))
  }

  return {
    worldRadius,
    workingDiagonal,
    aimRay,
    modelHitsAt,
    modelHits,
    aimAtPoint,
    modelHitsTowards,
    modelHitsBetween,
    lookThroughModel: targets.lookThroughModel,
    lookAround,
    solidsNear,
  } satisfies Module
}

export type PickRay = ReturnType<typeof createPickRay>
