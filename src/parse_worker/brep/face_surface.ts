import type { PointTuple } from '../../base/model/decoded_objects.ts'
import type { NurbsSurface } from '../core/nurbs_surface.ts'
import type { CoreBrepFace } from '../reading/core_types.ts'
import { nurbsForm } from './nurbs_form.ts'

/** 0 for u, 1 for v. */
export type Direction = 0 | 1

/** A face's surface over its normalised parameters: u and v both run from 0 to 1. */
export class FaceSurface {
  private readonly uDomain: Interval
  private readonly vDomain: Interval
  private readonly form: NurbsSurface | null

  /** `tolerance` is that of the mesh to make. */
  constructor(
    private readonly face: CoreBrepFace,
    planar: boolean,
    tolerance: number,
  ) {
    this.uDomain = intervalOf(face.domain(0))
    this.vDomain = intervalOf(face.domain(1))
    const evaluate = (u: number, v: number) => face.pointAt(...this.parameters(u, v))
    this.form = planar ? null : nurbsForm(face, evaluate, tolerance * 1e-4)
  }

  normalise(direction: Direction, parameter: number): number {
    const { start, length } = direction === 0 ? this.uDomain : this.vDomain
    return (parameter - start) / length
  }

  private parameters(u: number, v: number): [u: number, v: number] {
    const { uDomain, vDomain } = this
    return [uDomain.start + u * uDomain.length, vDomain.start + v * vDomain.length]
  }

  /** Where the surface's pieces meet, with both ends. */
  pieceEnds(direction: Direction): number[] {
    return this.face.getSpanVector(direction).map((parameter) => this.normalise(direction, parameter))
  }

  pointAt(u: number, v: number): Float64Array {
    const point = new Float64Array(3)
    this.evaluate(u, v, point, 0)
    return point
  }

  /** Writes the point to `target`, from `start` on: a curved face asks for hundreds of thousands. */
  evaluate(u: number, v: number, target: Float64Array, start: number): void {
    if (this.form) this.form.point(u, v, target, start)
    else copyPoint(this.face.pointAt(...this.parameters(u, v)), target, start)
    if (!Number.isFinite(target[start]! + target[start + 1]! + target[start + 2]!))
      throw new Error('Invalid surface evaluation')
  }

  /** Writes the points at one u and the `vs` from `first` to before `end`, each to the same place in `target`. */
  evaluateAlong(u: number, vs: Float64Array, first: number, end: number, target: Float64Array): void {
    for (let index = first; index < end; index++) this.evaluate(u, vs[index]!, target, index * 3)
  }

  /** Not finite where a damaged surface has no normal. */
  normalAt(u: number, v: number): PointTuple {
    const normal: PointTuple = [0, 0, 0]
    const found =
      this.form?.normal(u, v, normal) || this.form?.normal(awayFromBorder(u), awayFromBorder(v), normal)
    if (!found) copyPoint(this.face.normalAt(...this.parameters(u, v)), normal, 0)
    return normal
  }
}

/** Beside a pole or an apex the surface has the normal that it lacks there. */
function awayFromBorder(parameter: number): number {
  return parameter + (0.5 - parameter) * 1e-4
}

interface Interval {
  start: number
  length: number
}

function intervalOf([start, end]: [number, number]): Interval {
  const length = end - start
  if (!(length > 0 && length < Number.POSITIVE_INFINITY)) throw new Error('Invalid surface domain')
  return { start, length }
}

function copyPoint(point: PointTuple | null, target: Float64Array | PointTuple, start: number): void {
  for (let axis = 0; axis < 3; axis++) target[start + axis] = point?.[axis] ?? Number.NaN
}
