import { type Matrix4, Vector3 } from 'three'

/** As a part of the scale. */
const sameScale = 1e-7

/** How much larger something stands in the world than it is; null when it is stretched, and nobody knows its true lengths any more. */
export function evenScaleOf(matrix: Matrix4): number | null {
  const axes = [new Vector3(), new Vector3(), new Vector3()] as const
  matrix.extractBasis(...axes)
  const scale = axes[0].length()
  const isEven = axes.every((axis, index) => {
    const next = axes[(index + 1) % 3]!
    return (
      Math.abs(axis.length() - scale) <= sameScale * scale &&
      Math.abs(axis.dot(next)) <= sameScale * scale * scale
    )
  })
  return isEven ? scale : null
}
