import { type Object3D, Vector3 } from 'three'
import { boardNumbersIn, mergeUserTexts } from '../../base/model/component_texts.ts'
import {
  dataOf,
  isOverlay,
  type ObjectAttributes,
  type SceneObjectData,
} from '../../base/model/object_data.ts'
import { isRenderable } from '../../base/model/object_kinds.ts'

/** What the panel-number index takes from the scene: the objects that are drawn, and the texts between them. */

export interface ComponentPart {
  readonly object: Object3D
  /** Positions among the children, from the model root down. */
  readonly path: string
  readonly attributes: SceneObjectData['attributes']
  readonly type: string
  /** Parts that share one belong together. */
  readonly groupIds: readonly string[]
  /** The block around it, when the placement has a panel number: the parts of a panel are one component. */
  readonly block: { readonly path: string; readonly attributes: ObjectAttributes } | null
}

export interface BoardLabel {
  readonly text: string
  /** In the world. */
  readonly point: Vector3
  readonly layerPath: string
  readonly groupIds: readonly string[]
}

export interface IndexRules {
  /** Objects that answer false are left out. */
  isIndexed(object: Object3D): boolean
  /** Names what an object is a part of in this session; empty for nothing. */
  sessionGroupOf(object: Object3D): string
  layerPathOf(layerIndex: number): string
}

/** What an object takes over from the nodes above it. */
type Inherited = Pick<ComponentPart, 'path' | 'attributes' | 'type' | 'block'>

/** Collects one child of the model root, with everything below it. */
export function collectComponentParts(
  top: Object3D,
  position: number,
  rules: IndexRules,
  { parts, labels }: { readonly parts: ComponentPart[]; readonly labels: BoardLabel[] },
) {
  // The members of a block carry the group ids of its definition: their placement keeps them apart.
  const { instanceKey, attributes } = dataOf(top)
  const placement = instanceKey || attributes?.id || String(position)

  const visit = (node: Object3D, above: Inherited) => {
    if (isOverlay(node)) return
    const data = dataOf(node)
    const here = {
      path: above.path,
      attributes: data.attributes ?? above.attributes,
      type: data.objectType ?? above.type,
      block: isNumberedBlock(data) ? { path: above.path, attributes: data.attributes } : above.block,
    }
    if (data.annotation || isRenderable(node)) {
      const scope = node === top ? '' : placement
      const groupIds = (here.attributes?.groupIds ?? []).map((id) => `${scope}:${id}`)
      if (data.annotation) {
        const layerPath = rules.layerPathOf(here.attributes?.layerIndex ?? -1)
        labels.push({ text: data.annotation.text, point: labelPoint(node), layerPath, groupIds })
        return
      }
      if (rules.isIndexed(node)) {
        const sessionGroup = rules.sessionGroupOf(node)
        if (sessionGroup) groupIds.push(`${scope}:session:${sessionGroup}`)
        if (here.block) groupIds.push(`block:${here.block.path}`)
        parts.push({ object: node, ...here, type: here.type || node.type, groupIds })
      }
    }
    node.children.forEach((child, index) => {
      visit(child, { ...here, path: `${above.path}.${index}` })
    })
  }
  visit(top, { path: String(position), attributes: undefined, type: '', block: null })
}

function isNumberedBlock(data: SceneObjectData): data is SceneObjectData & { attributes: ObjectAttributes } {
  const { isRhinoInstance, attributes } = data
  if (!isRhinoInstance || !attributes) return false
  return boardNumbersIn(mergeUserTexts([attributes]), [attributes.name ?? '']).length > 0
}

/** Where the file has the text: it may be drawn somewhere else, to be read. */
function labelPoint(owner: Object3D): Vector3 {
  owner.updateWorldMatrix(true, false)
  const { annotation } = dataOf(owner)
  const local = annotation && 'plane' in annotation && (annotation.textPoint ?? annotation.plane?.origin)
  return local
    ? new Vector3(...local).applyMatrix4(owner.matrixWorld)
    : new Vector3().setFromMatrixPosition(owner.matrixWorld)
}
