import type {
  AnnotationRecord,
  GeometryPayload,
  InstanceReferenceGeometry,
  LightGeometry,
  ObjectGeometries,
  TextDotGeometry,
} from '../../base/model/decoded_objects.ts'

/**
 * Model units. The graphics card squares coordinates as 32-bit numbers, which end there; the core marks coordinates that a
 * file leaves unset with far larger ones.
 */
const FARTHEST_COORDINATE = 1e18

/** One coordinate that is no place would leave the whole model without bounds, and the view empty. */
export function hasUsableCoordinates(geometry: ObjectGeometries[keyof ObjectGeometries]): boolean {
  const { data, userData } = geometry as Partial<GeometryPayload>
  if (data) {
    const positions = data.attributes['position']?.array as ArrayLike<number> | undefined
    return isUsable(positions ?? []) && isUsable(userData?.tavikBrepRenderOrigin ?? [])
  }
  const { xform } = geometry as Partial<InstanceReferenceGeometry>
  if (xform) return isUsable(xform.array)
  const { displayLines, text, textPoint } = geometry as Partial<AnnotationRecord>
  // Its points have been looked at one by one. Without any, the text would stand at the origin of the model.
  if (displayLines) return text === '' || textPoint !== null
  const { point, location, direction } = geometry as Partial<TextDotGeometry & LightGeometry>
  return [point, location, direction].every((place) => !place || isUsable([place[0]!, place[1]!, place[2]!]))
}

function isUsable(coordinates: ArrayLike<number>): boolean {
  for (let at = 0; at < coordinates.length; at++) {
    if (!(Math.abs(coordinates[at]!) < FARTHEST_COORDINATE)) return false
  }
  return true
}
