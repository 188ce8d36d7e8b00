/*
 * Runs commands on texts made of two forms, a sprite and a flat plane, each pointing to the other
 * or marking itself through its user data. The scene is built anew before each test around the
 * same two text groups and one box. The tests then select everything or by type, finish a window
 * over one text, or measure it. What got selected is read back from the session as root objects.
 */
import { BoxGeometry, Group, Mesh, PlaneGeometry, Sprite, Vector3 } from 'three'
import { beforeEach, expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { createSelectionBounds } from './selection_bounds.ts'

/** A text of 120 × 20 units that is drawn flat in its plane; its other form, which faces the viewer, is not used. */
function flatText(x: number) {
  // Turned by a quarter about x, the plane lies in x and z, so a text measures 120 by 0 by 20, as
  // the last test expects.
  const [label, plane] = [new Sprite(), new Mesh(new PlaneGeometry(120, 20).rotateX(Math.PI / 2))]
  plane.userData['tavikPlanarLabelProxy'] = true
  label.userData['tavikPlanarLabelProxy'] = plane
  const text = new Group().add(label, plane)
  text.position.x = x
  Object.assign(text.userData, { objectType: 'Text', annotation: { kind: 'Text' } })
  for (const form of text.children) form.userData['tavikBaseVisible'] = true
  label.visible = false
  return text
}

let scene: ReturnType<typeof createSceneApp>
const text = flatText(0)
const textOutsideOfView = flatText(900)

beforeEach(() => {
  // Hidden for the moment only: `tavikBaseVisible` stays true, and the first test shows that this
  // is enough to be selected.
  textOutsideOfView.children.forEach((form) => {
    form.visible = false
  })
  scene = createSceneApp(text, textOutsideOfView, new Mesh(new BoxGeometry()))
})

const selectedRoots = () => scene.app.session.opened.selectionItems.map(({ root }) => root)

test('texts that the camera leaves out are selected with everything else', () => {
  scene.app.selection.selectAllVisible()
  expect(selectedRoots()).toHaveLength(3)
  scene.app.selection.selectByType('text')
  expect(selectedRoots()).toEqual([text, textOutsideOfView])

  for (const form of textOutsideOfView.children) form.userData['tavikBaseVisible'] = false
  scene.app.selection.selectByType('text')
  expect(selectedRoots()).toEqual([text])
})

// The text reaches from -60 to 60. Drawn leftwards, 90 to 40 touches its end; drawn rightwards, 40
// to 90 would have to contain it.
test.each([
  ['its last letters, drawn to the left', 90, 40, true],
  ['its last letters, drawn to the right', 40, 90, false],
  ['all of it', -70, 70, true],
])('a window around %s', (_case, from, to, isCaught) => {
  const { app, pointerAt } = scene
  const context = app.views.interactionContextOf(pointerAt(0, 0))!
  app.session.selection.rectangleGesture = {
    purpose: 'select',
    interactionContext: context,
    startX: 200 + from,
    currentX: 200 + to,
    startY: 389,
    currentY: 411,
  } as never
  app.selection.endRectangleGesture = () => {}
  app.selection.finishWindowSelection()
  expect(selectedRoots().includes(text)).toBe(isCaught)
})

test('a text measures what it covers in its plane', () => {
  const bounds = createSelectionBounds(scene.app)
  scene.app.selection.selectItems([scene.app.selection.resolveSelectionItem(text)])
  const { x, y, z } = bounds.selectionExtent()!.getSize(new Vector3())
  expect([x, y, z].map(Math.round)).toEqual([120, 0, 20])
  expect(bounds.selectionItemsBounds()!.getSize(new Vector3()).x).toBeGreaterThan(x)
})
