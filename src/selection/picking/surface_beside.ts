import type { Intersection, Object3D } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import type { InteractionContext } from '../../views/records.ts'

/**
 * How far from a finger a surface is looked for, in pixels, and in which directions: so close together that no bar of two pixels
 * lies between them.
 */
const radii = [2.5, 5, 7.5, 10, 12.5, 15]
const angles = Array.from({ length: 8 }, (_, index) => (index * Math.PI) / 4)

/** A finger just beside a thin panel or bar means it. */
export function surfaceBeside(
  ray: PickRay,
  pointer: PointerRecord,
  context: InteractionContext,
  isWanted: (object: Object3D) => boolean,
): Intersection | null {
  ray.lookAround(pointer, context, radii.at(-1)!)
  for (const radius of radii) {
    for (const angle of angles) {
      const clientX = pointer.clientX + radius * Math.cos(angle)
      const clientY = pointer.clientY + radius * Math.sin(angle)
      const [hit] = ray.modelHits({ ...pointer, clientX, clientY }, context, 0, isWanted)
      if (hit) return hit
    }
  }
  return null
}
