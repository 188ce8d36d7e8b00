/*
 * Runs the analysis on small three.js shapes and compares the Chinese report word for word, so a
 * changed message or order of clauses shows up here too. Later cases look at the result itself:
 * limits, cut lines and arrays that equal shapes share. The helpers mark objects through
 * `userData`, which decides whether edges come from the file or from the triangles.
 */
import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  CircleGeometry,
  Group,
  Line,
  Mesh,
  type Object3D,
  PlaneGeometry,
  SphereGeometry,
} from 'three'
import { expect, test } from 'vitest'
import { analyzeEdges, describeEdgeAnalysis } from './edge_analysis.ts'
import type { EdgeMode } from './edge_topology.ts'

/**
 * 'Mesh' is the one type whose results are shared between equal shapes.
 */
function surface(geometry: BufferGeometry, objectType = 'Mesh', data: object = {}): Mesh {
  const mesh = new Mesh(geometry)
  mesh.userData = { objectType, ...data }
  return mesh
}

const analyze = (
  objects: Object3D[],
  mode: EdgeMode = 'naked',
  quality: 'performance' | 'balanced' = 'balanced',
) => analyzeEdges(objects, mode, quality)

/** A box with its corners stored once per side; without the last sides when they are not drawn. */
function box(sides = 6): BufferGeometry {
  const geometry = new BoxGeometry(2000, 1000, 500)
  // A side is two triangles, six index entries. With 5 sides the last 6 entries aren't drawn,
  // which opens four edges.
  geometry.setDrawRange(0, sides * 6)
  return geometry
}

/** Three wings on one line. */
const wings = new BufferGeometry().setAttribute(
  'position',
  new BufferAttribute(
    new Float32Array([0, 0, 0, 0, 0, 1, 1, 0, 0, 0, 0, 0, 0, 0, 1, -1, 1, 0, 0, 0, 0, 0, 0, 1, -1, -1, 0]),
    3,
  ),
)

/** As four-sided faces leave it that end in a point. */
function withNeedle(geometry: BufferGeometry): BufferGeometry {
  const corners = [...geometry.index!.array]
  // If it were counted, the extra triangle would add its first side twice, and an edge of two
  // faces would seem to have four.
  return geometry.setIndex([...corners, corners[0]!, corners[1]!, corners[1]!])
}

/** Four sides are open, and three faces meet in one. */
const knownEdges = (geometry: BufferGeometry) => {
  // Mode 'all' reports the count of 12, while the other modes count among the five listed edges,
  // so the two numbers needn't agree.
  geometry.userData['tavikFileEdges'] = {
    count: 12,
    positions: { array: new Float32Array(5 * 6) },
    edges: [1, 1, 1, 1, 3].flatMap((faces) => [2, 1000, 0, faces]),
  }
  return geometry
}
const curve = new Line()
curve.userData.objectType = 'Curve'
const block = new Group()
block.userData.isRhinoInstance = true

// The rim of the plate is 48 lines but one edge. A `sourceBrepFaceIndex` of 0 counts as set, so
// that plane is read from its mesh although the file's edges are attached.
test.each([
  ['a closed box', [surface(box())], 'naked', '未发现外露边缘（所选对象边界闭合）；网格边界为近似分析'],
  ['a box without a side', [surface(box(5))], 'naked', '发现 4 条/段外露边缘；网格边界为近似分析'],
  [
    'a round plate',
    [surface(new CircleGeometry(500, 48))],
    'naked',
    '发现 1 条/段外露边缘；网格边界为近似分析',
  ],
  [
    'all edges of a box, without its diagonals',
    [surface(box())],
    'all',
    '发现 12 条/段全部边缘；依据显示网格近似分析',
  ],
  [
    'a surface whose edges the file knows',
    [surface(knownEdges(box()), 'Brep')],
    'naked',
    '发现 4 条外露边缘；另有 1 条/段非流形边（未计入外露边缘）',
  ],
  ['all of them', [surface(knownEdges(box()), 'Brep')], 'all', '发现 12 条全部边缘'],
  [
    'one face of it',
    [surface(knownEdges(new PlaneGeometry()), 'Surface', { sourceBrepFaceIndex: 0 })],
    'naked',
    '发现 4 条/段外露边缘；网格边界为近似分析',
  ],
  [
    'three wings on one line',
    [surface(wings)],
    'naked',
    '发现 6 条/段外露边缘；网格边界为近似分析；另有 1 条/段非流形边（未计入外露边缘）',
  ],
  [
    'the line itself',
    [surface(wings), curve],
    'non-manifold',
    '发现 1 条/段非流形边缘；跳过 1 项不支持的物件；依据显示网格近似分析',
  ],
  [
    'a box with a triangle that has two corners in one place',
    [surface(withNeedle(new BoxGeometry()))],
    'non-manifold',
    '未发现非流形边缘；依据显示网格近似分析',
  ],
  ['only curves', [curve], 'naked', '曲线和点没有面边界，不能进行外露边缘分析'],
  ['a block', [curve, block], 'naked', '图块暂不直接分析，请先炸开图块后选择其中的曲面或网格'],
  ['a mesh without triangles', [surface(new BufferGeometry())], 'naked', '当前选择没有可分析的曲面或网格'],
  ['nothing', [], 'naked', '请先选中曲面、多重曲面或网格模型'],
] as [string, Object3D[], EdgeMode, string][])('%s', (_, objects, mode, text) => {
  expect(describeEdgeAnalysis(analyze(objects, mode))).toBe(text)
})

test('a triangle without an area closes the gap between its neighbours', () => {
  const [a, b, c, top, bottom] = [
    [0, 0, 0],
    [1, 0, 0],
    [2, 0, 0],
    [1, 1, 0],
    [1, -1, 0],
  ]
  // The last triangle lies flat on the line from a to c and pairs with the sides a-b, b-c and c-a.
  // Without it those would be open too: 7 instead of 4.
  const triangles = [a, b, top, b, c, top, c, a, bottom, a, c, b].flatMap((corner) => corner!)
  const geometry = new BufferGeometry().setAttribute(
    'position',
    new BufferAttribute(new Float32Array(triangles), 3),
  )
  expect(analyze([surface(geometry)]).found[0]!.edges.edgeCount).toBe(4)
})

test('all objects together keep to the limits of the display quality', () => {
  const ball = () => surface(new SphereGeometry(1, 150, 100))
  const analysis = analyze([ball(), ball(), curve], 'all', 'performance')
  const { found, skipped } = analysis
  // A ball has 29,700 triangles. The first one leaves 10,300 of 40,000 and no lines, so the second
  // is left out; the curve behind it is still looked at.
  expect([found.length, skipped]).toEqual([1, ['too-large', 'curve']])
  const text = describeEdgeAnalysis(analysis)
  expect(text).toContain('跳过 1 项不支持的物件；已达分析上限，另有 1 项未分析')
  expect(text).toContain('画线已达上限，有 1 个物件的边缘未全部画出')
  const { edges } = found[0]!
  // 29,700 * 3 / 2 = 44,550 sides are counted, also when only 20,000 of them are drawn.
  expect([edges.positions.length / 6, edges.truncated, edges.edgeCount > 40_000]).toEqual([
    20_000,
    true,
    true,
  ])
})

test('the last of many surfaces is shown as the first one', () => {
  const geometry = knownEdges(new PlaneGeometry())
  // 6000 surfaces with 4 lines each need 24,000 lines, more than the 20,000 for meshes at this
  // quality. Edges from the file have a limit of their own.
  const surfaces = Array.from({ length: 6000 }, () => surface(geometry, 'Brep'))
  const { found } = analyze(surfaces, 'naked', 'performance')
  expect(found.at(-1)!.edges.positions).toEqual(found[0]!.edges.positions)
  expect(found.at(-1)!.edges.positions).toHaveLength(4 * 6)
})

test('panels of the same shape have their lines in common; what the file calls a surface has its own', () => {
  const panel = () => new BoxGeometry(1200, 40, 3000)
  const bent = [
    { start: 0, count: 18 },
    { start: 18, count: 18 },
  ]
  const meshes = [surface(panel()), surface(panel()), surface(panel(), 'Extrusion', { brepFaceGroups: bent })]
  for (const mode of ['naked', 'all'] as const) {
    const [first, second, other] = analyze(meshes, mode).found.map(({ edges }) => edges.positions)
    // `toBe` asks for the very same array, though each panel has its own geometry: writing into
    // one result would change the other.
    expect(second).toBe(first)
    expect(other).not.toBe(first)
  }
})
