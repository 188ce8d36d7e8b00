import { type Box3, Vector3 } from 'three'

/** The twelve edges of a box, start and end. */
export function boxEdges({ min, max }: Box3): [Vector3, Vector3][] {
  // Each bit of a corner's number says on which side of an axis it lies.
  const corner = (bits: number) =>
    new Vector3(bits & 1 ? max.x : min.x, bits & 2 ? max.y : min.y, bits & 4 ? max.z : min.z)
  return [0, 1, 2, 3, 4, 5, 6, 7].flatMap((from) =>
    [1, 2, 4]
      .filter((axis) => !(from & axis))
      .map((axis): [Vector3, Vector3] => [corner(from), corner(from | axis)]),
  )
}
