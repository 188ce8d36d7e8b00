/*
 * Puts the whole app through numbered sessions of sixty steps each and gives back the first broken
 * rule as text, an empty string being a pass. watchModel turns the state of the model into sorted
 * lines, and tryThingsOut compares such texts from before and after a step. Along the way, undo
 * and redo have to report truly whether they changed something, edits of structure have to keep
 * the extent, and nothing unseen may be selected. At the end the index is held against a rebuilt
 * one, and then the history is run to both of its ends.
 */
import { Box3, type BufferAttribute, type Mesh, type Object3D, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openAnyModel } from '../../tests/support/any_steps.ts'
import { stubPage } from '../../tests/support/whole_app.ts'
import { finish } from '../base/interaction/steps.ts'
import { drawnVertices } from '../base/model/drawn_geometry.ts'
import { isReplaced } from '../base/model/object_data.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import { computePreciseWorldBox } from '../base/model/precise_bounds.ts'
import { findLabelSprite } from './core/label_target.ts'

/** More of them find rarer faults: ANY_EDITS=2000. */
const sessions = Number(process.env['ANY_EDITS'] ?? 15)
/**
 * A failure message starts with the number of its session: FROM=37 with ANY_EDITS=1 runs session
 * 37 alone.
 */
const firstSession = Number(process.env['FROM'] ?? 1)
const stepsOfSession = 60

/** The edits that change how the model is put together, and nothing of what one sees. */
const keepingExtent = new Set(['explode', 'join', 'group', 'dissolve', 'reverse', 'cut'])

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** What an edit can change about an object, apart from whether it is shown and locked: that changes without history, too. */
function lookOf(object: Object3D): string {
  const nodes = [object, object.parent!].map(({ userData }) => userData)
  const records = nodes.map(({ attributes, tavikObjectColorOverride: color }) => [
    attributes?.layerIndex,
    attributes?.name,
    color,
  ])
  const label = findLabelSprite(object)?.userData['tavikLabelRecipe']
  const position = (object as Mesh).geometry?.getAttribute('position') as BufferAttribute | undefined
  // The first two drawn vertices, in the object's own coordinates, tell a reversed line from the
  // same line unreversed, which its matrix would not. An object without positions gives undefined,
  // which JSON writes as null.
  const direction =
    position &&
    drawnVertices((object as Mesh).geometry)
      .slice(0, 2)
      .map((vertex) => new Vector3().fromBufferAttribute(position, vertex).toArray())
  const written = [label?.options.worldHeight ?? label?.options.pixelHeight, label?.drawColor]
  // Where and how large a text is drawn beside its line, the camera decides.
  const { matrixWorld } = object.userData['tavikPlanarLabelProxy'] ? object.parent! : object
  // Elements 12 to 14 of a matrix are its translation. A sprite is compared by these alone, other
  // objects by their axes too. Rounding to millionths hides the noise of repeated moves: 0.1234561
  // and 0.1234564 both become 123456.
  const place = matrixWorld.elements.slice(kindFlags(object).isSprite ? 12 : 0, 15)
  return JSON.stringify([
    object.id,
    place.map((value) => Math.round(value * 1e6)),
    direction,
    records,
    written,
  ])
}

function watchModel({ app, shown, rest }: Awaited<ReturnType<typeof openAnyModel>>) {
  const { session, display, layerTools, opened, planeTools, selection, edit } = app
  const present = () =>
    session.opened.renderableObjects.filter(
      (object) => selection.isAttachedToModel(object) && !isReplaced(object),
    )
  const look = () => {
    // lookOf reads matrixWorld, which may lag behind an edit until it is updated. Sorting makes
    // the text independent of the order in which the objects are listed.
    session.opened.currentModel!.updateMatrixWorld(true)
    return present().map(lookOf).sort().join('\n')
  }
  // Kept apart from look because these switches also change without history: single undo and redo
  // steps are checked against both texts, the runs through the whole history against look alone.
  const switches = () => {
    const { hiddenObjects, objectLockOverrides } = session.opened
    const objects = present().map(
      (object) => `${object.id} ${hiddenObjects.has(object)} ${objectLockOverrides.get(object)}`,
    )
    const others = [
      `deleted layers ${[...session.opened.deletedLayerIndices]}`,
      `cut ${JSON.stringify(planeTools.sectionSnapshot())}`,
    ]
    return [...objects, ...others].sort().join('\n')
  }

  /** Back to one whole, lit and unlocked model, as far as that is no matter of the undo history. */
  function showEverything() {
    layerTools.restoreAllObjects()
    layerTools.setAllLayersVisible(true)
  }
  function joinEverything() {
    // The groups are reset and the wholes restored first, so that the index and the visibility
    // pass after it work on the joined model.
    opened.surfaceGroups.reset()
    edit.restoreWholes()
    finish(opened.buildDisplayObjectIndexInSteps())
    display.runVisibilityPass()
  }
  /** What the model index says, places aside. */
  const indexed = () => {
    const { renderableObjects, objectRecords, annotationLabelRecords, logicalAnnotations } = session.opened
    return [
      ...renderableObjects.map(({ id }) => `drawn ${id}`),
      ...objectRecords.map(({ object, name, layerName, type, corpus }) =>
        ['record', object.id, name, layerName, type, corpus].join(' '),
      ),
      ...[0, 1, 2].map((layer) => `layer ${layer} ${layerTools.collectLayerObjects(layer).stats.total}`),
      ...annotationLabelRecords.map((record) => `text ${record.object.id} ${record.text}`),
      ...logicalAnnotations.map(
        ({ root, members }) => `annotation ${root.id} ${members.map(({ id }) => id)}`,
      ),
    ]
      .sort()
      .join('\n')
  }
  /** What only a look at the whole model finds. */
  function missedByIndex(): string[] {
    selection.clearSelection()
    display.restoreBaseMaterials()
    // Has to be read before the rebuild. In the result a line with "-" stood only in the index as
    // the edits left it, one with "+" turned up only by rebuilding.
    const known = indexed()
    finish(opened.buildDisplayObjectIndexInSteps())
    app.field.scheduleSearchIndexBuild()
    rest()
    return difference(known, indexed())
  }
  /** The room that everything shown takes up, texts aside. */
  const extent = () => {
    const drawn = shown().filter((object) => !opened.isAnnotationObject(object))
    // With nothing shown the box stays empty and yields infinities, which still make a text that
    // isn't empty, so the caller compares it like any other.
    const box = drawn.reduce((sum, object) => sum.union(computePreciseWorldBox(object)), new Box3())
    return [...box.min, ...box.max].map((value) => Math.round(value * 1000)).join()
  }
  // One visible piece is enough for an item to count as seen. An item without drawable objects
  // counts as unseen.
  const selectsUnseen = () =>
    selection
      .currentSelectionItems()
      .some(({ roots }) => !roots.flatMap(opened.collectDrawableObjects).some(opened.isVisibleInModel))
  return { look, switches, showEverything, joinEverything, missedByIndex, extent, selectsUnseen }
}

function difference(expected: string, given: string): string[] {
  // Lines are compared by presence, not by order or number: "a, b" against "b, c" gives "- a" and
  // "+ c", while a line that merely occurs twice goes unnoticed.
  const [one, other] = [expected.split('\n'), given.split('\n')]
  const missing = one.filter((line) => !other.includes(line)).map((line) => `- ${line}`)
  return [...missing, ...other.filter((line) => !one.includes(line)).map((line) => `+ ${line}`)]
}

/** Does edits in any order, as somebody who tries things out; the first thing that is not as it should be. */
async function tryThingsOut(start: number): Promise<string> {
  const opened = await openAnyModel(start)
  const { app, toasts, nextStep, pause, rest } = opened
  const { look, switches, showEverything, joinEverything, missedByIndex, extent, selectsUnseen } =
    watchModel(opened)
  const { edit } = app
  const asInFile = look()
  const done: string[] = []
  const fault = (what: string, lines: readonly string[] = toasts.slice(-3)) =>
    [`${start}: ${what} after ${done.join(' ')}`, ...lines].join('\n')

  for (let count = 0; count < stepsOfSession; count++) {
    const { name, run } = nextStep()
    done.push(name)
    if (name === 'undo' || name === 'redo') {
      const before = `${look()}\n${switches()}`
      // The answer is used without waiting, so a step of the history has to be finished when run
      // returns. It is checked both ways: a reported change must show, and a silent one must not.
      const isDone = run()
      const changed = difference(before, `${look()}\n${switches()}`)
      if (isDone && changed.length === 0) return fault('told of a change that was none')
      if (!isDone && changed.length > 0) return fault('changed without a word', changed)
    } else {
      // What a filter is looking for need not stand in the names of the pieces.
      const isFiltered = app.session.opened.filterTerms.length > 0
      const before = keepingExtent.has(name) && !isFiltered ? extent() : ''
      await run()
      if (before && extent() !== before) return fault('something vanished', [before, extent()])
    }
    pause()
    if (selectsUnseen()) return fault('something unseen is selected')
  }
  opened.liftFinger()
  rest()

  const missed = missedByIndex()
  if (missed.length > 0) return fault('the index does not know what changed', missed)
  showEverything()
  const redoAll = () => {
    // The condition does the work: it steps on until the history has nothing more to give.
    while (edit.runHistoryStep('redo'));
  }
  const undoAll = () => {
    while (edit.runHistoryStep('undo'));
  }
  // The session may have ended after some undos. With ten edits and three of them undone, last
  // would otherwise be the seventh state, while the redo below runs on to the tenth.
  redoAll()
  const last = look()
  undoAll()
  redoAll()
  const changed = difference(last, look())
  if (changed.length > 0) return fault('redo does not bring the last state back', changed)
  undoAll()
  // Wholes that came apart outside the history are not brought back by undo, so they are joined
  // before the comparison with the file.
  joinEverything()
  if (look() === asInFile) return ''
  return fault('undo does not bring back what is in the file', difference(asInFile, look()))
}

test.each(Array.from({ length: sessions }, (_, at) => firstSession + at))(
  'whatever was done can be undone to the last edit, and redone (%i)',
  async (start) => expect(await tryThingsOut(start)).toBe(''),
)
