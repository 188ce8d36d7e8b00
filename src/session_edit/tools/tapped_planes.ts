import { Matrix3, Vector3 } from 'three'
import { basisFromAxes, basisFromNormal } from '../../base/geometry/plane_basis.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'
import { worldUp } from '../../base/view/view_directions.ts'
import type { ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'

/** So much of the distance between two points is none. */
const flatness = 1e-4

/** In which plane the points lie that are tapped one after the other. */
export function createTappedPlanes({ selection, field }: App) {
  /** Places of which only is known where they are seen, with the direction to the eye. */
  const depthless = new WeakMap<Vector3, Vector3>()
  /** The normals of the surfaces that the finger came down on. */
  const surfaces = new WeakMap<Vector3, Vector3>()

  /** To be told of each point before it joins the former ones. */
  function notePoint(former: readonly Vector3[], picked: ToolPoint, tap: PointerRecord) {
    const { point } = picked
    if (picked.snapped) {
      shareDepth(former, point)
      const hit = selection.meshHitAt(tap)
      if (!hit) return
      const toWorld = new Matrix3().getNormalMatrix(hit.object.matrixWorld)
      surfaces.set(point, hit.face!.normal.clone().applyNormalMatrix(toWorld))
    } else {
      const { source, zAxis } = field.drawingPlane()
      if (source === 'viewport') depthless.set(point, new Vector3(...zAxis))
    }
  }

  /**
   * In a view along the workplane, as in front of a façade, nobody says how deep a place beside the model lies. It comes to lie
   * as deep as the first place on the model that is tapped after it: else the way between the two would slant into the model.
   */
  function shareDepth(former: readonly Vector3[], point: Vector3) {
    if (!former.every((place) => depthless.has(place))) return
    for (const place of former) {
      const towardsEye = depthless.get(place)!
      place.addScaledVector(towardsEye, point.clone().sub(place).dot(towardsEye))
    }
  }

  /** The normal of the surface that all of the points lie on; null when there is none. */
  function surfaceBelow(points: readonly Vector3[]): Vector3 | null {
    const normals = points.map((point) => surfaces.get(point))
    return normals.find((normal) => normal && areLevel(points, normal)) ?? null
  }

  /** What is drawn between points of one surface lies on it, as on a roof, unless they are as high above the plane that is drawn on. */
  function planeOf(points: readonly Vector3[]): PlaneFrame {
    const drawn = field.drawingPlane()
    const surface = areLevel(points, new Vector3(...drawn.zAxis)) ? null : surfaceBelow(points)
    return surface ? uprightPlane(points[0]!, surface) : drawn
  }

  const towardsEye = () => new Vector3(...(field.currentViewMarkupPlane() ?? field.drawingPlane()).zAxis)

  /** Seen from the side of the eye, with the second axis upwards: faces may be drawn inside out. */
  function uprightPlane(origin: Vector3, normal: Vector3): PlaneFrame {
    const outwards = normal.clone().multiplyScalar(normal.dot(towardsEye()) < 0 ? -1 : 1)
    const level = worldUp.clone().cross(outwards)
    const { x, y, z } = basisFromAxes(level, outwards.clone().cross(level)) ?? basisFromNormal(outwards)!
    return { origin: origin.toArray(), xAxis: x.toArray(), yAxis: y.toArray(), zAxis: z.toArray() }
  }

  return { notePoint, planeOf, towardsEye }
}

/** No point stands higher above the others than rounding explains. */
function areLevel([start, ...others]: readonly Vector3[], normal: Vector3): boolean {
  return others.every((point) => {
    const way = point.clone().sub(start!)
    return Math.abs(way.dot(normal)) <= flatness * way.length()
  })
}
