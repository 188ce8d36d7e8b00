import { Group, type Material, type Matrix4, type Object3D } from 'three'
import { finish } from '../../base/interaction/steps.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { isAnnotationType } from '../../base/model/object_types.ts'
import type { App, Module } from '../app.ts'
import { createWorldMatrices, type WorldMatrices } from '../core/matrix_copies.ts'
import type { Label } from '../core/merged/label_quads.ts'
import { mergedLabels } from '../core/merged/merged_labels.ts'
import { type Drawable, mergedObjects, singleObjects } from '../core/merged/merged_objects.ts'
import { type ChangeRound, createMergedSet, type MergedSet, type Round } from '../core/merged/merged_set.ts'
import type { EdgeOverlays } from '../edge_overlays.ts'

/**
 * See-through objects must be drawn from back to front. Merged ones keep that order among themselves, but not with those of
 * another material in between; where they are few, each is drawn in its turn.
 */
const mostSingleSeeThrough = 300

/** A frame hands so many new ones to the graphics card within some milliseconds. */
const verticesPerDraw = 150_000

/** They are looked through in some milliseconds. */
const objectsPerStep = 500

/** How far the model and what a finger moves in it have come. */
interface Moment {
  readonly model: Object3D
  readonly revision: number
  readonly dragStep: number
  /** Null before any texts were placed. */
  readonly labelStep: number | null
}

/** A look at objects of the model: each is put on the list of those that are drawn merged, or drawn as it is. */
interface Look<OwnRound = Round<Drawable>> {
  readonly rounds: Readonly<Record<'objects' | 'singles' | 'edges' | 'analysed', OwnRound>>
  /** What is looked at has not moved since it was merged. */
  readonly areStanding: boolean
  /** False when it cannot be merged. */
  addSeeThrough(object: Drawable, isStanding: boolean): boolean
}

/** A look at nothing but what is known to have changed. */
interface ChangeLook extends Look<ChangeRound<Drawable>> {
  readonly seeThrough: ChangeRound<Drawable>
  /** False when too many are seen through to be drawn one by one, as glass that was selected as a whole, and is let go. */
  areFewSeeThrough(): boolean
}

/**
 * Draws the model in a few large pieces instead of object by object: a façade of 20,000 panels would take as many calls to
 * the graphics card for every frame. The scene stays what everybody works on. Just before a frame is drawn, merged copies
 * take the place of the objects that look alike, and afterwards the scene is as it was. Edge lines exist merged only.
 *
 * The model is looked through only when its revision has risen. Where those who changed it said which objects that were, as a
 * selection or a copy does, only these are looked at.
 *
 * To read on, in this order: in `core/merged/`, `merged_set.ts` keeps the copies in step with the objects, `merged_objects.ts`
 * says what can be merged, and `merge_geometry.ts` merges it. `edge_overlays.ts` does the same for edge lines. `view_batches.ts`
 * has a set of copies for each display mode on the screen.
 */
export function createStaticBatches(
  { session, display, opened }: App,
  { hasEdges, mergedEdges, analysedEdges }: EdgeOverlays,
) {
  const state = session.display
  const unit = () => opened.millimetersPerModelUnit()
  const objects = createMergedSet(mergedObjects, unit)
  const singles = createMergedSet(singleObjects, unit)
  const edges = createMergedSet(mergedEdges, unit)
  const analysed = createMergedSet(analysedEdges, unit)
  const texts = createMergedSet(mergedLabels, unit)
  const sets = [objects, singles, edges, analysed, texts]
  const pieces = new Group().add(...sets.map(({ group }) => group))
  /** Parents of whose children only the rest is drawn as it is. */
  const trimmed = new Map<Object3D, Object3D[]>()
  /** Those that have such a rest. */
  const partlyMerged = new Set<Object3D>()
  /** Too many to be drawn one by one: they are merged. */
  let areManySeeThrough = false
  /** Of the texts that can be merged. Which of them show, the camera decides. */
  let labels: Label[] = []
  /** Null while nothing is merged. */
  let mergedAt: Moment | null = null
  /** There was no room for what the model was then. Trying again takes long, and is left until something changes. */
  let roomlessRevision: number | null = null
  let lookedAt = 0
  /** The dragged objects that have merged ones of their own, and what moves those. */
  let followed: { roots: readonly Object3D[]; carry: ((pivot: Matrix4) => void)[] } | null = null
  /** The merging that goes on ahead of the next frame. */
  let ahead: { merging: Generator<void, void>; moment: Moment } | null = null

  function drawWithBatches(draw: () => void) {
    if (roomlessRevision === state.renderRevision) return draw()
    const wasMerged = mergedAt !== null
    // What was merged before takes memory, too: without it there may be room.
    const isMerged = tryToMerge() || (wasMerged && tryToMerge())
    if (!isMerged) return draw()

    session.shell.scene.add(pieces)
    const whole: Object3D[][] = []
    for (const [parent, rest] of trimmed) {
      whole.push(parent.children)
      parent.children = rest
    }
    try {
      draw()
    } finally {
      let at = 0
      for (const parent of trimmed.keys()) parent.children = whole[at++]!
      pieces.removeFromParent()
    }
  }

  /** Brings what was merged up to date; false when there is nothing to be drawn instead of the objects themselves. */
  function tryToMerge(): boolean {
    try {
      finishAhead()
      const model = session.opened.currentModel
      if (model !== mergedAt?.model) disposeStaticBatches()
      if (!model) return false
      mergedAt = mergeChanges(mergedAt, momentOf(model))
      return true
    } catch (error) {
      console.error('[Tavik display] objects could not be merged', error)
      disposeStaticBatches()
      roomlessRevision = state.renderRevision
      return false
    }
  }

  const momentOf = (model: Object3D): Moment => ({
    model,
    revision: state.renderRevision,
    dragStep: state.dragStep,
    labelStep: state.labelStep,
  })

  function mergeChanges(before: Moment | null, now: Moment): Moment {
    const hasChanged = before?.revision !== now.revision
    if (hasChanged) {
      if (!before || !followChanges(before.revision)) finish(mergeAnew(now.model))
    } else if (before.dragStep !== now.dragStep) followDraggedObjects()
    if (hasChanged || before.labelStep !== now.labelStep) placeTexts()
    return now
  }

  /**
   * What the next frame needs takes long for a large model that comes anew: here it is made with pauses. `draw` draws the scene where
   * nobody sees it: the graphics card takes over a few merged objects at a time, and the page need not keep the data of all of them.
   */
  function* mergeAhead(draw: () => void) {
    const model = session.opened.currentModel
    if (!model) return
    if (model !== mergedAt?.model) disposeStaticBatches()
    const own = { merging: prepare(model), moment: { ...momentOf(model), labelStep: null } }
    ahead = own
    const handedOver = new Set<Object3D>()
    while (ahead === own && !own.merging.next().done) {
      const fresh = objects.group.children.filter((piece) => !handedOver.has(piece)) as Drawable[]
      const vertexCount = fresh.reduce((sum, { geometry }) => sum + geometry.attributes['position']!.count, 0)
      if (vertexCount >= verticesPerDraw) {
        drawAlone(fresh, draw)
        for (const piece of fresh) handedOver.add(piece)
      }
      yield
    }
    if (ahead === own) finishAhead()
  }

  /**
   * In the light in which they will stand: the library prepares each look for the lights around it. One triangle of each is enough
   * for the graphics card to take over all of its data.
   */
  function drawAlone(pieces: readonly Drawable[], draw: () => void) {
    const { scene } = session.shell
    const { children } = scene
    const around = children.filter((child) => child !== session.opened.currentModel)
    const ranges = pieces.map(({ geometry }) => ({ ...geometry.drawRange }))
    scene.children = [...around, ...state.fileLights, ...pieces]
    for (const { geometry } of pieces) geometry.setDrawRange(geometry.drawRange.start, 3)
    try {
      draw()
    } finally {
      scene.children = children
      for (const [at, { start, count }] of ranges.entries()) pieces[at]!.geometry.setDrawRange(start, count)
    }
  }

  function finishAhead() {
    if (!ahead) return
    finish(ahead.merging)
    mergedAt = ahead.moment
    ahead = null
  }

  function* prepare(model: Object3D): Generator<void, void> {
    try {
      yield* mergeAnew(model)
    } catch (error) {
      // The next frame must not leave out what was not merged any more.
      disposeStaticBatches()
      throw error
    }
  }

  function* mergeAnew(model: Object3D): Generator<void, void> {
    model.updateMatrixWorld()
    trimmed.clear()
    partlyMerged.clear()
    labels = []
    followed = null
    yield
    const rounds = beginRounds((set, matrices) => set.listAll(matrices))
    /** Not merged before it is known how many there are. */
    const unmerged: Drawable[] = []
    const look: Look = {
      rounds,
      areStanding: false,
      addSeeThrough(object) {
        if (!mergedObjects.traitsOf(object)) return false
        unmerged.push(object)
        return true
      },
    }
    if (model.visible) yield* opened.withPassCacheInSteps(trimInSteps(model, look))
    areManySeeThrough =
      unmerged.length > mostSingleSeeThrough ||
      (unmerged.length > 0 && unmerged.length + countSelectedGlass() > mostSingleSeeThrough)
    const seeThrough = areManySeeThrough ? rounds.objects : rounds.singles
    for (const object of unmerged) seeThrough.add(object)
    for (const round of Object.values(rounds)) yield* round.endInSteps()
  }

  function beginRounds<OwnRound>(begin: (set: MergedSet<Drawable>, matrices: WorldMatrices) => OwnRound) {
    const matrices = createWorldMatrices()
    return {
      objects: begin(objects, matrices),
      singles: begin(singles, matrices),
      edges: begin(edges, matrices),
      analysed: begin(analysed, matrices),
    }
  }

  /** The rest of a glass façade must not look different while most of it is selected, and is not seen through. */
  function countSelectedGlass(): number {
    let count = 0
    for (const object of session.opened.selectedMembers) {
      const material = dataOf(object).tavikBaseMaterial
      if (material && isSeeThrough({ material }) && !isSeeThrough(object as Drawable)) count++
    }
    return count
  }

  /** True when none of the children is left to be drawn as it is. */
  function* trimInSteps(parent: Object3D, look: Look): Generator<void, boolean> {
    const { children } = parent
    const rest: Object3D[] = []
    for (const child of children) {
      const isBlock = isGroup(child) && child.visible && !isAnnotation(child)
      if (isBlock ? !(yield* trimInSteps(child, look)) : isDrawnItself(child, look)) rest.push(child)
      if (++lookedAt % objectsPerStep === 0) yield
    }
    trim(parent, rest)
    return rest.length === 0
  }

  /** Looks only at what is known to have changed since a revision; false when that is not enough. */
  function followChanges(since: number): boolean {
    // What a finger moved stands elsewhere than it was merged.
    if (followed || since < state.changesSince) return false
    const changes = state.changes.filter(({ revision }) => revision > since)
    const replaced = new Set(changes.flatMap(({ objects, isRestyle }) => (isRestyle ? [] : objects)))
    const restyled = changes.flatMap(({ objects, isRestyle }) => (isRestyle ? [objects] : []))
    const look = lookAtChanges()
    takeOut(replaced, look)
    // What is new finds its place after the others have changed theirs.
    const isEnough = opened.withPassCache(
      () => followRestyled(restyled, replaced, look) && putBack(replaced, { ...look, areStanding: false }),
    )
    if (!isEnough) return false
    if (replaced.size > 0) forgetLeft()
    for (const round of Object.values(look.rounds)) round.end()
    return true
  }

  function lookAtChanges(): ChangeLook {
    const rounds = beginRounds((set, matrices) => set.changeList(matrices))
    const seeThrough = areManySeeThrough ? rounds.objects : rounds.singles
    /** Those that changed twice may count twice. */
    let seeThroughCount = singles.group.children.length
    return {
      rounds,
      seeThrough,
      areStanding: true,
      addSeeThrough(object, isStanding) {
        seeThroughCount++
        return seeThrough.add(object, isStanding)
      },
      areFewSeeThrough: () => areManySeeThrough || seeThroughCount <= mostSingleSeeThrough,
    }
  }

  /** With all that was merged below them. */
  function takeOut(roots: ReadonlySet<Object3D>, { rounds }: ChangeLook) {
    const all = Object.values(rounds)
    const takeOutChildren = (parent: Object3D) => {
      if (parent.children.length === 0) return
      for (const round of all) round.takeBackBelow(parent)
      trimmed.delete(parent)
      partlyMerged.delete(parent)
    }
    if ([...roots].some(isDrawable)) for (const round of all) round.takeBackLeft()
    for (const root of roots) {
      if (isDrawable(root)) takeBack(root, rounds)
      // Of what is new nothing is merged yet.
      else if (trimmed.has(root)) root.traverse(takeOutChildren)
    }
    if (roots.size > 0) labels = labels.filter((label) => !isBelow(label, roots))
  }

  /** But for the replaced ones, which are put back as they are now. */
  function followRestyled(
    lists: readonly (readonly Object3D[])[],
    replaced: ReadonlySet<Object3D>,
    look: ChangeLook,
  ): boolean {
    let siblings: Object3D | null = null
    let areReplaced = false
    const isReplaced = (object: Object3D) => {
      if (object.parent !== siblings) {
        siblings = object.parent
        areReplaced = siblings !== null && isBelow(siblings, replaced)
      }
      return areReplaced
    }
    return lists.every(
      (objects, at) =>
        lists.some((later, place) => place > at && holdsInOrder(later, objects)) ||
        objects.every(
          (object) => replaced.has(object) || isReplaced(object) || isRestyleFollowed(object, look),
        ),
    )
  }

  function isRestyleFollowed(object: Object3D, look: ChangeLook): boolean {
    const { rounds, seeThrough } = look
    if (!isDrawable(object) || isAnnotation(object)) return false
    if (!isInSight(object)) {
      takeBack(object, rounds)
      return true
    }
    const own = isInvisible(object) ? null : isSeeThrough(object) ? seeThrough : rounds.objects
    for (const round of [rounds.objects, rounds.singles]) if (round !== own) round.takeBack(object)
    return isDrawnItself(object, look) === isInRest(object) && look.areFewSeeThrough()
  }

  function putBack(roots: ReadonlySet<Object3D>, look: ChangeLook): boolean {
    for (const root of roots) {
      // Whether a text shows now says nothing.
      if (!isInSight(isAnnotation(root) ? root.parent : root)) continue
      root.updateMatrixWorld()
      const isItself = isDrawnItself(root, look)
      if (isItself) joinRest(root)
      if (isItself !== isInRest(root) || !look.areFewSeeThrough()) return false
    }
    return true
  }

  /** As a curve does that was drawn just now: the others need no look for it. */
  function joinRest(object: Object3D) {
    const { parent } = object
    const rest = parent && trimmed.get(parent)
    if (rest && !rest.includes(object)) trim(parent, [...rest, object])
  }

  function takeBack(object: Drawable, rounds: ChangeLook['rounds']) {
    for (const round of Object.values(rounds)) round.takeBack(object)
  }

  function isInSight(object: Object3D | null): boolean {
    if (!object?.visible) return false
    return object === session.opened.currentModel || isInSight(object.parent)
  }

  /** What is new in the model may stand in a group that is as new, and not drawn. */
  function isInRest(object: Object3D): boolean {
    const { parent } = object
    if (!parent || object === session.opened.currentModel) return true
    const rest = trimmed.get(parent)
    return (!rest || (rest.length > 0 && rest.includes(object))) && isInRest(parent)
  }

  /** What is drawn as it is may have gone as well. */
  function forgetLeft() {
    for (const parent of partlyMerged) {
      const rest = trimmed.get(parent)?.filter((child) => child.parent === parent)
      if (rest) trim(parent, rest)
    }
  }

  function trim(parent: Object3D, rest: Object3D[]) {
    trimmed.set(parent, rest)
    if (rest.length > 0) partlyMerged.add(parent)
    else partlyMerged.delete(parent)
  }

  /** Texts are sized, turned and left out for each camera, several times a second while it moves. */
  function placeTexts() {
    const round = texts.listAll()
    for (const label of labels) {
      if (!isShown(label)) continue
      label.updateWorldMatrix(false, false)
      if (display.isKeptBySection(label, label.position)) round.add(label)
    }
    round.end()
    // Also those that a finger drags stand where they are now, and not yet for its next step.
    followed = null
  }

  /** Looking through all objects, or merging thousands anew for each step, would make the finger wait. */
  function followDraggedObjects() {
    const { draggedObjects: roots, dragPivot } = state
    if (followed?.roots === roots) {
      for (const carry of followed.carry) carry(dragPivot)
      return
    }
    const moved: Object3D[] = []
    for (const root of roots) root.traverse((object) => moved.push(object))
    const matrices = createWorldMatrices()
    followed = { roots, carry: sets.map((set) => set.follow(moved, dragPivot, matrices)) }
  }

  /** The same at once, for what is in an annotation. */
  function trimChildren(parent: Object3D, look: Look): boolean {
    const { children } = parent
    const rest = children.filter((child) => isDrawnItself(child, look))
    trim(parent, rest)
    return rest.length === 0
  }

  const isDrawnItself = (child: Object3D, look: Look) =>
    isAnnotation(child) ? !isAnnotationMerged(child, look) : child.visible && !isDrawnMerged(child, look)

  /** Whether the parts of an annotation show now says nothing: the camera may need them before the model changes again. */
  function isAnnotationMerged(object: Object3D, look: Look): boolean {
    if (isGroup(object)) return !object.visible || trimChildren(object, look)
    if (!isDrawable(object)) return false
    if (mergedLabels.traitsOf(object as Label)) {
      labels.push(object as Label)
      return true
    }
    return dataOf(object).tavikBaseVisible === false || look.rounds.objects.add(object)
  }

  function isDrawnMerged(object: Object3D, look: Look): boolean {
    if (!isDrawable(object)) return isGroup(object) && trimChildren(object, look)
    const { rounds, areStanding } = look
    if (hasEdges(object)) {
      rounds.edges.add(object, areStanding)
      if (showsAnalysis()) rounds.analysed.add(object, areStanding)
    }
    if (isInvisible(object)) return true
    return isSeeThrough(object)
      ? look.addSeeThrough(object, areStanding)
      : rounds.objects.add(object, areStanding)
  }

  /** Or did so before. */
  const showsAnalysis = () => session.display.edgeAnalysisLines.size > 0 || analysed.group.children.length > 0

  function disposeStaticBatches() {
    ahead = null
    for (const set of sets) set.dispose()
    trimmed.clear()
    partlyMerged.clear()
    labels = []
    followed = null
    mergedAt = null
    roomlessRevision = null
  }

  return {
    drawWithBatches,
    mergeAhead,
    disposeStaticBatches,
  } satisfies Module
}

/** One of them, or below one. */
function isBelow(object: Object3D, roots: ReadonlySet<Object3D>): boolean {
  return roots.has(object) || (object.parent !== null && isBelow(object.parent, roots))
}

/** As a selection does with those that were restyled to be edited. */
function holdsInOrder(all: readonly Object3D[], some: readonly Object3D[]): boolean {
  const start = some.length > 0 ? all.indexOf(some[0]!) : 0
  return start >= 0 && some.every((object, at) => object === all[start + at])
}

/** Texts and dimensions change with every move of the camera, also whether they show. */
function isAnnotation(object: Object3D): boolean {
  const { annotation, objectType } = dataOf(object)
  return Boolean(annotation) || isAnnotationType(objectType)
}

/** Text dots that are out of view don't need to leave the others. */
function isShown(label: Label): boolean {
  const { objectType, tavikBaseVisible, tavikIsCovered } = dataOf(label)
  return label.visible || (objectType === 'TextDot' && tavikBaseVisible === true && !tavikIsCovered)
}

const isGroup = ({ type }: Object3D) => type === 'Group' || type === 'Object3D'

function isDrawable(object: Object3D): object is Drawable {
  return 'geometry' in object
}

function isSeeThrough({ material }: Pick<Drawable, 'material'>): boolean {
  return !Array.isArray(material) && material.transparent
}

/** In wireframe views surfaces are there to be tapped, not to be seen. */
function isInvisible({ material, children }: Drawable): boolean {
  return children.length === 0 && (material as Material).visible === false
}
