import { describe, expect, test } from 'vitest'
import { readingCore } from '../../../tests/support/fixtures.ts'
import type { GeometryPayload, PointTuple } from '../../base/model/decoded_objects.ts'
import type { CoreBrep } from '../reading/core_types.ts'
import { exportBrepGeometry } from './brep_geometry.ts'
import { type BrepFaceTools, type BrepMeshOptions, brepFaceTools } from './face_tools.ts'
import { nakedEdgeBudget, sampleNakedEdges } from './naked_edges.ts'

const core = await readingCore()

/** A box from the origin to (2, 4, 6). Every face but those named has a saved mesh of one quad. */
function box(facesWithoutMesh: number[], [x, y, z]: PointTuple = [0, 0, 0]): CoreBrep {
  const bounds = new core.BoundingBox([x, y, z], [x + 2, y + 4, z + 6])
  const brep = core.Brep.createFromBox(new core.Box(bounds))
  const faces = brep.faces()
  for (let index = 0; index < faces.count; index++) {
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
      mesh.vertices().add(...face.pointAt(u, v))
    }
    mesh.faces().addQuadFace(0, 1, 2, 3)
    mesh.normals().computeNormals()
    face.setMesh(mesh, core.MeshType.Render)
  }
  return brep
}

function exportBox(facesWithoutMesh: number[], tools: Partial<BrepFaceTools> = {}, place?: PointTuple) {
  const failures: [number, string][] = []
  const result = exportBrepGeometry(box(facesWithoutMesh, place), {
    core,
    document: new core.File3dm(),
    displayQuality: 'balanced',
    nakedEdgeDecodeBudget: nakedEdgeBudget('balanced'),
    faceTools: { ...brepFaceTools, ...tools },
    reportFace: (face, reason) => failures.push([face, reason]),
  })
  return { ...result, failures }
}

/** The lowest and the highest corner of a geometry in the file. */
function extent(geometry: GeometryPayload | null): number[][] {
  const { data, userData } = geometry!
  const stored = [...(data.attributes['position']!.array as Float32Array)]
  const positions = stored.map((value, at) => value + userData!.tavikBrepRenderOrigin[at % 3]!)
  const along = (axis: number) => positions.filter((_, index) => index % 3 === axis)
  return [Math.min, Math.max].map((pick) => [0, 1, 2].map((axis) => pick(...along(axis))))
}

test('saved meshes are joined where they stand', () => {
  const { geometry, brepFaceGroups, brepNakedEdgeData } = exportBox([])
  expect(geometry!.data.index!.array).toHaveLength(36)
  expect(brepFaceGroups.map(({ start, count }) => [start, count])).toEqual([
    ...[0, 6, 12, 18, 24, 30].map((start) => [start, 6]),
  ])
  expect(extent(geometry)).toEqual([
    [0, 0, 0],
    [2, 4, 6],
  ])
  // A closed box has no naked edge.
  expect(brepNakedEdgeData).toMatchObject({ samplingSkipped: false, edgeCount: 0, truncated: false })
})

test.each([[[]], [[2]]])(
  'far out, corners of meshes saved in 32 bits are as exact as the polysurface, faces %j without',
  (faces) => {
    const place: PointTuple = [1e6 + 0.3, -2e6 - 0.1, 0.2]
    const [low, high] = extent(exportBox(faces, {}, place).geometry)
    for (const [axis, size] of [2, 4, 6].entries()) {
      expect(low![axis]).toBeCloseTo(place[axis]!, 6)
      expect(high![axis]! - low![axis]!).toBeCloseTo(size, 6)
    }
  },
)

test('from the first face without a saved mesh on, the middle of the Brep is the origin', () => {
  const { geometry, brepFaceGroups, failures } = exportBox([2])
  expect(failures).toEqual([])
  expect(geometry!.userData!.tavikBrepRenderOrigin).toEqual([1, 2, 3])
  expect(extent(geometry)).toEqual([
    [0, 0, 0],
    [2, 4, 6],
  ])
  const { start, count } = brepFaceGroups[2]!
  expect(geometry!.data.index!.array).toHaveLength(36)
  expect(geometry!.userData!.tavikBrepTrimEdges!.groups).toMatchObject([{ start, count, edgeCount: 24 }])
})

test('a face that fails leaves the others alone', () => {
  const createBrepFaceRenderMesh = () => {
    throw new Error('Missing outer loop')
  }
  const { geometry, brepFaceGroups, failures } = exportBox([2], { createBrepFaceRenderMesh })
  expect(failures).toEqual([[2, 'Missing outer loop']])
  expect(brepFaceGroups[2]).toMatchObject({ start: 12, count: 0 })
  expect(geometry!.data.index!.array).toHaveLength(30)
})

describe('a face that is too large for its tolerance', () => {
  function attempts(successfulAttempt: number) {
    const tolerances: number[] = []
    const createBrepFaceRenderMesh: BrepFaceTools['createBrepFaceRenderMesh'] = (...parameters) => {
      const options: BrepMeshOptions = parameters[3]
      tolerances.push(options.displayTolerance)
      expect(options.relativeTolerance / options.displayTolerance).toBeCloseTo(0.002 / 0.5)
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
    expect(tolerances).toEqual([0.5, 2, 8, 32, 128, 512])
    expect(failures).toEqual([[5, 'Surface mesh vertex limit']])
  })
})

describe('naked edges', () => {
  class BrepEdge {
    domain = [0, 1]
    pointAt = (parameter: number) => [parameter, 0, 0]
    delete() {}
  }
  const edges = { get: () => new BrepEdge(), delete() {} }
  const brep = { edges: () => edges } as unknown as CoreBrep

  function sample(nakedEdges: number, remainingCurvePoints: number) {
    const uses = new Uint32Array(nakedEdges + 2).fill(1)
    uses.set([2, 3])
    const budget = { remainingTopologyEdges: 0, remainingCurvePoints }
    const { positions, groups, ...record } = sampleNakedEdges(brep, uses, budget)
    return { ...record, segments: positions.length / 6, remaining: budget.remainingCurvePoints }
  }

  test.each([
    ['plenty of points', 2, 1000, { displayedEdgeCount: 2, truncated: false, segments: 126, remaining: 872 }],
    ['too few for all', 20, 100, { displayedEdgeCount: 12, truncated: true, segments: 84, remaining: 4 }],
    [
      'too few for one',
      20,
      7,
      { samplingSkipped: true, skipReason: 'file-global-curve-budget', truncated: true },
    ],
    ['nothing to sample', 0, 7, { samplingSkipped: false, skipReason: '', truncated: false }],
  ])('%s', (_, nakedEdges, points, expected) => {
    const record = sample(nakedEdges, points)
    expect(record).toMatchObject({ edgeCount: nakedEdges, nonManifoldEdgeCount: 1, ...expected })
  })

  test('uses that were not counted', () => {
    const record = sampleNakedEdges(brep, null, { remainingTopologyEdges: 0, remainingCurvePoints: 99 })
    expect(record).toMatchObject({ samplingSkipped: true, skipReason: 'file-global-topology-budget' })
  })
})
