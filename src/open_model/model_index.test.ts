/*
 * Checks how the objects of an open model are indexed and searched, and how their visibility is
 * worked out. Before each test a fresh app gets an empty model with four layers. Small builders
 * make meshes, blocks and texts; index() puts them into the model and then builds the index and
 * the layer tree, so objects have to be complete by then. shownAfter() changes the session,
 * applies the visibility and hands back a question to ask about single objects.
 */
import {
  BoxGeometry,
  BufferGeometry,
  Group,
  LineSegments,
  Mesh,
  type Object3D,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { beforeEach, describe, expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { finish } from '../base/interaction/steps.ts'
import { createLayerTools } from '../layer_tools/index.ts'
import { createOpenModel } from './index.ts'
import { createSessionRemoved } from './session_removed.ts'

/**
 * Both are made anew before each test, so overrides, filters and hidden objects of one test do not
 * reach the next.
 */
let app: App
let model: Group

beforeEach(() => {
  app = createRecordingApp().app
  Object.assign(app.display, { bindModelEdgeTaskOwner: () => ({ ownerGeneration: 7 }) })
  Object.assign(app.opened, createSessionRemoved(app))
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.layerTools, createLayerTools(app))
  // Has to come after createLayerTools, whose assignment would otherwise replace a stub of the
  // same name.
  Object.assign(app.layerTools, { renderLayerPanel: () => {} })
  model = new Group()
  // The position in this list is the layer index used throughout: 0 site, 1 steel, 2 blocks, 3
  // glass. Steel lies below site by its path, so switching off 0 also hides 1. Glass is switched
  // off by the file itself.
  model.userData['layers'] = [
    { name: 'site', fullPath: 'site' },
    { name: 'steel', fullPath: 'site::steel' },
    { name: 'blocks', fullPath: 'blocks' },
    { name: 'glass', fullPath: 'glass', visible: false },
  ]
  app.session.opened.currentModel = model
})

/**
 * The metadata is spread last, so it can replace the object type, as the test of curves does.
 * Without a layerIndex in the attributes the object names no layer of its own.
 */
function panel(attributes: Record<string, unknown> = {}, metadata: Record<string, unknown> = {}) {
  const mesh = new Mesh(new BoxGeometry(1, 1, 1))
  mesh.userData = { objectType: 'Brep', attributes, ...metadata }
  return mesh
}

function block(attributes: Record<string, unknown>, ...members: Object3D[]) {
  const instance = new Group()
  instance.userData = { objectType: 'InstanceReference', isRhinoInstance: true, attributes }
  // add() returns the group it was called on, so the caller gets the block with its members
  // inside.
  return instance.add(...members)
}

/**
 * The annotation data lies on the group, while the thing drawn is its sprite child; that is why
 * tests of visibility ask about children[0]. Every text made here is on layer 0.
 */
function text(shown: string, mode: 'screen' | 'world' = 'screen') {
  const owner = new Group()
  owner.userData = { objectType: 'Text', annotation: { text: shown }, attributes: { layerIndex: 0 } }
  // With size attenuation a label shrinks with distance like the model around it; without it, it
  // keeps its size on the screen.
  const label = new Sprite(new SpriteMaterial({ sizeAttenuation: mode === 'world' }))
  label.userData = { objectType: 'Text', tavikLabelMode: mode }
  return owner.add(label)
}

function index(...objects: Object3D[]) {
  model.add(...objects)
  // The build is split into steps; finish() runs them through at once, so the records can be read
  // right after.
  finish(app.opened.buildDisplayObjectIndexInSteps())
  // Without a layer tree a layer counts as visible whatever the overrides say, so the tests of
  // hidden layers depend on this call.
  app.opened.rebuildLayerTreeFromModel()
}

/**
 * Changes to the session stay, so several calls in one test build on each other. The returned
 * function looks at the objects when it is called, so one kept from an earlier call also answers
 * for later changes.
 */
function shownAfter(change: (session: App['session']) => void = () => {}) {
  change(app.session)
  app.opened.applyObjectVisibility()
  return (object: Object3D) => app.opened.isVisibleInModel(object)
}

test('an object is found by name, layer, keys and values, but not by identifiers or flags', () => {
  const id = '3f2504e0-4f89-11d3-9a0c-0305e82c3301'
  const named = panel({
    id,
    name: ' 幕墙 A-101 ',
    layerIndex: 1,
    userStrings: [['Floor', 'L3']],
    count: 12,
    locked: true,
    a: { b: { c: { d: { e: 'too deep' } } } },
  })
  // Index 9 is past the four layers, so the layer name is made from the number counted from one,
  // 图层 10. With no name, the corpus begins with the blank that follows the empty place.
  const unnamed = panel({ layerIndex: 9 }, { brepFaceCount: 3 })
  index(named, unnamed)
  const [first, second] = app.session.opened.objectRecords
  expect(first).toMatchObject({ name: '幕墙 A-101', layerName: 'site::steel', type: 'Brep' })
  // The corpus is in lower case and puts a key beside its value: Floor and L3 become 'floor l3'.
  // The number 12 counts, while the id, the boolean and the deeply nested value stay out.
  for (const word of ['幕墙 a-101', 'site::steel', 'floor l3', '12']) expect(first!.corpus).toContain(word)
  for (const word of ['3f2504e0', 'true', 'too deep']) expect(first!.corpus).not.toContain(word)
  expect(second).toMatchObject({ name: '多重曲面（Brep · 3 面）', layerName: '图层 10' })
  expect(second!.corpus.startsWith(' 图层 10')).toBe(true)
  expect(app.opened.objectRecordOf(named)).toBe(first)
})

test('records are found by any piece of their corpus, without putting it together', () => {
  // One part for each of the layers 0 to 2, the middle one without a name. The units repeat them
  // so that the same text occurs in several records, and DY-1 is also the beginning of DY-12.
  const parts = ['Frame', '', 'Glass'].map((name, layerIndex) => ({ name, layerIndex }))
  const unit = (name: string) => block({ name, layerIndex: 2 }, ...parts.map((part) => panel(part)))
  const inner = block({ name: 'Rail 7', layerIndex: 1 }, panel(parts[0]))
  const named = panel(parts[1])
  named.name = 'Pane'
  index(unit('DY-1'), unit('DY-12'), block({ name: 'DY-2' }, inner, panel(parts[2])), panel(parts[0]), named)
  const { objectRecords } = app.session.opened
  // Set before the corpora are read below, so the expected and the found records rest on the same
  // state.
  objectRecords[4]!.componentText = 'lb-7|3f'
  const corpora = objectRecords.map(({ corpus }) => corpus)
  const middle = (corpus: string, at: number) => corpus.slice(at, at + 9).trim()
  // Cuts up to nine characters from each starting position, so that pieces also run across the
  // seams between joined fields, where a search in the single parts could miss them.
  const pieces = corpora.flatMap((corpus) => Array.from(corpus, (_, at) => middle(corpus, at)))
  for (const text of new Set([...pieces, ...corpora, 'dy-1', 'pane', 'lb-7', 'lb-7 dy', 'roof'])) {
    const found = app.opened.recordsWithText(text).map((record) => objectRecords.indexOf(record))
    // A plain includes() over the whole corpora gives the expected records, in index order. A text
    // found in none of them has to give an empty list.
    expect(found, text).toEqual([...corpora.keys()].filter((at) => corpora[at]!.includes(text)))
  }
})

test('the text of a leader counts where it is drawn, beside its point', () => {
  const leader = text('R 0.24', 'world')
  leader.userData['annotation'].textDirection = [-1, 0, 0]
  const flatText = new Mesh(new BoxGeometry(2, 1, 0))
  flatText.userData = { tavikLabelSource: leader.children[0] }
  leader.add(flatText)
  index(leader)
  const { min, max } = app.session.opened.logicalAnnotations[0]!.bounds
  // The box is 2 wide and by itself spans x from -1 to 1. The lower bound of -2 lies half a width
  // further along the text direction, and the upper bound is still the edge of the box.
  expect([min.x, max.x]).toEqual([-2, 1])
})

test('an annotation is one thing with its lines and labels, and no search record', () => {
  const dimension = text(' 1200 ', 'world')
  dimension.userData['objectType'] = 'DimLinear'
  dimension.userData['annotation'].diagnostics = { repairedDetachedAnchor: 1 }
  // From the origin to (3, 4, 0) the diagonal is 5, which is the span expected below; the world
  // label at the origin adds nothing to it.
  const lines = new LineSegments(new BufferGeometry().setFromPoints([new Vector3(), new Vector3(3, 4, 0)]))
  dimension.add(lines)
  const dot = text('A')
  dot.position.set(5, 0, 0)
  index(dimension, dot, panel())
  const { logicalAnnotations, annotationLabelRecords, objectRecords } = app.session.opened
  expect(objectRecords).toHaveLength(1)
  expect(annotationLabelRecords.map((record) => record.text)).toEqual(['1200', 'A'])
  expect(logicalAnnotations[0]).toMatchObject({ root: dimension, worldSpan: 5, hasScreenSpaceLabel: false })
  // The sprite and the lines are the two members; the group that holds them is the root.
  expect(logicalAnnotations[0]!.members).toHaveLength(2)
  expect(logicalAnnotations[1]).toMatchObject({ root: dot, worldSpan: 0, hasScreenSpaceLabel: true })
  expect(logicalAnnotations[1]!.anchor.x).toBe(5)
  // The dot is a Text, so one dimension is counted. Its repaired anchor is reported without
  // setting detected.
  expect(app.opened.recordAnnotationLineQuarantine()).toMatchObject({
    dimensionCount: 1,
    individuallyRepaired: 1,
    detected: false,
  })
})

test('what was moved is known where it stands now, a text inside it as well', () => {
  const [title, member] = [text('A', 'world'), panel()]
  const instance = block({}, title, member)
  index(instance)
  const { logicalAnnotations, annotationLabelRecords } = app.session.opened
  instance.position.x = 9000
  instance.scale.setScalar(3)
  // Nothing here updates the world matrices, so the refresh itself has to take in the new position
  // and scale, also for what lies inside the block.
  app.opened.refreshIndexedPlaces([instance])
  expect(app.opened.objectRecordOf(member)?.center.x).toBe(9000)
  expect(logicalAnnotations[0]!.anchor.x).toBe(9000)
  expect(annotationLabelRecords[0]!.position.x).toBe(9000)
  // Three times the diagonal of a unit cube, about 5.196: the span follows the scale as well as
  // the place.
  expect(logicalAnnotations[0]!.worldSpan).toBeCloseTo(Math.hypot(3, 3, 3))
})

test('the file’s own hidden objects are noticed, also inside a block', () => {
  index(panel(), block({}, panel({ mode: { name: 'ObjectMode_Hidden', value: 1 } })))
  expect(app.session.opened.modelHasHiddenObjects).toBe(true)
  // Building the index without a model has to clear what the last model left behind, the flag as
  // well as the list of objects.
  app.session.opened.currentModel = null
  finish(app.opened.buildDisplayObjectIndexInSteps())
  expect(app.session.opened.modelHasHiddenObjects).toBe(false)
  expect(app.session.opened.renderableObjects).toEqual([])
})

test('an object that is hidden while the index is rebuilt comes back', () => {
  const bare = panel()
  index(bare)
  shownAfter(({ opened }) => opened.hiddenObjects.add(bare))
  // The object is invisible at this moment because of the user. If the rebuild took that for the
  // file's own wish, clearing the hidden set would not bring it back.
  finish(app.opened.buildDisplayObjectIndexInSteps())
  expect(shownAfter(({ opened }) => opened.hiddenObjects.clear())(bare)).toBe(true)
})

describe('what is drawn', () => {
  const steel = () => panel({ layerIndex: 1, name: 'beam L3' })

  // Each row gives the title, the expected answer and the change made to the session. The beam
  // lies on layer 1 below layer 0: an override on 0 hides it, yet isolating 0 alone does not take
  // it in.
  test.each<[string, boolean, (session: App['session'], object: Object3D) => void]>([
    ['everything at first', true, () => {}],
    ['not below a hidden layer', false, ({ opened }) => opened.layerVisibilityOverrides.set(0, false)],
    ['not outside an isolation', false, ({ opened }) => Object.assign(opened, { isolationMode: 'hide' })],
    [
      'inside an isolation',
      true,
      ({ opened }, object) => {
        opened.isolationMode = 'hide'
        opened.isolatedObjects.add(object)
      },
    ],
    [
      'also when the others are ghosted',
      true,
      ({ opened }) => Object.assign(opened, { isolationMode: 'ghost' }),
    ],
    ['not when hidden by the user', false, ({ opened }, object) => opened.hiddenObjects.add(object)],
    ['not when deleted', false, ({ opened }, object) => opened.deletedObjects.add(object)],
    ['not when its layer is deleted', false, ({ opened }) => opened.deletedLayerIndices.add(1)],
    [
      'not when taken apart',
      false,
      (_, object) => Object.assign(object.userData, { tavikSessionBrepExploded: true }),
    ],
    [
      'not outside the isolated layers',
      false,
      ({ opened }) => Object.assign(opened, { isolatedLayerIndices: new Set([0]) }),
    ],
  ])('%s', (_, expected, change) => {
    const object = steel()
    index(object)
    expect(shownAfter((session) => change(session, object))(object)).toBe(expected)
    // The base flag has to agree with the answer, because it later tells a label that the camera
    // left out from one that is really hidden.
    expect(object.userData['tavikBaseVisible']).toBe(expected)
  })

  test('a member of a block needs its own layer and the block’s', () => {
    const member = steel()
    const instance = block({ layerIndex: 2 }, member)
    index(instance)
    expect(shownAfter()(member)).toBe(true)
    expect(shownAfter(({ opened }) => opened.layerVisibilityOverrides.set(2, false))(member)).toBe(false)
    expect(instance.visible).toBe(false)
    // Layer 2 is switched on again, since the override from the call before is still set. Now the
    // block shows while its member on layer 1 does not.
    shownAfter(({ opened }) => opened.layerVisibilityOverrides.set(2, true).set(1, false))
    expect(instance.visible).toBe(true)
    expect(member.visible).toBe(false)
  })

  test('a block on an isolated layer is seen whole; the layers in it stay off for all else, and as the file has them', () => {
    const [member, loose, glass] = [steel(), steel(), panel({ layerIndex: 3 })]
    index(block({ layerIndex: 2 }, member, glass), loose)
    const shown = shownAfter(({ opened }) => {
      Object.assign(opened, { isolatedLayerIndices: new Set([2]) })
      opened.layerVisibilityOverrides.set(0, false).set(1, false).set(3, false)
    })
    // The member is on layer 1, which is off, but its block on the isolated layer 2 brings it in.
    // The loose beam has no such block, and the glass stays out because the file hides its layer.
    expect([member, loose, glass].map(shown)).toEqual([true, false, false])
    // Switched on below a layer that stays off.
    shownAfter(({ opened }) => {
      Object.assign(opened, { isolatedLayerIndices: new Set([1, 2]) })
      opened.layerVisibilityOverrides.set(1, true)
    })
    // Layer 1 is now on and isolated, yet the loose beam stays hidden: its parent layer 0 is still
    // off from the first change.
    expect([member, loose, glass].map(shown)).toEqual([true, false, false])
  })

  test('a layer inside of blocks is seen alone', () => {
    const [member, other] = [steel(), panel({ layerIndex: 0 })]
    index(block({ layerIndex: 2 }, member, other))
    const shown = shownAfter(({ opened }) => {
      Object.assign(opened, { isolatedLayerIndices: new Set([1]) })
      // The block's own layer is off, and still the member on the isolated layer 1 has to be seen,
      // without its neighbour on layer 0.
      opened.layerVisibilityOverrides.set(2, false)
    })
    expect([member, other].map(shown)).toEqual([true, false])
  })

  test('“show all” shows what the file hides, but no hidden layer', () => {
    const hidden = panel({ visible: false })
    const onHiddenLayer = panel({ visible: false, layerIndex: 3 })
    index(hidden, onHiddenLayer)
    expect(shownAfter()(hidden)).toBe(false)
    // The override lifts the object's own visible: false, but not the one that layer 3 has in the
    // file.
    const shown = shownAfter(({ opened }) => Object.assign(opened, { showAllOverride: true }))
    expect([hidden, onHiddenLayer].map(shown)).toEqual([true, false])
  })

  test('a text that was loaded on a hidden layer comes with its layer', () => {
    const note = text('note')
    // The text starts out invisible, as if loaded that way. This must not be read as hidden by the
    // file, or it would stay away when its layer is switched on.
    note.visible = false
    index(note)
    shownAfter(({ opened }) => opened.layerVisibilityOverrides.set(0, false))
    const isShown = () => app.opened.isVisibleInModel(note.children[0]!)
    expect(isShown()).toBe(false)
    shownAfter(({ opened }) => opened.layerVisibilityOverrides.set(0, true))
    expect(isShown()).toBe(true)
  })

  test('a filter keeps objects with every word, and all annotations but the numbers of the others', () => {
    const beam = steel()
    const other = panel({ name: 'glass L3' })
    const [note, numberOfBeam, numberOfOther] = [text('note'), text('L3-1'), text('L3-2')]
    index(beam, other, note, numberOfBeam, numberOfOther)
    const { componentByLabel } = app.session.opened
    // Ties a number to the objects it stands for; the cast allows an entry that has nothing but
    // these objects.
    componentByLabel.set(numberOfBeam, { objects: [beam] } as never)
    componentByLabel.set(numberOfOther, { objects: [other] } as never)
    // The empty word is passed over. 'beam L3' has both others, 'glass L3' lacks beam, so the
    // number tied to it goes too, while the note belongs to no object and stays.
    app.opened.filterBy(['l3', '', 'beam'])
    const isShown = shownAfter()
    expect([beam, other].map(isShown)).toEqual([true, false])
    const texts = [note, numberOfBeam, numberOfOther].map(({ children }) => children[0]!)
    expect(texts.map(isShown)).toEqual([true, true, false])
  })

  test('the filter of the second floor leaves out the twelfth', () => {
    const panels = ['2F', '12F', '12F/2F', 'F2', 'F21'].map((name) => panel({ name }))
    index(...panels)
    const shownWith = (floor: string) => {
      app.opened.filterBy([floor, '', ''])
      return panels.filter(shownAfter()).map(({ userData }) => userData['attributes'].name)
    }
    // A further digit beside the word spoils the match: 12F has a 1 before 2f, and F21 has a 1
    // after f2. '12F/2F' is kept for its second part.
    expect(shownWith('2f')).toEqual(['2F', '12F/2F'])
    expect(shownWith('f2')).toEqual(['F2'])
  })

  test('annotations and curves have switches of their own', () => {
    const curve = panel({}, { objectType: 'Curve' })
    const note = text('note')
    index(curve, note)
    const shown = shownAfter(({ shell }) => {
      shell.displaySettings.annotationsEnabled = false
      shell.displaySettings.curveObjectsEnabled = false
    })
    expect([curve, note.children[0]!].map(shown)).toEqual([false, false])
  })
})

test('an annotation shows its own text, its parts show it too, anything else its name', () => {
  const note = text(' 标高 ')
  const named = panel()
  named.name = ' beam '
  index(note, named)
  // The label has neither text nor name and finds the text on the group above it. The functions
  // are passed to map() detached from app.opened, so they must work without this.
  expect([note, note.children[0]!, named].map(app.opened.findAnnotationText)).toEqual([
    '标高',
    '标高',
    'beam',
  ])
  expect([note, note.children[0]!, named].map(app.opened.describeRenderKind)).toEqual([
    '标注线与屏幕文字渲染',
    '屏幕文字渲染',
    '手机端三角渲染（原始类型不变）',
  ])
})

test('overlays are left out of what an object draws', () => {
  const mesh = panel()
  const overlay = panel({}, { tavikEdgeOverlay: true })
  const below = panel()
  // The overlay stands between the mesh and the panel: leaving it out must not cut off what hangs
  // below it.
  mesh.add(overlay.add(below))
  index(mesh)
  expect(app.opened.collectDrawableObjects(mesh)).toEqual([mesh, below])
  expect(app.opened.collectDrawableObjects(null)).toEqual([])
})
