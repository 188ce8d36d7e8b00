/*
 * Runs the real render passes with the real pass cache on a recording app, and replaces single
 * display services to look inside a pass. One part follows the cache through nested passes and a
 * thrown error. The other runs the display mode pass twice, since the second run compares itself
 * with what the first one recorded, and looks at which objects it rebuilds.
 */
import { Mesh, Object3D, Points } from 'three'
import { describe, expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createPassCache } from '../open_model/pass_cache.ts'
import { createRenderPasses } from './render_passes.ts'
import { createSelectionPasses } from './selection_passes.ts'

function createPasses() {
  const { app, calls } = createRecordingApp()
  app.session.opened.currentModel = new Object3D()
  app.display.isModelCut = createSelectionPasses(app).isModelCut
  Object.assign(app.opened, createPassCache(app))
  return { app, session: app.session, calls, ...createRenderPasses(app) }
}

test('nested passes share one cache, and none stays open after an error', () => {
  const { app, session, runVisibilityPass, runMaterialPass } = createPasses()
  const seen: unknown[] = []
  // Called inside the material pass, inside a pass nested in it, and in the later visibility pass,
  // so seen holds three caches in that order.
  const look = () => seen.push(session.opened.renderPassCache)
  app.display.fastHighlightPass = () => {
    look()
    app.opened.withPassCache(look)
    throw new Error('no material')
  }
  app.display.fastVisibilityPass = look
  expect(runMaterialPass).toThrow('no material')
  expect(session.opened.renderPassCache).toBeNull()
  expect(seen[0]).toBe(seen[1])
  runVisibilityPass()
  expect(seen[2]).not.toBe(seen[0])
})

describe('a change of the display mode alone', () => {
  // Gives the objects that the second pass was narrowed to, or 'all' when restrictMaterialPass was
  // never called.
  function applyMode(change: (passes: ReturnType<typeof createPasses>) => void): unknown[] | 'all' {
    const passes = createPasses()
    const { app, session, runDisplayModePass } = passes
    const dressedPoints = new Points()
    dressedPoints.userData.tavikBaseMaterial = {}
    session.opened.renderableObjects = [new Mesh(), dressedPoints, new Points()]
    let restrictedTo: unknown[] | 'all' = 'all'
    app.display.restrictMaterialPass = (objects, pass) => {
      restrictedTo = [...objects]
      pass()
    }
    // This first run has no earlier record to compare with, so it rebuilds everything and leaves
    // the record that the second run needs.
    runDisplayModePass()
    session.shell.displaySettings.displayMode = 'wireframe'
    change(passes)
    runDisplayModePass()
    return restrictedTo
  }

  test('leaves dressed points and lines alone', () => {
    // The mesh and the points without a base material are rebuilt; of three objects only the
    // dressed points are left out.
    expect(applyMode(() => {})).toHaveLength(2)
  })

  test.each<[string, Parameters<typeof applyMode>[0]]>([
    [
      'another setting changed too',
      ({ session }) => (session.shell.displaySettings.faceColorsEnabled = false),
    ],
    ['a layer has another colour', ({ session }) => session.opened.layerSessionColors.set(1, '#ffffff')],
    ['the model was indexed again', ({ session }) => (session.opened.renderableObjects = [])],
    ['something is isolated', ({ session }) => (session.opened.isolationMode = 'hide')],
    [
      'a section cuts the model',
      ({ session }) => (session.display.sectionPlaneState = { enabled: true } as never),
    ],
  ])('rebuilds everything when %s', (_reason, change) => {
    expect(applyMode(change)).toBe('all')
  })
})
