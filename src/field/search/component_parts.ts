import { type Object3D, Vector3 } from 'three'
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
  readonly owner: Object3D
  readonly text: string
  /** In the world. */
  readonly point: Vector3
  readonly layerPath: string
  readonly groupIds: readonly string[]
}

export interface IndexRules {
  /** Objects that answer false are left out. */
  isIndexed(object: Object3D): boolean
  /** Whether a placed block is one component with all that is in it. */
  isComponentBlock(block: Object3D): boolean
  /** The object from which this one was taken in this session. */
  wholeOf(object: Object3D): Object3D | null
  layerPathOf(layerIndex: number): string
  isLayerShown(layerIndex: number): boolean
  /** False for what the file hides by itself, whatever its layers and the user show. */
  isFileVisible(object: Object3D): boolean
}

/** What an object takes over from the nodes above it. */
interface Inherited extends Pick<ComponentPart, 'attributes' | 'type' | 'block' | 'placement'> {
  /** The members of a block carry the group ids of its definition: their placement keeps them apart. */
  readonly scope: string
  /** The one id that all parts of a block share. */
  readonly blockIds: readonly string[]
}

const nothing: Inherited = {
  attributes: undefined,
  type: '',
  block: null,
  placement: null,
  scope: '',
  blockIds: [],
}

/** Collects one child of the model root, with everything below it. */
export function collectComponentParts(
  top: Object3D,
  position: number,
  rules: IndexRules,
  { parts, labels }: { readonly parts: ComponentPart[]; readonly labels: BoardLabel[] },
) {
  const visit = (node: Object3D, path: string, above: Inherited) => {
    if (isOverlay(node)) return
    const data = dataOf(node)
    const { scope } = above
    const attributes = data.attributes ?? above.attributes
    const type = data.objectType ?? above.type
    if (data.annotation || isRenderable(node)) {
      const { block, placement } = above
      const groupIds = block ? above.blockIds : (attributes?.groupIds ?? []).map((id) => `${scope}:${id}`)
      if (data.annotation) {
        const layerPath = rules.layerPathOf(attributes?.layerIndex ?? -1)
        labels.push({ owner: node, text: data.annotation.text, point: labelPoint(node), layerPath, groupIds })
        return
      }
      if (rules.isIndexed(node)) {
        const whole = rules.wholeOf(node)
        const ids = whole ? [...groupIds, `whole:${whole.uuid}`] : groupIds
        parts.push({
          object: node,
          path,
          attributes,
          type: type || node.type,
          groupIds: ids,
          block,
          placement,
        })
      }
    }
    if (node.children.length === 0) return
    const isBlock = isBlockInstance(node)
    const isComponent = isBlock && !above.block && rules.isComponentBlock(node)
    const here = {
      attributes,
      type,
      block: isComponent ? node : above.block,
      placement: isBlock ? node : above.placement,
      scope: data.instanceKey || scope || data.attributes?.id || String(position),
      blockIds: isComponent ? [`block:${path}`] : above.blockIds,
    }
    node.children.forEach((child, index) => {
      visit(child, `${path}.${index}`, here)
    })
  }
  visit(top, String(position), nothing)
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
