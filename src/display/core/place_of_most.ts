import { type Matrix4, Vector3 } from 'three'

/** So many of them tell, even if three strayed. */
const asked = 7

/**
 * Where most of some objects stand. Positions of them all count from there: in single precision they lose millimetres far from where
 * they count from, and a few things may have strayed far away.
 */
export function placeOfMost(objects: readonly { readonly matrixWorld: Matrix4 }[]): Vector3 {
  const count = Math.min(asked, objects.length)
  const places = Array.from({ length: count }, (_, at) =>
    new Vector3().setFromMatrixPosition(objects[Math.floor((at * objects.length) / count)]!.matrixWorld),
  )
  const wayToOthers = (place: Vector3) => places.reduce((sum, other) => sum + place.distanceTo(other), 0)
  return places.reduce((most, place) => (wayToOthers(place) < wayToOthers(most) ? place : most))
}
