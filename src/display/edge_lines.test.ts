import { BoxGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { edgesFoundOn } from '../base/geometry/known_edges.ts'
import { createObjectLookups } from '../open_model/object_lookups.ts'
import { createDisplay } from './index.ts'

test('with edges switched off, all of many selected objects still show theirs', () => {
  const app: App = { ...createRecordingApp().app, ui: createFakeUi() }
  Object.assign(app.opened, createObjectLookups(app))
  Object.assign(app.display, createDisplay(app))
  const panels = Array.from({ length: 100 }, () => new Mesh(new BoxGeometry(), new MeshStandardMaterial()))
  const { opened, shell } = app.session
  opened.currentModel = new Group().add(...panels)
  opened.renderableObjects.push(...panels)
  shell.displaySettings.modelEdgesEnabled = false
  const [left, ...selected] = panels
  opened.selectedMembers = new Set(selected)

  const frames: (() => void)[] = []
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run))
  vi.stubGlobal('cancelAnimationFrame', () => {})
  app.display.refreshEdgeOverlays()
  while (frames.length > 0) frames.shift()!()
  vi.unstubAllGlobals()
  expect(selected.filter((panel) => !edgesFoundOn(panel))).toEqual([])
  expect(edgesFoundOn(left!)).toBeUndefined()
})
