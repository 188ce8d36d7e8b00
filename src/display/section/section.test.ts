/*
 * Cuts small scenes with the real section, view modes and plane tools, and reads the result from
 * the materials, the set of cut objects and the group that holds the fill of the cut. A test
 * places the plane through its handle, calls cut to set the section state and apply it, and then
 * asks about objects, points or lines. The plane starts at the origin and keeps what lies above it
 * in z; flipped keeps what lies below. Boxes of all tests share one material, so a test that
 * leaves it clipped can reach into the next.
 */
import {
  Box3,
  BoxGeometry,
  BufferGeometry,
  Group,
  Line,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  PerspectiveCamera,
  Sprite,
  SpriteMaterial,
  Vector3,
} from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSceneApp, sceneView } from '../../../tests/support/scene_app.ts'
import { readSectionSnapshot } from '../../base/view/section_snapshot.ts'
import { bindingObjectKey } from '../../mark_list/object_keys.ts'
import { createPlaneTools } from '../../plane_tools/index.ts'
import { applyPivotDelta, captureTransformSnapshot } from '../../session_edit/core/transform_snapshot.ts'
import { normalizeSectionState } from '../core/section/section_geometry.ts'
import { createViewModes } from '../view_modes.ts'
import { createSection } from './section.ts'
import { createSectionScene } from './section_scene.ts'

// On a busy machine the cut would take too long to be closed at once.
beforeEach(() => {
  // Only the performance clock is faked. It stands still, so no time seems to pass while a cut is
  // closed; timers and promises remain real.
  vi.useFakeTimers({ toFake: ['performance'] })
  // Lets code cancel a pending frame where no browser provides the function.
  vi.stubGlobal('cancelAnimationFrame', () => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * One material for every box, on purpose: cutting one object must not cut the others that wear it,
 * and restoring must leave it without planes.
 */
const paint = new MeshBasicMaterial()

/**
 * Reaches from -5 to 5 on each axis around its position, so a plane at the origin halves it. The
 * id is what selectedKeys refer to.
 */
function box(id: string): Mesh {
  const mesh = new Mesh(new BoxGeometry(10, 10, 10), paint)
  mesh.userData.attributes = { id }
  return mesh
}

/** A block placed in the model; its members have the same ids in all placements. */
function placement(id: string): Group {
  const block = new Group().add(box('member'))
  Object.assign(block.userData, { isRhinoInstance: true, instanceKey: id, attributes: { id } })
  return block
}

/**
 * The section goes into app.display before the plane tools are created, and the rest of the app is
 * answered by the least that these tools ask for. The scene's objects are passed in; the plane
 * counts as placed from the start.
 */
function sectionApp(...objects: Object3D[]) {
  const { app } = createSceneApp(...objects)
  const section = createSection(app, createViewModes(app))
  Object.assign(app.display, section)
  Object.assign(app.planeTools, createPlaneTools(app))
  app.opened.requireOpenModel = () => true
  app.opened.layerStates = () => []
  Object.assign(app.edit, { gizmoHandlePlaces: () => [] })
  Object.assign(app.navigation, {
    slideIntoFreeView: () => true,
    currentVisibleBounds: () => new Box3().setFromObject(app.session.opened.currentModel!),
  })
  Object.assign(app.measure, { bindingObjectKey, millimetersPerModelUnit: () => 1 })
  const state = app.session.display
  state.sectionPlanePlaced = true
  // Builds the state anew on each call. What an earlier cut had set is gone unless it is given
  // again: cut({}) after a slab is a plain cut of everything.
  const cut = (section: object) => {
    state.sectionPlaneState = normalizeSectionState({ enabled: true, ...section })
    app.display.applySectionClipping()
  }
  return { app, state, section, cut }
}

/**
 * Reads the material that the mesh wears at this moment, which may be another one than paint while
 * it is cut.
 */
const isCut = (mesh: Mesh) => (mesh.material as MeshBasicMaterial).clippingPlanes !== null

test('only what the section is meant for is cut, also where others wear the same material', () => {
  const [one, other] = [box('one'), box('other')]
  const { app, cut } = sectionApp(one, other)
  // Both boxes wear paint, so the planes cannot simply be put on it: the other box would be cut as
  // well.
  cut({ scope: 'selected', selectedKeys: ['one'] })
  expect([one, other].map(isCut)).toEqual([true, false])
  const below = new Vector3(0, 0, -3)
  // The point lies on the side that goes. It is gone for the box in scope, and kept for the one
  // that the section does not concern.
  expect([one, other].map((mesh) => app.display.isKeptBySection(mesh, below))).toEqual([false, true])

  // Somebody gives the object a new material while it is cut: that one stays.
  const newPaint = new MeshBasicMaterial()
  // Restoring may put back the former material only where the mesh still wears the one given to it
  // for the cut.
  one.material = newPaint
  app.display.restoreSectionMaterials()
  expect([one.material, other.material]).toEqual([newPaint, paint])

  cut({})
  expect([one, other].map(isCut)).toEqual([true, true])
  // When all who wear a material are cut, the planes go onto the material itself and no mesh needs
  // another one.
  expect(other.material).toBe(paint)
  app.display.restoreSectionMaterials()
  expect(paint.clippingPlanes).toBeNull()
})

// The upper half is kept, so its cut face looks down. From z = -50 it is in plain view, from z =
// 50 the solid box hides it, and a transparent box lets it show through.
test.each([
  ['shaded', 'below', true],
  ['shaded', 'above', false],
  ['transparent', 'above', true],
] as const)('the %s upper half of a box, seen from %s, shows its cut: %s', (displayMode, side, isShown) => {
  const { app, state, cut } = sectionApp(box('one'))
  app.session.shell.displaySettings.displayMode = displayMode
  cut({})
  const fill = state.sectionCapGroup.children[0] as Mesh
  const camera = new PerspectiveCamera().translateZ(side === 'above' ? 50 : -50)
  // Nothing is rendered here, so the camera's world matrix must be brought up to date by hand.
  camera.updateMatrixWorld()
  // Only the camera is handed over. The callback decides by it whether the fill draws anything,
  // which is seen from the draw range of its geometry.
  fill.onBeforeRender(...([null, null, camera] as unknown as Parameters<Mesh['onBeforeRender']>))
  expect(fill.geometry.drawRange.count > 0).toBe(isShown)
  app.display.restoreSectionMaterials()
})

// The camera stands at z = 50. A plane at 0 goes through the box, and flipping it opens the box
// towards the viewer. A plane at -5 only touches the bottom, and unflipped it keeps the whole box
// above it.
test.each([
  ['through the model, what lies behind it', 0, true],
  ['below the model, the model', -5, false],
])('from above a new cut keeps %s', (_case, height, isFlipped) => {
  const { app, state } = sectionApp(box('one'))
  app.session.views.activeCamera = new PerspectiveCamera().translateZ(50)
  state.sectionPlaneHandle.position.z = height
  expect(createSectionScene(app).isNewCutFlipped()).toBe(isFlipped)
})

// With everything in scope the front box, at y from -25 to -15, is cut away and the tap reaches
// the cut at y = 0. With only the rear box in scope the front one stays and is hit first.
test.each([
  ['all', 'cut'],
  ['selected', 'before'],
])('where the cut of one box is seen, a tap takes it, and else what stands before it: %s', (scope, taken) => {
  const [before, one] = [box('before'), box('cut')]
  before.position.y = -20
  before.updateMatrixWorld()
  const { app, state, cut } = sectionApp(before, one)
  // Keeps what lies behind the middle of the box, seen from the front.
  state.sectionPlaneHandle.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), new Vector3(0, 1, 0))
  cut({ scope, selectedKeys: ['cut'] })
  const finger = { clientX: sceneView.width / 2, clientY: sceneView.height / 2, pointerId: 1 }
  expect(bindingObjectKey(app.selection.pickObjectAt(finger))).toBe(taken)
  // So does a tap near a corner of the cut, of which the larger one hides more.
  before.scale.setScalar(5)
  before.updateMatrixWorld()
  finger.clientX += 5
  const snap = app.selection.evaluateSnap(finger, 'commit')
  // Where the front box is in the way there may be no candidate at all, which counts the same as
  // one that is not on the cut.
  expect(snap.candidate?.isOnCut ?? false).toBe(taken === 'cut')
  app.display.restoreSectionMaterials()
})

// The plane lies at the top face, z = 5. Keeping what is below leaves the full height and one
// closed polygon; keeping what is above leaves an empty box and no polygon.
test.each([
  ['with the box, which is closed there', 'below', [-5, 5], 1],
  ['with the box that goes', 'above', null, 0],
])('a face in the plane of the cut goes %s', (_, kept, heights, polygonCount) => {
  const one = box('one')
  // In survey coordinates, and not quite straight: in single precision the face lies on both sides of the plane.
  one.position.set(400_000, 3_000_000, 0)
  one.updateMatrixWorld()
  const { app, state, cut } = sectionApp(one)
  Object.assign(app.opened, { objectRecordOf: () => ({ box: new Box3().setFromObject(one) }) })
  state.sectionPlaneHandle.position.set(400_000, 3_000_000, 5)
  // A tilt of 1e-9 shifts the plane by about 5e-9 at the edges of the box, while single precision
  // near 3,000,000 has steps of 0.25. The section must therefore tolerate more than the exact
  // sides of the corners say.
  state.sectionPlaneHandle.quaternion.setFromUnitVectors(new Vector3(0, 0, 1), new Vector3(1e-9, 0, 1))
  cut({ flipped: kept === 'below' })
  const { display } = app
  const left = display.boxKeptBySection(one, new Box3().setFromObject(one))
  // Rounded, because the tilt and the large coordinates leave the heights slightly off 5 and -5.
  expect(left.isEmpty() ? null : [left.min.z, left.max.z].map(Math.round)).toEqual(heights)
  expect(display.isCutAway(one)).toBe(heights === null)
  expect(state.sectionCapStatus.polygonCount).toBe(polygonCount)

  const [corner, next, below] = [
    [-5, -5, 5],
    [5, -5, 5],
    [-5, -5, -5],
  ].map((place) => new Vector3(...place).add(one.position)) as [Vector3, Vector3, Vector3]
  const isKept = (to: Vector3) => display.isLineKeptBySection(one, corner, to)
  // The first two lines, one of them without length, lie in the plane and are not kept on either
  // side. Only the one that runs down into the kept half stays.
  expect([corner, next, below].map(isKept)).toEqual([false, false, kept === 'below'])
  app.display.restoreSectionMaterials()
})

test('what is drawn on a cut stays, whichever side is kept, and is cut as soon as the plane moves', () => {
  const drawn = new Line(new BufferGeometry().setFromPoints([new Vector3(), new Vector3(3, 2, 0)]))
  const { app, state, cut } = sectionApp(box('one'), drawn)
  // The refresh further down needs a renderer; a shadow map is all that it gets.
  Object.assign(app.session.shell, { renderer: { shadowMap: {} } })
  const isDrawnCut = () => state.sectionCutObjects.has(drawn)
  // The line lies exactly in the plane, so neither side may claim to remove it.
  for (const flipped of [false, true]) {
    cut({ flipped })
    expect(isDrawnCut()).toBe(false)
  }
  // The section is still flipped from the loop above and keeps what is below. At height 1 the line
  // is thus on the kept side and yet among the cut objects: being in that set means that the
  // section applies to it, not that something of it is missing. Back at 0 it leaves the set.
  for (const [height, isCutThere] of [
    [1, true],
    [0, false],
  ] as const) {
    state.sectionPlaneHandle.position.z = height
    app.display.scheduleSectionRefresh()
    expect(isDrawnCut()).toBe(isCutThere)
  }
  app.display.restoreSectionMaterials()
})

test('a text is cut away with its place, and never sliced', () => {
  const [kept, away] = [2, -2].map((height) => {
    const text = new Sprite(new SpriteMaterial())
    text.position.z = height
    // Large enough to reach across the plane from either side, so that slicing by planes would
    // show.
    text.scale.setScalar(10)
    return text
  }) as [Sprite, Sprite]
  const { app, cut } = sectionApp(kept, away)
  cut({})
  expect([kept, away].map(({ material }) => material.clippingPlanes)).toEqual([null, null])
  // Each point lies on the opposite side of the plane from its text. The answers below follow the
  // position of the text and not the point asked about.
  const [top, foot] = [new Vector3(0, 0, 4), new Vector3(0, 0, -3)]
  expect([app.display.isKeptBySection(kept, foot), app.display.isKeptBySection(away, top)]).toEqual([
    true,
    false,
  ])
})

test('the scope of the selection is the selected placement of a block, not all of them', () => {
  const [one, other] = [placement('first'), placement('second')]
  const { app, cut } = sectionApp(one, other)
  const [member, otherMember] = [one.children[0] as Mesh, other.children[0] as Mesh]
  // Both members have the same id, so the scope has to come from the block around the selected
  // one, and opening the panel is what takes it over from the selection.
  app.selection.selectObject(member)
  app.planeTools.openSectionPanel()
  expect(app.session.planeTools.sectionScope.selectedKeys).toEqual(['first'])
  cut({ scope: 'selected', ...app.session.planeTools.sectionScope })
  expect([member, otherMember].map(isCut)).toEqual([true, false])
})

test('of a block that was taken apart, the scope of the selection is the selected part, not that of every placement', () => {
  const [one, other] = [placement('first'), placement('second')]
  const { app, cut } = sectionApp(one, other)
  const [member, otherMember] = [one.children[0] as Mesh, other.children[0] as Mesh]
  // From here on a member is selected by itself and no longer as its block. Its bare id would
  // match the member of the second placement, too.
  app.opened.groups.ignoreImportedGrouping({ owner: one, key: one.uuid })
  app.selection.selectObject(member)
  app.planeTools.openSectionPanel()
  cut({ scope: 'selected', ...app.session.planeTools.sectionScope })
  expect([member, otherMember].map(isCut)).toEqual([true, false])
})

// A bare id matches the members of both placements, and one with the placement in front of it only
// that member. A key that matches nothing cuts nothing, and the user is told so.
test.each([
  ['member', [true, true], ''],
  ['second/member', [false, true], ''],
  ['a copy of that time', [false, false], '当时剖切的物件已不在模型中，未剖切'],
])('a stored cut that is limited to "%s" comes back, or it is told that it could not', (key, cut, told) => {
  const blocks = [placement('first'), placement('second')]
  const { app, state } = sectionApp(...blocks)
  const section = normalizeSectionState({ enabled: true, scope: 'selected', selectedKeys: [key] })
  // Set without being applied: the cut seen below can only come from restoring the snapshot.
  state.sectionPlaneState = section
  expect(app.planeTools.restoreSectionPlane(app.planeTools.sectionSnapshot())).toBe(told)
  expect(blocks.map((block) => isCut(block.children[0] as Mesh))).toEqual(cut)
  app.display.restoreSectionMaterials()
})

// The cut is stored for layer 4 with the id 'walls'. When that id has number 5 later, the box on 5
// is cut and the one on 4 is not; when the id is gone, nothing is cut, although a box on 4 still
// exists.
test.each([
  ['under another number', [{ index: 5, id: 'walls' }], [false, true]],
  ['no more', [], [false, false]],
])(
  'a stored cut through a layer cuts that layer, which another version of the file has %s',
  (_, layers, cut) => {
    const boxes = [box('on 4'), box('on 5')]
    const { app, state } = sectionApp(...boxes)
    app.opened.layerIndexOf = (object) => (object === boxes[0] ? 4 : 5)
    app.opened.layerStates = () => [{ index: 4, id: 'walls' }] as never
    state.sectionPlaneState = normalizeSectionState({ enabled: true, scope: 'layer', layerIndex: 4 })
    // Passes the snapshot through the reader that stored ones go through, so that the layer's id
    // has to survive it.
    const stored = readSectionSnapshot(app.planeTools.sectionSnapshot())
    app.opened.layerStates = () => layers as never
    app.planeTools.restoreSectionPlane(stored)
    expect(boxes.map(isCut)).toEqual(cut)
    app.display.restoreSectionMaterials()
  },
)

test('a slab that appears and goes again reaches the materials that are cut already', () => {
  const mesh = box('one')
  const { app, state, cut } = sectionApp(mesh)
  cut({ customDepth: true, depthMillimeters: 2 })
  // Materials hold this very array, so a second plane must be added to it and removed from it in
  // place. The slab has two planes and thus two closed faces.
  const planes = paint.clippingPlanes
  expect(planes).toHaveLength(2)
  expect(state.sectionCapStatus).toMatchObject({ state: 'ready', polygonCount: 2 })
  cut({})
  expect(paint.clippingPlanes).toBe(planes)
  expect(planes).toHaveLength(1)
  app.display.restoreSectionMaterials()
  expect(state.sectionCapGroup.children).toEqual([])
  expect(paint.clippingPlanes).toBeNull()
})

test('a plane that was dragged goes back to the middle with its frame', () => {
  const { app, state, section } = sectionApp(box('one'))
  const { sectionPlaneHandle: handle, sectionPlaneMarker: marker } = state
  const aside = new Matrix4().makeTranslation(50, 0, 0)
  // Moves the handle by 50 in x as a drag would: the change is that from the identity to the
  // shifted matrix.
  applyPivotDelta(captureTransformSnapshot([handle]), new Matrix4(), aside)
  // After a drag the marker has to be brought along by this call, whereas recentering below moves
  // it without one.
  section.updateSectionPlaneMarker()
  expect(marker.position.x).toBe(50)
  app.planeTools.recenterSectionPlane()
  expect(marker.position.x).toBe(0)
})

test('the fill goes along with the plane and with a dragged object, in the same step', () => {
  const mesh = box('one')
  const { app, state, cut } = sectionApp(mesh)
  Object.assign(app.session.shell, { renderer: { shadowMap: {} } })
  cut({})
  // The centre of all that is drawn to close the cut, measured anew on each call.
  const middleOfFill = () => new Box3().setFromObject(state.sectionCapGroup).getCenter(new Vector3())
  state.sectionPlaneHandle.position.z = 3
  app.display.scheduleSectionRefresh()
  expect(middleOfFill().z).toBeCloseTo(3, 3)
  // Only the position is set. The rebuild has to work with the new place of the mesh before any
  // frame is rendered.
  mesh.position.x = 50
  app.display.scheduleSectionCapRebuild()
  expect(middleOfFill().x).toBeCloseTo(50, 3)
})

test('the cut is closed anew only when something about it has changed', () => {
  const [one, other] = [box('one'), box('other')]
  const { app, state, cut } = sectionApp(one, other)
  cut({})
  const { sectionCaps: caps } = state
  // A new material does not change the shape of the cut, so the same caps object must still be
  // there.
  one.material = new MeshBasicMaterial()
  app.display.applySectionClipping()
  expect(state.sectionCaps).toBe(caps)
  // Turning the fill off does not discard the caps that were computed.
  cut({ capEnabled: false })
  expect([state.sectionCaps === caps, state.sectionCapGroup.children.length]).toEqual([true, 1])

  // One change for each thing that the shape depends on: a vertex, a position, visibility and the
  // side kept. They add up, and the last one alters the state object in place, so comparing
  // references would miss it.
  const changes = [
    () => one.geometry.getAttribute('position').setX(0, 7),
    () => other.position.setX(50),
    () => Object.assign(other, { visible: false }),
    () => Object.assign(state.sectionPlaneState, { flipped: true }),
  ]
  for (const change of changes) {
    const before = state.sectionCaps
    change()
    // In three.js setting this to true raises the attribute's version, while false does nothing.
    // So only the moved vertex announces itself this way, and the other changes must be noticed by
    // themselves.
    one.geometry.getAttribute('position').needsUpdate = change === changes[0]
    app.display.applySectionClipping()
    expect(state.sectionCaps).not.toBe(before)
  }
})
