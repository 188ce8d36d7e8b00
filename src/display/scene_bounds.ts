import { Box3, type Object3D, OrthographicCamera, type Plane, Vector3 } from 'three'
import { lengthUnit, unknownUnitMm } from '../base/geometry/units.ts'
import { dataOf } from '../base/model/object_data.ts'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { LogicalAnnotation } from '../open_model/records.ts'
import type { ViewCamera } from '../views/records.ts'
import type { App, Module } from './app.ts'
import type { ShownThing } from './records.ts'
import type { DisplayServices } from './services.ts'

/** What is smaller than this share of the picture is no larger than a fingertip on a phone. */
export const speck = 0.1
/** So many small objects far from all others are there by mistake. */
const fewStrays = 3
/** A panel that was copied aside is no larger than this share of what it was copied from. */
const largestLeftover = 1 / 3
/** What is smaller than this share of a fingertip is a dot at most: the picture looks empty. */
const unseen = 1 / 4

/** In millimetres. Of a model that is hardly larger itself, this share of the longest length is the shortest one. */
const shortestLength = 0.1
const shortestShare = 0.001

/** Without an object it is known to show, and names the `owner` that it is the extent of. */
type Extent = Pick<ObjectSearchRecord, 'box'> & {
  readonly object: Object3D | null
  readonly owner?: Object3D | null
}

/** The boxes of what the model holds and of what is shown of it. Each stays one object and is changed in place. */
export function createSceneBounds({ session, opened, display }: App) {
  const state = session.display
  /** What the section leaves, for as long as its plane is the same one. A finger that draws asks with each of its steps. */
  let left: (ReturnType<typeof boundsOf> & { readonly plane: Plane | undefined }) | null = null

  function updateSceneBounds() {
    const { currentModel: model, objectRecords } = session.opened
    state.modelBounds.copy(boundsOf(objectRecords, hasPlace).visibleBounds)
    if (state.modelBounds.isEmpty() && model) state.modelBounds.setFromObject(model)
    if (state.modelBounds.isEmpty()) state.modelBounds.set(new Vector3(-1, -1, -1), new Vector3(1, 1, 1))
    state.workingBounds.copy(state.modelBounds)
    invalidateVisibleBounds()
    display.rebuildWorldGrid()
  }

  function invalidateVisibleBounds() {
    state.visibleBoundsStale = true
    left = null
  }

  function setWorkingBounds(box: Box3 | null) {
    if (box && !box.isEmpty()) state.workingBounds.copy(box)
  }

  const currentVisibleBounds: DisplayServices['currentVisibleBounds'] = ({ withCutAway = false } = {}) => {
    if (!withCutAway && session.display.sectionCutObjects.size > 0) {
      const [plane] = session.display.sectionClippingPlanes
      if (!left || left.plane !== plane)
        left = { plane, ...boundsOf([...recordsLeftByCut(), ...annotationExtents(display.isKeptBySection)]) }
      // With everything cut away the user looks for the section plane.
      if (!left.visibleBounds.isEmpty()) return left.visibleBounds.clone()
    }
    return visibleBoxes().visibleBounds.clone()
  }

  /** The boxes themselves, for reading on every frame. What a section cuts away is in them. */
  function visibleBoxes() {
    if (state.visibleBoundsStale) {
      const annotations = [...annotationExtents()]
      const { objectRecords } = session.opened
      const { drawnBounds, visibleBounds } = boundsOf(
        annotations.length > 0 ? [...objectRecords, ...annotations] : objectRecords,
      )
      state.drawnBounds.copy(drawnBounds)
      state.visibleBounds.copy(visibleBounds)
      state.visibleBoundsStale = false
    }
    return state
  }

  /** What is hidden now counts, too: nobody moves a panel less far because it is isolated. */
  const lengthRange: DisplayServices['lengthRange'] = (name, { isMove = false } = {}) => {
    const { objectRecords, logicalAnnotations } = session.opened
    const extents = [...objectRecords, ...logicalAnnotations.map(extentOf)]
    const { drawnBounds, visibleBounds } = boundsOf(extents, hasPlace)
    const apart = isMove ? diagonalOf(drawnBounds) : 0
    const longest = Math.max(apart, diagonalOf(visibleBounds) * (1 / speck - 1))
    const millimeters = opened.millimetersPerModelUnit()
    const max = roundedUp(longest * (millimeters ?? 1))
    const min = Math.min(shortestLength / (millimeters ? 1 : unknownUnitMm), max * shortestShare)
    return { name, min, max, unit: lengthUnit(millimeters) }
  }

  /**
   * What lies between the near and the far plane of a camera. Parallel views tell depths apart in equal steps: with a point in it
   * that strayed far away, a panel would no longer hide the rail behind it.
   */
  function boundsToClip(camera: ViewCamera): Box3 {
    const { drawnBounds, visibleBounds } = visibleBoxes()
    return camera instanceof OrthographicCamera ? visibleBounds : drawnBounds
  }

  /** Whether one of thousands of objects shows takes longer to find out than where it is: it is asked only where that matters. */
  function boundsOf(extents: readonly Extent[], counts = isSeen) {
    const drawn = measure(extents, counts)
    const visibleBounds = boxWithoutStrays(extents, drawn, counts).clone()
    if (!visibleBounds.isEmpty() && diagonalOf(visibleBounds) === 0) visibleBounds.expandByScalar(1)
    return { drawnBounds: drawn.around.union(visibleBounds), visibleBounds }
  }

  function measure(extents: readonly Extent[], counts: typeof isSeen) {
    const around = new Box3()
    let largest = 0
    for (const extent of extents) {
      const { box } = extent
      if ((diagonalOf(box) <= largest && around.containsBox(box)) || !counts(extent)) continue
      around.union(box)
      largest = Math.max(largest, diagonalOf(box))
    }
    return { around, largest }
  }

  /**
   * Leaves out the few small things that lie so far away that in one picture with them all others together would be a speck. What they
   * leave is judged as if they had never been there.
   */
  function boxWithoutStrays(
    extents: readonly Extent[],
    { around, largest }: ReturnType<typeof measure>,
    counts: typeof isSeen,
  ): Box3 {
    const reach = speck * diagonalOf(around)
    if (largest > reach) return around
    for (const thingOf of [itself, wholeOf]) {
      // One of these is no stray.
      for (const { min } of firstThings(extents, thingOf, reach, counts).values()) {
        const isFar = ({ box }: Extent) => box.distanceToPoint(min) > reach
        const strays = firstThings(extents, thingOf, reach, (extent) => isFar(extent) && counts(extent))
        if (strays.size === 0 || strays.size > fewStrays) continue
        const near = extents.filter((extent) => !isFar(extent))
        // Of a house with its garage, drawn in one block, neither is a stray.
        if (near.some((extent) => strays.has(thingOf(extent)) && counts(extent))) continue
        const measured = measure(near, counts)
        const size = diagonalOf(measured.around)
        const sizes = [...strays.values()].map(diagonalOf)
        // A second house or a drawing belongs to the picture, unless all others would be lost in it.
        const largestStray = size < unseen * reach ? size : largestLeftover * size
        if (sizes.every((one) => one < largestStray) && size <= reach * shareWithout(sizes, near, counts))
          return boxWithoutStrays(near, measured, counts)
      }
    }
    return around
  }

  /**
   * A bolt with its nut and washers is one thing when it was placed as a block, or grouped in the file. Asked for each of thousands: no
   * lookup is as quick as the way up.
   */
  function wholeOf({ object, owner = object }: Extent): unknown {
    let whole = owner
    while (whole?.parent && whole.parent !== session.opened.currentModel) whole = whole.parent
    return (whole && dataOf(whole).attributes?.groupIds?.at(-1)) ?? whole
  }

  function recordsLeftByCut(): Extent[] {
    const left = session.opened.objectRecords.filter(isSeen).map(({ object, box }) => ({
      box: display.boxKeptBySection(object, box),
      object: null,
      owner: object,
    }))
    return left.filter(({ box }) => !box.isEmpty())
  }

  const isSeen = (extent: Extent) => hasPlace(extent) && (extent.object === null || isShown(extent.object))

  /** What the user may see now, with the object where there is one. Mostly the first few of thousands do for an answer. */
  function* shownThings(): Generator<ShownThing> {
    for (const record of session.opened.objectRecords) if (isSeen(record)) yield record
    yield* annotationExtents()
  }

  function isShown(object: Object3D): boolean {
    return opened.isVisibleInModel(object) && !opened.isSessionRemoved(object)
  }

  function* annotationExtents(
    isLeft: (member: Object3D, anchor: Vector3) => boolean = () => true,
  ): Generator<Extent & ShownThing> {
    for (const annotation of session.opened.logicalAnnotations) {
      const { members, anchor } = annotation
      if (members.some((member) => isShown(member) && isLeft(member, anchor))) yield extentOf(annotation)
    }
  }

  return {
    updateSceneBounds,
    setWorkingBounds,
    invalidateVisibleBounds,
    currentVisibleBounds,
    boundsToClip,
    lengthRange,
    shownThings,
  } satisfies Module
}

/** To two digits, for the user to read. */
function roundedUp(length: number): number {
  const digit = 10 ** (Math.floor(Math.log10(length)) - 1)
  return Math.ceil(length / digit) * digit
}

const hasPlace = ({ box }: Extent) => !box.isEmpty()

function extentOf({ root, bounds, anchor, worldSpan }: LogicalAnnotation): Extent & ShownThing {
  const size = new Vector3().setScalar(worldSpan)
  const box = bounds.isEmpty() ? new Box3().setFromCenterAndSize(anchor, size) : bounds
  return { box, object: null, owner: root }
}

const itself = (extent: Extent): unknown => extent

/** The boxes of the first things among those that count, one more than may have strayed; none where one is larger than a stray may be. */
function firstThings(
  extents: readonly Extent[],
  thingOf: (extent: Extent) => unknown,
  largest: number,
  counts: (extent: Extent) => boolean,
): Map<unknown, Box3> {
  const things = new Map<unknown, Box3>()
  for (const extent of extents) {
    if (!counts(extent)) continue
    const thing = thingOf(extent)
    const box = (things.get(thing) ?? new Box3()).union(extent.box)
    if (diagonalOf(box) > largest) return new Map()
    things.set(thing, box)
    if (things.size > fewStrays) break
  }
  return things
}

/** How much of its reach may be filled by what is near, for strays of these sizes to be left out: nothing where that is no more than they. */
function shareWithout(
  strays: readonly number[],
  near: readonly Extent[],
  counts: (extent: Extent) => boolean,
): number {
  const lost = strays.reduce((sum, size) => sum + size, 0)
  let count = 0
  let kept = 0
  for (const extent of near) {
    if (!counts(extent)) continue
    count++
    kept += diagonalOf(extent.box)
    if (count > strays.length && kept >= lost) return 1
  }
  // What does not outnumber them has to be far larger, and next to nothing in the picture.
  return speck * kept > lost ? speck : 0
}

export const diagonalOf = ({ min, max }: Box3) => min.distanceTo(max)
