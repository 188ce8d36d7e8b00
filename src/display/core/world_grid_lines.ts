import type { Point3 } from '../../base/geometry/points.ts'
import type { WorldGridPlane } from '../../base/model/object_data.ts'
import type { WorldGridDensity } from '../../base/view/settings_record.ts'

/** Half of the grid's side. */
const radiusMm = 2000
const minorStepMm: Readonly<Record<WorldGridDensity, number>> = { coarse: 200, standard: 100, fine: 50 }
/** Every fifth line is a strong one. */
const majorEvery = 5

/** Which of the three grids a view looks at. */
export function worldGridPlaneOf(view: string): WorldGridPlane {
  return view === 'front' ? 'xz' : view === 'right' ? 'yz' : 'xy'
}

/** A point of a plane's own coordinates in the world. */
function placeIn(plane: WorldGridPlane, u: number, v: number): Point3 {
  return plane === 'xy' ? [u, v, 0] : plane === 'xz' ? [u, 0, v] : [0, u, v]
}

/** End points of the thin and of the strong lines, in pairs. The lines through the origin are the axes. */
export function worldGridLines(
  plane: WorldGridPlane,
  density: WorldGridDensity,
  millimetersPerUnit: number,
): { minor: Point3[]; major: Point3[] } {
  const radius = radiusMm / millimetersPerUnit
  const step = minorStepMm[density] / millimetersPerUnit
  const minor: Point3[] = []
  const major: Point3[] = []
  const perSide = Math.round(radius / step)
  for (let line = -perSide; line <= perSide; line++) {
    if (line === 0) continue
    const offset = line * step
    const ends = [
      [offset, -radius],
      [offset, radius],
      [-radius, offset],
      [radius, offset],
    ] as const
    const lines = line % majorEvery === 0 ? major : minor
    lines.push(...ends.map(([u, v]) => placeIn(plane, u, v)))
  }
  return { minor, major }
}

/** The plane's axes from the origin on; on the ground the upright one belongs to them. */
export function worldGridAxes(
  plane: WorldGridPlane,
  millimetersPerUnit: number,
): { axis: 'x' | 'y' | 'z'; end: Point3 }[] {
  const length = radiusMm / millimetersPerUnit
  const ends = {
    x: { axis: 'x' as const, end: [length, 0, 0] as const },
    y: { axis: 'y' as const, end: [0, length, 0] as const },
    z: { axis: 'z' as const, end: [0, 0, length] as const },
  }
  return plane === 'xy' ? [ends.x, ends.y, ends.z] : plane === 'xz' ? [ends.x, ends.z] : [ends.y, ends.z]
}

export function worldGridText(density: WorldGridDensity): string {
  const side = (radiusMm * 2).toLocaleString('zh-CN')
  const minor = minorStepMm[density]
  const major = (minor * majorEvery).toLocaleString('zh-CN')
  return `范围 ${side} × ${side} mm · 主格 ${major} mm · 子格 ${minor} mm`
}
