/*
 * Runs rebuildWorldGrid against a recording app and compares the groups it leaves in the scene
 * group, so reuse shows as the same object and rebuilding as a new one.
 */
import type { Object3D } from 'three'
import { expect, test } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createWorldGrid } from './world_grid.ts'

test('lines are made anew for another look or unit, and stay when the model merely changed', () => {
  const { app } = createRecordingApp()
  let millimetersPerUnit = 1
  Object.assign(app, { ui: createFakeUi() })
  Object.assign(app.opened, { millimetersPerModelUnit: () => millimetersPerUnit })
  const { rebuildWorldGrid } = createWorldGrid(app)
  const rebuilt = (): Object3D[] => {
    rebuildWorldGrid()
    // A copy, because rebuilding changes the children array in place and earlier results would
    // change with it.
    return [...app.session.display.worldGridGroup.children]
  }
  const first = rebuilt()
  expect(rebuilt()[0]).toBe(first[0])
  millimetersPerUnit = 1000
  const inMetres = rebuilt()
  // One group per plane; six would mean that the old ones had stayed.
  expect(inMetres).toHaveLength(3)
  expect(inMetres[0]).not.toBe(first[0])
  app.session.shell.displaySettings.worldGridDensity = 'fine'
  expect(rebuilt()[0]).not.toBe(inMetres[0])
})
