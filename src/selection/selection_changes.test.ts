/*
 * Exercises selection with the real modules for the open model, isolation, display, marks and
 * selection on top of an app that records the other calls. Each test builds a small tree of meshes
 * and groups, selects in it and looks at the session state, the materials or the recorded calls.
 * The setup makes a fresh app and an empty model before each test, so no selection carries over.
 * Only the base material is shared, and tests compare against it by identity.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial, type Object3D } from 'three'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { lockedMode } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { createDisplay } from '../display/index.ts'
import { createIsolation } from '../layer_tools/isolation.ts'
import { createMarkList } from '../mark_list/index.ts'
import { createOpenModel } from '../open_model/index.ts'
import { createSelection } from './index.ts'

// The callback is dropped, so work that waits for a frame does not run in these tests.
vi.stubGlobal('requestAnimationFrame', () => 0)

let app: App
let calls: ReturnType<typeof createRecordingApp>['calls']
let model: Group
const material = new MeshStandardMaterial()

beforeEach(() => {
  const recording = createRecordingApp()
  calls = recording.calls
  app = { ...recording.app, ui: createFakeUi() }
  // The existing objects are filled, not replaced, because modules keep the references they took
  // from the app when they were created. The recorder for applyObjectVisibility comes last and so
  // wins over the real method; it shows whether a pass over the whole model was asked for.
  Object.assign(app.opened, createOpenModel(app), {
    applyObjectVisibility: () => calls.push(['opened.applyObjectVisibility']),
  })
  Object.assign(app.layerTools, createIsolation(app))
  Object.assign(app.display, createDisplay(app))
  Object.assign(app.markList, createMarkList(app))
  Object.assign(app.selection, createSelection(app), { renderSelectionDetails() {} })
  // Both passes go straight to their fast form, so a test sees changed materials right after the
  // call.
  Object.assign(app.display, {
    runMaterialPass: () => app.display.fastHighlightPass(),
    runVisibilityPass: () => app.display.fastVisibilityPass(),
  })
  model = new Group()
  app.session.opened.currentModel = model
})

/**
 * Meshes are also registered as renderable and get the material and order that deselecting
 * restores. Groups only join the tree, as they draw nothing themselves.
 */
function add<Added extends Object3D>(object: Added, parent: Object3D = model): Added {
  parent.add(object)
  if (object instanceof Mesh) {
    app.session.opened.renderableObjects.push(object)
    object.userData.tavikBaseMaterial = material
    object.userData.tavikBaseRenderOrder = 0
  }
  return object
}

function panel(attributes: Record<string, unknown> = {}): Mesh {
  const mesh = new Mesh(new BoxGeometry(), material)
  mesh.userData = { objectType: 'Brep', attributes }
  return mesh
}

function block(): Group {
  const instance = new Group()
  instance.userData = { isRhinoInstance: true, objectType: 'InstanceReference' }
  return instance
}

const selected = () => app.session.opened.selectionItems.map(({ root }) => root)

describe('what a hit stands for', () => {
  test('a plain object is itself', () => {
    const mesh = add(panel())
    const item = app.selection.resolveSelectionItem(mesh)
    expect(item).toMatchObject({ root: mesh, roots: [mesh], members: [mesh], groupingKind: 'object' })
  })

  test('in a building that was drawn as one block, a panel is itself and a placed panel is that block', () => {
    // The outer block has no name of its own, but its panels have. A hit on GB-1 or GB-2 therefore
    // gives that panel, while the unnamed glass gives GB-3, the named block around it, and not the
    // building.
    const building = add(block())
    const [first, second] = ['GB-1', 'GB-2'].map((name) => add(panel({ name }), building))
    const placed = add(block(), building)
    placed.userData['attributes'] = { name: 'GB-3' }
    const glass = add(panel(), placed)
    const rootOf = (hit: Object3D) => app.selection.resolveSelectionItem(hit)?.root
    expect([first!, second!, glass].map(rootOf)).toEqual([first, second, placed])
  })

  test('a member of nested blocks is the outermost block with all it draws', () => {
    const outer = add(block())
    const inner = add(block(), outer)
    const [first, second] = [add(panel(), inner), add(panel(), outer)]
    const item = app.selection.resolveSelectionItem(first)
    expect(item).toMatchObject({ root: outer, groupingKind: 'rhino-instance' })
    // Compared as sets, since the order of the members is not part of the rule.
    expect(new Set(item?.members)).toEqual(new Set([first, second]))
    // Hits on different parts must give equal keys, or one block could count as two items.
    expect(app.selection.resolveSelectionItem(second)?.key).toBe(item?.key)
  })

  test('an object of a file group is the whole group, until that is taken apart', () => {
    const members = [add(panel()), add(panel())]
    // The number is what the selection shows as its name further down.
    const named = { names: [], labels: [], number: 'LB-7' }
    const component = { key: 'group-1', groupIds: ['1'], objects: members, ...named }
    // Both members point to the same record, which is what makes a hit on either one return the
    // group.
    for (const member of members) app.session.opened.fieldRecordByObject.set(member, component as never)
    const item = app.selection.resolveSelectionItem(members[1]!)
    expect(item).toMatchObject({ key: 'group-1', roots: members, members, groupingKind: 'rhino-component' })
    app.selection.selectObject(members[0]!)
    expect(app.session.opened.selectionDisplayName).toBe('LB-7')
    // The records stay in the map; only the grouping is ignored, and the hit member then stands
    // alone without a component.
    app.opened.groups.ignoreImportedGrouping({ owner: component, key: 'group-1' })
    const part = app.selection.resolveSelectionItem(members[1]!)
    expect(part).toMatchObject({ roots: [members[1]], componentRecord: null })
  })

  test('a line of a dimension is the dimension', () => {
    // The group carries the type and the annotation, while the line inside has the data of a plain
    // panel. The hit must climb to the group.
    const owner = new Group()
    owner.userData = { objectType: 'DimLinear', annotation: { text: '1200' } }
    add(owner)
    const line = add(panel(), owner)
    expect(app.selection.resolveSelectionItem(line)).toMatchObject({ root: owner, annotation: true })
  })
})

test('selecting another object recolours those two and no third one', () => {
  const [first, second, third] = [add(panel()), add(panel()), add(panel())]
  app.selection.selectObject(first)
  const highlighted = first.material
  expect(highlighted).not.toBe(material)
  // The third mesh is a tripwire: a pass that touched it would replace the odd render order of 99,
  // which is checked below.
  third.userData.tavikBaseMaterial = null
  third.renderOrder = 99

  app.selection.selectObject(second)
  expect(selected()).toEqual([second])
  // The first mesh has its base material and order back, while the second one is raised to 20.
  expect([first.material, first.renderOrder]).toEqual([material, 0])
  expect(second.renderOrder).toBe(20)
  expect(third.renderOrder).toBe(99)
  // A change between two plain objects must not cause a pass over the whole model.
  expect(calls.map(([name]) => name)).not.toContain('opened.applyObjectVisibility')

  app.selection.clearSelection()
  expect([selected(), second.material]).toEqual([[], material])
})

test('a selection change of an annotation, or in a cut model, covers the whole model', () => {
  const mesh = add(panel())
  // With the cut enabled, the same simple selection that needs no full pass elsewhere has to ask
  // for one.
  app.session.display.sectionPlaneState.enabled = true
  app.selection.selectObject(mesh)
  expect(calls.map(([name]) => name)).toContain('opened.applyObjectVisibility')
})

test('locked and foreign objects leave the selection alone', () => {
  const kept = add(panel())
  app.selection.selectObject(kept)
  app.selection.selectObject(add(panel({ mode: lockedMode })))
  // This panel was never added to the model, so it cannot be selected either.
  app.selection.selectObject(panel())
  expect(selected()).toEqual([kept])
  expect(calls).toContainEqual(['shell.showToast', '该对象或所在图层已锁定，请先解锁'])
})

test('the previous selection is remembered, but not when the same things are selected again', () => {
  const [first, second] = [add(panel()), add(panel())]
  const { selection, session } = app
  selection.selectObject(first)
  selection.selectObject(second)
  // Selecting the second mesh again must not store it as its own predecessor; the first one stays
  // remembered.
  selection.selectObject(second)
  expect(session.selection.previousSelection?.items.map(({ root }) => root)).toEqual([first])
  // An empty list clears the selection, and that does count as a change: the second mesh becomes
  // the previous selection.
  selection.selectItems([])
  expect(selected()).toEqual([])
  expect(session.selection.previousSelection?.items.map(({ root }) => root)).toEqual([second])
})

test('clearing ends ghosting and keeps what is isolated', () => {
  const { selection, session } = app
  const mesh = add(panel())
  // Each pair holds the mode before clearing and the one expected after it: ghosting returns to
  // normal, hiding stays.
  for (const [mode, after] of [
    ['ghost', 'normal'],
    ['hide', 'hide'],
  ] as const) {
    selection.selectObject(mesh)
    session.opened.isolationMode = mode
    selection.clearSelection()
    expect(session.opened.isolationMode).toBe(after)
  }
})

test('stored items come back only when they still stand for the same objects', () => {
  const [first, second] = [add(panel()), add(panel())]
  const { selection } = app
  const items = [selection.resolveSelectionItem(first)!, selection.resolveSelectionItem(second)!]
  // The order of the expected objects does not matter.
  expect(selection.restorableSelectionItems(items, [second, first])).toHaveLength(2)
  // All or nothing: with the second object missing from the list, the first does not come back
  // alone.
  expect(selection.restorableSelectionItems(items, [first])).toEqual([])
  // After the removal the items stand for the first object only, yet the answer stays empty
  // although the list now names just that one.
  app.opened.markSessionRemoved([second])
  expect(selection.restorableSelectionItems(items, [first])).toEqual([])
})

test('the tap that chooses what to zoom to ends that tool, also while taps only add', () => {
  const mesh = add(panel())
  // Picking is faked, so the tap's coordinates do not matter and it lands on the mesh.
  Object.assign(app.selection, { pickSectionPlane: () => false, pickObjectAt: () => mesh })
  app.session.selection.continuousAddSelection = true
  // Taps only add while the tool is 'select'. With this tool the tap counts as a plain selection,
  // which frames the object and switches back to 'select'.
  app.session.shell.toolMode = 'zoom-selected'
  app.selection.handleSelectTap({ clientX: 0, clientY: 0, pointerId: 1 })
  expect(calls.map(([name]) => name)).toContain('navigation.frameCameraToBox')
  expect(calls).toContainEqual(['shell.setToolMode', 'select'])
})

test('“previous” brings back what a tap could select, and no block whose parts are hidden or locked', () => {
  const [seen, hidden, locked] = [0, 1, 2].map(() => {
    const instance = add(block())
    add(panel(), instance)
    return instance
  })
  // The items are resolved while all three blocks can still be selected, so the remembered
  // selection holds all of them.
  const previous = [seen, hidden, locked].map((instance) => app.selection.resolveSelectionItem(instance!))
  app.selection.selectItems(previous)
  app.selection.clearSelection()
  // Hiding and locking touch the parts and not the blocks, and happen after clearing. Restoring
  // must therefore look at the parts as they are now.
  hidden!.children[0]!.visible = false
  app.session.opened.objectLockOverrides.set(locked!.children[0]!, true)
  // One block that can still be selected is enough for success; the other two are left out.
  expect(app.selection.selectPrevious()).toBe(true)
  expect(selected()).toEqual([seen])
})

test('the tap beside the model that was to clear the selection leaves alone what is selected right after it', () => {
  // Stands for a clear that is still waiting for a possible second tap. Selecting has to drop the
  // deferred work, or that clear would wipe out the new selection.
  let clearsSoon = true
  app.shell.dropDeferredWork = () => {
    clearsSoon = false
  }
  app.selection.selectItems([app.selection.resolveSelectionItem(add(panel()))])
  expect(clearsSoon).toBe(false)
})
