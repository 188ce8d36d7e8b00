/*
 * Drives the section plane through the whole app on a stubbed page: first drawn with two taps,
 * then restored from a saved state. The first test looks at how the model's unit decides whether a
 * small plane is accepted and how its depth is shown, the second at which bodies the plane cuts
 * away.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface } from '../../tests/support/edited_model.ts'
import { createWholeApp, stubPage } from '../../tests/support/whole_app.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'

beforeEach(stubPage)
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

// The depth is 0.1 of the model's unit in all three rows: 0.1 m reads as 100 mm.
test.each([
  ['millimetres', 2, false, 'mm', '0.1'],
  ['metres', 4, true, 'mm', '100'],
  ['no unit, as it may be one of metres', 0, true, '模型单位', '0.1'],
])('a section plane of 3 × 3 in a model of %s', (_, unitCode, isPlaced, depthUnit, depth) => {
  const { app, openModel } = createWholeApp(() => {})
  const model = openModel(editedLayers, polysurface(1))
  model.userData.settings = { modelUnitSystem: { value: unitCode } }
  app.planeTools.startSectionPlaneDrawing('horizontal')
  for (const place of [0, 3]) {
    // With the picked point fixed, the tap record can stay empty. The two taps give the corners
    // (0, 0, 0) and (3, 3, 0).
    app.markupTools.pickMarkupPlanePoint = () => ({
      ok: true,
      point: [place, place, 0],
      local: [place, place],
    })
    app.session.shell.runningTool!.takeTap({} as PointerRecord)
  }
  expect(app.session.display.sectionPlanePlaced).toBe(isPlaced)
  app.planeTools.syncSectionPanel()
  expect(app.ui.sectionClippingDepthUnit.textContent).toBe(depthUnit)
  expect(app.ui.sectionClippingDepth.value).toBe(depth)
})

test.each([
  ['something small was left', 1, {}],
  ['much is hidden', 4, { visible: false }],
  ['as much stands', 4, {}],
])('a plane between sheets parts them, also where %s far away', (_, count, attributes) => {
  const { app, openModel } = createWholeApp(() => {})
  // The sheets lie 0.1 apart but 3,000,000 from the other bodies, and the plane at 0.05 must still
  // part the first from the second.
  const sheets = [0, 0.1, 0.2, 0.3].map((height) => polysurface(1).translateX(3e6).translateZ(height))
  const far = Array.from({ length: count }, () => polysurface(1))
  for (const { userData } of far) Object.assign(userData.attributes, attributes)
  openModel(editedLayers, ...far, ...sheets)
  app.planeTools.restoreSectionPlane({
    created: true,
    state: { enabled: true },
    position: [3e6, 0, 0.05],
    quaternion: [0, 0, 0, 1],
    scale: [2, 2, 1],
  })
  expect(sheets.map(app.display.isCutAway)).toEqual([true, false, false, false])
})
