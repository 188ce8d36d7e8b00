import { Box3, type Object3D, type Plane, Vector3 } from 'three'
import type { ObjectSearchRecord } from '../model_loading/records.ts'
import type { App } from './app.ts'
import type { ShownThing } from './core/sight.ts'
import type { NavigationServices } from './services.ts'

/** Objects that make up the building, as against curves, points and texts. */
const solidTypes: ReadonlySet<string> = new Set(['Brep', 'Extrusion', 'SubD', 'Mesh'])

/** Solids smaller than this share of everything would be lost in a view of it, or the rest beside them. */
const smallPart = 0.5
/** So many objects far from the solids, or this share of all, are there by mistake. */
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
      const { visibleBounds, visibleMainBounds } = boundsOf(shownRecords(), annotationBoxes())
      state.visibleBounds.copy(visibleBounds)
      state.visibleMainBounds.copy(visibleMainBounds)
      state.visibleBoundsStale = false
    }
    return state
  }

  function boundsOf(records: readonly Extent[], annotations: Iterable<Box3>) {
    const visibleBounds = new Box3()
    const solids = new Box3()
    for (const { box, type } of records) {
      visibleBounds.union(box)
      if (solidTypes.has(type)) solids.union(box)
    }
    // Texts and dimensions have no object records.
    for (const box of annotations) visibleBounds.union(box)
    if (!visibleBounds.isEmpty() && diagonalOf(visibleBounds) === 0) visibleBounds.expandByScalar(1)
    const visibleMainBounds = standForAll(solids, visibleBounds, records) ? solids : visibleBounds
    return { visibleBounds, visibleMainBounds }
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

  /** A stray point far outside must not shrink a building to a speck; a few solids are not all of a drawing. */
  function standForAll(solids: Box3, everything: Box3, shown: readonly Extent[]): boolean {
    if (solids.isEmpty()) return false
    if (diagonalOf(solids) >= smallPart * diagonalOf(everything)) return true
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
    visibleBoxes,
    shownThings,
  }
}

export const diagonalOf = ({ min, max }: Box3) => min.distanceTo(max)
