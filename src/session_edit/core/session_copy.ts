import { Matrix4, type Mesh, type Object3D, type Sprite } from 'three'
import { cloneTree } from '../../base/model/clone_tree.ts'
import { drawnRange } from '../../base/model/drawn_geometry.ts'
import { dataOf, displayStateKeys } from '../../base/model/object_data.ts'
import { type AttributeRecord, putAttributes } from './attribute_records.ts'
import { partGeometry } from './explosion_manager.ts'
import { placeExactly } from './transform_snapshot.ts'

/** A copy and where it belongs in the scene. */
export interface SessionCopy {
  readonly source: Object3D
  readonly parent: Object3D
  readonly copy: Object3D
  /** Every copied object with its copy. */
  readonly copies: ReadonlyMap<Object3D, Object3D>
}

/**
 * Copies an object with everything below it for this session. Geometries and materials are shared. The records are the
 * copy's own, with ids of their own: sharing those, original and copy would be selected and edited as one.
 */
export function createSessionCopy(
  source: Object3D,
  attributesOf: (object: Object3D) => AttributeRecord = (object) => dataOf(object).attributes,
): SessionCopy {
  const copies = new Map<Object3D, Object3D>()
  const copy = cloneTree(source, { copies, excludeData: displayState })
  const prefix = `__tavik_layer_copy_${copy.uuid}`
  for (const [original, copied] of copies) {
    takeLoadedMaterial(original as Mesh, copied as Mesh)
    takeOwnRecords(copied, attributesOf(original), prefix, original)
    const data = dataOf(copied)
    const { tavikPlanarLabelProxy: proxy, tavikLabelSource: label } = data
    if (proxy && proxy !== true) data.tavikPlanarLabelProxy = copies.get(proxy) as Mesh
    if (label) data.tavikLabelSource = copies.get(label) as Sprite
  }
  copy.name = `${source.name || '物件'}（副本）`
  return { source, parent: placeCopy(source, copy), copy, copies }
}

const displayState: ReadonlySet<string> = new Set(displayStateKeys)

/** What the original wears belongs to the display mode, to the selection, or to a cut. */
function takeLoadedMaterial(original: Mesh, copy: Mesh) {
  const { tavikOriginalMaterial, tavikBaseMaterial } = dataOf(original)
  if (copy.material) copy.material = tavikOriginalMaterial ?? tavikBaseMaterial ?? original.material
}

function takeOwnRecords(copy: Object3D, attributes: AttributeRecord, prefix: string, original: Object3D) {
  const data = dataOf(copy)
  data.tavikSessionOnly = true
  const id = `${prefix}:${attributes?.id || original.uuid}`
  if (attributes) {
    const own = { ...attributes, id }
    // Groups are compared as texts.
    if (own.groupIds) own.groupIds = own.groupIds.map((groupId) => `${prefix}:${groupId}`) as never
    putAttributes(copy, own)
  }
  if (data.instanceKey) {
    data.instanceKey = `${prefix}/${data.instanceKey}`
  }
  // These are written into when a text is edited.
  if (data.annotation) data.annotation = structuredClone(data.annotation)
  if (data.tavikLabelRecipe) data.tavikLabelRecipe = structuredClone(data.tavikLabelRecipe)
}

/** The copy of a part must outlive the explosion, which ends when the parts are joined: it stands beside, not in it. */
function placeCopy(source: Object3D, copy: Object3D): Object3D {
  const parent = source.parent!
  const { tavikBrepExplosionId, tavikCurveExplosionId } = dataOf(parent)
  if (!tavikBrepExplosionId && !tavikCurveExplosionId) return parent
  const { geometry } = source as Mesh
  const { start, end } = drawnRange(geometry)
  ;(copy as Mesh).geometry = partGeometry(geometry, { start, count: end - start })
  delete dataOf(copy).tavikBrepExplosionId
  delete dataOf(copy).tavikCurveExplosionId
  placeExactly(copy, new Matrix4().multiplyMatrices(parent.matrix, source.matrix))
  return parent.parent!
}
