import { type Intersection, type Line, type Points, type Raycaster, Sphere, Vector3 } from 'three'
import { leastBend } from '../../base/geometry/bends.ts'
import { drawnRange, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'

/**
 * Ray tests for what has no surface. The library's own ones scale the pick radius with the object alone and forget its
 * parents: in a block inserted at 25.4 a finger would catch lines 25 times too far away, at 0.001 none at all. These
 * measure in the world.
 */

const sphere = new Sphere()
const segmentStart = new Vector3()
const segmentEnd = new Vector3()
const onRay = new Vector3()
const onSegment = new Vector3()
const way = new Vector3()
const lastWay = new Vector3()

const straightOn = Math.cos(leastBend)

/** Steps of a curve that are no longer together are one to a finger: as a part of the radius. */
const asOneStep = 1 / 15

/**
 * Hits of a line, line segments or a loop: `point` lies on the segment, `index` says where the segment starts. Seen from afar a fine
 * curve has hundreds of steps below a finger: of those that look like one only the nearest is hit, and what begins at a corner.
 */
export function raycastLine(this: Line, raycaster: Raycaster, hits: Intersection[]) {
  const radius = raycaster.params.Line.threshold
  if (isFarFromRay(this, raycaster, radius)) return
  const { start, end } = drawnRange(this.geometry)
  const { isLineSegments, isLineLoop } = this as { isLineSegments?: boolean; isLineLoop?: boolean }
  const shortest = isLineSegments ? 0 : radius * asOneStep
  /** How long the last steps are that look like one, and where in the list their hit stands. */
  let together = Number.POSITIVE_INFINITY
  let place = 0

  const test = (from: number, to: number) => {
    worldVertex(this, vertexAt(this.geometry, from), segmentStart)
    worldVertex(this, vertexAt(this.geometry, to), segmentEnd)
    const measured = raycaster.ray.distanceSqToSegment(segmentStart, segmentEnd, onRay, onSegment)
    // Where the ray meets the line, rounding makes it less than nothing.
    const squared = Math.max(0, measured)
    const distance = raycaster.ray.origin.distanceTo(onRay)
    if (squared > radius * radius || distance < raycaster.near || distance > raycaster.far) {
      together = Number.POSITIVE_INFINITY
      return
    }
    const distanceToRay = Math.sqrt(squared)
    const length = way.subVectors(segmentEnd, segmentStart).length()
    const isAfterCorner = way.dot(lastWay) < straightOn * length * lastWay.length()
    lastWay.copy(way)
    together += length
    if (together > shortest || isAfterCorner) {
      together = isAfterCorner ? Number.POSITIVE_INFINITY : length
      place = hits.length
    } else if (distanceToRay >= hits[place]!.distanceToRay!) return
    hits[place] = { distance, distanceToRay, point: onSegment.clone(), index: from, object: this }
  }
  for (let i = start; i < end - 1; i += isLineSegments ? 2 : 1) test(i, i + 1)
  if (isLineLoop && end - start > 1) test(end - 1, start)
}

/** Hits of a point cloud: `point` lies on the ray, `index` is the vertex. */
export function raycastPoints(this: Points, raycaster: Raycaster, hits: Intersection[]) {
  const radius = raycaster.params.Points.threshold
  if (isFarFromRay(this, raycaster, radius)) return
  const { start, end } = drawnRange(this.geometry)
  for (let i = start; i < end; i++) {
    const index = vertexAt(this.geometry, i)
    worldVertex(this, index, segmentStart)
    const squared = raycaster.ray.distanceSqToPoint(segmentStart)
    if (squared > radius * radius) continue
    raycaster.ray.closestPointToPoint(segmentStart, onRay)
    const distance = raycaster.ray.origin.distanceTo(onRay)
    if (distance < raycaster.near || distance > raycaster.far) continue
    hits.push({ distance, distanceToRay: Math.sqrt(squared), point: onRay.clone(), index, object: this })
  }
}

function isFarFromRay({ geometry, matrixWorld }: Line | Points, { ray }: Raycaster, radius: number): boolean {
  if (!geometry.getAttribute('position')) return true
  if (geometry.boundingSphere === null) geometry.computeBoundingSphere()
  sphere.copy(geometry.boundingSphere!).applyMatrix4(matrixWorld)
  sphere.radius += radius
  return !ray.intersectsSphere(sphere)
}
