/*
 * Checks the page's measuring code without a browser: each file is decoded and built into a scene
 * as the page would have it, and read a second time with rhino3dm for the true sizes. Objects of
 * both are matched by id and go to a reader for their type, which measures the drawn object and
 * works out the truth from the file's geometry. The readers report through one `Telling`, which
 * formats both numbers alike and judges them as text. The readings are then counted by kind, and
 * some of the wrong ones are named.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import { type Line, Line3, type Mesh, type Object3D, Vector3 } from 'three'
import { fitCircle } from '../../src/base/geometry/circle_fit.ts'
import { measureStretchOf } from '../../src/base/geometry/edge_length.ts'
import { formatArea, formatLength } from '../../src/base/geometry/formats.ts'
import { edgesOf as drawnEdgesOf } from '../../src/base/geometry/known_edges.ts'
import { edgePrecision } from '../../src/base/geometry/stored_precision.ts'
import { drawnVertices, worldVertex } from '../../src/base/model/drawn_geometry.ts'
import { dataOf } from '../../src/base/model/object_data.ts'
import {
  type MeasuredCurve,
  measureRenderCurveLength,
  measureTappedParts,
} from '../../src/measure/core/curve_length.ts'
import { createObjectAreas } from '../../src/measure/object_areas.ts'
import { LabelMaker } from '../../src/open_model/labels/label_sprites.ts'
import { SharedMaterials } from '../../src/opening/core/shared_materials.ts'
import { SceneBuilder } from '../../src/opening/loader/scene_builder.ts'
import { computeMinimumBox } from '../../src/session_edit/core/minimum_box.ts'
import { decodeFile } from '../../tests/support/decode.ts'
import { practiceModels, readingCore } from '../../tests/support/fixtures.ts'
import { labelSurface } from '../../tests/support/label_surface.ts'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { shapes } from './shapes.ts'
import {
  edgesOf,
  facesOf,
  joined,
  largestFlat,
  lengthOfRun,
  rangeOf,
  sidesOf,
  smallestBox,
  type TrueCurve,
  type TrueEdge,
  type TrueFace,
} from './truth.ts'

/** One number of the page beside the true one. */
interface Reading {
  readonly file: string
  readonly object: string
  /**
   * What was measured, such as 'whole curve'. Readings are counted and listed by this text, so the
   * same words must be used for the same measure.
   */
  readonly kind: string
  /** As the page writes them; null for a refusal. */
  readonly shown: string | null
  readonly expected: string
  /**
   * Also true for a refusal, which is why the counts subtract refusals from the wrong ones.
   */
  readonly isWrong: boolean
}

/** A number with ≈ may be off by this part. */
const mostOff = 0.005

/** Of each kind so many of the wrong ones are named. */
const mostNamed = 12

/**
 * Has the page's own code measure each object of many models, and compares what it shows with the sizes of the file's own curves and
 * surfaces. `part`: of the names of files; the first word may be a display quality.
 */
export async function measureNumbers(part: string): Promise<Record<string, string>> {
  // 'high tower' gives the quality 'high' and the name 'tower'. The word boundary keeps 'highrise'
  // whole as a name. An empty `part` leaves the name empty, which every file matches.
  const [quality, name] = /^(?:(performance|balanced|high|ultra)\b)? ?(.*)$/.exec(part)!.slice(1) as [
    string?,
    string?,
  ]
  // The made shapes are always on offer; the practice models join them only where their folder
  // exists.
  const files = new Map([['made shapes', (await shapes()).path]])
  if (existsSync(practiceModels))
    for (const file of readdirSync(practiceModels))
      if (file.endsWith('.3dm')) files.set(file.slice(0, -4), join(practiceModels, file))
  const readings: Reading[] = []
  for (const [file, path] of files)
    if (file.includes(name ?? ''))
      readings.push(...(await readFile(file, new Uint8Array(readFileSync(path)), quality ?? 'balanced')))

  const figures: Record<string, string> = {}
  const wrong = readings.filter(({ isWrong }) => isWrong)
  for (const kind of new Set(readings.map((reading) => reading.kind))) {
    const ofKind = readings.filter((reading) => reading.kind === kind)
    const count = (isCounted: (reading: Reading) => boolean) => ofKind.filter(isCounted).length
    // Of ten readings with three marked wrong, one of them refused, the line says '2 of 10 wrong;
    // 1 refused'.
    const refused = count(({ shown }) => shown === null)
    const unsure = count(({ shown, isWrong }) => !isWrong && shown?.includes('≈') === true)
    figures[kind] =
      `${count(({ isWrong }) => isWrong) - refused} of ${ofKind.length} wrong; ${refused} refused; ${unsure} right, but ≈`
  }
  // The key is file and shown text, so all refusals of one kind in one file share a single entry.
  // A later reading replaces an earlier one but keeps its place in the order.
  for (const kind of new Set(wrong.map((reading) => reading.kind))) {
    // Of things that were drawn a hundred times, one is enough.
    const ofKind = new Map(
      wrong
        .filter((reading) => reading.kind === kind)
        .map((reading) => [`${reading.file} ${reading.shown}`, reading]),
    )
    for (const [index, { file, object, shown, expected }] of [...ofKind.values()]
      .slice(0, mostNamed)
      .entries())
      figures[`${kind} ${index + 1}`] = `${file}, ${object}: ${shown ?? 'refused'} instead of ${expected}`
  }
  return figures
}

async function readFile(file: string, bytes: Uint8Array, displayQuality: string): Promise<Reading[]> {
  const core = await readingCore()
  const { document, objects, warnings } = await decodeFile(bytes, { displayQuality })
  const builder = new SceneBuilder(new LabelMaker(labelSurface), warnings)
  const root = await builder.buildRoot({ ...document, objects }, new SharedMaterials(), async () => {})
  // The id is the link between the two readings of the file: the scene's objects are looked up by
  // the id that rhino3dm gives for each entry.
  const shown = new Map(root.children.map((object) => [dataOf(object).attributes?.id, object]))
  const { app } = createSceneApp(...root.children)
  const areas = createObjectAreas(app)

  const source = core.File3dm.fromByteArray(bytes)
  const units = source.settings().modelUnitSystem
  // Millimetres in one unit of the file, 25.4 for inches. A unit that is not listed counts as 1.
  const unit =
    [
      [core.UnitSystem.Millimeters, 1],
      [core.UnitSystem.Centimeters, 10],
      [core.UnitSystem.Meters, 1000],
      [core.UnitSystem.Inches, 25.4],
      [core.UnitSystem.Feet, 304.8],
    ].find(([system]) => system === units)?.[1] ?? 1
  const readings: Reading[] = []
  const table = source.objects()
  for (let index = 0; index < table.count; index++) {
    const entry = table.get(index)
    const [geometry, { id, name }] = [entry.geometry(), entry.attributes()]
    const object = shown.get(id)
    // An object that has no counterpart in the scene gives no reading at all, not a refusal.
    if (!object) continue
    const label = name || `${geometry.constructor.name} ${index}`
    const told = createTelling(unit, (reading) => readings.push({ file, object: label, ...reading }))
    if (geometry instanceof core.Curve) readCurve(core, geometry, object as Line, areas, told)
    else if (geometry instanceof core.Point) readPoint(geometry, object as Mesh, told)
    else if (geometry instanceof core.Mesh) readMesh(geometry, object as Mesh, areas, told)
    else if (geometry instanceof core.Brep) readBrep(core, geometry, object as Mesh, areas, told)
    else if (geometry instanceof core.Extrusion) {
      // An extrusion is measured through its surfaces and edges like any other Brep; if it can't
      // be converted, it is passed over.
      const brep = geometry.toBrep(true)
      if (brep) readBrep(core, brep, object as Mesh, areas, told)
    }
  }
  // Memory of rhino3dm lies outside the garbage collector's reach and has to be freed by hand.
  // This must stay behind the loop, which still reads geometry from the file.
  source.delete()
  return readings
}

type Telling = ReturnType<typeof createTelling>

/**
 * Binds the unit of the file and a sink for readings. The truth goes through the same formatter as
 * the page's value, so both are rounded alike before they are compared. A null value stands for a
 * refusal and is kept as null.
 */
function createTelling(unit: number, add: (reading: Omit<Reading, 'file' | 'object'>) => void) {
  function compare(kind: string, shown: string | null, expected: string, isWrong = isOff(shown, expected)) {
    add({ kind, shown, expected, isWrong })
  }
  const length = (kind: string, value: number | null, isUnsure: boolean, truth: number) =>
    compare(kind, value === null ? null : formatLength(value, unit, isUnsure), formatLength(truth, unit))
  const area = (kind: string, value: number | null, isUnsure: boolean, truth: number) =>
    compare(
      kind,
      value === null ? null : formatArea(value, unit, isUnsure),
      formatArea(truth, unit, isUnsure),
    )
  return { compare, length, area }
}

/**
 * Drops separators, units and ≈: '≈1,234.5 mm' becomes 1234.5.
 */
const numberIn = (text: string) => Number(text.replaceAll(/[^\d.-]/g, ''))

/** By more than one in its last digit, or, with ≈, by more than the part that it may be. */
function isOff(shown: string | null, expected: string): boolean {
  if (shown === null) return true
  const [value, truth] = [numberIn(shown), numberIn(expected)]
  // The finer of the two texts sets the digit: '1200.4' against '1200.5' has one decimal, so up to
  // 0.1001 is allowed. The extra thousandth absorbs the floating-point error of the subtraction.
  // With ≈, a truth of 3000 allows 15, while for small values the digit remains the lower bound.
  const decimals = Math.max(...[shown, expected].map((text) => /(?<=\.)\d+/.exec(text)?.[0].length ?? 0))
  const digit = 1.001 * 10 ** -decimals
  return Math.abs(value - truth) > (shown.includes('≈') ? Math.max(digit, mostOff * truth) : digit)
}

/**
 * A relative slack of 0.1 % for matching edge lengths and comparing boxes; for flatness it serves
 * as a thickness in model units.
 */
const noise = 1e-3

type Areas = ReturnType<typeof createObjectAreas>

function readCurve(core: RhinoModule, curve: unknown, line: Line, areas: Areas, told: Telling) {
  const origin = line.position
  const sides = sidesOf(core, curve, origin).filter(({ length }) => length > 0)
  const whole = joined(sides)
  // Written as a negation so that NaN is turned away along with zero.
  if (!(whole.length > 0)) return
  const measured = measureRenderCurveLength(line)
  told.length('whole curve', measured?.value ?? null, measured?.approximate ?? false, whole.length)

  // Acts as if every step of the line had been tapped: five positions give steps 0 to 3.
  const steps = Array.from({ length: line.geometry.getAttribute('position').count - 1 }, (_, step) => step)
  const parts = measureTappedParts(line, steps, () => true)
  // The verdict is passed in here, because `isOff` would let '3 sides' pass for '4 sides': a
  // difference of 1 is below its limit of 1.001. Sides are compared by index only when their
  // counts agree.
  if (parts.length !== sides.length)
    told.compare('side of a curve', `${parts.length} sides`, `${sides.length} sides`, true)
  else
    for (const [index, { measured }] of parts.entries())
      told.length('side of a curve', measured.value, measured.approximate, sides[index]!.length)

  readRadii(core, curve, line, told)
  const isClosed = whole.points[0]!.distanceTo(whole.points.at(-1)!) < 1e-9 * whole.length
  // `whole.area` is a vector: its direction is the normal of the plane and its length the area.
  // The flatness test below measures each point's distance from the plane through the line's
  // position.
  const flat = whole.area.clone().normalize()
  const isFlat = whole.points.every(
    (point) => Math.abs(point.clone().sub(origin).dot(flat)) < 1e-7 * whole.length,
  )
  // A curve that encloses nothing has a zero normal and so passes as flat; the last test stops it.
  // For a rectangle of 1200 × 3000 the limit is 1e-6 × 8400², about 71, against an area of
  // 3,600,000.
  if (!isClosed || !isFlat || whole.area.length() < 1e-6 * whole.length ** 2) return
  const [area] = areas.areasOf([line])
  // Outlines that cross themselves are refused.
  if (area) told.area('area in a curve', area.value, area.approximate, whole.area.length())
  readBox(line, whole.points, [flat], told)
}

function readRadii(core: RhinoModule, curve: unknown, line: Line, told: Telling) {
  // Only a curve that is a single arc or circle carries a radius to compare with; arcs inside a
  // joined curve are not tried here.
  if (!(curve instanceof core.ArcCurve)) return
  const { radius } = curve as { radius: number }
  readRadius('radius of an arc', measureRenderCurveLength(line)!, line, radius, told)
}

function readRadius(
  kind: string,
  { points, radius }: Pick<MeasuredCurve, 'points' | 'radius'>,
  object: Line | Mesh,
  truth: number,
  told: Telling,
) {
  // The fit is allowed twice the precision of the stored edge, so that rounding of the drawn
  // points is not taken for a departure from the circle. The first point plays the part of the
  // tapped one.
  const storageTolerance = 2 * edgePrecision(object)
  const circle = fitCircle(points, { pickedPoint: points[0]!, storageTolerance, radius })
  told.length(kind, circle.ok ? circle.radius : null, circle.ok && circle.isRough, truth)
}

function readPoint({ location }: { location: number[] }, points: Mesh, told: Telling) {
  // A point is drawn as one vertex, taken back to world coordinates and compared axis by axis,
  // which gives three readings.
  const place = worldVertex(points, 0).toArray()
  place.forEach((value, axis) => {
    told.length('coordinate', value, false, location[axis]!)
  })
}

function readMesh(mesh: MeshOfCore, object: Mesh, areas: Areas, told: Telling) {
  const [vertices, faces] = [mesh.vertices(), mesh.faces()]
  const triangles = Array.from({ length: faces.count }, (_, index) => faces.get(index)).flatMap((corners) => {
    const [a, b, c, d] = corners.map(
      (corner) => new Vector3(...(vertices.get(corner) as [number, number, number])),
    )
    // A triangle is stored as a face whose last corner repeats the third. A real quad is split
    // along the diagonal from its first to its third corner.
    return corners[2] === corners[3]
      ? [[a!, b!, c!]]
      : [
          [a!, b!, c!],
          [a!, c!, d!],
        ]
  })
  // Each cross product points along the triangle's normal and is twice its area long: legs of 3
  // and 4 give 12 for an area of 6.
  const doubled = triangles.map(([a, b, c]) => b!.clone().sub(a!).cross(c!.clone().sub(a!)))
  const truth = doubled.reduce((sum, normal) => sum + normal.length() / 2, 0)
  if (!(truth > 0)) return
  const [area] = areas.areasOf([object])
  told.area('area of a mesh', area?.value ?? null, area?.approximate ?? false, truth)
  // The largest triangles come first because `distinct` keeps a limited number of directions.
  // `normalize` changes the vectors of `doubled` themselves, so the area has to be summed before
  // this.
  const normals = doubled
    .toSorted((one, other) => other.length() - one.length())
    .map((normal) => normal.normalize())
  readBox(object, triangles.flat(), distinct(normals), told)
}

interface MeshOfCore {
  vertices(): { get(index: number): number[] }
  faces(): { readonly count: number; get(index: number): number[] }
}

/** Enough directions for a search that is made for each object. */
function distinct(normals: readonly Vector3[]): Vector3[] {
  // Expects unit vectors, or zero ones, which are dropped. Opposite normals count as one, since a
  // box has the same extent both ways, and so do directions less than about 0.003° apart. Earlier
  // normals win once 40 are kept.
  const kept: Vector3[] = []
  for (const normal of normals)
    if (
      kept.length < 40 &&
      normal.lengthSq() > 0 &&
      !kept.some((other) => Math.abs(other.dot(normal)) > 1 - 1e-9)
    )
      kept.push(normal)
  return kept
}

function readBrep(core: RhinoModule, brep: { isSolid: boolean }, mesh: Mesh, areas: Areas, told: Telling) {
  const edges = edgesOf(core, brep, mesh.position)
  // The diagonal of the drawn mesh gives a scale for the tolerances, so that they suit small and
  // large objects alike. The geometry must already have its bounding box, which three leaves null
  // until it is computed.
  const size = mesh.geometry.boundingBox!.getSize(new Vector3()).length()
  const faces = facesOf(brep, edges, 1e-6 * size)
  readAreas(faces, edges, brep.isSolid, mesh, areas, told)
  for (const edge of edges) {
    if (edge.isUnseen || edge.length < 1e-6 * size) continue
    // The middle of the true edge serves as the tap, well away from corners where another edge
    // could be nearer.
    const measured = measureStretchOf(mesh, drawnStepAt(mesh, edge.middle))
    // Where two edges go on in each other, they look like one.
    const own = [edge.length, lengthOfRun(edge, edges)]
    // Takes whichever length the page came within 0.1 % of. For an edge of 1000 in a run of 3000,
    // a measured 2999 is held against 3000, but 2000 matches neither and is held against 1000.
    const truth =
      own.find((length) => Math.abs(length - (measured?.value ?? 0)) < noise * length) ?? edge.length
    told.length('edge of a surface', measured?.value ?? null, measured?.warning !== '', truth)
    if (!edge.radius || !measured) continue
    readRadius('radius of an edge', measured, mesh, edge.radius, told)
  }
  const normals = distinct(faces.flatMap(({ normal }) => normal ?? []))
  if (normals.length === 0) return
  // A straight line reaches furthest at its ends, so the rims suffice when all faces are ruled.
  // Other faces can bulge beyond their rims, and the drawn vertices are added to catch that.
  const rims = edges.flatMap((edge: TrueCurve) => edge.points)
  const isRuled = faces.every((face) => face.isRuled)
  const points = isRuled
    ? rims
    : [...rims, ...drawnVertices(mesh.geometry).map((vertex) => worldVertex(mesh, vertex))]
  readBox(mesh, points, normals, told)
}

/** The step that a finger at a place means. */
function drawnStepAt(mesh: Mesh, place: Vector3): [Vector3, Vector3] {
  // Six numbers make one step, three for each end: step 2 begins at index 12 and ends with the
  // three from 15.
  const { positions } = drawnEdgesOf(mesh)
  const steps = Array.from({ length: positions.length / 6 }, (_, line) => {
    const ends = [0, 3].map((end) => mesh.localToWorld(new Vector3().fromArray(positions, line * 6 + end)))
    const step = new Line3(...ends)
    // `true` clamps to the step itself; without it, a distant step whose extension passes the
    // place would seem nearest.
    return { step, gap: step.closestPointToPoint(place, true, new Vector3()).distanceTo(place) }
  })
  const { step } = steps.reduce((one, other) => (other.gap < one.gap ? other : one))
  return [step.start, step.end]
}

function readAreas(
  faces: readonly TrueFace[],
  edges: readonly TrueEdge[],
  isSolid: boolean,
  mesh: Mesh,
  areas: Areas,
  told: Telling,
) {
  const known = faces.flatMap(({ area }) => area ?? [])
  // One face of unknown area would make the sum too small, so nothing is compared then.
  if (known.length < faces.length) return
  const [area] = areas.areasOf([mesh])
  const isUnsure = area?.approximate ?? false
  const whole = known.reduce((sum, value) => sum + value, 0)
  told.area('area of a surface', area?.value ?? null, isUnsure, whole)
  // Asked for solids only; the 0 for others skips the reading below.
  const largest = isSolid ? areas.largestFaceOf(mesh) : 0
  // Flat faces that go on in each other may count as one.
  const truths = [Math.max(...known), largestFlat(faces, edges)]
  // The page's value is held against the nearer of the largest single face and the largest flat
  // group, as either may be what it found.
  const nearest = truths.toSorted((one, other) => Math.abs(one - largest) - Math.abs(other - largest))[0]!
  if (largest > 0) told.area('largest face', largest, isUnsure, nearest)
}

/** A box may be smaller than the one of the plain search, never larger. */
function readBox(object: Object3D, points: readonly Vector3[], normals: readonly Vector3[], told: Telling) {
  const truth = smallestBox(points, normals)
  const box = computeMinimumBox([object], () => true)
  // Sorted from long to short, so that the first two sides give the area of a flat box whatever
  // order they came in.
  const sizes = (box?.dimensions ?? []).map(({ value }) => value).sort((one, other) => other - one)
  const [long = 0, middle = 0, short = 0] = sizes
  // Volume over area is a thickness: below 0.001 units the box counts as flat, and areas are
  // compared, since volumes near zero would say nothing.
  const isFlat = truth.volume < noise * truth.area
  const [found, smallest] = isFlat ? [long * middle, truth.area] : [long * middle * short, truth.volume]
  // Without a unit, the formatter adds the words for model units; they are cut off because the
  // line names its units itself.
  const shown = sizes.map((value) => formatLength(value, null).replace(' 模型单位', '')).join(' × ')
  const size = isFlat ? `${smallest.toPrecision(6)} units²` : `${smallest.toPrecision(6)} units³`
  told.compare('smallest box', `${shown}, ${found.toPrecision(6)}`, size, found > (1 + noise) * smallest)
  for (const { value, start, end, isApproximate } of box?.dimensions ?? []) {
    // The truth for a side is the extent of the true points along the page's own direction, so a
    // side can be right even where the box is not the smallest.
    const way = new Vector3(...end).sub(new Vector3(...start)).normalize()
    told.length('side of a box', value, isApproximate, rangeOf(points.map((point) => point.dot(way))))
  }
}
