/*
 * Checks that navigation boxes keep their place far from the origin by measuring them while the
 * frame is drawn, the only time they are in the scene.
 */
import { Box3, type LineSegments } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface } from '../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../tests/support/whole_app.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('in survey coordinates, too, the boxes that stand in for a moved model stand where its panels do', () => {
  const drawn = new Box3()
  const { app, openModel } = createWholeApp((_, scene) => {
    scene.updateMatrixWorld()
    scene.traverseVisible((object) => {
      if (object.parent?.name === '导航临时包围框') drawn.expandByObject(object as LineSegments)
    })
  })
  // Near 4e8 neighbouring single-precision numbers lie 32 apart, so absolute positions would lose
  // the 2.2 between these panels; the tolerance of 1e-3 demands positions relative to a nearby
  // origin.
  const panels = [0.1, 2.3].map((place) => polysurface(1).translateX(4e8 + place))
  openModel(editedLayers, ...panels)
  app.display.renderMainFrame(app.session.views.activeCamera, true)
  const expected = panels.reduce((box, panel) => box.expandByObject(panel), new Box3())
  expect(drawn.min.distanceTo(expected.min)).toBeLessThan(1e-3)
  expect(drawn.max.distanceTo(expected.max)).toBeLessThan(1e-3)
})
