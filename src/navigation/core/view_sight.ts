import { type OrthographicCamera, PerspectiveCamera, Vector3 } from 'three'

/** What a view shows, whatever the shape of its picture, and however far back a parallel camera stands. */
export interface Sight {
  readonly direction: Vector3
  readonly place: Vector3
  /** Along the shorter side of the picture: world length of a parallel view, slope of a lens. */
  readonly breadth: number
  /** A step to the side that would be as large as the picture, roughly. */
  readonly reach: number
}

/** Share of the picture that rounding may move it. */
const unseenChange = 1e-5

const origin = new Vector3()

/** `target`: what a perspective camera turns about. */
export function sightOf(
  camera: PerspectiveCamera | OrthographicCamera,
  target: Readonly<Vector3> = origin,
): Sight {
  const direction = camera.getWorldDirection(new Vector3())
  if (camera instanceof PerspectiveCamera) {
    const breadth = Math.tan((camera.fov * Math.PI) / 360) / camera.zoom
    return { direction, place: camera.position.clone(), breadth, reach: camera.position.distanceTo(target) }
  }
  const { left, right, top, bottom, zoom } = camera
  const breadth = Math.min(right - left, top - bottom) / zoom
  return { direction, place: camera.position.clone().projectOnPlane(direction), breadth, reach: breadth }
}

export function isSameSight(one: Sight, other: Sight): boolean {
  return (
    one.direction.distanceTo(other.direction) <= unseenChange &&
    Math.abs(one.breadth - other.breadth) <= unseenChange * one.breadth &&
    one.place.distanceTo(other.place) <= unseenChange * one.reach
  )
}
