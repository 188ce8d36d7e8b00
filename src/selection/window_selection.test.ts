import { BoxGeometry, Mesh } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'

/** 100 units wide, in the middle of the view's height. */
function panel(name: string, x: number): Mesh {
  const mesh = new Mesh(new BoxGeometry(100, 10, 100))
  mesh.name = name
  mesh.position.x = x
  return mesh
}

/** Draws a window over the whole height from one place to another, as seen from the middle of the view. */
function selectByWindow(from: number, to: number, change: (panels: readonly Mesh[]) => object = () => ({})) {
  const panels = [panel('left', -120), panel('middle', 0), panel('right', 120)]
  const { app, pointerAt, toasts } = createSceneApp(...panels)
  Object.assign(app.loading, change(panels))
  app.selection.endRectangleGesture = () => {}
  app.session.selection.rectangleGesture = {
    purpose: 'select',
    interactionContext: app.selection.interactionContextOf(pointerAt(0, 0))!,
    startX: 200 + from,
    currentX: 200 + to,
    startY: 300,
    currentY: 500,
  } as never
  app.selection.finishWindowSelection()
  const selected = app.session.selection.selectionItems.map(({ root }) => root.name)
  return { selected, toast: toasts().at(-1) }
}

test.each([
  ['to the right takes what lies in it', -180, 100, ['left', 'middle']],
  ['to the left takes what it touches', 100, -180, ['left', 'middle', 'right']],
])('a window drawn %s', (_, from, to, expected) => {
  expect(selectByWindow(from, to).selected).toEqual(expected)
})

test('a window leaves out what is locked or hidden', () => {
  const { selected } = selectByWindow(-190, 190, ([left, middle]) => {
    middle!.visible = false
    return { isEffectivelyLocked: (object: unknown) => object === left }
  })
  expect(selected).toEqual(['right'])
  const isEffectivelyLocked = () => true
  expect(selectByWindow(190, -190, () => ({ isEffectivelyLocked }))).toEqual({
    selected: [],
    toast: '框选范围没有碰到可选对象',
  })
})
