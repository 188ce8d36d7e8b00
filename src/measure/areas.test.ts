/*
 * Checks how areas are computed from three.js objects, and how a batch of them becomes marks.
 * Small builders make meshes and curves with the `userData` that tells their kind; each test puts
 * them into a scene app and compares the results with areas that can be worked out by hand. The
 * cases cover which objects have an area, when it counts as approximate, and when triangles are
 * sampled. The last test runs the batch with stubbed services and reads its toasts.
 */
import {
  BoxGeometry,
  BufferGeometry,
  CylinderGeometry,
  Group,
  Line,
  Mesh,
  type Object3D,
  PlaneGeometry,
  SphereGeometry,
  Vector3,
} from 'three'
import { expect, test, vi } from 'vitest'
import { createSceneApp } from '../../tests/support/scene_app.ts'
import { createAreaBatch } from './area_batch.ts'
import { areaTexts } from './core/area_targets.ts'
import { createObjectAreas } from './object_areas.ts'

// The callback is never run, so the dialog's delayed focus doesn't happen in these tests.
vi.stubGlobal('requestAnimationFrame', () => 0)

function surface(geometry: BufferGeometry, objectType = 'Mesh', data: object = {}): Mesh {
  const mesh = new Mesh(geometry)
  mesh.userData = { objectType, ...data }
  return mesh
}

function curve(curveType: string, ...corners: [x: number, y: number][]): Line {
  const line = new Line(new BufferGeometry().setFromPoints(corners.map(([x, y]) => new Vector3(x, y, 0))))
  line.userData = { objectType: 'Curve', attributes: { geometry: { curveType } } }
  return line
}

/**
 * A rectangle of 3 by 2, so its area is 6 and its middle [1.5, 1]. The last point repeats the
 * first; without it the curve is open and has no area.
 */
const outline: [number, number][] = [
  [0, 0],
  [3, 0],
  [3, 2],
  [0, 2],
  [0, 0],
]

test('areas of objects where and as large as they stand in the model', () => {
  const panel = surface(new PlaneGeometry(2, 1))
  panel.scale.setScalar(3)
  panel.position.x = 50
  // The overlays hang below the panel and are far larger. If either were counted, the panel would
  // not come to (2 · 3) · (1 · 3) = 18.
  for (const mark of ['tavikEdgeOverlay', 'tavikPlanarLabelProxy']) {
    const overlay = new Mesh(new PlaneGeometry(100, 100))
    overlay.userData[mark] = true
    panel.add(overlay)
  }
  // All six sides count: 2 · (2 · 1 + 2 · 0.5 + 1 · 0.5) = 7. The face count alone makes this a
  // polysurface and the next one a surface.
  const box = surface(new BoxGeometry(2, 1, 0.5), 'Brep', { brepFaceCount: 6 })
  const face = surface(new PlaneGeometry(1, 1), 'Brep', { brepFaceCount: 1 })
  const [closed, bent, open] = [
    curve('PolylineCurve', ...outline),
    curve('NurbsCurve', ...outline),
    curve('PolylineCurve', ...outline.slice(0, 4)),
  ]
  const block = new Group().add(surface(new BoxGeometry()))
  block.userData = { objectType: 'InstanceReference' }

  const objects = [panel, box, face, closed, bent, open, block]
  const { app } = createSceneApp(...objects)
  const areas = createObjectAreas(app).areasOf(objects)
  const found = (object: Object3D) => {
    const area = areas.find(({ root }) => root === object)
    return area && [area.category, Number(area.value.toFixed(9)), area.approximate]
  }
  expect(objects.map(found)).toEqual([
    ['mesh', 18, false],
    ['polysurface', 7, true],
    ['surface', 1, true],
    ['curve', 6, false],
    ['curve', 6, true],
    undefined,
    undefined,
  ])
  expect(areas.find(({ root }) => root === panel)!.centroid).toEqual([50, 0, 0])
  expect(areas.find(({ root }) => root === closed)!.centroid).toEqual([1.5, 1, 0])
})

test('of a solid all sides count, and its largest face is named', () => {
  // Each side of the box is two triangles, hence 6 indices for each face.
  const brepFaceGroups = Array.from({ length: 6 }, (_, faceIndex) => ({
    faceIndex,
    start: 6 * faceIndex,
    count: 6,
  }))
  const pane = surface(new BoxGeometry(2, 1, 0.5), 'Brep', {
    brepFaceCount: 6,
    brepFaceGroups,
    attributes: { geometry: { isSolid: true } },
  })
  const closed = { attributes: { geometry: { isClosed: true } } }
  // The sides are cut into many triangles, yet the largest face must be the whole side: 2 · 1,
  // scaled by 2 both ways, is 8.
  const mesh = surface(new BoxGeometry(2, 1, 0.5, 4, 3, 2), 'Mesh', closed)
  mesh.scale.setScalar(2)
  const drum = surface(new CylinderGeometry(1, 1, 2, 64), 'Mesh', closed)
  const ball = surface(new SphereGeometry(1), 'Mesh', closed)
  const solids = [pane, mesh, drum, ball]
  const areas = createObjectAreas(createSceneApp(...solids).app)
  // The drum's round side counts as one face: 64 strips, each 2 · sin(π/64) wide and 2 high, about
  // 12.56 together and more than a lid of about 3.14. The ball has no face to name and gives 0.
  expect(solids.map((solid) => areas.largestFaceOf(solid))).toEqual([
    2,
    8,
    expect.closeTo(128 * Math.sin(Math.PI / 64) * 2, 4),
    0,
  ])
  const [target] = areas.areasOf([pane])
  expect(areaTexts(target!, 2, 1000)).toEqual(['≈7 ㎡', '最大面 ≈2 ㎡'])
  expect(areas.objectsAreaSummary([pane]).name).toBe('全表面积')
})

/**
 * The positions are all 0, so the cases below differ only in the number of points: two make a
 * straight edge, three a bent one.
 */
const rim = (points: number) => ({
  count: 1,
  positions: { array: new Float32Array(points * 3) },
  edges: [points, 2, 0, 1],
})

// Without a rim the kind of object decides: a Brep counts as approximate, an extrusion only when
// it is round, and a mesh not at all, since its triangles are the shape itself.
test.each([
  ['a flat panel', new PlaneGeometry(2, 1), 'Brep', rim(2), false],
  ['a flat panel with a round rim', new PlaneGeometry(2, 1), 'Brep', rim(3), true],
  ['a flat panel of unknown rim', new PlaneGeometry(2, 1), 'Brep', undefined, true],
  ['a box', new BoxGeometry(2, 1, 1), 'Extrusion', undefined, false],
  ['a round column', new CylinderGeometry(), 'Extrusion', undefined, true],
  ['a mesh, round or not', new CylinderGeometry(), 'Mesh', undefined, false],
])('whether the area of %s is approximate', (_, geometry, type, tavikFileEdges, approximate) => {
  geometry.userData = { tavikFileEdges }
  const object = surface(geometry, type)
  expect(createObjectAreas(createSceneApp(object).app).areasOf([object])[0]!.approximate).toBe(approximate)
})

test('a ring of 96 points encloses the area that was drawn: a polygon, or a circle around it', () => {
  // The 97th point closes the ring, but sin(2π) is not exactly 0 in floating point, so the ends
  // meet only nearly.
  const corners = Array.from({ length: 97 }, (_, step): [number, number] => {
    const angle = (step * Math.PI) / 48
    return [Math.cos(angle), Math.sin(angle)]
  })
  // The polygon has 48 · sin(2π/96) ≈ 3.1394, the circle π. The arc runs the other way round,
  // which must not turn the correction into a loss.
  const rings = [curve('PolylineCurve', ...corners), curve('ArcCurve', ...corners.toReversed())]
  const areas = createObjectAreas(createSceneApp(...rings).app).areasOf(rings)
  expect(areas.map(({ value }) => value.toFixed(4))).toEqual(['3.1394', '3.1416'])
})

test('of a mesh with very many triangles some stand for the others', () => {
  // 500 · 400 · 2 = 400,000 triangles. The object is passed twice below and still counts once:
  // 100, not 200.
  const fine = surface(new PlaneGeometry(10, 10, 500, 400))
  const areas = createObjectAreas(createSceneApp(fine).app)
  expect(areas.objectsAreaSummary([fine, fine])).toMatchObject({
    area: expect.closeTo(100, 2),
    sampled: true,
  })
  expect(areas.objectsAreaSummary([])).toMatchObject({ area: 0, sampled: false })
})

test('among five hundred selected objects each is measured as if it were alone', () => {
  // 1,000 triangles in each panel, 500,000 in all. `areasOf` stays exact for each, while
  // `surfaceAreas` marks all of them as approximate.
  const geometry = new PlaneGeometry(2, 1, 25, 20)
  const panels = Array.from({ length: 500 }, () => surface(geometry))
  const areas = createObjectAreas(createSceneApp(...panels).app)
  expect(areas.areasOf(panels).filter(({ approximate }) => approximate)).toEqual([])
  expect(areas.surfaceAreas(panels).filter(({ approximate }) => approximate)).toHaveLength(500)
})

test('sixty selected objects can be marked together, but not each by itself', () => {
  const panels = Array.from({ length: 60 }, () => surface(new PlaneGeometry(2, 1)))
  // The line has just two points and no area, so it is the one object that is skipped.
  const { app, toasts } = createSceneApp(...panels, curve('PolylineCurve', [0, 0], [1, 0]))
  const selected = app.session.opened.currentModel!.children
  app.selection.currentSelectionItems = () => selected.map((root) => ({ roots: [root] }) as never)
  app.opened.millimetersPerModelUnit = () => 1000
  const results: string[] = []
  app.measure.addMeasurementResult = (_, __, { text }) => {
    results.push(text)
    return `${text}；已完成 1 个`
  }
  const batch = createAreaBatch(app, createObjectAreas(app))

  batch.markSelectedAreas()
  expect(app.ui.areaBatchSummary.textContent).toBe(
    '可计算 60 个对象：网格 60；另有 1 个开放曲线或不兼容对象会跳过。请选择分别标注或一个分类合计。',
  )
  batch.createSeparateAreaMarks()
  expect(toasts().at(-1)).toBe('分别标注一次最多 50 个；当前有 60 个兼容对象，请分批选择')
  expect(results).toEqual([])

  // The refused attempt has used up the batch, so the selection is read again before the sum: 60 ·
  // 2 = 120.
  batch.markSelectedAreas()
  batch.createTotalAreaMark()
  expect(toasts().at(-1)).toBe('已生成 60 个对象的总面积标记，跳过 1 项：总面积 120 ㎡ · 共60件；已完成 1 个')
})
