import { Group, type Material, type Object3D } from 'three'
import { finish } from '../../base/interaction/steps.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { isAnnotationType } from '../../base/model/object_types.ts'
import type { App } from '../app.ts'
import type { Label } from '../core/merged/label_quads.ts'
import { mergedLabels } from '../core/merged/merged_labels.ts'
import { type Drawable, mergedObjects } from '../core/merged/merged_objects.ts'
import { createMergedSet, type MergedSet } from '../core/merged/merged_set.ts'
import type { EdgeOverlays } from '../edge_overlays.ts'

/**
 * See-through objects must be drawn from back to front. Merged ones keep that order among themselves, but not with those of
 * another material in between; where they are few, each is drawn in its turn.
 */
const mostSingleSeeThrough = 300

/** With all their parts they are looked through in some milliseconds. */
const childrenPerStep = 1000

/**
 * Draws the model in a few large pieces instead of object by object: a façade of 20,000 panels would take as many calls to
 * the graphics card for every frame. The scene stays what everybody works on. Just before a frame is drawn, merged copies
 * take the place of the objects that look alike, and afterwards the scene is as it was. Edge lines exist merged only.
 *
 * The model is looked through only when its revision has risen, and then only at what was selected, if that was all.
 *
 * To read on, in this order: in `core/merged/`, `merged_set.ts` keeps the copies in step with the objects, `merged_objects.ts`
 * says what can be merged, and `merge_geometry.ts` merges it. `edge_overlays.ts` does the same for edge lines. `view_batches.ts`
 * has a set of copies for each display mode on the screen.
 */
export function createStaticBatches(
  { session, shell, display }: App,
  { hasEdges, mergedEdges, analysedEdges }: EdgeOverlays,
) {
  const state = session.display
  const objects = createMergedSet(mergedObjects)
  /** Each by itself. */
  const singles = createMergedSet({ ...mergedObjects, capacity: 0 })
  const edges = createMergedSet(mergedEdges)
  const analysed = createMergedSet(analysedEdges)
  const texts = createMergedSet(mergedLabels)
  const modelSets = [objects, singles, edges, analysed]
  const sets = [...modelSets, texts]
  const merged = new Group().add(...sets.map(({ group }) => group))
  /** Parents of whose children only the rest is drawn as it is. */
  let trimmed: { parent: Object3D; children: Object3D[]; rest: Object3D[] }[] = []
  /** Met by the look through the model. */
  let seeThroughObjects: Drawable[] = []
  /** Of the texts that can be merged. Which of them show, the camera decides. */
  let labels: Label[] = []
  let seeThrough = singles
  let preparedModel: Object3D | null = null
  let preparedRevision = -1
  let preparedLabelStep = -1
  let followedStep = 0
  /** The dragged objects that have merged ones of their own. */
  let followed: readonly Object3D[] | null = null
  /** The merging that goes on ahead of the next frame. */
  let ahead: { merging: Generator<void, void>; model: Object3D; revision: number } | null = null

  function drawWithBatches(draw: () => void) {
    finishAhead()
    const model = session.loading.currentModel
    if (model !== preparedModel) disposeStaticBatches()
    if (!model) return draw()
    if (state.renderRevision !== preparedRevision) {
      if (preparedRevision < state.restyledSince || !restyleChanged()) finish(prepare(model))
    } else if (followedStep !== state.dragStep) followDraggedObjects()
    if (state.renderRevision !== preparedRevision || state.labelStep !== preparedLabelStep) placeTexts()
    preparedModel = model
    preparedRevision = state.renderRevision
    preparedLabelStep = state.labelStep
    followedStep = state.dragStep

    session.shell.scene.add(merged)
    for (const { parent, rest } of trimmed) parent.children = rest
    try {
      draw()
    } finally {
      for (const { parent, children } of trimmed) parent.children = children
      merged.removeFromParent()
    }
  }

  /** What the next frame needs takes long for a large model that comes anew: here it is made with pauses. */
  function* mergeAhead() {
    const model = session.loading.currentModel
    if (!model) return
    if (model !== preparedModel) disposeStaticBatches()
    const own = { merging: prepare(model), model, revision: state.renderRevision }
    ahead = own
    while (ahead === own && !own.merging.next().done) yield
    if (ahead === own) finishAhead()
  }

  function finishAhead() {
    if (!ahead) return
    finish(ahead.merging)
    preparedModel = ahead.model
    preparedRevision = ahead.revision
    preparedLabelStep = -1
    ahead = null
  }

  function* prepare(model: Object3D): Generator<void, void> {
    model.updateMatrixWorld()
    trimmed = []
    seeThroughObjects = []
    labels = []
    followed = null
    yield
    if (model.visible) yield* trimModel(model)
    seeThrough = seeThroughObjects.length > mostSingleSeeThrough ? objects : singles
    for (const object of seeThroughObjects) seeThrough.add(object)
    for (const set of modelSets) yield* set.endRoundInSteps()
  }

  function* trimModel(model: Object3D) {
    const { children } = model
    const rest: Object3D[] = []
    for (let at = 0; at < children.length; at += childrenPerStep) {
      const some = children.slice(at, at + childrenPerStep)
      shell.withPassCache(() => rest.push(...some.filter(isDrawnItself)))
      yield
    }
    if (rest.length < children.length) trimmed.push({ parent: model, children, rest })
  }

  /** Looks only at what was selected or let go; false when that is not enough. */
  function restyleChanged(): boolean {
    // What a finger moved stands elsewhere than it was merged.
    if (followed) return false
    const held = new Map<Drawable, MergedSet<Drawable>>()
    for (const [object, revision] of state.restyled) {
      if (revision <= preparedRevision) continue
      if (!isDrawable(object) || isAnnotation(object)) return false
      const set = [objects, singles].find(({ holds }) => holds(object))
      if (!set || (isSeeThrough(object) && set !== seeThrough)) return false
      held.set(object, set)
    }
    for (const set of modelSets) set.reopenRound()
    let isDone = true
    for (const [object, set] of held) {
      if (!set.add(object)) isDone = false
      if (hasEdges(object) && !edges.add(object)) edges.takeBack(object)
    }
    for (const set of modelSets) set.endRound()
    return isDone
  }

  /** Texts are sized, turned and left out for each camera, several times a second while it moves. */
  function placeTexts() {
    for (const label of labels) {
      if (!isShown(label)) continue
      label.updateWorldMatrix(false, false)
      if (display.isKeptBySection(label, label.position)) texts.add(label)
    }
    texts.endRound()
    // Also those that a finger drags stand where they are now, and not yet for its next step.
    followed = null
  }

  /** Looking through all objects, or merging thousands anew for each step, would make the finger wait. */
  function followDraggedObjects() {
    const { draggedObjects, dragPivot } = state
    if (followed === draggedObjects) {
      for (const set of sets) set.carry(dragPivot)
      return
    }
    const moved: Object3D[] = []
    for (const root of draggedObjects) root.traverse((object) => moved.push(object))
    for (const set of sets) set.follow(moved, dragPivot)
    followed = draggedObjects
  }

  /** True when none of the children is left to be drawn as it is. */
  function trimChildren(parent: Object3D): boolean {
    const { children } = parent
    const rest = children.filter(isDrawnItself)
    if (rest.length < children.length) trimmed.push({ parent, children, rest })
    return rest.length === 0
  }

  const isDrawnItself = (child: Object3D) =>
    isAnnotation(child) ? !isAnnotationMerged(child) : child.visible && !isDrawnMerged(child)

  /** Whether the parts of an annotation show now says nothing: the camera may need them before the model changes again. */
  function isAnnotationMerged(object: Object3D): boolean {
    if (isGroup(object)) return !object.visible || trimChildren(object)
    if (!isDrawable(object)) return false
    if (mergedLabels.traitsOf(object as Label)) {
      labels.push(object as Label)
      return true
    }
    return dataOf(object).tavikBaseVisible === false || objects.add(object)
  }

  function isDrawnMerged(object: Object3D): boolean {
    if (isDrawable(object)) {
      if (hasEdges(object)) {
        edges.add(object)
        analysed.add(object)
      }
      if (isInvisible(object)) return true
      if (!isSeeThrough(object)) return objects.add(object)
      if (!mergedObjects.traitsOf(object)) return false
      seeThroughObjects.push(object)
      return true
    }
    return isGroup(object) && trimChildren(object)
  }

  function disposeStaticBatches() {
    ahead = null
    for (const set of sets) set.dispose()
    trimmed = []
    seeThroughObjects = []
    labels = []
    preparedModel = null
    preparedRevision = -1
  }

  return {
    drawWithBatches,
    mergeAhead,
    disposeStaticBatches,
  }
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

function isSeeThrough({ material }: Drawable): boolean {
  return !Array.isArray(material) && material.transparent
}

/** In wireframe views surfaces are there to be tapped, not to be seen. */
function isInvisible({ material, children }: Drawable): boolean {
  return children.length === 0 && (material as Material).visible === false
}
