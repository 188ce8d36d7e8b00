/*
 * Compares the box of an enlarged label as drawn with its box in true size.
 */
import { Mesh, PlaneGeometry, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { dataOf } from '../../base/model/object_data.ts'
import { drawnBox, modelBox } from './drawable_box.ts'

test('a text that is enlarged to be seen is framed in its true size, and hit as it is drawn', () => {
  const text = new Mesh(new PlaneGeometry())
  text.scale.set(12, 6, 1)
  text.position.set(5, 5, 0)
  // The plane measures 1 by 1, so its scale draws 12 by 6; divided by the growth of 3 that is 4 by
  // 2, about the same centre.
  Object.assign(dataOf(text), { tavikPlanarLabelProxy: true, tavikLabelGrowth: 3 })
  const sizes = [drawnBox(text), modelBox(text)].map((box) => box.getSize(new Vector3()).toArray())
  expect(sizes).toEqual([
    [12, 6, 0],
    [4, 2, 0],
  ])
  expect(modelBox(text).getCenter(new Vector3()).toArray()).toEqual([5, 5, 0])
})
