import { Box3, type Object3D, OrthographicCamera, type Plane, Vector3 } from 'three'
import type { ObjectSearchRecord } from '../base/model/object_search_record.ts'
import type { App } from './app.ts'
import type { ShownThing } from './core/sight.ts'
import type { ViewCamera } from './records.ts'
import type { NavigationServices } from './services.ts'

/** Objects that make up the building, as against curves, points and texts. */
const solidTypes: ReadonlySet<string> = new Set(['Brep', 'Extrusion', 'SubD', 'Mesh'])

/** Solids smaller than this share of everything would be lost in a view of it. */
const smallPart = 0.5
/** What is smaller than this share of the picture is no larger than a fingertip on a phone. */
export const speck = 0.1
/** So many objects far from the others, or from the solids this share of all, are there by mistake. */
const fewStrays = 3
const strayShare = 0.05

/** Without an object it is known to show. Texts and dimensions have no object records, and no type. */
type Extent = Pick<ObjectSearchRecord, 'box'> & { readonly object: Object3D | null; readonly type?: string }

/** The boxes of what the model holds and of what is shown of it. Each stays one object and is changed in place. */
export function createSceneBounds({ session, loading, display, edit }: App) {
  const state = session.navigation
  /** What the section leaves, for as long as its plane is the same one. A finger that draws asks with each of its steps. */
  let left: (ReturnType<typeof boundsOf> & { readonly plane: Plane | undefined }) | null = null

  function updateSceneBounds() {
    const model = session.loading.currentModel
    state.modelBounds.makeEmpty()
    for (const { box } of session.loading.objectRecords)
      if (!state.modelBounds.containsBox(box)) state.modelBounds.union(box)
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

  const currentVisibleBounds: NavigationServices['currentVisibleBounds'] = ({
    mainOnly = false,
    withCutAway = false,
  } = {}) => {
    const which = mainOnly ? 'visibleMainBounds' : 'visibleBounds'
    if (!withCutAway && session.display.sectionCutObjects.size > 0) {
      const [plane] = session.display.sectionClippingPlanes
      if (!left || left.plane !== plane)
        left = { plane, ...boundsOf([...recordsLeftByCut(), ...annotationExtents(display.isKeptBySection)]) }
      // With everything cut away the user looks for the section plane.
      if (!left.visibleBounds.isEmpty()) return left[which].clone()
    }
    return visibleBoxes()[which].clone()
  }

  /** The boxes themselves, for reading on every frame. What a section cuts away is in them. */
  function visibleBoxes() {
    if (state.visibleBoundsStale) {
      const annotations = [...annotationExtents()]
      const { objectRecords } = session.loading
      const { drawnBounds, visibleBounds, visibleMainBounds } = boundsOf(
        annotations.length > 0 ? [...objectRecords, ...annotations] : objectRecords,
      )
      state.drawnBounds.copy(drawnBounds)
      state.visibleBounds.copy(visibleBounds)
      state.visibleMainBounds.copy(visibleMainBounds)
      state.visibleBoundsStale = false
    }
    return state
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
  function boundsOf(extents: readonly Extent[]) {
    const drawn = measure(extents)
    const near = withoutStrays(extents, drawn)
    const { around, solids } = near ? measure(near) : drawn
    const visibleBounds = around.clone()
    if (!visibleBounds.isEmpty() && diagonalOf(visibleBounds) === 0) visibleBounds.expandByScalar(1)
    const visibleMainBounds = standForAll(solids, visibleBounds, extents) ? solids : visibleBounds
    return { drawnBounds: drawn.around.union(visibleBounds), visibleBounds, visibleMainBounds }
  }

  function measure(extents: readonly Extent[]) {
    const around = new Box3()
    const solids = new Box3()
    let largest = 0
    for (const extent of extents) {
      const { box, type = '' } = extent
      const isWithin = around.containsBox(box) && (!solidTypes.has(type) || solids.containsBox(box))
      if ((isWithin && diagonalOf(box) <= largest) || !isSeen(extent)) continue
      around.union(box)
      if (solidTypes.has(type)) solids.union(box)
      largest = Math.max(largest, diagonalOf(box))
    }
    return { around, solids, largest }
  }

  /** Leaves out the few small things that lie so far away that in one picture with them all others together would be a speck. */
  function withoutStrays(
    extents: readonly Extent[],
    { around, largest }: ReturnType<typeof measure>,
  ): Extent[] | null {
    const reach = speck * diagonalOf(around)
    if (largest > reach) return null
    // One of these is no stray.
    for (const { box } of firstOf(extents, fewStrays + 1, isSeen)) {
      const isFar = (extent: Extent) => extent.box.distanceToPoint(box.min) > reach
      const strays = firstOf(extents, fewStrays + 1, (extent) => isFar(extent) && isSeen(extent)).length
      if (strays === 0 || strays > fewStrays) continue
      const others = extents.filter((extent) => !isFar(extent) && isSeen(extent))
      if (strays < others.length && diagonalOf(measure(others).around) <= reach) return others
    }
    return null
  }

  function recordsLeftByCut(): Extent[] {
    const left = session.loading.objectRecords.filter(isSeen).map(({ object, box, type }) => ({
      box: display.boxKeptBySection(object, box),
      type,
      object: null,
    }))
    return left.filter(({ box }) => !box.isEmpty())
  }

  const isSeen = ({ box, object }: Extent) => !box.isEmpty() && (object === null || isShown(object))

  /** A few things around it must not shrink a building; a few solids are not all of a drawing, nor cut it off. */
  function standForAll(solids: Box3, everything: Box3, extents: readonly Extent[]): boolean {
    if (solids.isEmpty() || diagonalOf(solids) >= smallPart * diagonalOf(everything)) return false
    const shown = extents.filter((extent) => extent.type !== undefined && isSeen(extent))
    const outside = shown.filter(({ box }) => !box.intersectsBox(solids)).length
    return outside <= Math.max(fewStrays, strayShare * shown.length)
  }

  /** What the user may see now, with the object where there is one. Mostly the first few of thousands do for an answer. */
  function* shownThings(): Generator<ShownThing> {
    for (const record of session.loading.objectRecords) if (isSeen(record)) yield record
    yield* annotationExtents()
  }

  function isShown(object: Object3D): boolean {
    return loading.isVisibleInModel(object) && !edit.isSessionRemoved(object)
  }

  function* annotationExtents(
    isLeft: (member: Object3D, anchor: Vector3) => boolean = () => true,
  ): Generator<Extent & ShownThing> {
    for (const { members, bounds, anchor, worldSpan } of session.loading.logicalAnnotations) {
      if (!members.some((member) => isShown(member) && isLeft(member, anchor))) continue
      const size = new Vector3().setScalar(worldSpan)
      const box = bounds.isEmpty() ? new Box3().setFromCenterAndSize(anchor, size) : bounds
      yield { box, object: null }
    }
  }

  return {
    updateSceneBounds,
    setWorkingBounds,
    invalidateVisibleBounds,
    currentVisibleBounds,
    boundsToClip,
    shownThings,
  }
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
