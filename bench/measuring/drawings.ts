import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { Box3, Line3, Vector3 } from 'three'
import { bendAt, leastBend } from '../../src/base/geometry/bends.ts'
import { curveProfile, curveToPoints } from '../../src/parse_worker/objects/curve_sampling.ts'
import type { CoreCurve } from '../../src/parse_worker/reading/core_types.ts'
import { practiceModels, readingCore } from '../../tests/support/fixtures.ts'
import type { ShownPoint } from './cameras.ts'
import type { KnownSize, Scene } from './scenes.ts'

/** Nobody aims at a corner or a line when another one shows so close to it, in pixels. */
export const unclearPx = 4

/** Nobody measures what shows shorter, in pixels, without coming closer first. */
const leastPx = 25

/** Drawings that people made in practice, where they are at hand. */
export async function practiceDrawings(): Promise<Record<string, Scene>> {
  if (!existsSync(practiceModels)) return {}
  const names = ['pavilion2d', 'mech2d', 'maze_drawing', 'lamp_drawing', 'home_plans', 'lasercut_plates']
  const scenes = await Promise.all(names.map((name) => drawing(join(practiceModels, `${name}.3dm`))))
  return Object.fromEntries(scenes.map((scene, index) => [`practice: ${names[index]}`, scene]))
}

async function drawing(path: string): Promise<Scene> {
  const { curves, millimeters } = await readCurves(path)
  const extent = new Box3().setFromPoints(curves.flat()).getSize(new Vector3())
  const size = Math.max(extent.x, extent.y)
  // Lines that were drawn with care meet as closely as that.
  const samePlace = size / 1e4
  const corners = curves.map(cornersOf)
  const sides = curves.flatMap((curve) => sidesOf(curve, samePlace))
  const sizes = [
    ...sides.map(({ start, end }) => between('side', start, end)),
    ...corners.flatMap(acrossOutline),
    ...sides.flatMap((side) => squareToNext(side, sides, samePlace)),
  ]
  return {
    file: async () => ({ path }),
    // From far off the whole drawing can be seen.
    unit: size / 10,
    side: 'top',
    sizes: sizes.map((size) => ({ ...size, value: size.value * millimeters })),
    isClear: clearAmong(corners.flat(), curves.flatMap(stepsOf), samePlace),
  }
}

/** The points of the lines that the page draws. */
async function readCurves(path: string): Promise<{ curves: Vector3[][]; millimeters: number }> {
  const core = await readingCore()
  const document = core.File3dm.fromByteArray(new Uint8Array(readFileSync(path)))
  const { Centimeters, Inches, Meters } = core.UnitSystem
  const units = new Map([
    [Centimeters, 10],
    [Inches, 25.4],
    [Meters, 1000],
  ])
  const millimeters = units.get(document.settings().modelUnitSystem) ?? 1
  const [objects, layers] = [document.objects(), document.layers()]
  const curves = Array.from({ length: objects.count }, (_, index) => objects.get(index)).flatMap((object) => {
    const [geometry, { visible, layerIndex }] = [object.geometry(), object.attributes()]
    if (!(geometry instanceof core.Curve && visible && layers.get(layerIndex).visible)) return []
    const points = curveToPoints(geometry as never as CoreCurve, curveProfile('balanced'))
    return [points.map((point) => new Vector3(...point))]
  })
  document.delete()
  return { curves, millimeters }
}

/** With both ends, which are one place on a closed curve. */
const cornersOf = (curve: readonly Vector3[]): Vector3[] =>
  curve.filter((point, at) => {
    const [before, after] = [curve[at - 1], curve[at + 1]]
    return !before || !after || bendAt(before, point, after) > leastBend
  })

const stepsOf = (curve: readonly Vector3[]) => curve.slice(1).map((end, at) => new Line3(curve[at], end))

/** The straight parts of a curve, from corner to corner. */
function sidesOf(curve: readonly Vector3[], samePlace: number): Line3[] {
  const corners = cornersOf(curve)
  return corners.slice(1).flatMap((end, index) => {
    const side = new Line3(corners[index], end)
    const way = curve.slice(curve.indexOf(side.start) + 1, curve.indexOf(end))
    const isStraight = way.every((point) => closestOn(side, point).distanceTo(point) < samePlace)
    return isStraight && side.distance() > samePlace ? [side] : []
  })
}

const closestOn = (side: Line3, point: Vector3) => side.closestPointToPoint(point, true, new Vector3())

export const between = (kind: string, start: Vector3, end: Vector3): KnownSize => ({
  tool: 'distance',
  kind,
  aims: [start, end].map(({ x, y, z }) => [x, y, z]),
  value: start.distanceTo(end),
})

/** From each corner to the one that stands halfway round. */
function acrossOutline(corners: readonly Vector3[]): KnownSize[] {
  const half = Math.floor(corners.length / 2)
  if (half < 2) return []
  return corners.slice(half).map((end, index) => between('across an outline', corners[index]!, end))
}

/** From the middle of a line to the nearest one that runs beside it. */
export function squareToNext(side: Line3, sides: readonly Line3[], samePlace: number): KnownSize[] {
  const way = side.delta(new Vector3()).normalize()
  const found = sides.flatMap((other) => {
    if (Math.abs(other.delta(new Vector3()).normalize().dot(way)) < 1 - 1e-7) return []
    const start = closestOn(side, other.start).lerp(closestOn(side, other.end), 0.5)
    const end = closestOn(other, start)
    const isSquare = Math.abs(end.clone().sub(start).dot(way)) < samePlace
    return isSquare && start.distanceTo(end) > samePlace ? [between('between two lines', start, end)] : []
  })
  return found.sort((one, next) => one.value - next.value).slice(0, 1)
}

/** Whether people would take the ends of a size for what they are, as it shows now. */
export function clearAmong(
  corners: readonly Vector3[],
  steps: readonly Line3[],
  samePlace: number,
  isSeen: (point: Vector3, shown: ShownPoint) => boolean = () => true,
): NonNullable<Scene['isClear']> {
  return ({ aims }, show) => {
    const shown = aims.map(show)
    const [start, end] = shown as [ShownPoint, ShownPoint]
    if (Math.hypot(start.x - end.x, start.y - end.y) < leastPx) return false
    return aims.every((aim, index) => {
      const place = new Vector3(...aim)
      if (!isSeen(place, shown[index]!)) return false
      const isUnclear = (other: Vector3) => {
        if (other.distanceTo(place) < samePlace) return false
        const beside = show(other.toArray())
        const { x, y } = shown[index]!
        return Math.hypot(beside.x - x, beside.y - y) < unclearPx && isSeen(other, beside)
      }
      if (corners.some(isUnclear)) return false
      const isOnCorner = corners.some((corner) => corner.distanceTo(place) < samePlace)
      return isOnCorner || !steps.some((step) => isUnclear(closestOn(step, place)))
    })
  }
}
