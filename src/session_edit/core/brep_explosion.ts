import type { Object3D } from 'three'
import type { BrepFaceGroup } from '../../base/model/decoded_objects.ts'
import { dataOf, isPlainMesh } from '../../base/model/object_data.ts'
import type { ExplodableKind } from './explosion_manager.ts'

/** A polysurface comes apart into its faces. */
export const brepFaces: ExplodableKind<BrepFaceGroup> = {
  name: 'Brep',
  rangesOf: validateBrepFaceRanges,
  numberOf: ({ faceIndex }) => faceIndex,
  nameOf: ({ faceIndex }) => `面 ${faceIndex + 1}`,
  dataOf: ({ faceIndex }) => ({ objectType: 'Surface', brepFaceCount: 1, sourceBrepFaceIndex: faceIndex }),
  geometryMark: 'tavikSharedBrepFaceGeometry',
}

/**
 * The faces of a Brep's display mesh in their order, without those that draw nothing. Null unless there are several and
 * together they cover every triangle once: a gap would lose triangles.
 */
export function validateBrepFaceRanges(object: Object3D): BrepFaceGroup[] | null {
  const { brepFaceGroups: groups } = dataOf(object)
  if (!groups || !isPlainMesh(object)) return null
  const { index, attributes } = object.geometry
  const drawn = groups.filter(({ count }) => count !== 0).sort((a, b) => a.start - b.start)
  let covered = 0
  for (const { start, count } of drawn) {
    if (start !== covered || !(count > 0) || count % 3 !== 0) return null
    covered += count
  }
  const isComplete = covered === (index ?? attributes['position'])?.count
  const faceCount = new Set(groups.map(({ faceIndex }) => faceIndex)).size
  return isComplete && faceCount === groups.length && drawn.length > 1 ? drawn : null
}
