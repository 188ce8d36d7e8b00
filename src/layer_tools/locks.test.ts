/*
 * Tests the lock commands and the unlock tool with the real open model, layer tools and tool modes
 * set into a recording app; the page, the hits and the selection are faked. `beforeEach` builds
 * all of it anew around one mesh and one layer, so no lock or message carries over. The tests set
 * overrides in the session, run a command or a tap, then read the lock state and the collected
 * toasts.
 */
import { Group, Mesh } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { layerRecord, lockedMode } from '../../tests/support/decoded_records.ts'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { buildLayerTree } from '../open_model/core/layer_tree.ts'
import { createOpenModel } from '../open_model/index.ts'
import { createToolModes } from '../shell/tool_modes.ts'
import { createLayerTools } from './index.ts'

let app: App
let toasts: string[]
let beam: Mesh
let pressed: (event: unknown) => void

beforeEach(() => {
  // Keeps the listener last added to `document`, whatever its event, so that a test can call it
  // directly.
  vi.stubGlobal('document', { addEventListener: (_: string, hear: typeof pressed) => (pressed = hear) })
  app = { ...createRecordingApp().app, ui: createFakeUi() }
  toasts = []
  beam = new Mesh()
  const model = new Group().add(beam)
  // The parts are filled in place and not replaced, so a module that already took `opened` out of
  // the app sees the functions added later.
  Object.assign(app.opened, createOpenModel(app))
  Object.assign(app.layerTools, createLayerTools(app))
  Object.assign(app.shell, createToolModes(app), {
    showToast: (text: string) => toasts.push(text),
  })
  Object.assign(app.navigation, { modelHitsAt: () => [{ object: beam }] })
  Object.assign(app.selection, { isAttachedToModel: () => true, resolveSelectionItem: () => null })
  app.session.opened.currentModel = model
  app.session.opened.layerTree = buildLayerTree([layerRecord({ name: 'steel' })])
})

afterEach(() => vi.unstubAllGlobals())

/** A tap with the tool that runs. */
function tap(heldMs: number) {
  const finger = { clientX: 0, clientY: 0, pointerId: 1 }
  const { runningTool } = app.session.shell
  runningTool?.takePress?.({ ...finger, timeStamp: 1000 })
  runningTool?.takeTap({ ...finger, timeStamp: 1000 + heldMs })
}

test('the lock button locks, unlocks, and tells of a layer that stays locked', () => {
  app.session.opened.selectedMembers.add(beam)
  app.session.opened.primarySelectedObject = beam
  beam.userData['attributes'] = { layerIndex: 0 }
  app.layerTools.toggleSelectionLock()
  expect(app.opened.isEffectivelyLocked(beam)).toBe(true)
  // With the layer locked too, the second press still lifts the object's own lock; clearing the
  // layer lock further down proves it, since the beam is free then.
  app.session.opened.layerLockOverrides.set(0, true)
  app.layerTools.toggleSelectionLock()
  expect(app.opened.isEffectivelyLocked(beam)).toBe(true)
  app.session.opened.layerLockOverrides.clear()
  expect(app.opened.isEffectivelyLocked(beam)).toBe(false)
  expect(toasts).toEqual([
    '当前构件已锁定并显示为深灰色',
    '对象已解除单独锁定；所在图层仍锁定，请在图层面板解锁',
  ])
})

test('lifting the user’s locks keeps the user’s unlocks', () => {
  beam.userData['attributes'] = { mode: lockedMode }
  const other = new Mesh()
  // The beam is locked by the file and unlocked by the user, the other mesh only locked by the
  // user. Dropping both entries would bring the beam's lock back.
  app.session.opened.objectLockOverrides.set(beam, false).set(other, true)
  app.layerTools.clearManualLocks()
  expect([beam, other].map(app.opened.isObjectLocked)).toEqual([false, false])
})

test('a short tap lifts an object’s own lock and ends the tool', () => {
  beam.userData['attributes'] = { mode: lockedMode }
  expect(app.layerTools.startUnlockObjectTool()).toBe(true)
  // 520 ms is already too long and leaves the lock and the tool as they were; 519 ms still counts
  // as a tap.
  tap(520)
  expect(app.opened.isObjectLocked(beam)).toBe(true)
  tap(519)
  expect(app.opened.isObjectLocked(beam)).toBe(false)
  expect(app.session.shell.toolMode).toBe('select')
  expect(toasts).toEqual(['该物件已解锁；可再次轻点选中，仅影响本次查看'])
})

test('the tool leaves layer locks alone and goes on', () => {
  beam.userData['attributes'] = { layerIndex: 0 }
  app.session.opened.layerLockOverrides.set(0, true)
  app.layerTools.startUnlockObjectTool()
  tap(100)
  expect(toasts).toEqual(['该物件自身未锁定，所在图层仍锁定；请在图层面板解锁图层'])
  expect(app.session.shell.toolMode).toBe('unlock-object')
})

test('a press on another control ends the tool without a word', () => {
  const press = (control: unknown) => pressed({ target: { closest: () => control } })
  app.layerTools.startUnlockObjectTool()
  // `null` is a press outside any control; the tool's own two buttons leave it running as well.
  for (const own of [null, app.ui.toggleSelectionLockTool, app.ui.cancelDrawingTool]) press(own)
  expect(app.session.shell.toolMode).toBe('unlock-object')
  press(app.ui.layersButton)
  expect(app.session.shell.toolMode).toBe('select')
  expect(toasts).toEqual([])
})
