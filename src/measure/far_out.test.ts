import { type Group, type Line, type Mesh, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { decodeFile } from '../../tests/support/decode.ts'
import { modelFile } from '../../tests/support/fixtures.ts'
import { labelSurface } from '../../tests/support/label_surface.ts'
import { formatLength } from '../base/geometry/formats.ts'
import { drawnVertices } from '../base/model/drawn_geometry.ts'
import { LabelMaker } from '../open_model/labels/label_sprites.ts'
import { SharedMaterials } from '../opening/core/shared_materials.ts'
import { SceneBuilder } from '../opening/loader/scene_builder.ts'
import { measureRenderCurveLength } from './core/curve_length.ts'

/**
 * From 20 up to 92.57, so most sizes have a fraction that coarse rounding would change.
 */
const sizes = Array.from({ length: 60 }, (_, at) => 20 + at * 1.23)

/** Turned lines, points and extruded panels of these sizes, at a place far from the model's origin. */
const sizesAt = (away: number) =>
  modelFile(
    `sizes-at-${away}`,
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      const objects = document.objects()
      for (const [at, size] of sizes.entries()) {
        const start = [away + at * 10.1, away / 3, away / 7 - at]
        // Turned by `at` radians within one z plane: the squares of cosine and sine add up to 1,
        // so the drawn length stays `size`, whatever the direction.
        const end = [start[0]! + size * Math.cos(at), start[1]! + size * Math.sin(at), start[2]!]
        // Line, point, panel: the test takes the children in threes and counts on this order.
        objects.addPolyline([start, end], null)
        objects.addPoint(end, null)
        // As surfaces are saved: the corners of their meshes are rounded.
        const [x, y, z] = start as [number, number, number]
        const brep = core.Brep.createFromBox(
          new core.Box(new core.BoundingBox([x, y, z], [x + size, y + 1, z + 1])),
        )
        const faces = brep.faces()
        for (let index = 0; index < faces.count; index++) {
          const face = faces.get(index)
          // The ends of both domains are the corners of the face, and going around them in turn
          // keeps the quad from crossing itself.
          const [[u0, u1], [v0, v1]] = [face.domain(0), face.domain(1)]
          const mesh = new core.Mesh()
          mesh.vertices().add(...face.pointAt(u0, v0))
          mesh.vertices().add(...face.pointAt(u1, v0))
          mesh.vertices().add(...face.pointAt(u1, v1))
          mesh.vertices().add(...face.pointAt(u0, v1))
          mesh.faces().addQuadFace(0, 1, 2, 3)
          face.setMesh(mesh, core.MeshType.Render)
        }
        objects.addBrep(brep, null)
      }
    },
    { away, sizes },
  )

async function openScene(bytes: Uint8Array): Promise<Group> {
  const { document, objects, warnings } = await decodeFile(bytes)
  const builder = new SceneBuilder(new LabelMaker(labelSurface), warnings)
  return builder.buildRoot({ ...document, objects }, new SharedMaterials(), async () => {})
}

function placesOf(object: Object3D): Vector3[] {
  const { geometry, matrixWorld } = object as Mesh
  // Nothing is rendered here, so the world matrix has to be brought up to date by hand, parents
  // included. It is updated in place, which is why it can be taken out of the object before.
  object.updateWorldMatrix(true, false)
  return drawnVertices(geometry).map((vertex) =>
    new Vector3().fromBufferAttribute(geometry.getAttribute('position'), vertex).applyMatrix4(matrixWorld),
  )
}

test.each([0, 5e4, 1e6, 1e8])('%d mm from the origin every length reads as it was drawn', async (away) => {
  const { children } = await openScene((await sizesAt(away)).bytes)
  const read = sizes.map((_, at) => {
    const [line, point, panel] = children.slice(at * 3, at * 3 + 3) as [Object3D, Object3D, Object3D]
    const [start] = placesOf(line)
    const xs = placesOf(panel).map(({ x }) => x)
    // Three ways to the same size: along the curve, from the start of the line to the separate
    // point at its end, and the width of the panel in x, the only axis along which it is `size`
    // long.
    const lengths = [
      measureRenderCurveLength(line as Line)!.value,
      start!.distanceTo(placesOf(point)[0]!),
      Math.max(...xs) - Math.min(...xs),
    ]
    // One millimetre per model unit, as the file was written in millimetres. Texts are compared
    // because the reading is what has to hold, not the last bits of the number.
    return lengths.map((length) => formatLength(length, 1))
  })
  expect(read).toEqual(sizes.map((size) => Array(3).fill(formatLength(size, 1))))
})
