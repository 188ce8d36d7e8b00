/*
 * Puts together an app for tests out of the real modules and returns helpers that select objects
 * and read back the selection, what is visible and the messages. openEditedModel lays module after
 * module over a recording app, so a later member replaces an earlier one of the same name, then
 * wraps the given objects in a group, indexes it and runs the display passes. The builders below
 * it make such objects, with type and attributes in userData. Between them they share one
 * material, one label maker and one running number.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Group,
  Line,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  type Sprite,
} from 'three'
import type { App } from '../../src/app.ts'
import { finish } from '../../src/base/interaction/steps.ts'
import type { MeasurementMark } from '../../src/base/markup/markup_record.ts'
import { createDisplay } from '../../src/display/index.ts'
import { createRenderPasses } from '../../src/display/render_passes.ts'
import { createLayerTools } from '../../src/layer_tools/index.ts'
import { createMarkupPlanes } from '../../src/markup_tools/markup_planes.ts'
import { createPointing } from '../../src/navigation/pointing.ts'
import { createOpenModel } from '../../src/open_model/index.ts'
import { LabelMaker } from '../../src/open_model/labels/label_sprites.ts'
import { createPlaneTools } from '../../src/plane_tools/index.ts'
import { createSelection } from '../../src/selection/index.ts'
import { createSessionEdit } from '../../src/session_edit/index.ts'
import { createToolModes } from '../../src/shell/tool_modes.ts'
import { createViews } from '../../src/views/index.ts'
import { createFakeUi } from './fake_elements.ts'
import { labelSurface } from './label_surface.ts'
import { createRecordingApp } from './recording_app.ts'

/**
 * Flat layers, since fullPath equals name. Red grows by 40 with the index, which tells the colours
 * apart: 0 for steel, 40 for glass, 80 for site.
 */
export const editedLayers = ['steel', 'glass', 'site'].map((name, index) => ({
  id: `layer-${index}`,
  name,
  fullPath: name,
  color: { r: 40 * index, g: 80, b: 160, a: 255 },
}))

/**
 * Assigned after createDisplay, so that these empty versions win over members of the same name.
 */
const workForLaterFrames = {
  bindModelEdgeTaskOwner: () => ({ ownerGeneration: 0 }),
  setModelEdgesEnabled() {},
  disposeModelEdges() {},
  scheduleEdgeBatch() {},
  scheduleSectionRefresh() {},
}

/** An open model without a page: what can be selected and edited is real, panels and pictures are not. */
export function openEditedModel(...objects: Object3D[]) {
  const { app: recording, calls } = createRecordingApp()
  const app: App = { ...recording, ui: createFakeUi() }
  const owners: ((mark: MeasurementMark) => boolean)[] = []
  // What is passed to selectInstead lands in owners, which selectOwnerOf later asks in order of
  // registration. The bind is needed because push would lose its array when called as a member of
  // markupTools.
  Object.assign(app.markupTools, createMarkupPlanes(app), { selectInstead: owners.push.bind(owners) })
  Object.assign(app.measure, { selectedAnalysisRoots: () => [] })
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.layerTools, createLayerTools(app))
  // Must follow createOpenModel to stay in force. The arrow function looks up maker only when a
  // label is made, so the const may be declared further down in the module.
  Object.assign(app.opened, {
    createLabelSprite: (...given: Parameters<LabelMaker['createLabelSprite']>) =>
      maker.createLabelSprite(...given),
  })
  // Draws no panel, but still refreshes the layer status and runs the visibility pass, so a layer
  // change that ends in renderLayerPanel takes effect on the objects.
  Object.assign(app.layerTools, {
    renderLayerPanel() {
      app.layerTools.refreshCurrentLayerStatus()
      app.display.runVisibilityPass()
    },
  })
  Object.assign(app.display, { scheduleAnnotationLodUpdate() {} })
  Object.assign(app.display, createDisplay(app), workForLaterFrames)
  Object.assign(app.planeTools, createPlaneTools(app))
  Object.assign(app.views, createViews(app))
  Object.assign(app.navigation, createPointing(app))
  Object.assign(app.selection, createSelection(app), { renderSelectionDetails() {}, dropSnapPreview() {} })
  Object.assign(app.views, { projectToLayerPixels: () => null })
  Object.assign(app.edit, createSessionEdit(app))
  Object.assign(app.display, createRenderPasses(app))
  Object.assign(app.shell, createToolModes(app))

  const model = new Group()
  // A copy for each model, so that an edit of its layers does not leak into editedLayers and from
  // there into the next model.
  model.userData.layers = structuredClone(editedLayers)
  model.add(...objects)
  app.session.opened.currentModel = model
  finish(app.opened.buildDisplayObjectIndexInSteps())
  app.opened.rebuildLayerTreeFromModel()
  app.display.runDisplayModePass()
  app.display.runVisibilityPass()
  // Drops the calls recorded while opening. The array is emptied in place, because toasts reads
  // this same one.
  calls.length = 0

  const select = (...selected: Object3D[]) =>
    app.selection.selectItems(selected.map((object) => app.selection.resolveSelectionItem(object)))
  const selectedRoots = () => app.selection.currentSelectionItems().map(({ root }) => root)
  // The visibility is worked out anew on each call, so the answer follows edits made since the
  // last one.
  const shown = () => app.session.opened.renderableObjects.filter(app.opened.isVisibleInModel)
  /** As a tap on the mark does; false when it is part of nothing. */
  const selectOwnerOf = (mark: MeasurementMark) => owners.some((selectOwner) => selectOwner(mark))
  /** The messages since the last question. */
  const toasts = () =>
    calls.splice(0).flatMap(([name, text]) => (name === 'shell.showToast' ? String(text) : []))
  return { app, model, select, selectedRoots, shown, selectOwnerOf, toasts }
}

const material = new MeshStandardMaterial()
/**
 * Counts on through objects and blocks and is not reset by a new model, so ids stay unique: a
 * first polysurface is object-1, a block made next block-2.
 */
let nextId = 1

/** On the first layer, in its colour. */
const attributesOf = (id: string) => ({ id, layerIndex: 0, drawColor: { ...editedLayers[0]!.color } })

function dress<Drawn extends Mesh | Line>(object: Drawn, objectType: string, data: object): Drawn {
  // Replaces userData as a whole. Since data is spread last, a caller can override the type or the
  // attributes as well.
  object.userData = { objectType, attributes: attributesOf(`object-${nextId++}`), ...data }
  return object
}

/** Surfaces that lie side by side, one square of two triangles for each face. */
export function polysurface(faceCount: number, data: object = {}): Mesh {
  // No index is used, so corners are repeated: six points or 18 numbers for a face, which spans x
  // to x + 1.
  const points: number[] = []
  for (let x = 0; x < faceCount; x++)
    points.push(x, 0, 0, x + 1, 0, 0, x + 1, 1, 0, x, 0, 0, x + 1, 1, 0, x, 1, 0)
  // The ranges count points, not numbers or triangles, and must match the loop above: with two
  // faces they start at 0 and 6, out of 12 points.
  const brepFaceGroups = Array.from({ length: faceCount }, (_, faceIndex) => ({
    faceIndex,
    start: faceIndex * 6,
    count: 6,
  }))
  const mesh = new Mesh(geometryOf(points), material)
  return dress(mesh, 'Brep', { brepFaceCount: faceCount, brepFaceGroups, ...data })
}

/** A curve along X of joined segments, each with two points. */
export function joinedCurve(segmentCount: number, data: object = {}): Line {
  // One point more than segments, as neighbours share an end: three segments give x = 0, 1, 2, 3.
  const points = Array.from({ length: segmentCount + 1 }, (_, x) => [x, 0, 0]).flat()
  const geometry = geometryOf(points)
  geometry.userData['tavikCurveBends'] = []
  return dress(new Line(geometry, material), 'Curve', data)
}

/** A placement of a block with these objects in it. */
export function blockOf(...members: Object3D[]): Group {
  const instance = new Group()
  const attributes = attributesOf(`block-${nextId++}`)
  instance.userData = { objectType: 'InstanceReference', isRhinoInstance: true, attributes }
  // Adding takes a member out of any parent it had; add returns the group itself.
  return instance.add(...members)
}

const maker = new LabelMaker(labelSurface)
const { color: ofLayer } = editedLayers[0]!

/** A text that is sized in the model, as the loader makes it. */
export function text(content: string, height: number): Group {
  const label = maker.createLabelSprite(content, ofLayer, { screenSpace: false, worldHeight: height })
  const owner = new Group().add(label)
  // The content serves as the id here, so two texts with equal content have equal ids. Group and
  // label hold the same attributes object, and a change made through one shows on the other.
  const attributes = attributesOf(content)
  const annotation = { text: content, plainText: content, style: { textHeight: height } }
  Object.assign(owner.userData, { objectType: 'Text', annotation, attributes })
  // Merged instead of replaced, to keep what the label maker may have put into userData.
  Object.assign(label.userData, { objectType: 'Text', attributes })
  return owner
}

/** A text that keeps its size on the screen. */
export function dot(content: string): Sprite {
  const label = maker.createLabelSprite(content, ofLayer, { screenSpace: true, pixelHeight: 16 })
  const attributes = attributesOf(content)
  // Without a group around it, the sprite itself carries the annotation that a text keeps on its
  // owner.
  Object.assign(label.userData, { objectType: 'TextDot', annotation: { text: content }, attributes })
  return label
}

function geometryOf(points: number[]): BufferGeometry {
  // Takes three numbers for each point, stored in single precision.
  return new BufferGeometry().setAttribute('position', new BufferAttribute(new Float32Array(points), 3))
}
