import { type Camera, Vector3 } from 'three'
import type { Point3, ScreenPoint } from '../geometry/points.ts'
import { pixelsPerWorldUnit } from './camera_math.ts'

/** A view that markups are drawn over. The camera's matrices are up to date. */
export interface MarkupView {
  readonly camera: Camera
  /** In pixels. */
  readonly width: number
  readonly height: number
}

/** Fractions of the view from its upper left corner; null for a point that the camera can't show. */
export function projectToView(point: Point3, { camera }: MarkupView): ScreenPoint | null {
  const { x, y, z } = new Vector3(...point).project(camera)
  const isInDepth = z >= -1 && z <= 1
  return isInDepth && Number.isFinite(x + y) ? { x: (x + 1) / 2, y: (1 - y) / 2 } : null
}

/** From fractions of the view to its pixels. */
export const toPixels = ({ x, y }: ScreenPoint, { width, height }: MarkupView): ScreenPoint => ({
  x: x * width,
  y: y * height,
})

/** Null when the camera can't show one of the points. */
export function projectPath(path: readonly Point3[], view: MarkupView): ScreenPoint[] | null {
  const places = path.map((point) => projectToView(point, view))
  return places.every((place) => place !== null) ? places.map((place) => toPixels(place, view)) : null
}

/** Pixels that one model unit covers at a point; null behind the camera. */
export function pixelsPerUnitAt(point: Point3, { camera, height }: MarkupView): number | null {
  const depth = -new Vector3(...point).applyMatrix4(camera.matrixWorldInverse).z
  return pixelsPerWorldUnit(camera, height, depth)
}

/** 0 behind the camera. */
export function worldUnitsPerPixelAt(point: Point3, view: MarkupView): number {
  const pixels = pixelsPerUnitAt(point, view)
  return pixels ? 1 / pixels : 0
}

/** A pointer as fractions of a rectangle; outside of it the nearest edge counts. */
export function placeInRect(
  { clientX, clientY }: { readonly clientX: number; readonly clientY: number },
  { left, top, width, height }: DOMRectReadOnly,
): ScreenPoint {
  const fraction = (distance: number, length: number) => Math.min(1, Math.max(0, distance / length))
  return { x: fraction(clientX - left, width), y: fraction(clientY - top, height) }
}
