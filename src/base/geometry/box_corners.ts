import { type Box3, Vector3 } from 'three'

/** The corner with a number from 0 to 7: bit 1 takes the larger x, bit 2 the larger y, bit 4 the larger z. */
export function boxCorner({ min, max }: Box3, number: number, target = new Vector3()): Vector3 {
  return target.set(number & 1 ? max.x : min.x, number & 2 ? max.y : min.y, number & 4 ? max.z : min.z)
}

export const boxCorners = (box: Box3): Vector3[] =>
  Array.from({ length: 8 }, (_, number) => boxCorner(box, number))

/** The twelve edges of a box as the numbers of their corners. */
export const boxEdges = [
  [0, 1],
  [0, 2],
  [0, 4],
  [1, 3],
  [1, 5],
  [2, 3],
  [2, 6],
  [3, 7],
  [4, 5],
  [4, 6],
  [5, 7],
  [6, 7],
] as const
