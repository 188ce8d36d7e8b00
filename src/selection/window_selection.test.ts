/*
 * Finishes windows over three panels in a row and compares the names of what was selected, and in
 * one case the last toast. Each call of `selectByWindow` builds its own scene, so changes such as
 * locks or cuts do not leak into the next.
 */
import { Box3, BoxGeometry, Mesh } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import type { App } from './app.ts'

/** 100 units wide, in the middle of the view's height. */
function panel(name: string, x: number): Mesh {
  const mesh = new Mesh(new BoxGeometry(100, 10, 100))
  mesh.name = name
  mesh.position.x = x
  return mesh
}

/** Draws a window over the whole height from one place to another, as seen from the middle of the view. */
function selectByWindow(
  from: number,
  to: number,
  change: (app: App, panels: readonly Mesh[]) => void = () => {},
) {
  const panels = [panel('left', -120), panel('middle', 0), panel('right', 120)]
  const { app, pointerAt, toasts } = createSceneApp(...panels)
  // Applied once the app exists and before the window is finished, so a test can hide panels or
  // replace services.
  change(app, panels)
  app.selection.endRectangleGesture = () => {}
  app.session.selection.rectangleGesture = {
    purpose: 'select',
    interactionContext: app.views.interactionContextOf(pointerAt(0, 0))!,
    startX: 200 + from,
    currentX: 200 + to,
    startY: 300,
    currentY: 500,
  } as never
  app.selection.finishWindowSelection()
  const selected = app.session.opened.selectionItems.map(({ root }) => root.name)
  return { selected, toast: toasts().at(-1) }
}

// The panels reach from -170 to -70, -50 to 50 and 70 to 170. A window from -180 to 100 contains
// the first two and only touches the third.
test.each([
  ['to the right takes what lies in it', -180, 100, ['left', 'middle']],
  ['to the left takes what it touches', 100, -180, ['left', 'middle', 'right']],
])('a window drawn %s', (_, from, to, expected) => {
  expect(selectByWindow(from, to).selected).toEqual(expected)
})

test('a window leaves out what is locked or hidden', () => {
  const { selected } = selectByWindow(-190, 190, (app, [left, middle]) => {
    middle!.visible = false
    app.opened.isEffectivelyLocked = (object) => object === left
  })
  expect(selected).toEqual(['right'])
  const lockAll = (app: App) => {
    app.opened.isEffectivelyLocked = () => true
  }
  expect(selectByWindow(190, -190, lockAll)).toEqual({ selected: [], toast: '框选范围没有碰到可选对象' })
})

test('a window takes panels by what a cut has left of them', () => {
  // With x = 10 the middle panel keeps -50 to 10 and fits a window that ends at 30. The right one
  // keeps nothing, so a window from 20 to 190 finds neither.
  const cutAt = (x: number) => (app: App) => {
    const kept = new Box3().setFromArray([-1000, -1000, -1000, x, 1000, 1000])
    app.display.boxKeptBySection = (_, box) => box.clone().intersect(kept)
  }
  expect(selectByWindow(-180, 30, cutAt(10)).selected).toEqual(['left', 'middle'])
  expect(selectByWindow(190, 20, cutAt(10)).selected).toEqual([])
})
