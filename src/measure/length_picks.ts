import { type Line, type Mesh, type Object3D, Vector3 } from 'three'
import { type MeasuredEdge, measureEdgeStretch, measureStretchThrough } from '../base/geometry/edge_length.ts'
import { distanceToPath, type TapInView } from '../base/geometry/nearest_edge.ts'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import { distanceToPolyline } from '../base/geometry/polyline.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { App } from './app.ts'
import { type MeasuredCurve, measureTappedParts } from './core/curve_length.ts'
import { createPanelOutlines } from './panel_outlines.ts'

/** How far from a finger curves are looked for, in pixels. */
const curveReachPx = 30

/** In a dense drawing the nearest ones are enough. */
const mostCurves = 60

/** What lies behind a glass is not meant: so many times as far away as the surface below the finger. */
const throughSurface = 1.05

/** As a part of its length. */
const onEdge = 1e-6

/** Curves are often drawn along edges, and then it is they that are measured. In pixels. */
const clearlyNearer = 6

/** A finger that comes down on one line may mean another one so far away, in pixels. */
export const mostMissPx = 9

/** Nobody aims at what shows smaller, if there is anything else. In pixels. */
const leastSeenPx = 8

/** Lengths that differ less are one: in millimetres, and as a part of them. */
const leastDoubt = 0.5
const leastDoubtPart = 1e-4

/** Something that a tap may mean. */
export interface NearLine {
  /** What is measured of it, in model units. */
  readonly value: number
  readonly isEdge: boolean
  /** Between the finger and the line. */
  readonly distancePx: number
  /** How large it shows. */
  readonly shownPx: number
}

interface LinePick<Drawn extends Object3D, Measured> extends NearLine {
  readonly object: Drawn
  readonly measured: Measured
  /** Where the object was hit. */
  readonly point: Point3
}

export type CurvePick = LinePick<Line, MeasuredCurve> & { readonly isEdge: false }
export type EdgePick = LinePick<Mesh, MeasuredEdge> & { readonly isEdge: true }

/** What a tap means to the tools that measure curves and edges. */
export function createLengthPicks(app: App) {
  const { selection, loading, measure } = app
  const { outlinesAmong } = createPanelOutlines(app)

  const inView = (tap: PointerRecord): TapInView => ({
    place: selection.pointerLayerPoint(tap),
    project: selection.projectToLayerPixels,
  })

  function curveAt(tap: PointerRecord): Line | null {
    return (selection.curveHitAt(tap)?.object as Line | undefined) ?? null
  }

  function fromFinger(tap: PointerRecord) {
    const at = selection.pointerLayerPoint(tap)
    return (place: ScreenPoint | null) =>
      place ? Math.hypot(place.x - at.x, place.y - at.y) : Number.POSITIVE_INFINITY
  }

  /** Joined ones by their segments. */
  function curvesNear(tap: PointerRecord): CurvePick[] {
    const isMeasured = (object: Object3D) =>
      kindFlags(object).isLine === true &&
      loading.isCurveObject(object) &&
      !loading.isAnnotationObject(object) &&
      !loading.isEffectivelyLocked(object)
    const farthest = throughSurface * (selection.meshHitAt(tap)?.distance ?? Number.POSITIVE_INFINITY)
    const distanceTo = fromFinger(tap)
    const hits = selection
      .modelHitsAt(tap, curveReachPx, isMeasured)
      .filter(({ distance }) => distance <= farthest)
      .map((hit) => ({ ...hit, distancePx: distanceTo(selection.projectToLayerPixels(hit.point)) }))
      .sort(byDistance)
    const curves = [...new Set(hits.map(({ object }) => object as Line))]
    return curves.slice(0, mostCurves).flatMap((object) => {
      const own = hits.filter((hit) => hit.object === object)
      return measureTappedParts(
        object,
        own.map(({ index }) => index!),
      ).flatMap(({ measured, step }) => {
        const { point: place, distancePx } = own.find(({ index }) => index === step)!
        const { value, points } = measured
        const point = place.toArray()
        return selection.isInSight({ object, worldPoint: point }, tap)
          ? [{ object, measured, point, value, isEdge: false, distancePx, shownPx: shownSize(points) }]
          : []
      })
    })
  }

  function edgesNear(tap: PointerRecord): EdgePick[] {
    const distanceTo = fromFinger(tap)
    const steps = selection
      .solidPointsNear(tap)
      .flatMap(({ object, worldPoint: point, screenPoint, step }) =>
        step ? [{ object: object as Mesh, point, distancePx: distanceTo(screenPoint), step }] : [],
      )
    const edges: EdgePick[] = []
    for (const { object, point, distancePx, step } of steps.sort(byDistance)) {
      const middle = step[0].clone().lerp(step[1], 0.5)
      const isKnown = edges.some(
        ({ object: other, value, measured }) =>
          other === object && distanceToPolyline(measured.points, middle) <= onEdge * value,
      )
      const isSeen =
        !isKnown &&
        selection.isLeftByCut(object, new Vector3(...point)) &&
        selection.isInSight({ object, worldPoint: point }, tap)
      const measured = isSeen && measureStretchThrough(object, middle)
      if (measured) edges.push(edgePick(object, measured, point, distancePx))
    }
    return edges.length > 0 ? edges : edgeBelow(tap)
  }

  /** A finger in the middle of a surface may still mean one of its edges, and some meshes are too large to find theirs. */
  function edgeBelow(tap: PointerRecord): EdgePick[] {
    const hit = selection.meshHitAt(tap)
    const measured = hit && measureEdgeStretch(hit, inView(tap))
    if (!measured) return []
    const distancePx = distanceToPath(measured.points, inView(tap))
    return [edgePick(hit.object as Mesh, measured, hit.point.toArray(), distancePx)]
  }

  function edgePick(object: Mesh, measured: MeasuredEdge, point: Point3, distancePx: number): EdgePick {
    const { value, points } = measured
    return { object, measured, point, value, isEdge: true, distancePx, shownPx: shownSize(points) }
  }

  /** From corner to corner of the box around it on the screen. */
  function shownSize(points: readonly Point3[]): number {
    const stride = Math.ceil(points.length / 24)
    const shown = points.filter((_, at) => at % stride === 0 || at === points.length - 1)
    const places = shown.flatMap((point) => selection.projectToLayerPixels(point) ?? [])
    const rangeOf = (values: readonly number[]) => Math.max(...values) - Math.min(...values)
    return Math.hypot(rangeOf(places.map(({ x }) => x)), rangeOf(places.map(({ y }) => y)))
  }

  /** Which of the lines near a finger it means, and another one that it may mean as well, if that has another value. */
  function meantAmong<Line extends NearLine>(
    lines: readonly Line[],
  ): { meant: Line; other: Line | null } | null {
    const large = lines.filter(({ shownPx }) => shownPx >= leastSeenPx)
    const seen = (large.length > 0 ? large : [...lines]).sort(byDistance)
    const [nearest] = seen
    if (!nearest) return null
    const curve = seen.find(({ isEdge }) => !isEdge)
    const meant = curve && curve.distancePx <= nearest.distancePx + clearlyNearer ? curve : nearest
    const farthest = Math.hypot(meant.distancePx, mostMissPx)
    const other = seen.find((line) => line.distancePx < farthest && !isSameLength(line.value, meant.value))
    return { meant, other: other ?? null }
  }

  function isSameLength(one: number, other: number): boolean {
    const tolerance = Math.max(leastDoubt / (measure.millimetersPerModelUnit() ?? 1), leastDoubtPart * one)
    return Math.abs(one - other) <= tolerance
  }

  /** Without the inner edges of panels where those can't be told from the outer ones. */
  const linesNear = (tap: PointerRecord) => [...curvesNear(tap), ...outlinesAmong(edgesNear(tap), tap)]

  return { curveAt, curvesNear, edgesNear, linesNear, meantAmong }
}

export type LengthPicks = ReturnType<typeof createLengthPicks>

const byDistance = (one: { distancePx: number }, other: { distancePx: number }) =>
  one.distancePx - other.distancePx
