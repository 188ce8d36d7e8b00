/*
 * Checks how annotations are shown as the viewer moves: whether a text lies in its plane or faces
 * the viewer, how large it is, which text dots give way to others, and what colours it takes. A
 * test puts objects into a fresh model, calls `look` to place the camera and update the display,
 * then reads visibility, scale, position or colour from the objects themselves. Settings and
 * selection are changed directly in the session between two looks. Nothing is rendered, so
 * matrices that a renderer would refresh are updated by hand. Several tests depend on the order of
 * their looks, because the display remembers what it showed before.
 */
import {
  Color,
  Group,
  type LineSegments,
  Mesh,
  type MeshBasicMaterial,
  type OrthographicCamera,
  type PerspectiveCamera,
  type Sprite,
  Vector3,
} from 'three'
import { beforeEach, expect, test } from 'vitest'
import { attributesOf, recordOf } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { labelSurface } from '../../tests/support/label_surface.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { finish } from '../base/interaction/steps.ts'
import type { AnnotationLine, AnnotationRecord, PointTuple } from '../base/model/decoded_objects.ts'
import { dataOf } from '../base/model/object_data.ts'
import { pixelsPerWorldUnit } from '../base/view/camera_math.ts'
import { hexToRgb } from '../base/view/colors.ts'
import { contrastBetween } from '../base/view/contrast.ts'
import { createDisplayIndex } from '../open_model/display_index.ts'
import { LabelMaker } from '../open_model/labels/label_sprites.ts'
import { createObjectLookups } from '../open_model/object_lookups.ts'
import { buildAnnotation, buildTextDot } from '../opening/loader/annotation_objects.ts'
import { createDisplay } from './index.ts'

const VIEW_HEIGHT = 800

let app: App
let model: Group
let camera: PerspectiveCamera
/**
 * Shared by the whole file, unlike the app, the model and the camera, which are renewed before
 * each test.
 */
const labels = new LabelMaker(labelSurface)

beforeEach(() => {
  const ui = Object.assign(createFakeUi(), { canvas: { clientWidth: 400, clientHeight: VIEW_HEIGHT } })
  app = { ...createRecordingApp().app, ui }
  const lookups = createObjectLookups(app)
  Object.assign(app.opened, lookups, createDisplayIndex(app, lookups))
  // In place while `createDisplay` runs; a function of the same name in its result replaces it.
  // The stub for the edge task owner comes last in its call and therefore wins over the real one.
  Object.assign(app.display, { selectedAnnotationRoots: () => new Set() })
  Object.assign(app.display, createDisplay(app), { bindModelEdgeTaskOwner: () => ({ ownerGeneration: 1 }) })
  camera = app.session.views.activeCamera as PerspectiveCamera
  // Null, for a point that the camera can't show, becomes 0 pixels. The height falls back to that
  // of the fake canvas.
  app.views.mainPixelsPerWorldUnit = (distance, height = VIEW_HEIGHT) =>
    pixelsPerWorldUnit(camera, height, distance) ?? 0
  model = new Group()
  app.session.opened.currentModel = model
})

/** Model units are millimetres; the text of a dimension from 0 to 5000 is 100 high. */
function add(kind: string, more: Partial<AnnotationRecord> = {}) {
  // `more` is spread last and replaces whole fields: a test that passes a `style` must give all of
  // it, since nothing is merged with the one here.
  const annotation = {
    kind,
    text: '5000',
    plane: { origin: [0, 0, 0], xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1] },
    textPoint: [2500, 0, 0],
    textDirection: null,
    displayLines: [{ from: [0, 0, 0], to: [5000, 0, 0] }],
    style: {
      textHeight: 100,
      textGap: 20,
      dimensionScale: 1,
      textLayout: {
        location: 0,
        orientation: 0,
        angleStyle: 1,
        verticalAlignment: 3,
        horizontalAlignment: 0,
      },
    },
    ...more,
  } as AnnotationRecord
  const group = buildAnnotation(recordOf('Annotation', annotation, attributesOf(kind)) as never, labels)
  Object.assign(dataOf(group), { attributes: attributesOf(kind) })
  model.add(group)
  return group
}

/** Looks at the middle of the dimension; shows the parts as they are drawn then. */
function look(from: [number, number, number], up: [number, number, number] = [0, 1, 0]) {
  // The labels are indexed at the first look, and not again while there are records. Objects must
  // therefore be added before it, or the list emptied by the test.
  if (app.session.opened.annotationLabelRecords.length === 0) {
    app.display.buildPlanarLabelProxies()
    finish(app.opened.buildDisplayObjectIndexInSteps())
  }
  // Before `lookAt`, which reads `up` to turn the camera.
  camera.up.set(...up)
  camera.position.set(...from)
  camera.lookAt(2500, 0, 0)
  camera.updateMatrixWorld()
  app.display.updateAnnotationDisplay()
}

/**
 * There as soon as the object is built, so a test may change its recipe before the first look.
 */
const spriteOf = (group: Group) => group.children.find((part) => 'isSprite' in part) as Sprite
/**
 * To be asked for after `buildPlanarLabelProxies`, which `look` calls when needed. The lines of a
 * dimension are no `Mesh` and are passed over.
 */
const planeOf = (group: Group) => group.children.find((part) => part instanceof Mesh) as Mesh
/**
 * Names what is visible; both would give two names and neither an empty string, so comparing with
 * one name also proves that the other label is hidden.
 */
const shown = (group: Group) =>
  [spriteOf(group).visible && 'facing the viewer', planeOf(group).visible && 'in its plane']
    .filter(Boolean)
    .join()

test('texts lie in their plane; that of a dimension turns to a viewer who looks along the plane', () => {
  const [text, dimension] = [add('Text'), add('DimLinear')]
  look([2500, 0, 9000])
  expect([text, dimension].map(shown)).toEqual(['in its plane', 'in its plane'])
  // 50 above the plane and 1500 to the side, the view meets the plane at about 2 degrees: letters
  // lying in it could hardly be read.
  look([2500, -1500, 50])
  expect([text, dimension].map(shown)).toEqual(['in its plane', 'facing the viewer'])
  app.session.shell.displaySettings.annotationFacingMode = 'camera'
  look([2500, 0, 9000])
  expect([text, dimension].map(shown)).toEqual(['facing the viewer', 'facing the viewer'])
  // Changing from one label to the other must not change the height of the text.
  expect(spriteOf(dimension).scale.y).toBe(planeOf(dimension).scale.y)
})

// The letters are 100 high and the gap is 20, so the middle of the text is 100 / 2 + 20 = 70 from
// the line. The sign follows what is up for the viewer: with the camera upside down, 70 becomes
// -70.
test.each([
  ['from above', [2500, 0, 2000], [0, 1, 0], 70],
  ['upside down', [2500, 0, 2000], [0, -1, 0], -70],
  ['from below', [2500, 0, -2000], [0, 1, 0], 70],
] as const)('the text of a dimension stands above its line, seen %s', (_, from, up, y) => {
  const dimension = add('DimLinear')
  look([...from], [...up])
  expect(planeOf(dimension).position.toArray()).toEqual([2500, y, 0])
})

test('far away the letters of a dimension grow to 10 pixels, or not at all where the dimension is too short for them', () => {
  const dimension = add('DimLinear')
  // Height of the letters in pixels. The label is higher than its letters, so its world height is
  // divided by the share that the recipe records. The camera looks straight down at z = 0, which
  // makes its own z the distance.
  const letters = () => {
    const height = planeOf(dimension).getWorldScale(new Vector3()).y
    const share = dataOf(spriteOf(dimension)).tavikLabelRecipe!.options.displayHeightScale!
    return (height / share) * app.views.mainPixelsPerWorldUnit(camera.position.z)
  }
  look([2500, 0, 2000])
  // Near by, the text keeps the size that the file gives it.
  expect(planeOf(dimension).scale.y).toBeCloseTo(dataOf(planeOf(dimension)).tavikBaseLabelScale![1])
  look([2500, 0, 60000])
  expect(letters()).toBeCloseTo(10)
  // In a picture with five times the pixels, the same letters are as high in its own.
  app.display.updateAnnotationDisplay(5)
  expect(5 * letters()).toBeCloseTo(10)
  app.display.updateAnnotationDisplay()
  expect(letters()).toBeCloseTo(10)
  // Locking an object somewhere draws all highlights anew, and no label.
  app.display.applyHighlightMaterials()
  expect(letters()).toBeCloseTo(10)
  look([2500, 0, 150000])
  // Without growth the letters have less than 2 pixels at 60000, as the last lines show, hence
  // less than 2 * 60000 / 150000 = 0.8 here. They may gain a little, but must not reach 10.
  expect(letters()).toBeLessThan(2.6)
  app.session.shell.displaySettings.annotationDisplayOptimizationMode = 'rhino'
  look([2500, 0, 60000])
  expect(letters()).toBeLessThan(2)
})

test('the text of a dimension grows as high as the strip between its line and what it measures, and no higher', () => {
  // Two side lines, 400 long, run from the height of the text point to what is measured. That
  // leaves a strip of 400 for letters that are 100 high.
  const displayLines = [0, 5000].map((x): AnnotationLine => ({ from: [x, 0, 0], to: [x, -400, 0] }))
  const dimension = add('DimLinear', { displayLines })
  // Factor on the file's own text size. Each call moves the camera and leaves its state to the
  // next, so the order of the distances matters.
  const growthFrom = (distance: number) => {
    look([2500, 0, distance])
    return planeOf(dimension).scale.y / dataOf(planeOf(dimension)).tavikBaseLabelScale![1]
  }
  // Not yet again from where it was still read on the way out: it must not come and go.
  const distances = [20_000, 36_000, 40_000, 36_000, 20_000]
  // The same 36000 gives two answers: the text is still enlarged on the way out, but after it was
  // given up at 40000 it returns only further in, here by 20000.
  expect(distances.map((distance) => growthFrom(distance) > 1.5)).toEqual([true, true, false, false, true])
})

test('the text of a dimension that is moved grows no further', () => {
  const dimension = add('DimLinear')
  look([2500, 0, 150000])
  const [annotation] = app.session.opened.logicalAnnotations
  // Kept apart from the record, which the refresh may change in place; comparing the record with
  // itself would prove nothing. If the enlarged text entered the span, each move would make room
  // for a larger one.
  const { worldSpan } = annotation!
  app.opened.refreshIndexedPlaces([dimension])
  expect(annotation!.worldSpan).toBe(worldSpan)
})

test('a selected dimension keeps the size of its text when the highlights are drawn anew', () => {
  const dimension = add('DimLinear')
  app.session.shell.displaySettings.annotationFacingMode = 'camera'
  app.session.opened.selectedMembers = new Set(dimension.children)
  app.session.opened.primarySelectedObject = dimension
  const label = spriteOf(dimension)
  // Built here and not by `look`, so that the highlights are applied once before the camera is
  // placed and once after.
  app.display.buildPlanarLabelProxies()
  finish(app.opened.buildDisplayObjectIndexInSteps())
  app.display.applyHighlightMaterials()
  look([2500, 0, 2000])
  const height = label.scale.y
  app.display.applyHighlightMaterials()
  // Height and attenuation are checked together, since the same scale means another size on the
  // screen once a sprite stops shrinking with distance.
  expect([label.scale.y, label.material.sizeAttenuation]).toEqual([height, true])
})

test('without model-space scaling a dimension has the lines and the text size of scale 1', () => {
  // Text height 10 times scale 10 gives letters of 100 units, and 10 without the scaling. The line
  // likewise ends at 5000 or at 500.
  const style = {
    textHeight: 10,
    textGap: 2,
    dimensionScale: 10,
    textLayout: null,
  } as AnnotationRecord['style']
  const unscaledDisplayLines: AnnotationRecord['displayLines'] = [{ from: [0, 0, 0], to: [500, 0, 0] }]
  const dimension = add('DimLinear', { style, unscaledDisplayLines })
  const lines = dimension.children[0] as LineSegments
  look([2500, 0, 500])
  const scaled = planeOf(dimension).scale.y
  expect(lines.geometry.getAttribute('position').getX(1)).toBe(5000)
  app.session.shell.displaySettings.annotationModelSpaceScalingEnabled = false
  // The same camera again, so that the setting alone accounts for the difference.
  look([2500, 0, 500])
  expect(lines.geometry.getAttribute('position').getX(1)).toBe(500)
  expect(planeOf(dimension).scale.y).toBeCloseTo(scaled / 10)
})

test('the text of a leader begins where its line ends', () => {
  const leader = add('Leader', { textDirection: [-1, 0, 0] })
  look([2500, 0, 2000])
  const { position, scale } = planeOf(leader)
  // The text runs to the left, and `position` is its middle: half a width further right is the
  // edge that must meet the text point.
  expect(position.x + scale.x / 2).toBeCloseTo(2500)
})

test('a selected text dot keeps its size, and its place over the others, when the highlights are drawn anew', () => {
  const label = addDot()
  app.session.opened.selectedMembers = new Set([label])
  look([2500, 0, 2000])
  const height = label.scale.y
  app.display.applyHighlightMaterials()
  expect([label.scale.y, label.renderOrder]).toEqual([height, 1200])
})

test('every part of a selected text or dimension shows that it is selected, also beside other objects', () => {
  const panel = new Mesh()
  model.add(panel)
  const owners = [add('DimLinear'), add('Text'), addDot()]
  app.display.buildPlanarLabelProxies()
  finish(app.opened.buildDisplayObjectIndexInSteps())
  // Gives the objects their unselected materials, whose colours are then noted for the comparison.
  finish(app.display.rebuildDisplayMaterialsInSteps())
  const members = owners.flatMap(app.opened.collectDrawableObjects) as Mesh[]
  const colors = () => members.map(({ material }) => (material as MeshBasicMaterial).color.getHexString())
  const plain = colors()
  const { opened } = app.session
  // The panel is the primary object, so the annotations are selected merely as further members.
  Object.assign(opened, { primarySelectedObject: panel, selectedMembers: new Set([panel, ...members]) })
  app.display.applyHighlightMaterials()
  // Guards the next check, which an empty list would pass.
  expect(members.length).toBeGreaterThan(owners.length)
  expect(colors().filter((color, index) => color === plain[index])).toEqual([])
})

// Near-black on black can't be read and is replaced; near-black on near-white and magenta on dark
// blue stand out enough and must stay exactly as they are.
test.each([
  ['#000000', '#101010', false],
  ['#f4f4f4', '#101010', true],
  ['#151922', '#ff00ff', true],
])('on %s the letters of a text in %s keep their colour: %s', (backgroundColor, color, isKept) => {
  const owners = [add('DimLinear'), add('Text')]
  const shown = owners.flatMap((owner) => {
    const label = spriteOf(owner)
    // Before the labels in the plane and the materials are made, so that both start from this
    // colour.
    dataOf(label).tavikLabelRecipe!.drawColor = { ...hexToRgb(color), a: 255 }
    return label
  })
  app.display.buildPlanarLabelProxies()
  finish(app.opened.buildDisplayObjectIndexInSteps())
  app.session.shell.displaySettings.backgroundColor = backgroundColor
  finish(app.display.rebuildDisplayMaterialsInSteps())
  const ground = new Color(backgroundColor)
  for (const label of [...shown, ...owners.map(planeOf)]) {
    const letters = (label.material as MeshBasicMaterial).color
    expect(letters.equals(new Color(color))).toBe(isKept)
    expect(contrastBetween(letters, ground)).toBeGreaterThan(4.4)
  }
})

function addDot(point: PointTuple = [2500, 0, 0]): Sprite {
  const dot = { point, text: '孔', secondaryText: '', fontHeight: 20, fontFace: '' }
  const label = buildTextDot(recordOf('TextDot', dot, attributesOf('dot')) as never, labels)
  Object.assign(dataOf(label), { objectType: 'TextDot', attributes: attributesOf('dot') })
  model.add(label)
  return label
}

test('text dots never cover each other: they shrink, then those in front show, and the selected one', () => {
  // Two dots stand 12 units apart, and the third is 2 units behind the left one.
  const [left, right, behind] = [addDot([2494, 0, 0]), addDot([2506, 0, 0]), addDot([2494, 0, -2])]
  const dots = [left, right, behind]
  model.updateMatrixWorld()
  // Gives the height of the left dot, or 0 if it is hidden or the one behind it shows. The 950 is
  // there for its after-effects: back at 150, the size must be exactly the first one.
  const heights = [150, 600, 950, 150].map((distance) => {
    look([2500, 0, distance])
    return left.visible && !behind.visible ? left.scale.y : 0
  })
  expect(heights[0]).toBeGreaterThan(heights[1]!)
  expect(heights[1]).toBeGreaterThan(0)
  expect(heights[3]).toBe(heights[0])

  look([2500, 0, 950])
  expect(dots.map(({ visible }) => visible)).toEqual([true, false, false])
  app.session.opened.selectedMembers = new Set([behind])
  look([2500, 0, 950])
  expect(dots.map(({ visible }) => visible)).toEqual([false, false, true])
  const panel = new Group()
  // Ties the right dot to a component, so that selecting the panel, an object of that component,
  // favours the dot without selecting the dot itself.
  app.session.opened.componentByLabel = new WeakMap([[right, { objects: [panel] } as never]])
  app.session.opened.selectedMembers = new Set([panel])
  look([2500, 0, 950])
  expect(dots.map(({ visible }) => visible)).toEqual([false, true, false])
  look([2500, 0, 600])
  // At this distance the unselected left dot had shrunk further.
  expect(right.scale.y).toBeGreaterThan(heights[1]!)

  // In the four views those show that have room in one of them.
  const { iso } = app.session.views.quadViewCameras
  iso.position.set(2500, 0, 150)
  iso.lookAt(2500, 0, 0)
  app.session.views.quadViewActive = true
  // The main camera has no room for both at 950, but the iso view stands at 150 and has. The dot
  // behind is covered in both.
  look([2500, 0, 950])
  expect(dots.map(({ visible }) => visible)).toEqual([true, true, false])
  // A picture of the one that has no room for both shows one.
  const { front } = app.session.views.quadViewCameras
  front.position.set(2500, 0, 150)
  front.updateMatrixWorld()
  // The picture is 1800 units wide, so 12 units are 1/150 of it. New edges take effect only with
  // `updateProjectionMatrix`.
  Object.assign(front, { left: -900, right: 900, top: 900, bottom: -900, near: 1, far: 1000 })
  ;(front as OrthographicCamera).updateProjectionMatrix()
  app.display.updateAnnotationDisplay(1, 'front')
  // The right dot wins, because its component is still selected.
  expect(dots.map(({ visible }) => visible)).toEqual([false, true, false])
  app.display.updateAnnotationDisplay()
  expect(dots.map(({ visible }) => visible)).toEqual([true, true, false])
})

test('of the text dots on a crowded wall, nearly all that show keep showing while the view turns', () => {
  // One unit apart, from x = 2400 to 2599: far too close for all to show at 950.
  const dots = Array.from({ length: 200 }, (_, index) => addDot([2400 + index, 0, 0]))
  model.updateMatrixWorld()
  // The camera moves aside but keeps looking at the same point, so 60 units turn the view by less
  // than 4 degrees. Visibility is noted after each look, as the next one overwrites it.
  const [first, ...later] = [0, 20, 40, 60].map((aside) => {
    look([2500 + aside, 0, 950])
    return dots.filter(({ visible }) => visible)
  })
  // With hardly any dots shown at first, the limit on newcomers would say little.
  expect(first!.length).toBeGreaterThan(5)
  for (const shown of later)
    expect(shown.filter((dot) => !first!.includes(dot)).length).toBeLessThanOrEqual(2)
})

test('a text dot in a scaled block is as large as the others', () => {
  addDot()
  addDot()
  const block = new Group()
  block.scale.setScalar(25.4)
  // Moves the second dot out of the model, as an object has one parent; the first one stays at
  // index 0.
  block.add(model.children[1]!)
  model.add(block)
  // Makes `look` index the labels with the block in place.
  app.session.opened.annotationLabelRecords = []
  look([2500, 0, 2000])
  const [inBlock, alone] = [block.children[0]!, model.children[0]!]
  // Compared in the world: within the block, the dot's own scale must be 25.4 times smaller to
  // come out equal.
  expect(inBlock.getWorldScale(new Vector3()).y).toBeCloseTo(alone.getWorldScale(new Vector3()).y)
})
