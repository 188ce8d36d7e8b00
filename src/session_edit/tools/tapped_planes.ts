import { Vector3 } from 'three'
import { normalOfCurve } from '../../base/geometry/flat_curve.ts'
import { basisFromNormal } from '../../base/geometry/plane_basis.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'
import { readLineWorldPoints, worldNormalOf } from '../../base/model/drawn_geometry.ts'
import { isSeenEdgeOn, turnedToEye } from '../../base/view/facing_plane.ts'
import { worldUp } from '../../base/view/view_directions.ts'
import type { FreeTap, ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { frameOf, planeThrough } from '../core/plane_through.ts'

/** So much of the distance between two points is none. */
const flatness = 1e-4
/** A floor is as uneven. */
const unevenness = 0.003
/** Panels of one wall stand out from each other by less. */
const wallDepth = 0.05
/** Directions that lean less from each other, as a cosine, are one. */
const straight = 0.995

/** In which plane the points lie that are tapped one after the other. */
export function createTappedPlanes({ views, navigation, selection, markupTools }: App) {
  /** Places of which only is known where they are seen, and how the view stood. */
  const depthless = new WeakMap<Vector3, { readonly free: FreeTap; readonly towardsEye: Vector3 }>()
  /** The normals, towards the eye, of the surfaces that the finger came down on, or of the planes that its place was found in. */
  const surfaces = new WeakMap<Vector3, Vector3>()
  /** Of the surface halfway from the point before: a finger on a corner may come down beside the roof that it means. */
  const halfway = new WeakMap<Vector3, Vector3>()

  /** To be told of each point before it joins the former ones. */
  function notePoint(former: readonly Vector3[], picked: ToolPoint, tap: PointerRecord) {
    const { point } = picked
    if (picked.snapped) {
      shareDepth(former, point)
      noteSurface(surfaces, point, tap)
      const last = former.at(-1)
      const [here, between] = [point, last?.clone().lerp(point, 0.5)].map(
        (place) => place && views.projectToLayerPixels(place),
      )
      if (!here || !between) return
      const [clientX, clientY] = [tap.clientX + between.x - here.x, tap.clientY + between.y - here.y]
      noteSurface(halfway, point, { ...tap, clientX, clientY })
    } else if (picked.free) {
      const { free } = picked
      surfaces.set(point, free.normal)
      if (free.depthless) depthless.set(point, { free, towardsEye: towardsEye() })
    }
  }

  function noteSurface(notes: WeakMap<Vector3, Vector3>, point: Vector3, below: PointerRecord) {
    const hit = selection.meshHitAt(below)
    const normal = hit ? worldNormalOf(hit) : normalOfLines(below)
    const context = views.interactionContextOf(below)
    if (!normal || !context) return
    const sight = navigation.ray.aimAtPoint(point, context).ray.direction
    notes.set(point, normal.dot(sight) > 0 ? normal.negate() : normal)
  }

  /** A façade may be drawn of lines alone: those that meet below the finger say how it stands. */
  function normalOfLines(below: PointerRecord): Vector3 | null {
    const lines = selection.seenCurvesNear(below).flatMap(({ object }) => readLineWorldPoints(object))
    const normal = lines.length > 2 ? normalOfCurve(lines) : null
    // Above a plan nobody draws on walls.
    return normal && !isSeenEdgeOn(normal, towardsEye()) ? normal : null
  }

  /**
   * In front of a façade, or above a plan, nobody says how deep a place beside the model lies. It comes to lie as deep as the first
   * place on the model that is tapped after it in the same view: else the way between the two would slant into the model unseen.
   */
  function shareDepth(former: readonly Vector3[], point: Vector3) {
    const eye = towardsEye()
    const isMovable = (place: Vector3) => (depthless.get(place)?.towardsEye.distanceTo(eye) ?? 1) < flatness
    if (!former.every(isMovable)) return
    for (const place of former) {
      const { normal, depthless: away } = depthless.get(place)!.free
      place.addScaledVector(away!, point.clone().sub(place).dot(normal) / away!.dot(normal))
    }
  }

  /** The plane that the points mean: they lie in it, unless one looks straight at another, as in a plan. */
  function planeOf(points: readonly Vector3[]): PlaneFrame {
    const eye = towardsEye()
    const drawn = turnedToEye(markupTools.drawingPlane(), eye)
    const [start, end] = points
    if (!start || !end) return drawn
    const normal = new Vector3(...drawn.zAxis)
    const normals = points.flatMap((point) => surfaces.get(point) ?? [])
    const around = [...normals, ...points.flatMap((point) => halfway.get(point) ?? [])]
    const surface = around.find((own) => areLevel(points, own))
    // Between equally high places of a wall one draws on the wall if both fingers came down on it.
    const isOnSurface =
      surface && normals.length === points.length && normals.every((own) => areParallel(own, surface))
    if (areLevel(points, normal) && (!isOnSurface || areParallel(surface, normal)))
      return { ...drawn, origin: start.toArray() }
    if (surface) return readableFrame(start, surface, drawn)
    // What lies in a plan, or on a lid that isn't quite level, must not sink into it.
    if (areParallel(normal, eye) || areLevel(points, normal, unevenness)) {
      const upwards = normal.multiplyScalar(Math.sign(normal.dot(eye)) || 1)
      return { ...drawn, origin: highestOf(points, upwards).toArray() }
    }
    const common = points.length > 2 ? normalOfCurve(points) : wallNormal(start, end, around)
    return common ? readableFrame(start, common, drawn) : planeThrough(start, end, drawn, eye)
  }

  const towardsEye = () =>
    new Vector3(...(markupTools.currentViewMarkupPlane() ?? markupTools.drawingPlane()).zAxis)

  /**
   * Seen from the side of the eye, for faces may be drawn inside out; with the second axis upwards, or the axes of the plane that is
   * drawn on where a floor hardly leans from that.
   */
  function readableFrame(origin: Vector3, normal: Vector3, drawn: PlaneFrame): PlaneFrame {
    const outwards = normal.clone().multiplyScalar(normal.dot(towardsEye()) < 0 ? -1 : 1)
    const isFloor = areParallel(outwards, new Vector3(...drawn.zAxis))
    const level = isFloor
      ? new Vector3(...drawn.xAxis).projectOnPlane(outwards)
      : worldUp.clone().cross(outwards)
    const { x, y } = basisFromNormal(outwards)!
    return frameOf(origin, level, outwards.clone().cross(level)) ?? frameOf(origin, x, y)!
  }

  /** Of the surface that a point was tapped on. */
  const surfaceNormal = (point: Vector3) => surfaces.get(point)

  return { notePoint, surfaceNormal, planeOf, towardsEye }
}

const areParallel = (one: Vector3, other: Vector3) => Math.abs(one.dot(other)) > straight

/** No point stands higher above the others than rounding explains. */
function areLevel([start, ...others]: readonly Vector3[], normal: Vector3, slack = flatness): boolean {
  return others.every((point) => {
    const way = point.clone().sub(start!)
    return Math.abs(way.dot(normal)) <= slack * way.length()
  })
}

/** Turned by as little as brings both points into the plane. */
function wallNormal(start: Vector3, end: Vector3, normals: readonly Vector3[]): Vector3 | undefined {
  const normal = normals.find((own) => areLevel([start, end], own, wallDepth))
  return normal?.clone().projectOnPlane(end.clone().sub(start).normalize()).normalize()
}

const highestOf = (points: readonly Vector3[], upwards: Vector3) =>
  points.reduce((highest, point) => (point.dot(upwards) > highest.dot(upwards) ? point : highest))
