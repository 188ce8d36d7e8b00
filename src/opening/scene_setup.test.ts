/*
 * Tests how a parsed model is installed in the scene and how a model is unloaded, with most of the
 * surrounding app recorded or stubbed. openApp puts a former model in place, so that an install
 * has something to replace. The install is a generator: finish runs it to its end, while a single
 * next leaves it halfway, where it can be interrupted. Order is checked by filtering the recorded
 * calls.
 */
import { Group, Mesh, MeshBasicMaterial, Texture } from 'three'
import { expect, test, vi } from 'vitest'
import { decodeStatistics } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { hearAllNotices } from '../../tests/support/heard_notices.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { finish } from '../base/interaction/steps.ts'
import { createModelChange } from '../open_model/model_change.ts'
import { createSceneSetup } from './scene_setup.ts'

const file = { name: 'new.3dm', size: 2048, lastModified: 5, type: '' }

/**
 * The one layer that the isLayerVisible stub reports as closed.
 */
const closedLayer = 7

/** An app with a model open; the teardown and the set-up are the real ones. */
function openApp() {
  const recorded = createRecordingApp()
  const { calls } = recorded
  // A shallow copy: only ui is exchanged, while session and opened stay the recorder's own objects
  // and are changed in place below.
  const app = { ...recorded.app, ui: createFakeUi() }
  const { session, opened } = app
  hearAllNotices(app)
  // Later sources win in Object.assign, so a stub below replaces a member of the same name from
  // the real teardown.
  Object.assign(opened, createModelChange(app, { resetLayerState() {} }), {
    buildDisplayObjectIndexInSteps: () => {
      // This stub takes the place of a recorded function, so it notes its call itself; the order
      // test would miss it otherwise.
      calls.push(['opened.buildDisplayObjectIndexInSteps'])
      session.opened.renderableObjects = [...(session.opened.currentModel?.children ?? [])]
      // An empty iterator stands for work that is finished without a single step.
      return [].values()
    },
    recordAnnotationLineQuarantine: () => ({ individuallyRepaired: 0 }),
    applyPointCloudBudget: () => ({ totalPoints: 0, renderedPoints: 0, ratio: 1 }),
    annotationOwnerOf: (object: Mesh) => object,
    isAnnotationObject: () => false,
    objectTypeOf: (object: Mesh) => object.userData.objectType,
    layerIndicesOf: (object: Mesh) => object.userData.layers ?? [],
    isLayerVisible: (layer: number) => layer !== closedLayer,
    isFileVisible: (object: Mesh) => !object.userData.hidden,
  })
  Object.assign(app.display, { navigationActivity: { clear() {} } })
  const former = modelWith(new Mesh())
  session.opened.currentModel = former
  session.shell.scene.add(former)
  const { installModel } = createSceneSetup(app)
  const begin = (model: Group) => installModel(model, file, () => 1)
  const install = (model: Group) => finish(begin(model))
  return { app, calls, former, begin, install }
}

function modelWith(...meshes: Mesh[]): Group {
  const model = new Group()
  model.userData = { decodeStats: decodeStatistics(), warnings: [] }
  for (const mesh of meshes) mesh.userData.objectType = 'Mesh'
  return model.add(...meshes)
}

/** The recorded calls among the given ones, in their order. */
function orderOf(calls: readonly [string, ...unknown[]][], names: readonly string[]) {
  // Repeated calls are kept, so a function called twice breaks the comparison with a list that
  // names it once.
  return calls.map(([name]) => name).filter((name) => names.includes(name))
}

test('a parsed model takes the place of the shown one, in the order that the parts rely on', () => {
  const { app, calls, former, install } = openApp()
  const model = modelWith(new Mesh(), new Mesh())
  const facts = install(model)

  expect(app.session.shell.scene.children).toEqual([model])
  expect(former.parent).toBeNull()
  expect(app.session.opened.openFileInfo).toEqual({ name: 'new.3dm', size: 2048, lastModified: 5 })
  expect(facts).toMatchObject({ displayCount: 2, meshCount: 2, tier: 'normal' })
  expect(app.ui.fileName.textContent).toBe('new.3dm')
  expect(app.ui.emptyState.classList.contains('hidden')).toBe(true)

  const order = [
    'planeTools.resetSectionPlane',
    'planeTools.resetWorkplane',
    'display.restoreBaseMaterials',
    'display.disposeModelEdges',
    'edit.disposeSessionGeometry',
    'display.buildPlanarLabelProxies',
    'opened.buildDisplayObjectIndexInSteps',
    'display.loadFileLights',
    'selection.scheduleBoundsTreeBuild',
    'display.takeFileAppearance',
    'pageControls.syncSettingsControls',
    'display.displayModePassInSteps',
    'opened.rebuildLayerTreeFromModel',
    'display.drawStatesInSteps',
    'opened.applyObjectVisibilityInSteps',
    'display.updateSceneBounds',
    'field.scheduleSearchIndexBuild',
    'display.setModelEdgesEnabled',
    'navigation.frameViewPreset',
    'field.loadSiteIssues',
    'display.applyDisplaySettings',
  ]
  // Compares the whole sequence: a missing, doubled or swapped call fails, while calls outside the
  // list are ignored.
  expect(orderOf(calls, order)).toEqual(order)
})

// The last column tells what hides the whole file. One object with the hidden flag and one that is
// also on the closed layer give 'objects'; a closed layer alone gives 'layers'. It stays null when
// something is visible, as with one of three in the first row, or when the file is empty.
test.each([
  ['some objects', [{}, { hidden: true }, { layers: [closedLayer] }], 1, null],
  ['hidden ones alone', [{ hidden: true }, { hidden: true, layers: [closedLayer] }], 0, 'objects'],
  ['closed layers alone', [{ layers: [closedLayer] }], 0, 'layers'],
  ['nothing', [], 0, null],
])('of a file with %s only what it shows is counted', (_case, userData, meshCount, hiddenBy) => {
  const meshes = userData.map((data) => Object.assign(new Mesh(), { userData: data }))
  const { install } = openApp()
  expect(install(modelWith(...meshes))).toMatchObject({ displayCount: meshCount, meshCount, hiddenBy })
})

// The first case interrupts nothing, so finish runs on into the updateSceneBounds that throws. The
// second raises an error with the same message at the yield where the install is paused. Both must
// end in the same cleanup.
test.each([
  ['fails', () => {}],
  ['is cancelled', (installing: Generator) => installing.throw(new Error('broken'))],
])('a model that %s while it is set up is taken out and freed', (_case, interrupt) => {
  const { app, begin } = openApp()
  const mesh = new Mesh()
  const freed = vi.spyOn(mesh.geometry, 'dispose')
  Object.assign(app.display, {
    updateSceneBounds: () => {
      throw new Error('broken')
    },
  })
  const installing = begin(modelWith(mesh))
  // A generator runs none of its code before the first next, and a throw into one not yet started
  // would end it without reaching any cleanup.
  installing.next()
  expect(app.session.opened.isInstalling).toBe(true)
  expect(() => {
    interrupt(installing)
    finish(installing)
  }).toThrow('broken')
  expect(app.session.opened.isInstalling).toBe(false)
  expect(app.session.opened.currentModel).toBeNull()
  expect(app.session.opened.openFileInfo).toBeNull()
  // The former model does not come back either: after a failed install the scene is empty.
  expect(app.session.shell.scene.children).toEqual([])
  expect(freed).toHaveBeenCalledOnce()
})

test('unloading frees what objects share once, and forgets the tools, the selection and a waiting command', () => {
  const { app, calls, former } = openApp()
  // One texture serves two materials, and the materials are reachable by several paths: the first
  // through the first mesh, its original material and the second mesh's display record, the other
  // through the second mesh, that record and the model's list. Freeing along each path would
  // dispose of them repeatedly.
  const texture = new Texture()
  const material = new MeshBasicMaterial({ map: texture })
  const other = new MeshBasicMaterial({ map: texture })
  const [first, second] = [new Mesh(undefined, material), new Mesh(undefined, other)]
  first.userData.tavikOriginalMaterial = material
  const taken = { forColor: [material, null], forMode: [], forFaces: [] }
  second.userData.tavikDisplayMaterial = { colored: material, material: other, taken, users: 1 }
  former.add(first, second)
  former.userData.materials = [other]
  // The spies must be in place before closeModel, as they count only later calls.
  const disposals = [texture, material, other].map((item) => vi.spyOn(item, 'dispose'))
  app.session.markList.markupRecords = [{ id: 'a', type: 'text', color: '' }]

  app.opened.closeModel()
  for (const disposal of disposals) expect(disposal).toHaveBeenCalledOnce()
  expect(app.session.markList.markupRecords).toEqual([])
  expect(calls).toContainEqual(['edit.closeObjectPropertiesDialog'])
  expect(calls).toContainEqual(['shell.closeColorPicker'])

  const resets = ['shell.setToolMode', 'selection.resetSelection', 'selection.cancelPendingCommand']
  expect(orderOf(calls, resets)).toEqual(resets)

  // Closing again with no model open must neither throw nor change that state.
  app.opened.closeModel()
  expect(app.session.opened.currentModel).toBeNull()
})
