/*
 * Puts a finger 3 units beside a panel whose side is at x = 50; the side of the wall behind is at
 * 49, hardly farther, so only sight tells them apart.
 */
import { BoxGeometry, Mesh, MeshBasicMaterial } from 'three'
import { expect, test } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'

test('a finger beside a panel means its edges, and none of the wall behind that the panel hides', () => {
  const [panel, wallBehind] = [100, 98].map(
    (width) => new Mesh(new BoxGeometry(width, 1, 200), new MeshBasicMaterial()),
  )
  wallBehind!.position.y = 50
  const { app, pointerAt } = createSceneApp(panel!, wallBehind!)
  const edges = [...app.selection.seenEdgesNear(pointerAt(53, 0))]
  expect(edges[0]).toMatchObject({ point: [50, expect.anything(), expect.anything()] })
  expect(new Set(edges.map(({ object }) => object))).toEqual(new Set([panel]))
  // A filter that wants nothing leaves nothing, though the panel's edge is in sight.
  expect([...app.selection.seenEdgesNear(pointerAt(53, 0), () => false)]).toEqual([])
})
