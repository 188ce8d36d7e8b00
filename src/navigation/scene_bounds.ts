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

type Extent = Pick<ObjectSearchRecord, 'box' | 'type'>

/** The boxes of what the model holds and of what is shown of it. Each stays one object and is changed in place. */
export function createSceneBounds({ session, loading, display, edit }: App) {
  const state = session.navigation
  /** What the section leaves, for as long as its plane is the same one. A finger that draws asks with each of its steps. */
  let left: (ReturnType<typeof boundsOf> & { readonly plane: Plane | undefined }) | null = null

  function updateSceneBounds() {
    const model = session.loading.currentModel
    state.modelBounds.makeEmpty()
    for (const { box } of session.loading.objectRecords) if (!box.isEmpty()) state.modelBounds.union(box)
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
        left = { plane, ...boundsOf(recordsLeftByCut(), annotationBoxes(display.isKeptBySection)) }
      // With everything cut away the user looks for the section plane.
      if (!left.visibleBounds.isEmpty()) return left[which].clone()
    }
    return visibleBoxes()[which].clone()
  }

  /** The boxes themselves, for reading on every frame. What a section cuts away is in them. */
  function visibleBoxes() {
    if (state.visibleBoundsStale) {
      const { drawnBounds, visibleBounds, visibleMainBounds } = boundsOf(shownRecords(), annotationBoxes())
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

  function boundsOf(records: readonly Extent[], annotations: Iterable<Box3>) {
    // Texts and dimensions have no object records.
    const boxes = [...records.map(({ box }) => box), ...annotations]
    const drawnBounds = unionOf(boxes)
    const near = withoutStrays(boxes, drawnBounds)
    const visibleBounds = near === boxes ? drawnBounds.clone() : unionOf(near)
    if (!visibleBounds.isEmpty() && diagonalOf(visibleBounds) === 0) visibleBounds.expandByScalar(1)
    const solids = new Box3()
    for (const { box, type } of records)
      if (solidTypes.has(type) && box.intersectsBox(visibleBounds)) solids.union(box)
    const visibleMainBounds = standForAll(solids, visibleBounds, records) ? solids : visibleBounds
    return { drawnBounds: drawnBounds.union(visibleBounds), visibleBounds, visibleMainBounds }
  }

  function recordsLeftByCut(): Extent[] {
    const left = shownRecords().map(({ object, box, type }) => ({
      box: display.boxKeptBySection(object, box),
      type,
    }))
    return left.filter(({ box }) => !box.isEmpty())
  }

  function shownRecords(): ObjectSearchRecord[] {
    return session.loading.objectRecords.filter(({ box, object }) => !box.isEmpty() && isShown(object))
  }

  /** A few things around it must not shrink a building; a few solids are not all of a drawing, nor cut it off. */
  function standForAll(solids: Box3, everything: Box3, shown: readonly Extent[]): boolean {
    if (solids.isEmpty() || diagonalOf(solids) >= smallPart * diagonalOf(everything)) return false
    const outside = shown.filter(({ box }) => !box.intersectsBox(solids)).length
    return outside <= Math.max(fewStrays, strayShare * shown.length)
  }

  /** What the user may see now, with the object where there is one. */
  function* shownThings(): Generator<ShownThing> {
    yield* shownRecords()
    for (const box of annotationBoxes()) yield { box, object: null }
  }

  function isShown(object: ObjectSearchRecord['object']): boolean {
    return loading.isVisibleInModel(object) && !edit.isSessionRemoved(object)
  }

  function* annotationBoxes(isLeft: (member: Object3D, anchor: Vector3) => boolean = () => true) {
    for (const { members, bounds, anchor, worldSpan } of session.loading.logicalAnnotations) {
      if (!members.some((member) => isShown(member) && isLeft(member, anchor))) continue
      if (bounds.isEmpty()) yield new Box3().setFromCenterAndSize(anchor, new Vector3().setScalar(worldSpan))
      else yield bounds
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

/** Leaves out the few small things that lie so far away that in one picture with them all others together would be a speck. */
function withoutStrays(boxes: readonly Box3[], around: Box3): readonly Box3[] {
  const reach = speck * diagonalOf(around)
  if (boxes.some((box) => diagonalOf(box) > reach)) return boxes
  // One of these is no stray.
  for (const { min: place } of boxes.slice(0, fewStrays + 1)) {
    let strays = 0
    for (const box of boxes) if (box.distanceToPoint(place) > reach && ++strays > fewStrays) break
    if (strays > fewStrays || 2 * strays >= boxes.length) continue
    const others = boxes.filter((box) => box.distanceToPoint(place) <= reach)
    if (diagonalOf(unionOf(others)) <= reach) return others
  }
  return boxes
}

function unionOf(boxes: Iterable<Box3>): Box3 {
  const union = new Box3()
  const { min, max } = union
  // Hundreds of thousands at a time.
  for (const { min: low, max: high } of boxes) {
    if (low.x < min.x) min.x = low.x
    if (low.y < min.y) min.y = low.y
    if (low.z < min.z) min.z = low.z
    if (high.x > max.x) max.x = high.x
    if (high.y > max.y) max.y = high.y
    if (high.z > max.z) max.z = high.z
  }
  return union
}

export const diagonalOf = ({ min, max }: Box3) => min.distanceTo(max)
