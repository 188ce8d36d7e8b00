import type { Intersection, Mesh, Object3D } from 'three'
import { materialsOf } from '../../base/model/material_slots.ts'
import { dataOf, materialDataOf } from '../../base/model/object_data.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'

/** Texts before lines and points, those before surfaces: the smaller thing is the harder one to hit. */
function pickPriorityOf(object: Object3D, isAnnotation: boolean): number {
  const { isLine, isPoints } = kindFlags(object)
  return isAnnotation ? 0 : isLine || isPoints ? 1 : 2
}

/** How far a line or a point shows from the middle of the finger; nothing for what lies below it. */
const besideFinger = ({ distanceToRay = 0, distance }: Intersection) => distanceToRay / distance

/** Of the distance: so far apart rounding may take two surfaces that lie in one plane. */
const samePlane = 1e-6

/** By the material that it was made with: what it wears belongs to the display mode. */
const isSketch = ({ object }: Intersection) =>
  materialsOf(dataOf(object).tavikOriginalMaterial ?? (object as Mesh).material).some(
    (material) => materialDataOf(material).tavikIsSketch,
  )

/** Puts what the user made on a wall before it, as it is drawn. `hits` come nearest first. */
export function sketchesBeforeWalls(hits: Intersection[]): Intersection[] {
  const sketches = new Set(hits.filter(isSketch))
  if (sketches.size === 0) return hits
  const distanceTo = (hit: Intersection) => hit.distance * (sketches.has(hit) ? 1 - samePlane : 1)
  return hits.sort((one, other) => distanceTo(one) - distanceTo(other))
}

/**
 * The hit that a tap means. `hits` come nearest first; `radius` is the pick radius in model units. Within a band behind
 * the nearest hit the smaller thing wins, so that a line on a surface can be tapped; of two lines the one closer to the finger.
 */
export function choosePickedHit(
  hits: readonly Intersection[],
  radius: number,
  isAnnotation: (object: Object3D) => boolean,
): Intersection | null {
  const [nearest] = hits
  if (!nearest) return null
  const reach = nearest.distance + Math.max(radius * 12, nearest.distance * 0.015)
  let chosen = nearest
  let chosenPriority = pickPriorityOf(nearest.object, isAnnotation(nearest.object))
  for (const hit of hits) {
    if (hit.distance > reach) break
    const priority = pickPriorityOf(hit.object, isAnnotation(hit.object))
    const isCloser = priority === chosenPriority && besideFinger(hit) < besideFinger(chosen)
    if (priority < chosenPriority || isCloser) {
      chosen = hit
      chosenPriority = priority
    }
  }
  return chosen
}
