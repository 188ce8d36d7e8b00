/*
 * Walks the objects of the open model and fills four lists in the session's state: what is drawn,
 * what is searched, annotation labels and whole annotations. A full build runs in steps, while a
 * reindex finishes the same walk at once for changed objects and merges its finds into the lists.
 * The walk also leaves marks in the data of the objects, such as the search record and the base
 * look, and later calls rely on them. World matrices must be up to date before a node is visited,
 * since boxes and positions are read from them.
 */
import { Box3, type BufferAttribute, Matrix4, type Mesh, type Object3D, type Sprite, Vector3 } from 'three'
import { finish, forEachInSteps } from '../base/interaction/steps.ts'
import type { AnnotationRecord } from '../base/model/decoded_objects.ts'
import { dataOf, isEdgeOverlay, type ObjectAttributes } from '../base/model/object_data.ts'
import {
  isBlockInstance,
  isRenderable,
  isScreenSpaceLabel,
  kindFlags,
  treeOf,
} from '../base/model/object_kinds.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import { isDimensionType } from '../base/model/object_types.ts'
import { computeRoughWorldBox } from '../base/model/precise_bounds.ts'
import { halfExtentAlong } from '../base/view/camera_math.ts'
import type { App, Module } from './app.ts'
import { createSearchRecord, type RecordTexts } from './core/search_record.ts'
import { collectAttributeTexts } from './core/search_text.ts'
import { detectDetachedDimensionBatch } from './core/size_tiers.ts'
import type { ObjectLookups } from './object_lookups.ts'
import type { AnnotationLabelRecord, DimensionAnchorReport, LogicalAnnotation } from './records.ts'
import type { OpenModelState } from './state.ts'

const solidTypes: ReadonlySet<string> = new Set(['Brep', 'Mesh', 'Extrusion', 'SubD'])

/**
 * The state fields that a walk yields as one object, so that a build can assign them together and
 * a reindex can merge them one by one.
 */
type IndexLists = Pick<
  OpenModelState,
  'renderableObjects' | 'objectRecords' | 'annotationLabelRecords' | 'logicalAnnotations'
>

/** One walk over the model builds everything that search, picking, labels and the display passes ask for. */
export function createDisplayIndex({ session }: App, lookups: ObjectLookups) {
  const state = session.opened
  // Grows with each reindex and is stamped on the nodes concerned. Stamps of former rounds no
  // longer match, so they need no clearing.
  let reindexRound = 0

  // Both model flags start at false because the walk can only raise them. The matrices get a pass
  // of their own first; each call there updates one node without its parents or children, so it
  // builds on a parent that is already up to date.
  function* buildDisplayObjectIndexInSteps(): Generator<void, void> {
    state.modelHasHiddenObjects = false
    state.modelHasOwnDisplayModes = false
    state.isBuilding = new WeakMap()
    const model = state.currentModel
    if (model) {
      yield* forEachInSteps(treeOf(model), (node) => node.updateWorldMatrix(false, false, true))
    }
    // The state keeps its former lists until the walk has ended, however many steps that takes.
    // Without a model there are no roots, and the lists become empty.
    Object.assign(state, yield* indexTrees(model ? [model] : []))
  }

  // Takes objects that were added, changed or removed, and returns the drawn ones found in them
  // now. The two model flags can rise here but do not fall, since objects outside these roots may
  // still justify them.
  function reindexObjects(changed: readonly Object3D[]): readonly Object3D[] {
    state.isBuilding = new WeakMap()
    // The parts of an annotation are indexed together.
    const roots = new Set(
      changed.map((object) =>
        lookups.isAnnotationObject(object) ? lookups.annotationOwnerOf(object) : object,
      ),
    )
    const round = ++reindexRound
    let isAnyKnown = false
    const outdate = (node: Object3D) => {
      const data = dataOf(node)
      // stampBaseState sets this field, so it tells that a node went through a walk before, or
      // carries the data of an original that did. If no node has it, the lists cannot contain any
      // of them and the finds are simply appended.
      isAnyKnown ||= data.tavikSourceVisible !== undefined
      // Only a node's own record is dropped. One that a copy brought along from its original
      // stays, because boxOf may take the box from it.
      if (data.tavikSearchRecord?.object === node) data.tavikSearchRecord = undefined
      data.tavikReindexed = round
    }
    // Every root is stamped before the first one is filtered below: the filter recognises a nested
    // root by the stamp on its parent, whichever of the two came first.
    for (const root of roots) root.traverse(outdate)
    const isOutdated = (object: Object3D) => dataOf(object).tavikReindexed === round
    // A root inside another one is met with that.
    const left = [...roots].filter(
      (root) => !(root.parent && isOutdated(root.parent)) && lookups.isDescendantOf(root, state.currentModel),
    )
    // Roots that have left the model were filtered out, so they yield nothing here. Their old
    // items are still outdated, and replaced drops them for want of a successor.
    const fresh = finish(indexTrees(inPlace(left)))
    const replace = <Item>(
      list: readonly Item[],
      found: readonly Item[],
      objectOf: (item: Item) => Object3D,
    ) => (isAnyKnown ? replaced(list, found, objectOf, isOutdated) : list.concat(found))
    const objectOf = ({ object }: { readonly object: Object3D }) => object
    Object.assign(state, {
      renderableObjects: replace(state.renderableObjects, fresh.renderableObjects, (object) => object),
      objectRecords: replace(state.objectRecords, fresh.objectRecords, objectOf),
      annotationLabelRecords: replace(state.annotationLabelRecords, fresh.annotationLabelRecords, objectOf),
      logicalAnnotations: replace(state.logicalAnnotations, fresh.logicalAnnotations, ({ root }) => root),
    } satisfies IndexLists)
    return fresh.renderableObjects
  }

  // Collects into lists of its own and touches the state only through the two flags. Parts of
  // annotations are gathered by owner during the walk and put together afterwards, because the
  // bounds of an annotation need all its parts.
  function* indexTrees(roots: Iterable<Object3D>): Generator<void, IndexLists> {
    const lists: IndexLists = {
      renderableObjects: [],
      objectRecords: [],
      annotationLabelRecords: [],
      logicalAnnotations: [],
    }
    const annotationMembers = new Map<Object3D, Object3D[]>()
    const visit = (node: Object3D) => {
      const renderable = isRenderable(node) && !isEdgeOverlay(node)
      const { visible, annotation } = lookups.inheritedFactsOf(node)
      if (node !== state.currentModel && !visible && (renderable || isBlockInstance(node))) {
        state.modelHasHiddenObjects = true
      }
      if (dataOf(node).attributes?.displayModeOverrides) state.modelHasOwnDisplayModes = true
      // The flags above are also raised by nodes that are not drawn themselves, such as block
      // instances, so this return has to come after them.
      if (!renderable) return
      lists.renderableObjects.push(node)
      stampBaseState(node, visible)
      if (annotation) {
        const owner = lookups.annotationOwnerOf(node)
        const members = annotationMembers.get(owner)
        if (members) members.push(node)
        else annotationMembers.set(owner, [node])
        // Only sprites with a text get a label record; the other parts still count as members of
        // their annotation.
        const text = kindFlags(node).isSprite && lookups.findAnnotationText(node)
        if (text) lists.annotationLabelRecords.push(labelRecord(node as Sprite, text))
      } else {
        // boxOf looks at the record that the data held before, so the new record must not be
        // stored until this call is done.
        const record = createSearchRecord(node, lookups.objectTypeOf(node), boxOf(node), texts)
        lists.objectRecords.push(record)
        dataOf(node).tavikSearchRecord = record
      }
    }
    for (const root of roots) yield* forEachInSteps(treeOf(root), visit)
    yield* forEachInSteps(annotationMembers, ([owner, members]) => {
      lists.logicalAnnotations.push(logicalAnnotation(owner, members))
    })
    return lists
  }

  // For objects that moved but otherwise stayed the same: the lists keep their items and order,
  // and only boxes, label positions and annotation places are renewed. The set counts a node once
  // even if the given roots overlap.
  function refreshIndexedPlaces(roots: readonly Object3D[]) {
    const moved = new Set<Object3D>()
    for (const root of roots) {
      root.updateWorldMatrix(true, true)
      root.traverse((node) => moved.add(node))
    }
    // A record gets a new box instead of having the old one changed, since boxOf may have given
    // the same Box3 to several copies.
    for (const object of moved) {
      const record = objectRecordOf(object)
      // Copies in the same place have the box in common.
      if (record) record.box = computeRoughWorldBox(object)
    }
    for (const { object, position } of state.annotationLabelRecords) {
      if (moved.has(object)) position.setFromMatrixPosition(object.matrixWorld)
    }
    for (const annotation of state.logicalAnnotations) {
      const { root, members } = annotation
      // The annotation object itself stays, so whoever holds it sees the new anchor, bounds and
      // span.
      if (moved.has(root)) Object.assign(annotation, annotationPlace(root, members))
    }
  }

  // The matrix comes first, as labelRecord reads the position from it. A sprite without a record
  // is appended: with three records and no match, the new one goes to index 3.
  function reindexLabel(sprite: Sprite, text: string) {
    sprite.updateWorldMatrix(true, false)
    const records = state.annotationLabelRecords
    const at = records.findIndex(({ object }) => object === sprite)
    records[at < 0 ? records.length : at] = labelRecord(sprite, text)
  }

  // The text is kept beside the other texts of the record, and recordsWithText looks there, too.
  // Objects without a record of their own are passed over.
  function noteComponentText(object: Object3D, text: string) {
    const record = objectRecordOf(object)
    if (record) record.componentText = text
  }

  const texts: RecordTexts = {
    nameOf: (object) => ownName(object) || lookups.objectTypeLabel(object),
    layerNameOf: lookups.objectLayerPath,
    searchTextOf: baseSearchText,
  }

  // The object's own texts come first, then those of the nodes around it from the inside out, with
  // a space between one text and the next. recordsWithText counts on these spaces.
  function baseSearchText(object: Object3D): string {
    const texts = textsOf(object)
    for (const node of describedAbove(object)) texts.push(...textsOf(node))
    return texts.join(' ').toLocaleLowerCase()
  }

  function textsOf(node: Object3D): string[] {
    const { attributes, instanceDefinition } = dataOf(node)
    const texts = [ownName(node), lookups.objectLayerPath(node), attributeText(attributes)]
    if (instanceDefinition) texts.push(instanceDefinition.name)
    return texts
  }

  /** A part is found by all that is said of the blocks around it, too. */
  function* describedAbove(object: Object3D): Generator<Object3D> {
    for (let node = object.parent; node && node !== state.currentModel; node = node.parent)
      if (dataOf(node).attributes) yield node
  }

  // Expects the text in lower case. Single texts are searched first, and the joined corpus of a
  // record is read only if a match could run across two of them. For “red box” the beginning is
  // “red”: a name “Dark red” ends with it, so the corpus decides whether “box” follows. A text
  // without a space has no beginnings and is settled by the single texts.
  function recordsWithText(text: string): ObjectSearchRecord[] {
    // Texts stand behind one another with a space between them.
    const beginnings = [...text.matchAll(/ /g)].map(({ index }) => text.slice(0, index))
    const lookInText = (said: string) => {
      const lower = said.toLocaleLowerCase()
      if (lower.includes(text)) return Found.whole
      return beginnings.some((beginning) => lower.endsWith(beginning)) ? Found.beginning : Found.nothing
    }
    const lookIn = (node: Object3D) => {
      let found = Found.nothing
      for (const said of textsOf(node)) found = Math.max(found, lookInText(said))
      return found
    }
    // Records of siblings tend to follow one another, so what was found above them is kept until
    // the parent changes.
    let parent: Object3D | null = null
    let above = Found.nothing
    /** What was found in the parts of the block before, in their order: its other placements share their attributes. */
    const known: { readonly attributes: ObjectAttributes; readonly name: string; readonly found: number }[] =
      []
    let part = 0
    // A result is taken over only from the part at the same position in a former block, and only
    // if it has the very same attributes object and the same name. Parts without a layer index of
    // their own, and nested block instances, are searched anew.
    const lookInPart = (object: Object3D) => {
      const { attributes, instanceDefinition } = dataOf(object)
      if (attributes?.layerIndex === undefined || instanceDefinition) return lookIn(object)
      const former = known[part]
      if (former?.attributes === attributes && former.name === object.name) return former.found
      const found = lookIn(object)
      known[part] = { attributes, name: object.name, found }
      return found
    }
    return state.objectRecords.filter((record) => {
      const { object, componentText } = record
      // The parts of a block come one after the other.
      if (object.parent === parent) part++
      else {
        parent = object.parent
        part = 0
        above = Found.nothing
        for (const node of describedAbove(object)) above = Math.max(above, lookIn(node))
      }
      // A hit in the texts above holds for all parts below, so their own texts need no look.
      if (above === Found.whole) return true
      const own = lookInPart(object)
      const added = componentText ? lookInText(componentText) : Found.nothing
      const found = Math.max(above, own, added)
      // A beginning alone proves nothing yet; the rest has to follow it in the corpus.
      return found === Found.whole || (found === Found.beginning && record.corpus.includes(text))
    })
  }

  function objectRecordOf(object: Object3D): ObjectSearchRecord | null {
    const { tavikSearchRecord: record } = dataOf(object)
    // A copy still has that of its original.
    return record?.object === object ? record : null
  }

  /** Faulty exports leave dimensions hanging far from the model; what was repaired is told after the load. */
  function recordAnnotationLineQuarantine(): DimensionAnchorReport {
    const dimensions = state.logicalAnnotations.filter(({ root }) => isDimensionType(dataOf(root).objectType))
    const repaired = dimensions.filter(({ root }) => {
      const { annotation } = dataOf(root)
      return annotation && 'diagnostics' in annotation && annotation.diagnostics.repairedDetachedAnchor > 0
    }).length
    // Stays empty if there are no dimensions or no solids. Centre and size of an empty box are
    // zero, so the detector gets a diagonal of 0 and does not report a far origin.
    const solids = new Box3()
    // Without dimensions there is nothing to judge.
    for (const { type, box } of dimensions.length > 0 ? state.objectRecords : []) {
      if (solidTypes.has(type) && !box.isEmpty()) solids.union(box)
    }
    const report: DimensionAnchorReport = {
      ...detectDetachedDimensionBatch({
        dimensionCount: dimensions.length,
        detachedAnchorCount: repaired,
        modelCenterDistance: solids.getCenter(new Vector3()).length(),
        modelDiagonal: solids.getSize(new Vector3()).length(),
      }),
      individuallyRepaired: repaired,
      quarantinedLineObjects: 0,
    }
    return report
  }

  return {
    buildDisplayObjectIndexInSteps,
    reindexObjects,
    reindexLabel,
    noteComponentText,
    refreshIndexedPlaces,
    recordAnnotationLineQuarantine,
    objectRecordOf,
    baseSearchText,
    recordsWithText,
  } satisfies Module
}

export type DisplayIndex = ReturnType<typeof createDisplayIndex>

/** The list without what was kept of outdated objects: what is there of them now stands in its place, and new ones at the end. */
function replaced<Item>(
  list: readonly Item[],
  fresh: readonly Item[],
  objectOf: (item: Item) => Object3D,
  isOutdated: (object: Object3D) => boolean,
): Item[] {
  // An edit of the whole model mostly leaves each object in its place.
  const isInPlace = (item: Item, at: number) => objectOf(item) === objectOf(fresh[at]!)
  // Equal lengths are checked first, so that an item exists in the new list at each position
  // compared.
  if (fresh.length === list.length && list.every(isInPlace)) return [...fresh]
  const known = list.findIndex((item) => isOutdated(objectOf(item)))
  if (known < 0) return [...list, ...fresh]
  // Take A, B, C, D, where B and C were reindexed, C is gone and E is new. A stands before the
  // first outdated item and is kept, B is exchanged where it stands, C finds no successor and
  // drops out, D stays, and E is left over for the end: A, B, D, E.
  const left = new Map(fresh.map((item) => [objectOf(item), item]))
  const kept = list.slice(0, known)
  for (const item of list.slice(known)) {
    const object = objectOf(item)
    if (!isOutdated(object)) {
      kept.push(item)
      continue
    }
    const next = left.get(object)
    if (next !== undefined) kept.push(next)
    // What has found its place is taken out, so that only new objects remain to be appended.
    left.delete(object)
  }
  return [...kept, ...left.values()]
}

/** Each is brought to its place right before it is looked at. */
function* inPlace(roots: Iterable<Object3D>): Generator<Object3D> {
  for (const root of roots) {
    root.updateWorldMatrix(true, true)
    yield root
  }
}

/** A copy that stands where its original does, in the same form, takes its box, too. */
function boxOf(object: Object3D): Box3 {
  // The data of a copy may still point to the record of its original. An object's own former
  // record is not used, since its place or form may have changed since then.
  const { object: original, box } = dataOf(object).tavikSearchRecord ?? {}
  const isInPlace =
    original &&
    original !== object &&
    original.matrixWorld.elements === object.matrixWorld.elements &&
    (original as Mesh).geometry === (object as Mesh).geometry
  return isInPlace ? box! : computeRoughWorldBox(object)
}

/** What the display passes put an object back to. */
function stampBaseState(object: Object3D, fileVisible: boolean) {
  const data = dataOf(object)
  // The first value stays: a later build may meet the object hidden, and would keep it hidden for good.
  data.tavikInitialVisible ??= object.visible
  // Unlike the first visibility, these are taken anew from the object at each walk.
  data.tavikSourceVisible = fileVisible
  data.tavikBaseRenderOrder = object.renderOrder
  const { material } = object as Mesh
  if (material) data.tavikBaseMaterial = material
}

function labelRecord(object: Sprite, text: string): AnnotationLabelRecord {
  // A snapshot in world space that does not follow the sprite; refreshIndexedPlaces renews it
  // after a move.
  const position = new Vector3().setFromMatrixPosition(object.matrixWorld)
  return { object, text, lower: text.toLocaleLowerCase(), position }
}

/** How much of what is looked for stands in a text. */
const Found = { nothing: 0, beginning: 1, whole: 2 }

/** Of the parts of a block, all placements share the records. */
const knownTexts = new WeakMap<object, string>()

function attributeText(attributes: ObjectAttributes | undefined): string {
  if (!attributes) return ''
  // Found by the identity of the attributes object, so a change inside it goes unnoticed; new
  // texts need a new object. The comparison with undefined lets an empty text count as known.
  let text = knownTexts.get(attributes)
  if (text === undefined) {
    text = collectAttributeTexts(attributes).join(' ')
    knownTexts.set(attributes, text)
  }
  return text
}

function ownName(object: Object3D): string {
  const name = dataOf(object).attributes?.name
  // An empty name in the attributes gives way to that of the object. Both may be missing, and the
  // result is then empty.
  return String(name || object.name || '').trim()
}

function logicalAnnotation(root: Object3D, members: readonly Object3D[]): LogicalAnnotation {
  return {
    root,
    members,
    ...annotationPlace(root, members),
    hasScreenSpaceLabel: labelsOf(members).some(isScreenSpaceLabel),
  }
}

function labelsOf(members: readonly Object3D[]): Sprite[] {
  return members.filter((member): member is Sprite => kindFlags(member).isSprite === true)
}

/** The anchor is the first label, else the middle of the lines. */
function annotationPlace(
  root: Object3D,
  members: readonly Object3D[],
): Pick<LogicalAnnotation, 'anchor' | 'bounds' | 'worldSpan'> {
  const bounds = new Box3()
  const { textDirection } = (dataOf(root).annotation ?? {}) as Partial<AnnotationRecord>
  for (const member of members) {
    // Sprites add nothing to the bounds; they count through the anchor and through their own
    // lengths below.
    if (kindFlags(member).isSprite) continue
    const box = textBox(member) ?? new Box3().setFromObject(member)
    bounds.union(box)
    if (textDirection && dataOf(member).tavikLabelSource) {
      // The text of a leader begins at the point on which others have their middle.
      const direction = new Vector3(...textDirection).transformDirection(root.matrixWorld)
      // The box is added both where it is and shifted by half its length. If a text reaches from
      // -5 to 5 and the half extent is 5, the shifted one reaches from 0 to 10, and the bounds
      // hold -5 to 10. The shift changes the box itself, which is not needed afterwards.
      bounds.union(box.translate(direction.multiplyScalar(halfExtentAlong(box, direction))))
    }
    // Dimension lines are drawn at one of two scales; the box holds both.
    expandByPositions(bounds, dataOf(member).tavikScaledAnnotationPosition, member.matrixWorld)
    expandByPositions(bounds, dataOf(member).tavikUnscaledAnnotationPosition, member.matrixWorld)
  }
  const labels = labelsOf(members)
  const anchor =
    labels.length > 0 || bounds.isEmpty()
      ? new Vector3().setFromMatrixPosition((labels[0] ?? root).matrixWorld)
      : bounds.getCenter(new Vector3())
  // Labels with a fixed size on the screen have no length in the model, and planar proxies are
  // left out as well.
  const lengths = labels
    .filter((label) => !isScreenSpaceLabel(label) && !dataOf(label).tavikPlanarLabelProxy)
    .map((label) => new Vector3().setFromMatrixScale(label.matrixWorld).length())
  // The size of an empty box is zero, so an annotation made of labels alone takes its span from
  // the longest of them.
  return { anchor, bounds, worldSpan: Math.max(bounds.getSize(new Vector3()).length(), ...lengths) }
}

/** Texts in a plane grow and step aside to be read from where the camera is. What counts is how the file has them. */
function textBox(member: Object3D): Box3 | null {
  // Null sends the caller to the box of the member as it stands.
  const { tavikLabelSource: label, tavikBaseLabelScale: size } = dataOf(member)
  if (!label || !size) return null
  const { geometry, quaternion, parent } = member as Mesh
  const place = new Vector3(...(dataOf(label).tavikDimensionAuthoredAnchor ?? label.position))
  // Place and scale come from stored values and not from the member, whose own may have been
  // changed for display; only its rotation is taken as it is.
  const matrix = new Matrix4().compose(place, quaternion, new Vector3(...size))
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  // The geometry keeps its bounding box for later use, so a clone is transformed. The matrix of
  // the parent goes in front, which takes the box from the parent's space into the world.
  return geometry.boundingBox!.clone().applyMatrix4(matrix.premultiply(parent!.matrixWorld))
}

function expandByPositions(bounds: Box3, positions: BufferAttribute | undefined, world: Matrix4) {
  // All corners of the local box are transformed, so a rotated line may get a box larger than its
  // points need.
  if (positions) bounds.union(new Box3().setFromBufferAttribute(positions).applyMatrix4(world))
}
