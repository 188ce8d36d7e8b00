import type { Line, Mesh } from 'three'
import { geometryDataOf } from '../model/object_data.ts'

/**
 * How far points may lie from where they belong because coordinates are stored as 32-bit numbers, in model units of the world.
 * 30 m from the origin of a millimetre model that is some 4 µm, more than flat things may otherwise be uneven.
 */
export function storedPrecision({ geometry, matrixWorld }: Line | Mesh): number {
  const { array } = geometry.getAttribute('position')
  let largest = 0
  for (let at = 0; at < array.length; at++) largest = Math.max(largest, Math.abs(array[at]!))
  return 2 ** -23 * largest * matrixWorld.getMaxScaleOnAxis()
}

/** The same for what lies between the corners of a surface, which the file may have saved less exactly than it is stored here. */
export function edgePrecision(object: Line | Mesh): number {
  const saved: number = geometryDataOf(object.geometry).tavikSavedRounding ?? 0
  return Math.max(storedPrecision(object), saved * object.matrixWorld.getMaxScaleOnAxis())
}
