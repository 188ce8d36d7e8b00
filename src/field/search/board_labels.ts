import { type Box3, type Object3D, Vector3 } from 'three'
import { extractBoardNumber, normalizeBoardNumberKey } from '../../base/model/board_numbers.ts'
import type { BoardLabelMatch, FieldComponentRecord } from '../../base/model/component_record.ts'
import { distinctTexts } from '../../base/model/component_texts.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'
import { computePreciseBoxAround, isValidBox } from '../../base/model/precise_bounds.ts'
import { type BoxSearch, createBoxSearch, type NearestBox } from '../core/nearest_box.ts'
import { type BoxedMesh, boxedMeshes, isWithin, surfaceDistance } from '../core/surface_distance.ts'
import type { BoardLabel, IndexRules } from './component_parts.ts'

/** Texts on such a layer are panel numbers, whatever they look like. */
const boardLayer = /板号|编号|panel|board|textdot/i

/** Up to this share of the model's diagonal a text stands for the component beside it. */
export const nearShare = 0.05
/** The outline of a panel has its own number and those of the axes beside it. So many different ones stand in the frame of a plan. */
const fewestInFrame = 6
/** In shares of the diagonal: components whose distances differ by less are equally near. */
const sameDistanceShare = 1e-5

/** The panel number that a text gives; empty for all other texts. */
export function numberOfLabel({ text, layerPath }: Pick<BoardLabel, 'text' | 'layerPath'>): string {
  return extractBoardNumber(text, boardLayer.test(layerPath))
}

interface Neighbour extends Pick<BoardLabelMatch, 'confidence' | 'distance'> {
  /** Of the text. */
  readonly point: Vector3
  readonly object: Object3D
  /** Where that stood. */
  readonly place: Vector3
  readonly offCentre: number
  /** Half of the way to the next one. */
  readonly halfway: number
}

/**
 * What texts stood beside when one of the two came into the model, the last one first. A panel that is moved away keeps its number,
 * and the next one does not get it; so do the parts of one that came apart. What was moved there later counts only while it is there:
 * the names follow from where things stand, and undoing a move takes back what it changed.
 */
const firstNeighbours = new WeakMap<Object3D, readonly Neighbour[]>()
/** Texts and components that came into the model earlier. */
const known = new WeakSet<Object3D>()

const placeOf = (object: Object3D) => object.getWorldPosition(new Vector3())

/** A number that stands for what it is beside just now, if anything: whatever moves there or away changes that. */
export interface LooseLabel {
  readonly point: Vector3
  readonly component: FieldComponentRecord | undefined
}

interface MatchedLabels {
  /** Those that stand in a drawing and name nothing but their own place. */
  readonly ownPlaces: readonly BoardLabelMatch[]
  readonly looseLabels: readonly LooseLabel[]
}

/**
 * Gives each component the texts that name it: those of its own group, else those beside it. Pauses often, so that the page
 * can work in between.
 */
export function* matchBoardLabels(
  labels: readonly BoardLabel[],
  components: readonly FieldComponentRecord[],
  modelDiagonal: number,
  { wholeOf, isFileVisible, isLayerShown }: Pick<IndexRules, 'wholeOf' | 'isFileVisible' | 'isLayerShown'>,
): Generator<void, MatchedLabels> {
  const looseLabels: LooseLabel[] = []
  const ownPlaces: BoardLabelMatch[] = []
  const numbered = labels
    .map((label) => ({ ...label, boardNumber: numberOfLabel(label) }))
    .filter(({ boardNumber }) => boardNumber !== '')
  if (numbered.length === 0) return { ownPlaces, looseLabels }

  const groupOwners = new Map<string, FieldComponentRecord>()
  for (const component of components) {
    for (const id of component.groupIds) if (!groupOwners.has(id)) groupOwners.set(id, component)
  }
  const ownerOf = ({ objects: [first] }: FieldComponentRecord) => wholeOf(first!) ?? first!
  const componentOf = new Map(components.map((component) => [ownerOf(component), component]))
  // Of equally near ones the first is meant: what lies in the place of a panel on a layer that is off is mostly a copy of it.
  const isShown = ({ layerIndices }: FieldComponentRecord) => layerIndices.every(isLayerShown)
  const boxes = yield* boxesOf([
    ...components.filter(isShown),
    ...components.filter((component) => !isShown(component)),
  ])
  const seen = boxes.filter(({ component }) => component.objects.some(isFileVisible))
  const allBoxes = yield* createBoxSearch(boxes)
  const seenBoxes = seen.length < boxes.length ? yield* createBoxSearch(seen) : allBoxes
  const reach = Math.max(nearShare * modelDiagonal, 1e-6)
  const labelsOf = new Map<FieldComponentRecord, PlacedLabel[]>()
  const addLabel = (component: FieldComponentRecord, label: PlacedLabel) => {
    const known = labelsOf.get(component)
    if (known) known.push(label)
    else labelsOf.set(component, [label])
  }
  /** Former versions lie hidden where the panels are: a text that is seen names what is seen there. */
  const findBeside = (owner: Object3D, point: Vector3): NearestBox<ComponentBox> | null => {
    const nearest = nearestIn(allBoxes, point)
    if (!nearest || nearest.distance > reach) return null
    if (seenBoxes === allBoxes || !isFileVisible(owner)) return nearest
    const nearestSeen = nearestIn(seenBoxes, point)
    return nearestSeen && nearestSeen.distance <= reach && isInPlaceOf(nearest, nearestSeen, point)
      ? nearestSeen
      : nearest
  }
  const findNeighbour = (owner: Object3D, point: Vector3): Neighbour | null => {
    const nearest = findBeside(owner, point)
    if (!nearest) return null
    const { item, distance, secondDistance } = nearest
    const clearDistance = Math.max(2 * distance, distance + sameDistanceShare * modelDiagonal)
    const confidence = secondDistance >= clearDistance ? 'high' : 'medium'
    const offCentre = item.box.getCenter(new Vector3()).distanceTo(point)
    const halfway = (distance + secondDistance) / 2
    const object = ownerOf(item.component)
    return { point, object, place: placeOf(object), offCentre, confidence, distance, halfway }
  }
  const neighbourOf = (owner: Object3D, point: Vector3): Neighbour | null => {
    const all = firstNeighbours.get(owner) ?? []
    const first = all.filter(({ object }) => componentOf.has(object))
    const own = first.find((neighbour) => neighbour.point.equals(point))
    if (own) return own
    const nearest = findNeighbour(owner, point)
    // Moved along with its panel, which has moved on since: those that are left have come no nearer.
    const movedOn = first.find(({ object, place }) => !place.equals(placeOf(object)))
    const neighbour = movedOn && !(nearest && nearest.distance <= movedOn.halfway) ? movedOn : nearest
    if (neighbour && neighbour === nearest && !(known.has(owner) && known.has(neighbour.object)))
      firstNeighbours.set(owner, [neighbour, ...all])
    else looseLabels.push({ point, component: neighbour ? componentOf.get(neighbour.object) : undefined })
    return neighbour
  }
  for (const { owner, text, boardNumber, point, groupIds } of numbered) {
    yield
    const group = groupOwners.get(groupIds.find((id) => groupOwners.has(id)) ?? '')
    if (group) {
      const label = { owner, text, boardNumber, method: 'group', confidence: 'high', distance: 0 } as const
      addLabel(group, { label, offCentre: 0 })
      continue
    }
    const neighbour = neighbourOf(owner, point)
    known.add(owner)
    if (!neighbour) continue
    const { object, offCentre, confidence, distance } = neighbour
    const label = { owner, text, boardNumber, method: 'nearest', confidence, distance } as const
    addLabel(componentOf.get(object)!, { label, offCentre })
  }
  for (const object of componentOf.keys()) known.add(object)
  for (const [component, found] of labelsOf) {
    if (isDrawing(component, found)) {
      const labels = found.map(({ label }) => label)
      component.labels = labels.filter(({ method }) => method === 'group')
      ownPlaces.push(...labels)
    } else takeLabels(component, found)
  }
  return { ownPlaces, looseLabels }
}

/**
 * The box of a wall that is turned or bent reaches around the panels before it. So where others lie within the nearest box, that one
 * is meant on whose face the text lies, or in whose middle.
 */
function nearestIn(
  { nearestTo, reachingTo }: BoxSearch<ComponentBox>,
  point: Vector3,
): NearestBox<ComponentBox> | null {
  const nearest = nearestTo(point)
  if (!nearest) return null
  const middle = new Vector3()
  const within = reachingTo(point).filter(
    (item) => item !== nearest.item && nearest.item.box.containsPoint(item.box.getCenter(middle)),
  )
  if (within.length === 0) return nearest
  /** To its face, or to its middle: numbers stand there, too. In the middle of a frame stands what it holds. */
  const wayTo = (thing: ComponentBox, most: number) => {
    const { box, meshes } = thing
    const toMiddle = box.getCenter(middle).distanceTo(point)
    const way = surfaceDistance(meshes, point, Math.min(most, toMiddle))
    if (way < toMiddle) return way
    thing.isSolidInMiddle ??= meshes.length === 0 || isWithin(meshes, middle)
    return thing.isSolidInMiddle ? toMiddle : surfaceDistance(meshes, point, most)
  }
  let { item } = nearest
  let shortest = wayTo(item, Number.POSITIVE_INFINITY)
  for (const other of within) {
    const distance = wayTo(other, shortest)
    if (distance >= shortest) continue
    item = other
    shortest = distance
  }
  if (item === nearest.item) return nearest
  const distance = item.box.distanceToPoint(point)
  return { item, distance, secondDistance: Math.max(distance, nearest.secondDistance) }
}

/** Whether a text names the other one as well as the nearest: it lies on its face, or on neither and about as close to both. */
function isInPlaceOf(
  nearest: NearestBox<ComponentBox>,
  other: NearestBox<ComponentBox>,
  point: Vector3,
): boolean {
  if (other.item.reach.containsPoint(point)) return true
  return !nearest.item.reach.containsPoint(point) && other.distance <= 2 * nearest.distance
}

/** The box with the space before its largest sides, a quarter of their width deep: a text there lies on its face. */
function reachOf(box: Box3): Box3 {
  const sides = box.getSize(new Vector3()).toArray()
  const [thickness, width] = sides.toSorted((one, other) => one - other) as [number, number]
  const depth = [0, 0, 0].with(sides.indexOf(thickness), width / 4)
  return box.clone().expandByVector(new Vector3(...depth))
}

/** A plan whose lines are one group, or lie in one frame, is no panel with a hundred numbers. */
function isDrawing({ objects }: FieldComponentRecord, found: readonly PlacedLabel[]): boolean {
  const numbers = new Set(found.map(({ label }) => label.boardNumber))
  if (numbers.size < 2 || objects.some(isPlainMesh)) return false
  const inGroup = found.filter(({ label }) => label.method === 'group')
  return numbers.size >= fewestInFrame || new Set(inGroup.map(({ label }) => label.boardNumber)).size > 1
}

interface PlacedLabel {
  readonly label: BoardLabelMatch
  /** From the middle of the component, in model units. */
  readonly offCentre: number
}

/** All at once: thousands of texts may lie on one slab. */
function takeLabels(component: FieldComponentRecord, placed: readonly PlacedLabel[]) {
  const labels = placed.map(({ label }) => label)
  // Its number stands on a panel; at its corners stand those of the axes.
  const central = placed.reduce((best, next) => (next.offCentre < best.offCentre ? next : best))
  component.number ||= central.label.boardNumber
  component.labels = [...component.labels, ...labels]
  component.boardNumbers = distinctTexts([
    ...component.boardNumbers,
    ...labels.map(({ boardNumber }) => boardNumber),
  ])
  for (const { boardNumber, text } of labels)
    component.searchText += `|${normalizeBoardNumberKey(`${boardNumber}|${text}`)}`
}

interface ComponentBox {
  readonly component: FieldComponentRecord
  readonly box: Box3
  readonly reach: Box3
  readonly meshes: readonly BoxedMesh[]
  /** Known once it was asked. */
  isSolidInMiddle?: boolean
}

/** Texts belong to surfaces; only a model without any has lines with numbers. */
function* boxesOf(components: readonly FieldComponentRecord[]): Generator<void, ComponentBox[]> {
  const surfaces = components.filter(({ objects }) => objects.some(isPlainMesh))
  const boxes: ComponentBox[] = []
  for (const component of surfaces.length > 0 ? surfaces : components) {
    yield
    const box = computePreciseBoxAround(component.objects)
    if (isValidBox(box))
      boxes.push({ component, box, reach: reachOf(box), meshes: boxedMeshes(component.objects) })
  }
  return boxes
}
