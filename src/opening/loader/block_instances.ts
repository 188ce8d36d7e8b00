import { Group, LineSegments, Matrix4, type Object3D, type Sprite, Vector3 } from 'three'
import { cloneTree } from '../../base/model/clone_tree.ts'
import { resolveColorSource } from '../../base/model/color_sources.ts'
import type { LayerRecord, LoadWarning } from '../../base/model/decoded_document.ts'
import type {
  ColorRecord,
  CompactObjectAttributes,
  InstanceDefinitionRecord,
  SourceObjectRecord,
  UserStringPairs,
} from '../../base/model/decoded_objects.ts'
import { dataOf, type InstanceDefinitionInfo, type SceneObjectData } from '../../base/model/object_data.ts'
import { isRenderable } from '../../base/model/object_kinds.ts'
import type { LabelMaker } from '../../open_model/labels/label_sprites.ts'
import { blockUserTexts, resolveBlockUserText } from '../core/block_user_text.ts'
import type { DocumentMaterials } from './materials.ts'
import { fileAttributesOf } from './scene_objects.ts'

const missingObjectWarnings: readonly LoadWarning['type'][] = [
  'missing mesh',
  'not implemented',
  'damaged geometry',
]

/**
 * Objects that all placements of a file may give together: a gigabyte of them. No model comes near, but blocks in blocks turn
 * a few kilobytes into millions of objects.
 */
const MOST_PLACED_OBJECTS = 500_000
const DEEPEST_NESTING = 100
/** Of a block that was flattened, as a share of its size. */
const leastThickness = 1e-6

export type ReferenceRecord = SourceObjectRecord<'InstanceReference'>

/**
 * The blocks of one document. Members of a definition are converted once like all objects and kept here; every placement
 * gets copies of them that share their geometries and materials.
 */
export class BlockInstances {
  private readonly definitions = new Map<string, InstanceDefinitionRecord>()
  private readonly memberIds = new Set<string>()
  private readonly members = new Map<string, Object3D>()
  private readonly references: ReferenceRecord[] = []
  private readonly referenceById = new Map<string, ReferenceRecord>()
  private readonly labels: LabelMaker
  private readonly warnings: LoadWarning[]
  private readonly warned = new Set<string>()
  /** Objects that a placement gives, by definition. */
  private readonly sizes = new Map<string, number>()
  private room = MOST_PLACED_OBJECTS
  /** Thousands of equal placements share the records of their members. */
  private readonly dressed = new Map<string, CompactObjectAttributes>()

  constructor(labels: LabelMaker, warnings: LoadWarning[]) {
    this.labels = labels
    this.warnings = warnings
  }

  addDefinition(definition: InstanceDefinitionRecord) {
    this.definitions.set(definition.attributes.id, definition)
    for (const id of memberIdsOf(definition)) this.memberIds.add(id)
  }

  addReference(reference: ReferenceRecord) {
    this.references.push(reference)
    this.referenceById.set(reference.attributes.id, reference)
  }

  /** Keeps an object that belongs to a definition; false for one that stands in the model itself. */
  keepMember(object: Object3D): boolean {
    const { id, isInstanceDefinitionObject } = fileAttributesOf(object)
    if (!isInstanceDefinitionObject && !this.memberIds.has(id)) return false
    this.members.set(id, object)
    return true
  }

  /** Placements that are no part of a block themselves, in document order. */
  get topLevelReferences(): ReferenceRecord[] {
    return this.references.filter(({ attributes }) => !this.memberIds.has(attributes.id))
  }

  /** Places all blocks of the model, and lets the caller pause after every object. */
  *placeBlocks(root: Group, looks: Looks): Generator<void> {
    for (const reference of this.topLevelReferences) root.add(yield* this.buildInstance(reference, looks))
  }

  /** Places a block with everything in it. `path` holds the definitions around it, which it must not contain again. */
  private *buildInstance(
    reference: ReferenceRecord,
    looks: Looks,
    path: ReadonlySet<string> = new Set(),
    parentKey = '',
    around?: CompactObjectAttributes,
  ): Generator<void, Group> {
    const { geometry } = reference
    const attributes = this.withLooksOfBlock(reference.attributes, around, looks.layers)
    const definition = this.definitions.get(geometry.parentIdefId)
    const info = definitionInfo(geometry.parentIdefId, definition)
    const instanceKey = parentKey ? `${parentKey}/${attributes.id}` : attributes.id

    const group = new Group()
    group.name = attributes.name || info.name || '图块实例'
    group.visible = looks.layers[attributes.layerIndex]?.visible !== false
    const userStrings = attributes.userStrings ?? []
    Object.assign(dataOf(group), {
      attributes,
      objectType: 'InstanceReference',
      isRhinoInstance: true,
      userStrings,
      instanceKey,
      instanceDefinition: info,
    } satisfies SceneObjectData)
    const carrier = placeGroup(group, geometry.xform.array)

    if (!definition) {
      info.missing = true
      this.warn(reference, 'InstanceReference has no matching InstanceDefinition.')
      return group
    }
    if (path.has(info.id)) {
      info.cycleSkipped = true
      this.warn(reference, 'Cyclic InstanceDefinition reference skipped.')
      return group
    }
    if (this.sizeOf(info.id) > this.room || path.size >= DEEPEST_NESTING) {
      this.warn(reference, 'InstanceReference gives too many objects.', 'placed objects')
      return group
    }
    const innerPath = new Set(path).add(info.id)
    for (const id of memberIdsOf(definition)) {
      const member = this.members.get(id)
      const nested = this.referenceById.get(id)
      if (member) {
        const copy = cloneTree(member)
        carrier.add(copy)
        dataOf(copy).attributes = this.withLooksOfBlock(fileAttributesOf(copy), attributes, looks.layers)
        looks.materials.dress(copy)
        const { drawColor } = fileAttributesOf(copy)
        if (dataOf(copy).annotation && drawColor !== fileAttributesOf(member).drawColor)
          paintAnnotation(copy, drawColor, this.labels)
        copy.traverse((object) => {
          if (isRenderable(object)) info.renderedObjectCount++
        })
      } else if (nested) {
        const inner = yield* this.buildInstance(nested, looks, innerPath, instanceKey, attributes)
        carrier.add(inner)
        info.renderedObjectCount += dataOf(inner).instanceDefinition!.renderedObjectCount
      }
      this.room--
      yield
    }
    if (carrier.children.length === 0 && info.sourceArchive) {
      this.warn(reference, 'The objects of a linked InstanceDefinition are in another file.', 'linked block')
    }
    fillBlockFields(group, userStrings, this.labels)
    info.renderedMemberCount = carrier.children.length
    return group
  }

  /** What takes its colour or its material from the block around it gets that of the placement. */
  private withLooksOfBlock(
    attributes: CompactObjectAttributes,
    around: CompactObjectAttributes | undefined,
    layers: readonly LayerRecord[],
  ): CompactObjectAttributes {
    const takesColor = resolveColorSource(attributes) === 'parent'
    const takesMaterial = attributes.materialSource?.value === FROM_PARENT
    if (!around || !(takesColor || takesMaterial)) return attributes
    const { drawColor } = takesColor ? around : attributes
    const { materialSource, materialIndex } = takesMaterial ? materialOf(around, layers) : attributes
    const { r, g, b, a } = drawColor
    const key = [attributes.id, r, g, b, a, materialIndex].join()
    let dressed = this.dressed.get(key)
    if (!dressed) {
      dressed = { ...attributes, drawColor, materialSource, materialIndex }
      this.dressed.set(key, dressed)
    }
    return dressed
  }

  private sizeOf(definitionId: string, depth = 0): number {
    const known = this.sizes.get(definitionId)
    if (known !== undefined) return known
    if (depth > DEEPEST_NESTING) return Number.POSITIVE_INFINITY
    // Inside itself the block is left out.
    this.sizes.set(definitionId, 0)
    const definition = this.definitions.get(definitionId)
    let size = 0
    for (const id of definition ? memberIdsOf(definition) : []) {
      const nested = this.referenceById.get(id)
      size += 1 + (nested ? this.sizeOf(nested.geometry.parentIdefId, depth + 1) : 0)
    }
    this.sizes.set(definitionId, size)
    return size
  }

  /** Drops warnings about missing members that no placement in the model reaches; nobody misses them on the screen. */
  withoutUnreachableWarnings(warnings: readonly LoadWarning[]): LoadWarning[] {
    const reachable = this.reachableMembers()
    const concernsUnreachable = ({ type, guid }: LoadWarning) =>
      missingObjectWarnings.includes(type) &&
      guid !== undefined &&
      this.memberIds.has(guid) &&
      !reachable?.has(guid)
    return reachable ? warnings.filter((warning) => !concernsUnreachable(warning)) : [...warnings]
  }

  /** Null when a placement names an unknown block, so that nothing can be ruled out. */
  private reachableMembers(): Set<string> | null {
    const reachable = new Set<string>()
    const visited = new Set<InstanceDefinitionRecord>()
    const queue = [...this.topLevelReferences]
    for (const reference of queue) {
      const definition = this.definitions.get(reference.geometry.parentIdefId)
      if (!definition) return null
      if (visited.has(definition)) continue
      visited.add(definition)
      for (const id of memberIdsOf(definition)) {
        reachable.add(id)
        const nested = this.referenceById.get(id)
        if (nested) queue.push(nested)
      }
    }
    return reachable
  }

  /** Once for each reference: the block around it may stand in many places. */
  private warn(
    { attributes }: ReferenceRecord,
    message: string,
    type: LoadWarning['type'] = 'instance definition',
  ) {
    if (this.warned.has(attributes.id)) return
    this.warned.add(attributes.id)
    this.warnings.push({ message, type, guid: attributes.id })
  }
}

/** What the document's tables say about the looks of its objects. */
export interface Looks {
  readonly layers: readonly LayerRecord[]
  readonly materials: Pick<DocumentMaterials, 'dress'>
}

const memberIdsOf = ({ attributes }: InstanceDefinitionRecord): string[] => attributes.objectIds

function definitionInfo(
  id: string,
  definition: InstanceDefinitionRecord | undefined,
): InstanceDefinitionInfo {
  const attributes = definition?.attributes
  return {
    id,
    name: attributes?.name ?? '',
    description: attributes?.description ?? '',
    objectCount: definition ? memberIdsOf(definition).length : 0,
    renderedObjectCount: 0,
    renderedMemberCount: 0,
    sourceArchive: attributes?.sourceArchive ?? '',
    updateType: attributes?.updateType ?? null,
    userStrings: attributes?.userStrings ?? [],
  }
}

/**
 * Moves a group to where the matrix (row by row) says, and answers the node that takes the members. A scene object holds
 * position, rotation and scale only; what a skewed placement has beyond that goes to an inner group.
 */
function placeGroup(group: Group, rows: readonly number[]): Group {
  if (rows.length !== 16) return group
  const matrix = withThickness(new Matrix4().fromArray(rows).transpose())
  matrix.decompose(group.position, group.quaternion, group.scale)
  group.updateMatrix()
  group.matrixAutoUpdate = false
  if (isSameMatrix(group.matrix, matrix)) return group
  const carrier = new Group()
  carrier.matrixAutoUpdate = false
  carrier.matrix.copy(group.matrix).invert().multiply(matrix)
  group.add(carrier)
  return carrier
}

/** A surface without any thickness can't be lit, nor found by a tap: a flattened block keeps a little of its depth. */
function withThickness(matrix: Matrix4): Matrix4 {
  const sides = [0, 1, 2].map((column) => new Vector3().setFromMatrixColumn(matrix, column))
  const size = Math.max(...sides.map((side) => side.length()))
  if (size === 0 || Math.abs(matrix.determinant()) > leastThickness ** 2 * size ** 3) return matrix
  // Together the cross products lead out of the plane, for the one direction that was lost.
  const [x, y, z] = sides.map((side, index) => {
    const out = new Vector3().crossVectors(sides[(index + 1) % 3]!, sides[(index + 2) % 3]!)
    return out.multiplyScalar(leastThickness / size).add(side)
  })
  return new Matrix4().makeBasis(x!, y!, z!).copyPosition(matrix)
}

function isSameMatrix(a: Matrix4, b: Matrix4): boolean {
  const size = Math.max(...b.elements.slice(0, 12).map(Math.abs))
  return a.elements.every((value, index) => Math.abs(value - b.elements[index]!) <= 1e-6 * size)
}

/** Writes the placement's user texts into the texts of the block, but not into blocks inside it, which have their own. */
function fillBlockFields(group: Group, userStrings: UserStringPairs, labels: LabelMaker) {
  const userTexts = blockUserTexts(userStrings)
  const outdated: Sprite[] = []
  const visit = (object: Object3D) => {
    const data = dataOf(object)
    const { annotation, tavikLabelRecipe: recipe } = data
    if (annotation) {
      const rawText = annotation.rawText ?? annotation.text
      const text = resolveBlockUserText(rawText, userTexts)
      // A record of its own: editing a text writes into it.
      data.annotation = { ...structuredClone(annotation), rawText, text }
      data.annotationText = text
    }
    if (recipe && resolveBlockUserText(recipe.rawText, userTexts) !== recipe.rawText) {
      outdated.push(object as Sprite)
    }
    for (const child of object.children) if (!dataOf(child).isRhinoInstance) visit(child)
  }
  visit(group)
  for (const label of outdated) {
    const text = resolveBlockUserText(dataOf(label).tavikLabelRecipe!.rawText, userTexts)
    replaceLabel(label, labels, { text })
  }
}

/** A text or a dimension that takes its colour from the block around it. */
function paintAnnotation(annotation: Object3D, drawColor: ColorRecord, labels: LabelMaker) {
  const parts: Object3D[] = []
  annotation.traverse((part) => void parts.push(part))
  for (const part of parts) {
    if (dataOf(part).attributes) dataOf(part).attributes = dataOf(annotation).attributes
    if (part instanceof LineSegments) part.material = labels.lineMaterial(drawColor)
    if (dataOf(part).tavikLabelRecipe)
      replaceLabel(part as Sprite, labels, { text: dataOf(part).tavikLabelRecipe!.rawText, drawColor })
  }
}

function replaceLabel(
  old: Sprite,
  labels: LabelMaker,
  { text, drawColor = dataOf(old).tavikLabelRecipe!.drawColor }: { text: string; drawColor?: ColorRecord },
) {
  const { tavikLabelRecipe: recipe, attributes, objectType } = dataOf(old)
  const { rawText, options } = recipe!
  const label = labels.createLabelSprite(text, drawColor, { ...options, rawText })
  label.position.copy(old.position)
  label.quaternion.copy(old.quaternion)
  label.center.copy(old.center)
  label.visible = old.visible
  label.renderOrder = old.renderOrder
  label.frustumCulled = old.frustumCulled
  label.name = old.name
  const drawn = { ...dataOf(label) }
  Object.assign(dataOf(label), dataOf(old), drawn, { attributes, objectType, annotationText: text })
  old.parent!.add(label)
  old.removeFromParent()
}

const FROM_PARENT = 3
const materialFromObject = { name: 'ObjectMaterialSource_MaterialFromObject', value: 1 }

/** The placement's own layer may have another material than those of the members. */
function materialOf(
  { materialSource, materialIndex, layerIndex }: CompactObjectAttributes,
  layers: readonly LayerRecord[],
): Pick<CompactObjectAttributes, 'materialSource' | 'materialIndex'> {
  if (materialSource?.value !== 0) return { materialSource, materialIndex }
  return { materialSource: materialFromObject, materialIndex: layers[layerIndex]?.renderMaterialIndex ?? -1 }
}
