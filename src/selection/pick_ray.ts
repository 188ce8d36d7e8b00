import { type Intersection, Raycaster } from 'three'
import type { App } from '../app.ts'
import { pixelsPerWorldUnit } from '../navigation/core/camera_math.ts'
import type { InteractionContexts } from './interaction_context.ts'
import type { InteractionContext, PointerRecord } from './records.ts'

/** The ray through a pointer, and what it hits of the model. */
export function createPickRay({ session, loading, display }: App, contexts: InteractionContexts) {
  const raycaster = new Raycaster()

  /** Model units that a radius on the screen covers at the point the view looks at. */
  function worldRadius({ camera, controls, rect }: InteractionContext, radiusPx: number): number {
    const near = (camera as { near?: number }).near ?? 0
    const distance = Math.max(near, camera.position.distanceTo(controls.target))
    const pixels = pixelsPerWorldUnit(camera, Math.max(1, rect.height), distance)
    const { min, max } = session.navigation.workingBounds
    return Math.max(pixels ? radiusPx / pixels : 0, min.distanceTo(max) * 1e-9, 1e-6)
  }

  function aimRay(pointer: PointerRecord, context: InteractionContext): Raycaster {
    context.camera.updateMatrixWorld()
    raycaster.setFromCamera(contexts.pointerToNdc(pointer, context), context.camera)
    return raycaster
  }

  function modelHitsAt(pointer: PointerRecord, radiusPx: number): Intersection[] {
    const context = contexts.interactionContextOf(pointer)
    return context ? modelHits(pointer, context, worldRadius(context, radiusPx)) : []
  }

  /** The library's ray ignores what is hidden or cut away; both are sorted out here. */
  function modelHits(pointer: PointerRecord, context: InteractionContext, radius: number): Intersection[] {
    const model = session.loading.currentModel
    if (!model) return []
    const ray = aimRay(pointer, context)
    ray.params.Line.threshold = radius
    ray.params.Points.threshold = radius
    // A pick may follow an edit at once, before the next frame has brought the matrices up to date.
    model.updateMatrixWorld()
    return ray
      .intersectObject(model, true)
      .filter((hit) => loading.isVisibleInModel(hit.object) && isHitOnKeptSideOfSection(hit))
  }

  function isHitOnKeptSideOfSection({ object, point }: Intersection): boolean {
    const { sectionPlaneState, sectionClippingPlanes } = session.display
    if (!sectionPlaneState.enabled || sectionClippingPlanes.length === 0) return true
    return display.isKeptBySection(object, point)
  }

  return { worldRadius, aimRay, modelHitsAt, modelHits, isHitOnKeptSideOfSection }
}

export type PickRay = ReturnType<typeof createPickRay>
