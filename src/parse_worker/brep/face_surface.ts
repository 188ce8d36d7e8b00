import type { NurbsSurface } from '../core/nurbs_surface.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import type { PointTuple } from '../records.ts'
import { nurbsForm } from './nurbs_form.ts'

/** 0 for u, 1 for v. */
export type Direction = 0 | 1

/** A face's surface over its normalised parameters: u and v both run from 0 to 1. */
export class FaceSurface {
  private readonly uStart: number
  private readonly uSpan: number
  private readonly vStart: number
  private readonly vSpan: number
  private readonly form: NurbsSurface | null

  /** `tolerance` is that of the mesh to make. */
  constructor(
    private readonly face: CoreBrepFace,
    planar: boolean,
    tolerance: number,
  ) {
    const [uStart, uEnd] = face.domain(0)
    const [vStart, vEnd] = face.domain(1)
    this.uStart = uStart
    this.uSpan = uEnd - uStart
    this.vStart = vStart
    this.vSpan = vEnd - vStart
    if (![this.uSpan, this.vSpan].every((span) => span > 0 && span < Number.POSITIVE_INFINITY))
      throw new Error('Invalid surface domain')
    this.form = planar ? null : nurbsForm(face, tolerance * 1e-4)
  }

  normalise(direction: Direction, parameter: number): number {
    return direction === 0 ? (parameter - this.uStart) / this.uSpan : (parameter - this.vStart) / this.vSpan
  }

  pointAt(u: number, v: number): PointTuple {
    const point: PointTuple = [0, 0, 0]
    this.evaluate(u, v, point)
    return point
  }

  /** Writes the point to `target`: a curved face asks for hundreds of thousands. */
  evaluate(u: number, v: number, target: PointTuple): void {
    const uParameter = this.uStart + u * this.uSpan
    const vParameter = this.vStart + v * this.vSpan
    if (this.form) this.form.point(uParameter, vParameter, target)
    else copyPoint(this.face.pointAt(uParameter, vParameter), target)
    checkFinite(target)
  }

  normalAt(u: number, v: number): PointTuple {
    const uParameter = this.uStart + u * this.uSpan
    const vParameter = this.vStart + v * this.vSpan
    const normal: PointTuple = [0, 0, 0]
    if (!this.form?.normal(uParameter, vParameter, normal))
      copyPoint(this.face.normalAt(uParameter, vParameter), normal)
    checkFinite(normal)
    return normal
  }
}

function copyPoint(point: PointTuple | null, target: PointTuple): void {
  for (let axis = 0; axis < 3; axis++) target[axis] = point?.[axis] ?? Number.NaN
}

function checkFinite(vector: PointTuple): void {
  if (!Number.isFinite(vector[0] + vector[1] + vector[2])) throw new Error('Invalid surface evaluation')
}

/** From a point to the nearest point of a segment, whose ends stand at these places of their lists. */
export function distanceToSegment(
  point: ArrayLike<number>,
  from: ArrayLike<number>,
  to: ArrayLike<number>,
  fromAt = 0,
  toAt = 0,
): number {
  const startX = from[fromAt]!
  const startY = from[fromAt + 1]!
  const startZ = from[fromAt + 2]!
  const x = to[toAt]! - startX
  const y = to[toAt + 1]! - startY
  const z = to[toAt + 2]! - startZ
  const offX = point[0]! - startX
  const offY = point[1]! - startY
  const offZ = point[2]! - startZ
  const length2 = x * x + y * y + z * z
  const share = length2 > 0 ? Math.min(1, Math.max(0, (offX * x + offY * y + offZ * z) / length2)) : 0
  const awayX = offX - share * x
  const awayY = offY - share * y
  const awayZ = offZ - share * z
  return Math.sqrt(awayX * awayX + awayY * awayY + awayZ * awayZ)
}
