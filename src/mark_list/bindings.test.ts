/*
 * Checks that bound points and normals follow their objects through moves, turns and stretching.
 * The tests bind at one place, change the object and compare where the binding leads. Where
 * `stored` is used, the JSON round trip drops the remembered object, because that property is not
 * enumerable, so the object has to be found again by its key and place.
 */
import { Group, Mesh } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import type { Point3 } from '../base/geometry/points.ts'
import type { MeasurementMark, ObjectBinding } from '../base/markup/markup_record.ts'
import { createBindings } from './bindings.ts'

/** A block that is placed at each of these heights; the members have the same id in every copy. */
function placedBlock(...heights: number[]) {
  return heights.map((height) => {
    const panel = new Mesh()
    panel.userData = { attributes: { id: 'panel' } }
    const block = new Group().add(panel)
    block.position.z = height
    return block
  })
}

/** As a mark comes back from the phone's storage. */
const stored = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))

const rounded = (point: Point3) => point.map((value) => Math.round(value * 1e6) / 1e6)

test('a point follows its object, and stays where it was without one', () => {
  const [block] = placedBlock(0)
  const { app } = createSceneApp(block!)
  const { bindPointToObject, bindingWorldPoint } = createBindings(app)
  const panel = block!.children[0]!
  // Very thin, but not flat: the inverse exists and the point must still bind. Only the scale of
  // exactly 0 further down gives null.
  panel.scale.set(2, 1, 1e-5)
  const binding = bindPointToObject(panel, [10, 20, 30])
  block!.position.x = 100
  panel.rotation.z = Math.PI / 2
  // The local x is 10 / 2 = 5. Scaled again, the point is [10, 20, 30]; the quarter turn makes it
  // [-20, 10, 30], and the block's move adds 100 to x.
  expect(rounded(bindingWorldPoint(binding, [10, 20, 30]))).toEqual([80, 10, 30])
  expect(bindingWorldPoint({ objectKey: 'gone', localPoint: [0, 0, 0] }, [1, 2, 3])).toEqual([1, 2, 3])

  panel.scale.z = 0
  expect(bindPointToObject(panel, [1, 2, 3])).toBeNull()
})

test('a stored mark also finds what was drawn after another mark was looked for', () => {
  const { app } = createSceneApp()
  const { bindPointToObject, bindingWorldPoint } = createBindings(app)
  // This search runs before the mesh exists, so a list of keys remembered from it would lack the
  // mesh that is drawn next.
  bindingWorldPoint({ objectKey: 'gone', localPoint: [0, 0, 0] }, [1, 2, 3])
  const drawn = new Mesh()
  app.session.opened.currentModel!.add(drawn)
  app.session.opened.renderableObjects.push(drawn)
  const binding = stored(bindPointToObject(drawn, [1, 2, 3]))
  drawn.position.x = 10
  expect(bindingWorldPoint(binding, [1, 2, 3])).toEqual([11, 2, 3])
})

test('a normal stays square to its face when the object is stretched', () => {
  const panel = new Mesh()
  const { app } = createSceneApp(panel)
  const { bindNormalToObject, boundNormal } = createBindings(app)
  const half = Math.SQRT1_2
  const binding = bindNormalToObject(panel, [half, 0, half])
  panel.scale.set(3, 1, 1)
  // A normal scales by the inverse: x shrinks to a third, which gives the direction [1, 0, 3].
  // Transformed like a point it would lean the other way, to [3, 0, 1].
  expect(rounded(boundNormal(binding, [0, 0, 1]))).toEqual(rounded([1 / Math.sqrt(10), 0, 3 / Math.sqrt(10)]))
})

test('a stored mark finds the copy of a block that it was taken on', () => {
  const blocks = placedBlock(0, 1000, 2000)
  const { app } = createSceneApp(...blocks)
  const { bindPointToObject, bindingWorldPoint, isMarkupOnRemovedObject } = createBindings(app)
  const second = blocks[1]!.children[0]!
  const binding = stored(bindPointToObject(second, [5, 0, 1000])) as ObjectBinding
  // The key is the same for all three copies. Only the local point together with the stored one
  // tells them apart: z = 0 in the block lands on z = 1000 just in the second copy.
  expect(binding).toEqual({ objectKey: 'panel', localPoint: [5, 0, 0] })

  const mark = {
    points: [[5, 0, 1000]],
    pointBindings: [binding],
    sourceBindings: [{ objectKey: 'panel' }],
  } as unknown as MeasurementMark
  // The first copy is removed, not the marked one. The source binding has a key and no point, so
  // it must take its copy from the point binding; the first match by key could give the wrong
  // answer.
  const removed = new Set([blocks[0]!.children[0]!])
  app.opened.isSessionRemoved = (object) => removed.has(object as Mesh)
  expect(isMarkupOnRemovedObject(mark)).toBe(false)
  blocks[1]!.position.x = 7
  // The check above made the binding remember its object, so it follows the block: 5 + 7 = 12.
  expect(bindingWorldPoint(binding, [5, 0, 1000])).toEqual([12, 0, 1000])
  removed.add(second)
  expect(isMarkupOnRemovedObject(mark)).toBe(true)
})

test('a mark from before objects had origins of their own stays on its object', () => {
  const curve = new Mesh()
  curve.userData = { attributes: { id: 'curve' } }
  curve.geometry.userData = { tavikBrepRenderOrigin: [1e6, 500, 0] }
  curve.position.set(1e6, 500, 0)
  const { app } = createSceneApp(curve)
  const { bindPointToObject, bindingWorldPoint } = createBindings(app)
  const end: Point3 = [1e6 + 60, 500, 0]
  const present = stored(bindPointToObject(curve, end))
  // The former binding holds the full coordinates, the present one only [60, 0, 0] from the
  // curve's origin. Used unchanged, the former would count the origin twice and land near x = 2e6.
  const former = { objectKey: 'curve', localPoint: end }
  // The curve moves before either binding is looked up, so neither can rely on landing exactly on
  // its stored point.
  curve.position.x += 7
  for (const binding of [present, former]) expect(bindingWorldPoint(binding, end)).toEqual([1e6 + 67, 500, 0])
})
