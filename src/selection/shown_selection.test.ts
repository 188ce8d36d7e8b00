/*
 * Checks on small scenes of boxes when looking for an object turns the view, and when it reports
 * that the object is out of sight. The helper returns the side passed to the turning call, or null
 * when no such call was made.
 */
import { Box3, BoxGeometry, Mesh, MeshBasicMaterial, type Vector3 } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'

/** Where the eye stands after a panel was found: the view looks from the front, and stays when nothing is said. */
function sideShowing(panel: 'front' | 'back' | 'left') {
  const wall = (width: number, length: number, x: number, y: number) => {
    const mesh = new Mesh(new BoxGeometry(width, length, 900), new MeshBasicMaterial())
    mesh.position.set(x, y, 0)
    return mesh
  }
  const panels = { front: wall(900, 4, 0, -100), back: wall(900, 4, 0, 100), left: wall(4, 190, -460, 0) }
  const { app, calls } = createSceneApp(...Object.values(panels))
  app.session.views.singleViewPreset = 'front'
  // Sight rays start one diagonal of these bounds away from the object, so the bounds must enclose
  // the scene.
  app.session.display.modelBounds.copy(new Box3().setFromObject(app.session.opened.currentModel!))
  app.selection.selectObject(panels[panel])
  app.selection.showSelection()
  const turned = calls.find(([name]) => name === 'navigation.frameFreeView')
  return turned ? (turned[2] as Vector3) : null
}

test('a found panel is turned into sight when the view hides it or shows only its edge', () => {
  expect(sideShowing('front')).toBeNull()
  expect(sideShowing('back')!.y).toBeGreaterThan(0.5)
  // From the front this panel shows only its edge: 4 wide, counted as 18 (0.02 × 900), against 190
  // from the left.
  expect(sideShowing('left')!.x).toBeLessThan(-0.5)
})

test('what stands in a closed box is in sight from nowhere, unless the box is transparent', () => {
  const [machine, housing] = [100, 900].map(
    (size) => new Mesh(new BoxGeometry(size, size, size), new MeshBasicMaterial()),
  )
  const { app } = createSceneApp(machine!, housing!)
  app.session.display.modelBounds.copy(new Box3().setFromObject(housing!))
  app.selection.selectObject(machine!)
  // The housing stands before every sampled place, so the share in sight is about 0.1, which does
  // not exceed the limit of 0.1.
  expect(app.selection.showSelection()).toBe(false)
  app.session.shell.displaySettings.displayMode = 'transparent'
  expect(app.selection.showSelection()).toBe(true)
})
