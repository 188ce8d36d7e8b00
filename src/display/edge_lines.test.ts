/*
 * Checks that edges are found and shown although the search is spread over frames. Requested
 * frames wait in a queue that a test empties by hand, so it can act between the scheduling of a
 * batch and its first step.
 */
import { BoxGeometry, Group, Mesh, MeshStandardMaterial } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import type { App } from '../app.ts'
import { edgesFoundOn, edgesOf } from '../base/geometry/known_edges.ts'
import { createObjectLookups } from '../open_model/object_lookups.ts'
import { createEdgeLines } from './edge_lines.ts'
import { createDisplay } from './index.ts'

const frames: (() => void)[] = []
const runFrames = () => {
  while (frames.length > 0) frames.shift()!()
}
beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run))
  // A cancelled step therefore stays queued and still runs; it returns early once its task is no
  // longer current.
  vi.stubGlobal('cancelAnimationFrame', () => {})
})
afterEach(() => vi.unstubAllGlobals())

function openPanels(count: number) {
  const app: App = { ...createRecordingApp().app, ui: createFakeUi() }
  Object.assign(app.opened, createObjectLookups(app))
  Object.assign(app.display, createDisplay(app))
  const panels = Array.from({ length: count }, () => new Mesh(new BoxGeometry(), new MeshStandardMaterial()))
  app.session.opened.currentModel = new Group().add(...panels)
  app.session.opened.renderableObjects.push(...panels)
  return { app, panels }
}

test('with edges switched off, all of many selected objects still show theirs', () => {
  const { app, panels } = openPanels(100)
  app.session.shell.displaySettings.modelEdgesEnabled = false
  const [left, ...selected] = panels
  app.session.opened.selectedMembers = new Set(selected)

  // Of the 99 selected, the first 48 are searched within this call; the batch that it queues
  // covers the rest.
  app.display.refreshEdgeOverlays()
  runFrames()
  expect(selected.filter((panel) => !edgesFoundOn(panel))).toEqual([])
  expect(edgesFoundOn(left!)).toBeUndefined()
})

test('edges that a tool snapped to before their turn came are shown, too', () => {
  const { app, panels } = openPanels(1)
  const { scheduleEdgeBatch, edgeLinesOf } = createEdgeLines(app)
  const show = vi.fn()
  app.display.refreshEdgeOverlays = show

  scheduleEdgeBatch({ force: true })
  // Asking too early marks the lines as unshown. That mark alone must bring the refresh, since the
  // batch comes to edges already known.
  expect(edgeLinesOf(panels[0]!)).toBeNull()
  edgesOf(panels[0]!)
  runFrames()
  expect(show).toHaveBeenCalledOnce()
})
