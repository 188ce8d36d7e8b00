/*
 * Checks how `exportBrepGeometry` joins saved face meshes with generated ones, mostly on a small
 * box whose faces do or don't bring a mesh. `box` builds the Brep, `exportBox` runs the export
 * with real or replaced face tools and collects the reported failures, and `extent` undoes the
 * shift to the render origin so that results compare in file coordinates. The last two tests send
 * a model file through `decodeFile` and look at the edges told in `tavikFileEdges`.
 */
import { describe, expect, test } from 'vitest'
import { decodeFile } from '../../../tests/support/decode.ts'
import { modelFile, readingCore } from '../../../tests/support/fixtures.ts'
import type { GeometryPayload, PointTuple } from '../../base/model/decoded_objects.ts'
import type { CoreBrep } from '../reading/core_types.ts'
import { exportBrepGeometry } from './brep_geometry.ts'
import { type BrepFaceTools, type BrepMeshOptions, brepFaceTools } from './face_tools.ts'

const core = await readingCore()

/** A box from the origin to (2, 4, 6). Every face but those named has a saved mesh of one quad. */
function box(facesWithoutMesh: number[], [x, y, z]: PointTuple = [0, 0, 0]): CoreBrep {
  const bounds = new core.BoundingBox([x, y, z], [x + 2, y + 4, z + 6])
  const brep = core.Brep.createFromBox(new core.Box(bounds))
  const faces = brep.faces()
  for (let index = 0; index < faces.count; index++) {
    // Without `setMesh` the export finds nothing to reuse for this face and has to triangulate it.
    if (facesWithoutMesh.includes(index)) continue
    const face = faces.get(index)
    const [[u0, u1], [v0, v1]] = [face.domain(0), face.domain(1)]
    const mesh = new core.Mesh()
    for (const [u, v] of [
      [u0, v0],
      [u1, v0],
      [u1, v1],
      [u0, v1],
    ]) {
      // A box face is flat, so the four corners of its domain are its corners in space, and one
      // quad covers it whole.
      mesh.vertices().add(...face.pointAt(u, v))
    }
    mesh.faces().addQuadFace(0, 1, 2, 3)
    mesh.normals().computeNormals()
    face.setMesh(mesh, core.MeshType.Render)
  }
  return brep
}

/**
 * `tools` replaces single face tools while the others stay real; `place` is the lowest corner of
 * the box.
 */
function exportBox(facesWithoutMesh: number[], tools: Partial<BrepFaceTools> = {}, place?: PointTuple) {
  const failures: [number, string][] = []
  const result = exportBrepGeometry(box(facesWithoutMesh, place), {
    core,
    document: new core.File3dm(),
    displayQuality: 'balanced',
    faceTools: { ...brepFaceTools, ...tools },
    reportFace: (face, reason) => failures.push([face, reason]),
  })
  return { ...result, failures }
}

/** The lowest and the highest corner of a geometry in the file. */
function extent(geometry: GeometryPayload | null): number[][] {
  const { data, userData } = geometry!
  // Spread into plain numbers first: `map` on a Float32Array would round each sum to 32 bits again
  // and lose what the render origin preserves.
  const stored = [...(data.attributes['position']!.array as Float32Array)]
  const positions = stored.map((value, at) => value + userData!.tavikBrepRenderOrigin[at % 3]!)
  const along = (axis: number) => positions.filter((_, index) => index % 3 === axis)
  return [Math.min, Math.max].map((pick) => [0, 1, 2].map((axis) => pick(...along(axis))))
}

test('saved meshes are joined where they stand', () => {
  // Each quad counts as two triangles, so six faces give 6 · 6 = 36 indices, and each group starts
  // where the one before it ends.
  const { geometry, brepFaceGroups } = exportBox([])
  expect(geometry!.data.index!.array).toHaveLength(36)
  expect(brepFaceGroups.map(({ start, count }) => [start, count])).toEqual([
    ...[0, 6, 12, 18, 24, 30].map((start) => [start, 6]),
  ])
  expect(extent(geometry)).toEqual([
    [0, 0, 0],
    [2, 4, 6],
  ])
  // Those of a closed box are all known by the mesh.
  expect(geometry!.userData!.tavikFileEdges).toEqual({ count: 12 })
})

// The inner brackets are argument lists: `faces` is [] in the first run, where the core joins the
// saved meshes, and [2] in the second, where every mesh becomes a part around the render origin.
test.each([[[]], [[2]]])(
  'far out, corners of meshes saved in 32 bits are as exact as the polysurface, faces %j without',
  (faces) => {
    const place: PointTuple = [1e6 + 0.3, -2e6 - 0.1, 0.2]
    const [low, high] = extent(exportBox(faces, {}, place).geometry)
    for (const [axis, size] of [2, 4, 6].entries()) {
      // Six digits allow an error of 0.0000005, while neighbouring 32-bit floats near 1,000,000
      // lie 0.0625 apart. Saved vertices alone can't pass; their corners must have been restored
      // from the Brep.
      expect(low![axis]).toBeCloseTo(place[axis]!, 6)
      expect(high![axis]! - low![axis]!).toBeCloseTo(size, 6)
    }
  },
)

test('from the first face without a saved mesh on, the middle of the Brep is the origin', () => {
  const { geometry, brepFaceGroups, failures } = exportBox([2])
  expect(failures).toEqual([])
  // Half way between (0, 0, 0) and (2, 4, 6).
  expect(geometry!.userData!.tavikBrepRenderOrigin).toEqual([1, 2, 3])
  expect(extent(geometry)).toEqual([
    [0, 0, 0],
    [2, 4, 6],
  ])
  const { start, count } = brepFaceGroups[2]!
  expect(geometry!.data.index!.array).toHaveLength(36)
  // Only the generated face tells trim edges. Its outline has four segments of two ends with three
  // coordinates each: 4 · 2 · 3 = 24 numbers.
  expect(geometry!.userData!.tavikBrepTrimEdges!.groups).toMatchObject([{ start, count, edgeCount: 24 }])
})

test('a face that fails leaves the others alone', () => {
  const createBrepFaceRenderMesh = () => {
    throw new Error('Missing outer loop')
  }
  // The message is none of the size limits, so there is no coarser attempt. The failed face keeps
  // an empty group at 12, after the 2 · 6 indices of faces 0 and 1, and the five others give 30.
  const { geometry, brepFaceGroups, failures } = exportBox([2], { createBrepFaceRenderMesh })
  expect(failures).toEqual([[2, 'Missing outer loop']])
  expect(brepFaceGroups[2]).toMatchObject({ start: 12, count: 0 })
  expect(geometry!.data.index!.array).toHaveLength(30)
})

describe('a face that is too large for its tolerance', () => {
  // Lets the mesher fail until the given attempt, then hands over to the real one. Only face 5
  // lacks a mesh, so the tolerances gathered all belong to that face.
  function attempts(successfulAttempt: number) {
    const tolerances: number[] = []
    const createBrepFaceRenderMesh: BrepFaceTools['createBrepFaceRenderMesh'] = (...parameters) => {
      const options: BrepMeshOptions = parameters[3]
      tolerances.push(options.displayTolerance)
      expect(options.relativeTolerance / options.displayTolerance).toBeCloseTo(0.002 / 0.5)
      // The tolerance is already noted, so the length is the number of the current attempt. The
      // message must match an entry of `SIZE_LIMITS` exactly, or the error would count as final.
      if (tolerances.length < successfulAttempt) throw new Error('Surface mesh vertex limit')
      return brepFaceTools.createBrepFaceRenderMesh(...parameters)
    }
    const { failures } = exportBox([5], { createBrepFaceRenderMesh })
    return { tolerances, failures }
  }

  test('is drawn more coarsely', () => {
    expect(attempts(3)).toEqual({ tolerances: [0.5, 2, 8], failures: [] })
  })

  test('is given up after five coarser attempts', () => {
    const { tolerances, failures } = attempts(99)
    // The first attempt and five coarser ones, each four times the last: 0.5 · 4⁵ = 512. After
    // that the error reaches `reportFace`.
    expect(tolerances).toEqual([0.5, 2, 8, 32, 128, 512])
    expect(failures).toEqual([[5, 'Surface mesh vertex limit']])
  })
})

test('an open cylinder tells its rims, however many surfaces stand before it', async () => {
  const { bytes } = await modelFile('open-cylinders', (core, document) => {
    const cylinder = new core.Cylinder(new core.Circle(300), 1000).toBrep(false, false)
    const panel = core.Brep.createFromSurface(
      new core.PlaneSurface(core.Plane.worldXY(), [0, 1000], [0, 500]),
    )
    // The same cylinder stands before and after 3000 panels, so that both must tell the same
    // edges.
    document.objects().addBrep(cylinder, null)
    for (let index = 0; index < 3000; index++) document.objects().addBrep(panel, null)
    document.objects().addBrep(cylinder, null)
  })
  const { objects } = await decodeFile(bytes)
  const [first, panel, last] = [objects[0], objects[1], objects.at(-1)].map(
    (record) => (record!.geometry as GeometryPayload).userData!.tavikFileEdges!,
  )
  expect(last).toEqual(first)
  // Each edge takes four numbers; the second is its length and the third its radius, 0 for a
  // straight one. A rim of radius 300 is 2π · 300 = 600π long, the seam as long as the cylinder is
  // high.
  const rim = [4, expect.closeTo(600 * Math.PI, 6), expect.closeTo(300, 9), 1]
  const seam = [2, expect.closeTo(1000, 9), 0, 2]
  expect(first!.count).toBe(3)
  expect(first!.edges).toHaveLength(12)
  expect(first!.edges).toEqual(expect.arrayContaining([...rim, ...seam]))
  expect(panel!.edges!.filter((_, at) => at % 4 === 3)).toEqual([1, 1, 1, 1])
})

test('a circle with a dent has a radius beside it alone', async () => {
  const { bytes } = await modelFile('dented-tube', (core, document) => {
    const outline = new core.Circle(300).toNurbsCurve()
    const points = outline.points()
    const [x, y, z, weight] = points.get(1)
    // Scaling x and y but not the weight pulls this one control point outwards by 1 %, which bends
    // a single quarter of the circle out of shape.
    points.set(1, [x * 1.01, y * 1.01, z, weight])
    document.objects().addExtrusion(core.Extrusion.create(outline, 100, true), null)
  })
  const { objects } = await decodeFile(bytes)
  const { edges } = (objects[0]!.geometry as GeometryPayload).userData!.tavikFileEdges!
  const [dent, rest] = [0, 4].map((at) => edges!.slice(at + 1, at + 3))
  // The dented quarter is a little longer than the 150π ≈ 471.239 of a true one and has no radius.
  // The other three stay one arc of 3 · 150π = 450π.
  expect(dent).toEqual([expect.closeTo(472.963, 3), 0])
  expect(rest).toEqual([expect.closeTo(450 * Math.PI, 6), expect.closeTo(300, 6)])
})
