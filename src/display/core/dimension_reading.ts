import { Matrix4, type Quaternion, Vector3 } from 'three'
import { basisFromAxes, type PlaneBasis } from '../../base/geometry/plane_basis.ts'
import type { AnnotationRecord } from '../../base/model/decoded_objects.ts'

/**
 * Texts lie in the plane of their annotation. A dimension's text is turned there so that it is never read upside down or from
 * behind, whichever way the dimension was drawn.
 */

const bases = new WeakMap<AnnotationRecord, PlaneBasis | null>()

/** The directions in which a label's text runs and stands, in the annotation's own coordinates; null without a plane. */
export function labelBasis(annotation: AnnotationRecord): PlaneBasis | null {
  let basis = bases.get(annotation)
  if (basis === undefined) {
    basis = textBasis(annotation)
    bases.set(annotation, basis)
  }
  return basis
}

function textBasis({ kind, plane, textPoint }: AnnotationRecord): PlaneBasis | null {
  if (!plane?.xAxis || !plane.yAxis) return null
  const basis = basisFromAxes(new Vector3(...plane.xAxis), new Vector3(...plane.yAxis))
  if (!basis || !/^DimAngular$|AngularDimension$/.test(kind) || !textPoint || !plane.origin) return basis
  // Along the arc: the plane of an angle begins at one of its sides.
  const outwards = new Vector3(...textPoint).sub(new Vector3(...plane.origin))
  return basisFromAxes(outwards.clone().cross(basis.z), outwards) ?? basis
}

/** From where a text is read; the axes of the camera in the world, `z` pointing at the reader. */
export interface ReaderView extends PlaneBasis {
  perspective: boolean
}

/** A text within this of vertical runs upwards, as on paper; any other has its letters upright. */
const VERTICAL_COSINE = {
  perspective: Math.cos((89 * Math.PI) / 180),
  parallel: Math.cos((80.001 * Math.PI) / 180),
}

const world = { x: new Vector3(), y: new Vector3(), z: new Vector3() }
const turned = { x: new Vector3(), y: new Vector3(), z: new Vector3() }
const rotation = new Matrix4()

/**
 * Turns a label to its reader. Gives the side of the dimension line on which a text above that line stands: 1 where the
 * basis' y axis points.
 */
export function turnToReader(
  rotated: Quaternion,
  { x, y, z }: PlaneBasis,
  owner: Matrix4,
  view: ReaderView,
): 1 | -1 {
  directionInWorld(world.x, x, owner)
  directionInWorld(world.y, y, owner)
  directionInWorld(world.z, z, owner)
  const fromBehind = view.z.dot(world.z) < 0 !== owner.determinant() < 0
  const side = readingSide(world.x, world.y, fromBehind, view)
  turned.y.copy(y).multiplyScalar(side)
  turned.z.copy(z).multiplyScalar(fromBehind ? -1 : 1)
  turned.x.crossVectors(turned.y, turned.z)
  rotated.setFromRotationMatrix(rotation.makeBasis(turned.x, turned.y, turned.z))
  return side
}

/** Not normalised: only signs and proportions count. */
function directionInWorld(result: Vector3, direction: Readonly<Vector3>, owner: Matrix4) {
  const { x, y, z } = direction
  const e = owner.elements
  result.set(
    e[0]! * x + e[4]! * y + e[8]! * z,
    e[1]! * x + e[5]! * y + e[9]! * z,
    e[2]! * x + e[6]! * y + e[10]! * z,
  )
}

function readingSide(x: Vector3, y: Vector3, fromBehind: boolean, view: ReaderView): 1 | -1 {
  const along = x.dot(view.x)
  const upwards = x.dot(view.y)
  if (Math.abs(along) > Math.abs(upwards)) return y.dot(view.y) > 0 ? 1 : -1
  const limit = VERTICAL_COSINE[view.perspective ? 'perspective' : 'parallel']
  const toTheRight = y.dot(view.x)
  if (fromBehind) return toTheRight < 0 ? (along < limit ? 1 : -1) : along > -limit ? -1 : 1
  return toTheRight > 0 ? (along > limit ? 1 : -1) : along < -limit ? -1 : 1
}
