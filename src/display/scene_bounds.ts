import { Box3, type Object3D, OrthographicCamera, type Plane, Vector3 } from 'three'
import { lengthUnit, unknownUnitMm } from '../base/geometry/units.ts'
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

/** In millimetres. Of a model that is hardly larger itself, this share of the longest length is the shortest one. */
const shortestLength = 0.1
const shortestShare = 0.001

/** Without an object it is known to show. */
type Extent = Pick<ObjectSearchRecord, 'box'> & { readonly object: Object3D | null }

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
    // One of these is no stray.
    for (const { box } of firstOf(extents, fewStrays + 1, counts)) {
      const strays: Extent[] = []
      const near: Extent[] = []
      for (const extent of extents) {
        if (extent.box.distanceToPoint(box.min) <= reach) near.push(extent)
        else if (counts(extent) && strays.push(extent) > fewStrays) break
      }
      if (strays.length === 0 || strays.length > fewStrays) continue
      const measured = measure(near, counts)
      const size = diagonalOf(measured.around)
      const others = firstOf(near, fewStrays + 1, counts).length
      // A single thing outnumbers nothing: it has to be far larger, and next to nothing in the picture.
      const share = others === 1 ? speck : 1
      const areSmall = strays.every((stray) => diagonalOf(stray.box) < share * size)
      if (areSmall && (others === 1 || strays.length < others) && size <= share * reach)
        return boxWithoutStrays(near, measured, counts)
    }
    return around
  }

  function recordsLeftByCut(): Extent[] {
    const left = session.opened.objectRecords.filter(isSeen).map(({ object, box }) => ({
      box: display.boxKeptBySection(object, box),
      object: null,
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

function extentOf({ bounds, anchor, worldSpan }: LogicalAnnotation): Extent & ShownThing {
  const size = new Vector3().setScalar(worldSpan)
  return { box: bounds.isEmpty() ? new Box3().setFromCenterAndSize(anchor, size) : bounds, object: null }
}

function firstOf<T>(all: readonly T[], most: number, isWanted: (one: T) => boolean): T[] {
  const found: T[] = []
  for (const one of all) {
    if (found.length === most) break
    if (isWanted(one)) found.push(one)
  }
  return found
}

export const diagonalOf = ({ min, max }: Box3) => min.distanceTo(max)
