import { type Object3D, Vector3 } from 'three'
import { isBuildingBlock } from '../../base/model/components.ts'
import { dataOf, isOverlay, type SceneObjectData } from '../../base/model/object_data.ts'
import { isBlockInstance, isRenderable } from '../../base/model/object_kinds.ts'

/** What the panel-number index takes from the scene: the objects that are drawn, and the texts between them. */

export interface ComponentPart {
  readonly object: Object3D
  /** Positions among the children, from the model root down. */
  readonly path: string
  readonly attributes: SceneObjectData['attributes']
  readonly type: string
  /** Parts that share one belong together. */
  readonly groupIds: readonly string[]
  /** The placed block that is one component with all that is in it. */
  readonly block: Object3D | null
  /** The innermost block around the object. */
  readonly placement: Object3D | null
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
interface Inherited extends Pick<ComponentPart, 'path' | 'attributes' | 'type' | 'block' | 'placement'> {
  /** The members of a block carry the group ids of its definition: their placement keeps them apart. */
  readonly scope: string
}

/** Collects one child of the model root, with everything below it. */
export function collectComponentParts(
  top: Object3D,
  position: number,
  rules: IndexRules,
  { parts, labels }: { readonly parts: ComponentPart[]; readonly labels: BoardLabel[] },
) {
  const visit = (node: Object3D, above: Inherited) => {
    if (isOverlay(node)) return
    const data = dataOf(node)
    const isBlock = isBlockInstance(node)
    const here = {
      path: above.path,
      attributes: data.attributes ?? above.attributes,
      type: data.objectType ?? above.type,
      block: above.block ?? (isBlock && !isBuildingBlock(node) ? node : null),
      placement: isBlock ? node : above.placement,
    }
    if (data.annotation || isRenderable(node)) {
      const groupIds = here.block
        ? [`block:${here.block.uuid}`]
        : (here.attributes?.groupIds ?? []).map((id) => `${above.scope}:${id}`)
      if (data.annotation) {
        const layerPath = rules.layerPathOf(here.attributes?.layerIndex ?? -1)
        labels.push({ text: data.annotation.text, point: labelPoint(node), layerPath, groupIds })
        return
      }
      if (rules.isIndexed(node)) {
        const sessionGroup = rules.sessionGroupOf(node)
        if (sessionGroup) groupIds.push(`${above.scope}:session:${sessionGroup}`)
        parts.push({ object: node, ...here, type: here.type || node.type, groupIds })
      }
    }
    const scope = data.instanceKey || above.scope || data.attributes?.id || String(position)
    node.children.forEach((child, index) => {
      visit(child, { ...here, scope, path: `${above.path}.${index}` })
    })
  }
  visit(top, {
    path: String(position),
    attributes: undefined,
    type: '',
    block: null,
    placement: null,
    scope: '',
  })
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
