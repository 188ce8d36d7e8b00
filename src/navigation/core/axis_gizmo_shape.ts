import { MathUtils, Quaternion, Vector3 } from 'three'
import { clampAxisGizmoLength } from '../../base/view/settings_record.ts'

/** How the three axes of the world look from a camera, and how large they are drawn. Lengths in CSS pixels. */

export interface AxisOnScreen {
  readonly label: string
  readonly color: string
  /** To the right and downward, as the canvas counts; the length is that of the projection. */
  readonly screen: { readonly x: number; readonly y: number }
  readonly projectedLength: number
  /** Toward the viewer. */
  readonly depth: number
  /** Where the axis is drawn when it points straight at the viewer or away: opposite the other two. */
  readonly standIn: { readonly x: number; readonly y: number }
}

const axes = [
  { label: 'X', color: '#ff4b45', vector: new Vector3(1, 0, 0) },
  { label: 'Y', color: '#42d86b', vector: new Vector3(0, 1, 0) },
  { label: 'Z', color: '#438cff', vector: new Vector3(0, 0, 1) },
] as const

/** Farthest first, so that what points at the viewer is drawn on top. */
export function projectAxisGizmoAxes(cameraRotation: Readonly<Quaternion>): AxisOnScreen[] {
  const toCamera = new Quaternion().copy(cameraRotation).normalize().invert()
  const middle = new Vector3(1, 1, 1).applyQuaternion(toCamera)
  return axes
    .map(({ label, color, vector }) => {
      const seen = vector.clone().applyQuaternion(toCamera)
      return {
        label,
        color,
        screen: { x: seen.x, y: -seen.y },
        projectedLength: Math.hypot(seen.x, seen.y),
        depth: seen.z,
        standIn: { x: seen.x - middle.x, y: middle.y - seen.y },
      }
    })
    .sort((one, other) => one.depth - other.depth)
}

/** Equal texts: the gizmo would look the same. */
export function axisGizmoSignature(
  { x, y, z, w }: Readonly<Quaternion>,
  width: number,
  height: number,
  pixelRatio: number,
  lineWidth: number,
): string {
  const turned = [x, y, z, w].map((part) => Math.round(part * 1e5))
  return [Math.round(width), Math.round(height), Math.round(pixelRatio * 100), lineWidth, ...turned].join('|')
}

/** Half the single view's, less in a small cell, 0 where the title leaves no room. */
export function quadAxisGizmoSize(length: number, cellWidth: number, cellHeight: number): number {
  const room = Math.min(cellWidth - 8, cellHeight - 28, 0.3 * Math.min(cellWidth, cellHeight))
  return Math.max(0, Math.floor(Math.min(clampAxisGizmoLength(length) / 2, room)))
}

/** Sizes of the drawing's parts on a canvas of that size. */
export function axisGizmoSizes(width: number, height: number, compact: boolean) {
  const side = Math.min(width, height)
  return {
    axisLength: side * (compact ? 0.28 : 0.34),
    dotRadius: compact ? MathUtils.clamp(0.05 * side, 1.8, 2.5) : 3.2,
    headLength: compact ? MathUtils.clamp(0.075 * side, 3, 4.25) : MathUtils.clamp(0.065 * width, 4.5, 6),
    letterDistance: compact ? MathUtils.clamp(0.12 * side, 5, 6) : 8,
    letterSize: compact ? MathUtils.clamp(0.16 * side, 7, 8.5) : 10,
  }
}
