import { Box3, Matrix4, type Mesh, type Object3D, Vector3 } from 'three'
import { bendAt } from '../../base/geometry/bends.ts'
import { boxCorners, boxEdges } from '../../base/geometry/box_corners.ts'
import { isFlatBetween } from '../../base/geometry/mesh_faces.ts'
import { basisFromAxes, type PlaneBasis } from '../../base/geometry/plane_basis.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { forRecurringShapes } from '../../base/geometry/recurring_shapes.ts'
import { storedPrecision } from '../../base/geometry/stored_precision.ts'
import { bendsOf } from '../../base/model/curve_sides.ts'
import { drawnRange, readLineWorldPoints, vertexAt, worldVertex } from '../../base/model/drawn_geometry.ts'
import { dataOf, isOverlay } from '../../base/model/object_data.ts'
import { computePreciseBoxAround, refreshPlaces } from '../../base/model/precise_bounds.ts'
import { bentPathsOf, growToBends } from './bent_rims.ts'
import { principalAxes } from './principal_axes.ts'
import { smallestRectangle } from './smallest_rectangle.ts'

/** A box around objects that is turned so that it is as small as could be found. */
export interface MinimumBox {
  /** The twelve edges, start and end. */
  readonly edges: readonly (readonly [Point3, Point3])[]
  /** Length, width and height, in this order, along edges of the first corner; without the thickness of what is flat. */
  readonly dimensions: readonly BoxDimension[]
}

export interface BoxDimension {
  readonly label: '长' | '宽' | '高'
  /** In model units. */
  readonly value: number
  /** The surface bends beyond the facets that it is drawn with. */
  readonly isApproximate: boolean
  readonly start: Point3
  readonly end: Point3
}

/** The points that frames are compared with; the best frames are measured with all of them. */
const comparedPoints = 12_000
const mostFrames = 420
const framesPerMesh = 18
const measuredFrames = 24
const turnedFrames = 10
const mostTurns = 12

/**
 * Searches among the frames that a person would try: that of the world, those of the objects, those of their faces, and the
 * one along which the points spread most. The best of them are turned about their axes for as long as that makes the box smaller.
 * Null when there is nothing to put into a box.
 */
export function computeMinimumBox(
  objects: readonly Object3D[],
  isUsableObject: (object: Object3D) => boolean,
): MinimumBox | null {
  refreshPlaces(objects)
  const drawn = [...new Set(objects)].flatMap((object) => drawnObjects(object, isUsableObject))
  const coordinates = collectPoints(drawn)
  if (coordinates.length === 0) return null

  const noise = drawn.reduce((most, object) => Math.max(most, 2 * storedPrecision(object)), 0)
  const rateRoughly = (frame: PlaneBasis) => rate(frame, extentOf(coordinates, frame), noise)
  const bentPaths = drawn.flatMap(bentPathsOf)
  const rateExactly = (frame: PlaneBasis) => {
    const worldToTarget = rowsOf(frame)
    const box = computePreciseBoxAround(objects, { isUsableObject, worldToTarget })
    growToBends(box, frame, bentPaths)
    return rate(frame, box, noise)
  }
  const settleExactly = (found: RatedBox) => {
    const frame = settle(found.frame, rateRoughly)
    const settled = frame === found.frame ? found : rateExactly(frame)
    return compareBoxes(settled, found) < 0 ? settled : found
  }
  const tried = collectFrames(drawn, coordinates).map(rateRoughly).toSorted(compareBoxes)
  const turned = tried
    .slice(0, turnedFrames)
    .map((candidate) => turnBest(candidate, coordinates, rateRoughly))
  const candidates = [...tried, ...turned].toSorted(compareBoxes)
  const isNew = createFrameMemory()
  let best: RatedBox | null = null
  for (const candidate of candidates.slice(0, measuredFrames)) {
    // With all points a box is never smaller than with some, and the next candidates are larger still.
    if (best && compareBoxes(candidate, best) >= 0) break
    const { x, y, z } = candidate.frame
    if (!isNew(x, y, z)) continue
    const measured = rateExactly(candidate.frame)
    if (!best || compareBoxes(measured, best) < 0) best = measured
  }
  const smallest = settleExactly(best!)
  return describeBox(smallest, noise, axesBentBeyond(smallest, drawn))
}

/** About each axis in turn the box lies best with a side along the outline that is seen from there. */
function turnBest(
  start: RatedBox,
  coordinates: Float64Array,
  rateFrame: (frame: PlaneBasis) => RatedBox,
): RatedBox {
  let best = start
  const places = new Float64Array((coordinates.length / 3) * 2)
  for (let turn = 0, misses = 0; turn < mostTurns && misses < 3; turn++) {
    const { x, y, z } = best.frame
    const [across, up] = (
      [
        [x, y],
        [y, z],
        [z, x],
      ] as const
    )[turn % 3]!
    for (let at = 0, place = 0; at < coordinates.length; at += 3, place += 2) {
      const [px, py, pz] = [coordinates[at]!, coordinates[at + 1]!, coordinates[at + 2]!]
      places[place] = px * across.x + py * across.y + pz * across.z
      places[place + 1] = px * up.x + py * up.y + pz * up.z
    }
    const side = smallestRectangle(places)
    if (!side) return best
    const [along, aside] = side
    const turnedAcross = across.clone().multiplyScalar(along).addScaledVector(up, aside)
    const turnedUp = up.clone().multiplyScalar(along).addScaledVector(across, -aside)
    const turned = rateFrame(basisFromAxes(turnedAcross, turnedUp)!)
    if (compareBoxes(turned, best) < 0) {
      best = turned
      misses = 0
    } else misses++
  }
  return best
}

/** In radians; the first is more than frames that count as one differ by, the last moves a point by 1 µm in a kilometre. */
const settlingTurns = Array.from({ length: 16 }, (_, step) => 2 ** -(15 + step))

/**
 * Turns a frame by less and less for as long as that makes the box smaller. The frame of a single triangle is only as true as its
 * stored corners: over the width of a panel its error adds to the thickness.
 */
function settle(start: PlaneBasis, rateFrame: (frame: PlaneBasis) => RatedBox): PlaneBasis {
  let best = rateFrame(start)
  const tryTurn = (axis: 'x' | 'y' | 'z', angle: number) => {
    const { x, y } = best.frame
    const [turnedX, turnedY] = [x, y].map((side) => side.clone().applyAxisAngle(best.frame[axis], angle))
    const turned = rateFrame(basisFromAxes(turnedX!, turnedY!)!)
    const isSmaller = compareBoxes(turned, best) < 0
    if (isSmaller) best = turned
    return isSmaller
  }
  for (const angle of settlingTurns) {
    for (const axis of ['x', 'y', 'z'] as const) if (!tryTurn(axis, angle)) tryTurn(axis, -angle)
  }
  return best.frame
}

function drawnObjects(object: Object3D, isUsableObject: (object: Object3D) => boolean): Mesh[] {
  if (isOverlay(object) || !isUsableObject(object)) return []
  const below = object.children.flatMap((child) => drawnObjects(child, isUsableObject))
  const { geometry } = object as Mesh
  return geometry?.getAttribute('position') ? [object as Mesh, ...below] : below
}

const pointAt = (object: Mesh, at: number, target?: Vector3) =>
  worldVertex(object, vertexAt(object.geometry, at), target)

/** Evenly taken from all objects, so that the same selection always gets the same box. Three numbers each. */
function collectPoints(drawn: readonly Mesh[]): Float64Array {
  const ranges = drawn.map(({ geometry }) => drawnRange(geometry))
  const total = ranges.reduce((sum, { start, end }) => sum + end - start, 0)
  const step = Math.max(1, Math.ceil(total / comparedPoints))
  const count = ranges.reduce((sum, { start, end }) => sum + Math.ceil((end - start) / step), 0)
  const coordinates = new Float64Array(3 * count)
  const point = new Vector3()
  let used = 0
  for (const [number, object] of drawn.entries()) {
    const { start, end } = ranges[number]!
    for (let at = start; at < end; at += step) {
      const { x, y, z } = pointAt(object, at, point)
      if (!Number.isFinite(x + y + z)) continue
      coordinates[used++] = x
      coordinates[used++] = y
      coordinates[used++] = z
    }
  }
  return coordinates.subarray(0, used)
}

/** Answers whether it is asked about a frame for the first time. */
function createFrameMemory() {
  /** The numbers of two axes of each; they leave no choice for the third. */
  const known = new Map<number, Set<number>>()
  return (x: Vector3, y: Vector3, z: Vector3): boolean => {
    const [i, j, k] = [axisNumber(x), axisNumber(y), axisNumber(z)]
    const least = Math.min(i, j, k)
    const middle = Math.max(Math.min(i, j), Math.min(Math.max(i, j), k))
    const neighbors = known.get(least)
    if (neighbors?.has(middle)) return false
    known.set(least, (neighbors ?? new Set()).add(middle))
    return true
  }
}

/** Objects of the same shape have the same answer. */
const shapeOf = forRecurringShapes((): object => ({}))

const [sideX, sideY, sideZ] = [new Vector3(), new Vector3(), new Vector3()]

/** Those of the world come first: of equally good boxes the first one is kept. */
function collectFrames(drawn: readonly Mesh[], coordinates: Float64Array): PlaneBasis[] {
  const frames: PlaneBasis[] = []
  const isNew = createFrameMemory()
  const add = (x: Vector3, y: Vector3) => {
    // Tens of thousands of panels have some hundred thousand faces, nearly all in a frame that is known: that is found out in passing.
    sideX.copy(x).normalize()
    sideY.copy(y).addScaledVector(sideX, -y.dot(sideX)).normalize()
    sideZ.crossVectors(sideX, sideY)
    const frame = isNew(sideX, sideY, sideZ) ? basisFromAxes(x, y) : null
    if (frame) frames.push(frame)
  }

  add(new Vector3(1, 0, 0), new Vector3(0, 1, 0))
  const [a, b, c] = [new Vector3(), new Vector3(), new Vector3()]
  /** The last object of each shape: most stand side by side, turned alike, and bring nothing new. */
  const lastOfShape = new Map<object, Mesh>()
  for (const object of drawn) {
    if (frames.length >= mostFrames) break
    const shape = shapeOf(object.geometry)
    const last = lastOfShape.get(shape)
    if (last && last.isMesh === object.isMesh && isTurnedAlike(last, object)) continue
    lastOfShape.set(shape, object)
    object.matrixWorld.extractBasis(a, b, c)
    add(a, b)
    if (!object.isMesh) continue
    const { start, end } = drawnRange(object.geometry)
    const step = 3 * Math.max(1, Math.floor((end - start) / 3 / framesPerMesh))
    for (let at = start; at + 2 < end; at += step) {
      pointAt(object, at, a)
      add(pointAt(object, at + 1, b).sub(a), pointAt(object, at + 2, c).sub(a))
    }
  }
  // Last: it may lie next to the frame of an object's faces, and must not stand in for that.
  add(...principalAxes(coordinates))
  return frames
}

/** Wherever they stand. */
function isTurnedAlike({ matrixWorld: { elements: one } }: Mesh, { matrixWorld: { elements: other } }: Mesh) {
  for (let at = 0; at < 12; at++) if (one[at] !== other[at]) return false
  return true
}

/** The same for axes that differ only in their sense, or by so little that `settle` makes up for it. */
function axisNumber(axis: Vector3): number {
  const [x, y, z] = [Math.round(axis.x * 1e5), Math.round(axis.y * 1e5), Math.round(axis.z * 1e5)]
  const number = (x * 2.5e5 + y) * 2.5e5 + z
  return Math.abs(number)
}

/** Of thousands of points, for more than a hundred frames. */
function extentOf(coordinates: Float64Array, frame: PlaneBasis): Box3 {
  const box = new Box3()
  for (const side of ['x', 'y', 'z'] as const) {
    const { x, y, z } = frame[side]
    let [min, max] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY]
    for (let at = 0; at < coordinates.length; at += 3) {
      const place = coordinates[at]! * x + coordinates[at + 1]! * y + coordinates[at + 2]! * z
      if (place < min) min = place
      if (place > max) max = place
    }
    box.min[side] = min
    box.max[side] = max
  }
  return box
}

/** Takes points of the world into the frame. */
const rowsOf = ({ x, y, z }: PlaneBasis) => new Matrix4().makeBasis(x, y, z).transpose()

interface RatedBox {
  readonly frame: PlaneBasis
  readonly box: Box3
  /** Volume, largest face and sum of the sides. */
  readonly scores: readonly number[]
}

/** What is thinner than the rounding of the stored points is flat. */
function rate(frame: PlaneBasis, box: Box3, noise: number): RatedBox {
  const [short, middle, long] = box
    .getSize(new Vector3())
    .toArray()
    .map((size) => (size > noise ? size : 0))
    .toSorted((one, other) => one - other) as [number, number, number]
  return { frame, box, scores: [short * middle * long, middle * long, short + middle + long] }
}

/** Flat things have no volume in many frames: there the faces decide, and of straight things the sides. */
function compareBoxes({ scores }: RatedBox, other: RatedBox): number {
  for (const [index, score] of scores.entries()) {
    const otherScore = other.scores[index]!
    if (Math.abs(score - otherScore) > 1e-6 * Math.max(score, otherScore)) return score - otherScore
  }
  return 0
}

/** As cosines: a surface that turns so far away from a side of the box does not reach beyond it, and neither does one that lies along it. */
const turnedAway = Math.cos(Math.PI / 8)
const lyingAlong = Math.cos(Math.PI / 360)

/** As a part of the box. */
const atSide = 1e-4
/** As a part of that: what bends no farther beyond the steps of a curve changes no digit. */
const mostBulge = 0.05

/** The axes of the box at whose ends a round surface touches it with a corner of a facet. */
function axesBentBeyond({ frame, box }: RatedBox, drawn: readonly Mesh[]): Set<'x' | 'y' | 'z'> {
  const found = new Set<'x' | 'y' | 'z'>()
  const [place, normal] = [new Vector3(), new Vector3()]
  const reach = atSide * box.min.distanceTo(box.max)
  const touch = (point: Vector3, isBeyond: (axis: Vector3) => boolean) => {
    for (const axis of ['x', 'y', 'z'] as const) {
      const along = point.dot(frame[axis])
      const isAtSide = along < box.min[axis] + reach || along > box.max[axis] - reach
      if (isAtSide && isBeyond(frame[axis])) found.add(axis)
    }
  }
  for (const mesh of drawn) {
    const { geometry, matrixWorld } = mesh
    if ('isLine' in mesh && !('isLineSegments' in mesh)) {
      const points = readLineWorldPoints(mesh as never)
      for (const { start, steps } of bendsOf(mesh as never)) {
        for (let at = start + 1; at < start + steps; at++) {
          const [before, point, after] = [points[at - 1]!, points[at]!, points[at + 1]!]
          const bulge = (bendAt(before, point, after) * before.distanceTo(point)) / 8
          if (bulge > mostBulge * reach) touch(point, () => true)
        }
      }
      continue
    }
    const normals = geometry.getAttribute('normal')
    // A mesh is what it is drawn as.
    if (!mesh.isMesh || !normals || dataOf(mesh).objectType === 'Mesh') continue
    const { start, end } = drawnRange(geometry)
    for (let at = start; at + 2 < end; at += 3) {
      if (isFlatBetween(geometry, at, at + 1) && isFlatBetween(geometry, at + 1, at + 2)) continue
      for (const corner of [at, at + 1, at + 2]) {
        pointAt(mesh, corner, place)
        normal.fromBufferAttribute(normals, vertexAt(geometry, corner)).transformDirection(matrixWorld)
        touch(place, (axis) => {
          const cosine = Math.abs(normal.dot(axis))
          return cosine > turnedAway && cosine < lyingAlong
        })
      }
    }
  }
  return found
}

function describeBox({ frame, box }: RatedBox, noise: number, bentAxes: ReadonlySet<string>): MinimumBox {
  const toWorld = new Matrix4().makeBasis(frame.x, frame.y, frame.z)
  for (const axis of ['x', 'y', 'z'] as const) {
    if (box.max[axis] - box.min[axis] <= noise) box.max[axis] = box.min[axis]
  }
  const corners = boxCorners(box).map((corner): Point3 => corner.applyMatrix4(toWorld).toArray())
  const sizes = box.getSize(new Vector3()).toArray()
  const steepness = [frame.x, frame.y, frame.z].map((axis) => Math.abs(axis.z))
  const height = steepness.indexOf(Math.max(...steepness))
  const [length, width] = [0, 1, 2]
    .filter((axis) => axis !== height)
    .toSorted((one, other) => sizes[other]! - sizes[one]!) as [number, number]
  const dimension = (label: BoxDimension['label'], axis: number): BoxDimension => ({
    label,
    value: sizes[axis]!,
    isApproximate: bentAxes.has('xyz'[axis]!),
    start: corners[0]!,
    end: corners[1 << axis]!,
  })
  return {
    edges: boxEdges.map(([start, end]) => [corners[start]!, corners[end]!]),
    dimensions: [dimension('长', length), dimension('宽', width), dimension('高', height)].filter(
      ({ value }) => value > 0,
    ),
  }
}
