import type {
  BrepFaceGroup,
  FileEdgeSet,
  GeometryPayload,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import {
  type CurveSamplingProfile,
  cornersOf,
  cornersOfPolyline,
  curveToPoints,
} from '../objects/curve_sampling.ts'
import { coreClassName, using } from '../reading/core_adapter.ts'
import type {
  CoreBrep,
  CoreBrepLoop,
  CoreCurve,
  CoreExtrusion,
  CoreNurbsCurve,
  CorePolyCurve,
} from '../reading/core_types.ts'

/** Finely enough to tell an edge from the next one on a thin sheet. */
const sampling: CurveSamplingProfile = {
  baseCurvePoints: 24,
  arcDegrees: 4,
  arcMaxPoints: 91,
  nurbsPointsPerSpan: 24,
  nurbsMaxPoints: 256,
}

/** What turns by less than half a degree is smooth. */
const smooth = Math.cos(Math.PI / 360)

/** What the mesh doesn't say of a polysurface's edges. Of a solid with flat faces it says all, so a panel costs next to nothing. */
export function readFileEdges(
  brep: CoreBrep,
  geometry: GeometryPayload,
  faces: readonly BrepFaceGroup[],
): FileEdgeSet {
  return using(brep.edges(), (edges) => {
    const { count } = edges
    const { isSolid } = brep
    const areFlat = faces.every((face) => isFlat(geometry, face))
    if (isSolid && areFlat) return { count }
    const uses = isSolid ? null : countUses(brep, count)
    const set = new EdgeList(geometry.userData!.tavikBrepRenderOrigin)
    for (let index = 0; index < count; index++) {
      const faceCount = isSolid ? 2 : (uses?.[index] ?? 1)
      if (!areFlat || faceCount !== 2) using(edges.get(index)!, (edge) => set.addCurve(edge, faceCount))
    }
    return { count, ...set.arrays() }
  })
}

/** Whether all corners of a face look the same way. */
function isFlat({ data }: GeometryPayload, { start, count }: BrepFaceGroup): boolean {
  const normals = data.attributes['normal']?.array
  const index = data.index!.array
  const first = index[start]! * 3
  for (let at = start; at < start + count; at++) {
    const other = index[at]! * 3
    const cosine = normals
      ? normals[first]! * normals[other]! +
        normals[first + 1]! * normals[other + 1]! +
        normals[first + 2]! * normals[other + 2]!
      : 0
    if (cosine < smooth) return false
  }
  return true
}

/** The faces at each edge; null when every edge has just one, as those of a single panel mostly have. */
function countUses(brep: CoreBrep, edgeCount: number): Uint32Array | null {
  let trimCount = 0
  forLoopsOf(brep, (loop) => {
    trimCount += loop.trimCount
  })
  if (trimCount === edgeCount) return null
  const uses = new Uint32Array(edgeCount)
  forLoopsOf(brep, ({ trims: list }) =>
    using(list, (trims) => {
      for (let index = 0; index < trims.count; index++) {
        const edge = using(trims.get(index)!, (trim) => trim.edgeIndex)
        if (edge >= 0) uses[edge]!++
      }
    }),
  )
  return uses
}

function forLoopsOf(brep: CoreBrep, visit: (loop: CoreBrepLoop) => void) {
  using(brep.faces(), (faces) => {
    for (let face = 0; face < faces.count; face++)
      using(faces.get(face)!, ({ loops: list }) =>
        using(list, (loops) => {
          for (let index = 0; index < loops.count; index++) using(loops.get(index)!, visit)
        }),
      )
  })
}

/** The bent parts of an extrusion's profiles, at both of its ends. */
export function readExtrusionEdges(extrusion: CoreExtrusion, origin: PointTuple): FileEdgeSet {
  const set = new EdgeList(origin)
  const addParts = (curve: CoreCurve) => {
    if (coreClassName(curve) === 'PolyCurve') {
      const { segmentCount } = curve as CorePolyCurve
      for (let index = 0; index < segmentCount; index++)
        using((curve as CorePolyCurve).segmentCurve(index), addParts)
    } else if (curve.isPolyline()) {
      const corners = cornersOfPolyline(curve)
      for (let at = 1; at < corners.length; at++) set.addStraight(corners[at - 1]!, corners[at]!, 2)
    } else {
      const ends = [curve.domain[0], ...kinksOf(curve), curve.domain[1]]
      if (ends.length === 2) set.addCurve(curve, 2)
      for (let piece = 1; ends.length > 2 && piece < ends.length; piece++)
        using(curve.trim(ends[piece - 1]!, ends[piece]!), (part) => part && set.addCurve(part, 2))
    }
  }
  for (let profile = 0; profile < extrusion.profileCount; profile++)
    for (const end of [0, 1]) using(extrusion.profile3d(profile, end)!, addParts)
  // All others are known by the mesh.
  return set.hasBends ? { count: 0, ...set.arrays() } : { count: 0 }
}

const lengthAlong = (points: readonly PointTuple[]) =>
  points.slice(1).reduce((sum, [x, y, z], step) => {
    const [fromX, fromY, fromZ] = points[step]!
    return sum + Math.hypot(x - fromX, y - fromY, z - fromZ)
  }, 0)

/** As parts of a curve: places without any symmetry, so that another curve doesn't meet its circle in all of them. */
const triedPlaces = [0.11, 0.29, 0.46, 0.67, 0.88]
/** As a part of the radius. */
const onCircle = 1e-6

/** Null for what is no arc. The core also takes curves for arcs that leave the circle by several hundredths of its radius. */
function arcOf(curve: CoreCurve) {
  if (!curve.isArc()) return null
  return using(curve.tryGetArc(), (arc) => {
    if (!arc) return null
    const { center, radius, length } = arc
    const [start, end] = curve.domain
    const isOnCircle = triedPlaces.every((place) => {
      const away = lengthAlong([center, curve.pointAt(start + place * (end - start))])
      return Math.abs(away - radius) <= onCircle * radius
    })
    if (!isOnCircle) return null
    const [from, to] = arc.angleDomain
    const points = [0, 1, 2, 3].map((part) => arc.pointAt(from + ((to - from) * part) / 3))
    return { points, length, radius }
  })
}

/** Parameters at which a free curve turns sharply, or runs from a line into a bend. */
function kinksOf(curve: CoreCurve): number[] {
  if (coreClassName(curve) !== 'NurbsCurve' || arcOf(curve)) return []
  const [start, end] = curve.domain
  const ends = [start, ...cornersOf(curve as CoreNurbsCurve), end]
  const pieces = ends.slice(1).map((to, index) =>
    using(curve.trim(ends[index]!, to), (piece) => ({
      isStraight: piece?.isLinear() ?? false,
      start: piece?.tangentAt(ends[index]!) ?? [0, 0, 0],
      end: piece?.tangentAt(to) ?? [0, 0, 0],
    })),
  )
  return ends.slice(1, -1).filter((_, index) => {
    const [before, after] = [pieces[index]!, pieces[index + 1]!]
    const cosine = before.end.reduce((sum, value, axis) => sum + value * after.start[axis]!, 0)
    return before.isStraight || after.isStraight || cosine < smooth
  })
}

class EdgeList {
  private readonly positions: number[] = []
  private readonly edges: number[] = []
  hasBends = false

  constructor(private readonly origin: PointTuple) {}

  /** `radius`: 0 for what is no arc. */
  add(points: readonly PointTuple[], length: number, radius: number, faces: number) {
    if (!points.every((point) => point.every(Number.isFinite))) return
    for (const point of points)
      for (let axis = 0; axis < 3; axis++) this.positions.push(point[axis]! - this.origin[axis]!)
    this.edges.push(points.length, length, radius, faces)
  }

  addStraight(from: PointTuple, to: PointTuple, faces: number) {
    this.add([from, to], lengthAlong([from, to]), 0, faces)
  }

  addCurve(curve: CoreCurve, faces: number) {
    if (curve.isLinear()) return this.addStraight(curve.pointAtStart, curve.pointAtEnd, faces)
    this.hasBends = true
    // Of an arc four points say everything.
    const arc = arcOf(curve)
    if (arc) return this.add(arc.points, arc.length, arc.radius, faces)
    using(curve.toNurbsCurve(), (free) => {
      if (!free) return
      const bends: number[] = []
      const points = curveToPoints(free, sampling, bends)
      this.add(points, bends[2] ?? lengthAlong(points), 0, faces)
    })
  }

  arrays(): Pick<FileEdgeSet, 'positions' | 'edges'> {
    const { positions, edges } = this
    return edges.length > 0 ? { positions: { array: Float32Array.from(positions) }, edges } : {}
  }
}
