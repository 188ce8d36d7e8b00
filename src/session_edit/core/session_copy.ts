import { MathUtils, Matrix4, type Mesh, type Object3D, type Sprite } from 'three'
import { cloneTree, forEachCopied } from '../../base/model/clone_tree.ts'
import { drawnRange } from '../../base/model/drawn_geometry.ts'
import { dataOf, forgetDisplayState } from '../../base/model/object_data.ts'
import { isBlockInstance } from '../../base/model/object_kinds.ts'
import type { AttributeRecord } from './attribute_records.ts'
import { partGeometry } from './explosion_manager.ts'
import { placeExactly } from './transform_snapshot.ts'

/** A copy and where it belongs in the scene. */
export interface SessionCopy {
  readonly source: Object3D
  readonly parent: Object3D
  readonly copy: Object3D
}

interface CopyOptions {
  /** The record that an object's copy takes; its own when not given. */
  readonly attributesOf?: ((object: Object3D) => AttributeRecord) | undefined
  /** Is told of every copied object. */
  readonly onCopied: (original: Object3D, copied: Object3D) => void
}

/**
 * Copies objects with everything below them for this session. Geometries and materials are shared. The records are the
 * copies' own, with ids of their own: sharing those, original and copy would be selected and edited as one.
 */
export function copyForSession(
  sources: readonly Object3D[],
  { attributesOf = (object) => dataOf(object).attributes, onCopied }: CopyOptions,
): SessionCopy[] {
  const partPrefix = prefixOf(MathUtils.generateUUID())
  const partRecords = new Map<AttributeRecord, AttributeRecord>()
  /** The placements of a block share the records of its parts, and so do their copies. */
  const partRecordOf = (part: Object3D) => {
    const attributes = attributesOf(part)
    if (!attributes?.id) return ownRecord(attributes, part, partPrefix)
    let record = partRecords.get(attributes)
    if (!record) {
      record = ownRecord(attributes, part, partPrefix)
      partRecords.set(attributes, record)
    }
    return record
  }
  return sources.map((source) => {
    const copy = cloneTree(source)
    const prefix = prefixOf(copy.uuid)
    const hasParts = isBlockInstance(source)
    forEachCopied(source, copy, (original, copied) => {
      const isPart = hasParts && original !== source
      const data = dataOf(copied)
      takeLoadedLook(original as Mesh, copied as Mesh)
      forgetDisplayState(data)
      data.tavikSessionOnly = true
      data.attributes = isPart ? partRecordOf(original) : ownRecord(attributesOf(original), original, prefix)
      if (data.instanceKey) data.instanceKey = `${prefix}/${data.instanceKey}`
      // These are written into when a text is edited.
      if (data.annotation) data.annotation = structuredClone(data.annotation)
      if (data.tavikLabelRecipe) data.tavikLabelRecipe = structuredClone(data.tavikLabelRecipe)
      const { tavikPlanarLabelProxy: proxy, tavikLabelSource: label } = data
      if (proxy && proxy !== true) data.tavikPlanarLabelProxy = copiedSibling(copied, proxy) as Mesh
      if (label) data.tavikLabelSource = copiedSibling(copied, label) as Sprite
      onCopied(original, copied)
    })
    copy.name = `${source.name || '物件'}（副本）`
    return { source, parent: placeCopy(source, copy), copy }
  })
}

const prefixOf = (uuid: string) => `__tavik_layer_copy_${uuid}`

/** What the original wears belongs to the display mode, to the selection, or to a cut. */
function takeLoadedLook(original: Mesh, copy: Mesh) {
  const { tavikOriginalMaterial, tavikBaseMaterial, tavikBaseRenderOrder } = dataOf(original)
  if (copy.material) copy.material = tavikOriginalMaterial ?? tavikBaseMaterial ?? original.material
  copy.renderOrder = tavikBaseRenderOrder ?? original.renderOrder
}

function ownRecord(attributes: AttributeRecord, original: Object3D, prefix: string): AttributeRecord {
  if (!attributes) return attributes
  const own = { ...attributes, id: `${prefix}:${attributes.id || original.uuid}` }
  // Groups are compared as texts.
  if (own.groupIds) own.groupIds = own.groupIds.map((groupId) => `${prefix}:${groupId}`) as never
  return own
}

/** A label and its flat stand-in hang in the same parent: the copy of one finds that of the other there. */
function copiedSibling(copy: Object3D, sibling: Object3D): Object3D | undefined {
  return copy.parent?.children[sibling.parent!.children.indexOf(sibling)]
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
