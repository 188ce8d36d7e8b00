/*
 * Checks who owns the handles: a section plane that brought them takes them away again, while
 * handles switched on by the user outlast it.
 */
import { expect, test } from 'vitest'
import { openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'

test('handles that came with the section plane leave with it; those that the user switched on stay', () => {
  const panel = polysurface(1)
  const { app, select } = openEditedModel(panel)
  app.edit.bindGizmosToView(app.session.views.activeCamera, app.ui.canvas)
  const hasHandlesAfterPlane = () => {
    Object.assign(app.session.display, { sectionPlanePlaced: true, sectionPlaneSelected: true })
    app.edit.bringGizmoToSectionPlane()
    expect(app.session.edit.transformGizmoEnabled).toBe(true)
    select(panel)
    return app.session.edit.transformGizmoEnabled
  }
  expect(hasHandlesAfterPlane()).toBe(false)
  app.edit.setTransformGizmoEnabled(true)
  // The switch above has claimed the handles, so the plane finds them already on.
  expect(hasHandlesAfterPlane()).toBe(true)
})
