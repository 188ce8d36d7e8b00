/*
 * Checks isolation, hiding and showing again through the state they leave and the toasts they
 * show. The open model, the layer tools and the scene bounds are the real ones, laid over a
 * recording app; the selection is replaced by a few stubs that work on the same session state.
 * Every toast is collected in order, so a test also notices a message too many.
 */
import { Box3, Group, Line, Mesh, Sprite, Vector3 } from 'three'
import { beforeEach, describe, expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { createSceneBounds } from '../display/scene_bounds.ts'
import { createLayerTools } from '../layer_tools/index.ts'
import { createOpenModel } from '../open_model/index.ts'

let app: App
let toasts: string[]
const beam = new Mesh()

beforeEach(() => {
  app = createRecordingApp().app
  toasts = []
  Object.assign(app.shell, { showToast: (text: string) => toasts.push(text) })
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.layerTools, createLayerTools(app))
  // This has to follow the line that installs the real layer tools, or it would be overwritten.
  Object.assign(app.layerTools, { renderLayerPanel: () => {} })
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.selection, {
    primarySelectionBounds: () => new Box3(new Vector3(1, 1, 1), new Vector3(2, 2, 2)),
    clearSelection: () => select(),
    selectedObjectCount: () => app.session.opened.selectedMembers.size,
  })
})

/**
 * The first member becomes the primary object. Called without members it clears the selection,
 * which is how the clearSelection stub uses it.
 */
function select(...members: Mesh[]) {
  const state = app.session.opened
  state.selectedMembers = new Set(members)
  state.primarySelectedObject = members[0] ?? null
}

test('isolating keeps the selection apart until it is cancelled', () => {
  const state = app.session.opened
  app.layerTools.setIsolationMode('hide')
  select(beam)
  app.layerTools.setIsolationMode('hide')
  expect([...state.isolatedObjects]).toEqual([beam])
  // The 1 is the lower corner of the stubbed selection box, so the view was fitted to the
  // selection and not to the model.
  expect(app.session.display.workingBounds.min.x).toBe(1)
  app.layerTools.cancelIsolation()
  expect([state.isolationMode, state.isolatedObjects.size]).toEqual(['normal', 0])
  app.layerTools.setIsolationMode('ghost')
  app.layerTools.cancelIsolation()
  // Cancelling gives two toasts, one from the return to normal mode and one of its own. The last
  // attempt is refused because ghosting is no isolation that can be cancelled.
  expect(toasts).toEqual([
    '请先选择一个构件',
    '已隐藏其他对象',
    '已恢复全部对象',
    '已取消隔离，其他物件已恢复显示',
    '其他构件已半透明',
    '当前没有正在隔离的物件',
  ])
})

test('a hidden component is named, several are counted, and none is selected any more', () => {
  const named = new Mesh()
  named.name = 'B-12'
  select(named)
  app.layerTools.hideCurrentComponent()
  expect([...app.session.opened.hiddenObjects]).toEqual([named])
  expect(app.session.opened.selectedMembers.size).toBe(0)
  select(named, beam)
  app.session.opened.selectionItems = [{}, {}] as never
  app.layerTools.hideCurrentComponent()
  expect(toasts).toEqual(['已隐藏当前构件：B-12', '已隐藏所选 2 个物件'])
})

describe('showing again', () => {
  test.each([
    [0, false, false, '没有可显示的隐藏物件'],
    [1, false, false, '已显示本次查看中隐藏的 1 个物件'],
    [0, true, false, '已显示3DM文件中原来隐藏的物件'],
    [1, true, true, '已显示3DM文件原隐藏物件和本次隐藏的 1 个物件'],
    [0, false, true, '已退出隐藏其他物件模式'],
  ])('%i hidden, by the file %s, isolated %s: %s', (hidden, byFile, isolated, text) => {
    const state = app.session.opened
    const dimension = new Group().add(new Line(), new Sprite())
    dimension.userData = { objectType: 'DimLinear' }
    // The line and the sprite are both hidden, yet they belong to one dimension: two hidden
    // objects are reported as 1.
    if (hidden) state.hiddenObjects = new Set(dimension.children)
    state.modelHasHiddenObjects = byFile
    if (isolated) state.isolationMode = 'hide'
    app.layerTools.showHiddenObjects()
    expect(toasts).toEqual([text])
    expect([state.hiddenObjects.size, state.showAllOverride, state.isolationMode]).toEqual([
      0,
      byFile,
      'normal',
    ])
    // A second press finds nothing left, also where the file's own hidden objects were shown,
    // since the override is now on.
    toasts.length = 0
    app.layerTools.showHiddenObjects()
    expect(toasts).toEqual(['没有可显示的隐藏物件'])
  })
})
