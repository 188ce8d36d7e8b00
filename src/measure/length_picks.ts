import { type Intersection, type Line, type Mesh, type Object3D, Vector3 } from 'three'
import {
  isStraight,
  type MeasuredEdge,
  measureEdgeStretch,
  measureStretchOf,
  roundedLength,
} from '../base/geometry/edge_length.ts'
import { stretchAt } from '../base/geometry/edge_stretch.ts'
import { distanceToPath, type TapInView } from '../base/geometry/nearest_edge.ts'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import { distanceBetween, distanceToPolyline, polylineLength } from '../base/geometry/polyline.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { CutSide, EdgeStep } from '../selection/records.ts'
import type { App } from './app.ts'
import { type MeasuredCurve, measureTappedParts } from './core/curve_length.ts'
import { leastSeenPx, reachBeside } from './core/finger.ts'
import { keptPath } from './core/kept_path.ts'
import { createPanelOutlines } from './panel_outlines.ts'
import { createRoundPosts } from './round_posts.ts'

/** Where there are more, the nearest ones are enough. */
const mostEdges = 24

/** As a part of its length. */
const onEdge = 1e-6

/** Curves are often drawn along edges, and then it is they that are measured. In pixels. */
const clearlyNearer = 6

/** As far from a finger edges are looked for, in pixels. */
const edgeReachPx = 20

/** As a part of an edge's length: what lies farther before or behind a place on a surface isn't about level with it. */
const mostTurnedAway = 0.1

/** Nobody taps one of two lines that show closer together. */
const unseenPx = 2

/** Lengths that differ less are one: in millimetres, but no such part of a small one, and as a part of them. */
const leastDoubt = 0.5
const mostDoubtPart = 0.01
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
export type EdgePick = LinePick<Mesh, MeasuredEdge> & {
  readonly isEdge: true
  /** Stands for an inner edge of the panel as well, or for several that go on in each other. */
  readonly isOutline?: boolean
  /** The length of a round post, rod or pipe, which has no edge along it. */
  readonly isPost?: boolean
}

export interface SeenLines {
  readonly inView: (tap: PointerRecord) => TapInView
  /** In pixels, as is the next. */
  readonly fromFinger: (tap: PointerRecord) => (place: ScreenPoint | null) => number
  readonly shownBetween: (one: Point3, other: Point3) => number
  readonly edgePick: (object: Mesh, measured: MeasuredEdge, point: Point3, distancePx: number) => EdgePick
}

/** What a tap means to the tools that measure curves and edges. */
export function createLengthPicks(app: App) {
  const { session, opened, views, selection } = app
  const { outlinesAmong } = createPanelOutlines(app)
  const { postsNear } = createRoundPosts(app, { inView, fromFinger, shownBetween, edgePick })

  function inView(tap: PointerRecord): TapInView {
    return { place: views.pointerLayerPoint(tap), project: views.projectToLayerPixels }
  }

  function fromFinger(tap: PointerRecord) {
    const at = views.pointerLayerPoint(tap)
    return (place: ScreenPoint | null) =>
      place ? Math.hypot(place.x - at.x, place.y - at.y) : Number.POSITIVE_INFINITY
  }

  function shownBetween(one: Point3, other: Point3): number {
    const [from, to] = [one, other].map((point) => views.projectToLayerPixels(point))
    return from && to ? Math.hypot(to.x - from.x, to.y - from.y) : Number.POSITIVE_INFINITY
  }

  /** Joined ones by their segments. */
  function curvesNear(tap: PointerRecord): CurvePick[] {
    return selection.curveHitsNear(tap).flatMap(([object, hits]) => {
      const steps = hits.map(({ step }) => step)
      const isSeen = (points: readonly Point3[]) => shownSize(points) >= leastSeenPx
      return measureTappedParts(object, steps, isSeen).flatMap(({ measured, step }) => {
        const hit = hits.find((other) => other.step === step)!
        const { value, points } = measured
        return selection.isInSight({ object, worldPoint: hit.point }, tap)
          ? leftByCut({ ...hit, measured, value, isEdge: false, shownPx: shownSize(points) })
          : []
      })
    })
  }

  /** The lines around a cut belong to it, and a finger on the filled cut means nothing else. */
  function edgesNear(tap: PointerRecord): EdgePick[] {
    const ofCut = cutEdgesNear(tap, 'front')
    if (selection.cutFaceAt(tap)?.face.solid) return ofCut
    const besides = (edges: readonly EdgePick[], inFront: readonly EdgePick[]) =>
      edges.filter(
        ({ object, point }) =>
          !inFront.some((edge) => edge.object === object && shownBetween(edge.point, point) < unseenPx),
      )
    const ofSolids = besides(solidEdgesNear(tap), ofCut)
    const behind = besides(cutEdgesNear(tap, 'back'), ofSolids)
    const edges = [...ofCut, ...ofSolids, ...behind].sort(byDistance)
    return edges.length > 0 ? edges : edgeBelow(tap)
  }

  function cutEdgesNear(tap: PointerRecord, side: CutSide): EdgePick[] {
    const distanceTo = fromFinger(tap)
    const edges: EdgePick[] = []
    for (const { solid, point, points, step } of selection.cutEdgesNear(tap, side)) {
      const distancePx = distanceTo(views.projectToLayerPixels(point))
      const isKnown = edges.some(({ object, measured }) => object === solid && isOn(measured, point))
      if (distancePx > edgeReachPx || isKnown) continue
      const path = stretchAt(
        points.map((place): Point3 => place.toArray()),
        step,
      )
      const isExact = opened.objectTypeOf(solid) === 'Mesh' || isStraight(path)
      const measured: MeasuredEdge = {
        value: isExact ? polylineLength(path) : roundedLength(path, solid),
        points: [...path],
        method: 'render-feature-edge-chain-length',
        warning: isExact ? '' : '按剖切轮廓量得，为近似长度',
      }
      edges.push(edgePick(solid, measured, point.toArray(), distancePx))
    }
    return edges
  }

  const isOn = ({ points, value }: MeasuredEdge, place: Vector3) =>
    distanceToPolyline(points, place) <= onEdge * value

  function solidEdgesNear(tap: PointerRecord): EdgePick[] {
    const edges: EdgePick[] = []
    const middleOf = ({ ends: [from, to] }: EdgeStep) => from.clone().lerp(to, 0.5)
    const isNew = (step: EdgeStep) =>
      !edges.some(({ object, measured }) => object === step.object && isOn(measured, middleOf(step)))
    for (const step of selection.seenEdgesNear(tap, isNew)) {
      const { object, point, distancePx } = step
      const measured = measureStretchOf(object, step.ends)
      // The steps of a round edge lie beside its true course, on which it was measured.
      const isKnown = edges.some((edge) => edge.object === object && isSamePath(edge.measured, measured))
      if (measured && !isKnown) edges.push(edgePick(object, measured, point, distancePx))
    }
    return edges.flatMap(leftByCut)
  }

  /** A finger in the middle of a surface may still mean one of its edges, and some meshes are too large to find theirs. */
  function edgeBelow(tap: PointerRecord): EdgePick[] {
    const hit = selection.meshHitAt(tap)
    const measured = hit && measureEdgeStretch(hit, inView(tap))
    if (!measured || isRoundUpTo(measured, hit)) return []
    const distancePx = distanceToPath(measured.points, inView(tap))
    return leftByCut(edgePick(hit.object as Mesh, measured, hit.point.toArray(), distancePx))
  }

  /** The surface turns away before it comes to an edge, as on a bent pipe: nobody sees the whole of it from the finger. */
  function isRoundUpTo({ points, value }: MeasuredEdge, { object, face, point }: Intersection): boolean {
    const outwards = face!.normal.clone().transformDirection(object.matrixWorld)
    return points.some(
      (place) => Math.abs(outwards.dot(new Vector3(...place).sub(point))) > mostTurnedAway * value,
    )
  }

  function edgePick(object: Mesh, measured: MeasuredEdge, point: Point3, distancePx: number): EdgePick {
    const { value, points } = measured
    return { object, measured, point, value, isEdge: true, distancePx, shownPx: shownSize(points) }
  }

  /** A section plane shortens what it goes through. */
  function leftByCut<Pick extends CurvePick | EdgePick>(pick: Pick): Pick[] {
    const { sectionCutObjects, sectionClippingPlanes: planes } = session.display
    const { object, measured, point } = pick
    if (planes.length === 0 || !sectionCutObjects.has(object)) return [pick]
    const points = keptPath(measured.points, planes, new Vector3(...point))
    const share = polylineLength(points) / polylineLength(measured.points)
    if (share > 1 - onEdge) return [pick]
    const value = share * measured.value
    return value > 0
      ? [{ ...pick, value, measured: { ...measured, value, points }, shownPx: shownSize(points) }]
      : []
  }

  /** From corner to corner of the box around it on the screen. */
  function shownSize(points: readonly Point3[]): number {
    const stride = Math.ceil(points.length / 24)
    const shown = points.filter((_, at) => at % stride === 0 || at === points.length - 1)
    const places = shown.flatMap((point) => views.projectToLayerPixels(point) ?? [])
    const rangeOf = (values: readonly number[]) => Math.max(...values) - Math.min(...values)
    return Math.hypot(rangeOf(places.map(({ x }) => x)), rangeOf(places.map(({ y }) => y)))
  }

  /** Which of the lines near a finger it means, and another one that it may mean as well, if that has another value. */
  function meantAmong<Line extends NearLine>(
    lines: readonly Line[],
  ): { meant: Line; other: Line | null } | null {
    const sorted = [...lines].sort(byDistance)
    const large = sorted.filter(
      ({ distancePx, shownPx }) => shownPx >= leastSeenPx && distancePx < reachBeside(sorted[0]!.distancePx),
    )
    const seen = large.length > 0 ? large : sorted
    const [nearest] = seen
    if (!nearest) return null
    const curve = seen.find(({ isEdge }) => !isEdge)
    const meant = curve && curve.distancePx <= nearest.distancePx + clearlyNearer ? curve : nearest
    const other = seen.find(
      ({ distancePx, value }) =>
        distancePx < reachBeside(meant.distancePx) && !isSameLength(value, meant.value),
    )
    return { meant, other: other ?? null }
  }

  function isSameLength(one: number, other: number): boolean {
    const doubt = Math.min(leastDoubt / (opened.millimetersPerModelUnit() ?? 1), mostDoubtPart * one)
    const tolerance = Math.max(doubt, leastDoubtPart * one)
    return Math.abs(one - other) <= tolerance
  }

  /** Of a panel the outer edges alone where nobody can tell them from the inner ones. */
  function outlinesNear(tap: PointerRecord): EdgePick[] {
    const edges = edgesNear(tap)
    const farthest = reachBeside((edges[0]?.distancePx ?? 0) + clearlyNearer)
    const near = edges.filter(({ distancePx, shownPx }) => distancePx < farthest && shownPx >= leastSeenPx)
    return near.length > 0 ? outlinesAmong(near.slice(0, mostEdges), tap) : edges
  }

  const roundPostsNear = (tap: PointerRecord) => postsNear(tap).flatMap(leftByCut)

  return { curvesNear, edgesNear, outlinesNear, roundPostsNear, meantAmong }
}

export type LengthPicks = ReturnType<typeof createLengthPicks>

const isSamePath = ({ points }: MeasuredEdge, other: MeasuredEdge | null) =>
  points.length === other?.points.length &&
  points.every((point, at) => distanceBetween(point, other.points[at]!) === 0)

const byDistance = (one: { distancePx: number }, other: { distancePx: number }) =>
  one.distancePx - other.distancePx
