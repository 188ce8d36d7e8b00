import { Box3, type Mesh, type Object3D, Vector3 } from 'three'
import { boxCorners, boxEdges } from '../../base/geometry/box_corners.ts'
import { normalOfCurve } from '../../base/geometry/flat_curve.ts'
import { meetsItself } from '../../base/geometry/polyline.ts'
import { isNone } from '../../base/interaction/typed_number.ts'
import { drawnVertices, worldVertex } from '../../base/model/drawn_geometry.ts'
import { computePreciseWorldBox } from '../../base/model/precise_bounds.ts'
import type { App, Module } from '../app.ts'
import { offsetPolyline } from '../core/curve_offset.ts'
import { meshShapeOf } from '../core/mesh_shape.ts'
import { resamplePolyline } from '../core/polyline_cuts.ts'
import { cornerSurface, type SurfaceShape } from '../core/surface_shapes.ts'
import type { SelectedGeometry } from './selected_geometry.ts'
import { curveTypeOf, type SessionCurveType, type SessionGeometry } from './session_geometry.ts'

/**
 * The points are world points. The type is left out for lines that do not continue a selected
 * curve, such as the edges of a box.
 */
interface NewCurve {
  readonly points: readonly Vector3[]
  readonly type?: SessionCurveType
  readonly source: Object3D | undefined
}

/**
 * A null shape means that none could be made; such an entry is skipped without stopping the
 * others.
 */
interface NewSurface {
  readonly shape: SurfaceShape | null
  readonly source: Object3D
}

/** What became of a command: the number of new objects, and what its message adds when they are not seen. */
interface Added {
  readonly count: number
  readonly unseen: string
}

/** With more points to choose from, projecting a curve would take seconds. */
const mostTargets = 30_000

/** A closed curve ends on its first point: with fewer it would be no more than that. */
const pointCounts = {
  open: { name: '点数', min: 2, max: 512, isWhole: true },
  closed: { name: '闭合曲线的点数', min: 3, max: 512, isWhole: true },
}

/** A plane that leans less from another's normal, as a sine, has no upper side there. */
const edgeOn = 0.1

/** Makes new curves and surfaces from the selected ones. All work on what is displayed, not on the exact geometry of the file. */
export function createGeometryCommands(
  { shell, opened, selection, display, markupTools }: App,
  { selectedCurves, selectedMeshes }: SelectedGeometry,
  geometry: SessionGeometry,
) {
  // Curves that cannot be made are left out, so the result may be shorter than the input.
  const makeCurves = (name: string, curves: readonly NewCurve[]) =>
    curves.flatMap(({ points, ...options }) => geometry.makeCurve(name, points, options) ?? [])

  const makeSurfaces = (name: string, surfaces: readonly NewSurface[]) =>
    surfaces.flatMap(({ shape, source }) => (shape && geometry.makeSurface(name, shape, { source })) ?? [])

  function addCurves(name: string, curves: readonly NewCurve[]): Added {
    // Made before the label is written, so that the undo entry names the number of curves that
    // came about.
    const made = makeCurves(name, curves)
    return addObjects(`${name} ${made.length} 条`, made)
  }

  const addSurfaces = (name: string, surfaces: readonly NewSurface[]) =>
    addObjects(`建立${name}`, makeSurfaces(name, surfaces))

  /** Adds all that a command made as one undo entry, and selects it. */
  function addObjects(label: string, made: readonly Object3D[]): Added {
    // When nothing could be added the count is 0, which the callers take as the sign to show their
    // refusal.
    if (!geometry.addToModel(label, made, selection.currentSelectionItems())) return { count: 0, unseen: '' }
    return { count: made.length, unseen: geometry.unseenNote(made) }
  }

  /** In model units. Without a distance the copies would lie unseen on what they were made from. */
  function takeDistance(typed: string): number | null {
    const lengths = display.lengthRange('偏移距离')
    // The lower limit mirrors the upper one, because a negative distance means the other side.
    const distance = shell.takeNumber(typed, { ...lengths, min: -lengths.max, changesNothing: isNone })
    // A distance of 50 in a model with 1000 millimetres to the unit becomes 0.05; with an unknown
    // unit it stays 50. A refused entry passes through as null, which the callers test for.
    return distance && distance / (opened.millimetersPerModelUnit() ?? 1)
  }

  function offsetSelectedCurves(typedDistance: string): boolean {
    const curves = selectedCurves()
    if (curves.length === 0) {
      shell.showToast('请先选择一条或多条曲线')
      return false
    }
    const distance = takeDistance(typedDistance)
    if (distance === null) return false
    const offsets = curves.map(({ curve, points }) => ({
      points: offsetPolyline(points, distance, offsetNormal(points)),
      type: curveTypeOf(curve),
      source: curve,
    }))
    const { count, unseen } = addCurves('偏移曲线', offsets)
    // With 5 curves selected and 3 added, the message mentions the 2 that were refused.
    const refused = curves.length - count
    const note = refused > 0 ? `；另有 ${refused} 条无法稳定偏移` : ''
    shell.showToast(
      count > 0
        ? `已偏移 ${count} 条曲线${note}；原3DM不变${unseen}`
        : '无法从当前显示曲线得到稳定偏移；请换一个距离',
    )
    return count > 0
  }

  /** A flat curve stays in its own plane, also a frame that stands on the workplane; a straight one goes by the plane that is drawn on. */
  function offsetNormal(points: readonly Vector3[]): Vector3 {
    const drawn = markupTools.drawingPlane().zAxis
    const own = normalOfCurve(points)
    // A straight curve lies in many planes and has no normal of its own.
    if (!own) return new Vector3(...drawn)
    const towardsEye = markupTools.currentViewMarkupPlane()?.zAxis ?? drawn
    const [above = 0, inFront = 0] = [drawn, towardsEye].map((axis) => own.dot(new Vector3(...axis)))
    // The normal is turned to the upper side of the drawing plane, or towards the viewer when the
    // curve stands upright on it, so that the sign of the distance keeps its meaning. With own (0,
    // -1, 0), a drawing axis (0, 0, 1) and a view axis (0, 1, 0), above is 0, so inFront decides
    // with -1 and the normal is flipped.
    return (Math.abs(above) > edgeOn ? above : inFront) < 0 ? own.negate() : own
  }

  function offsetSelectedSurfaces(typedDistance: string): boolean {
    const meshes = selectedMeshes()
    if (meshes.length === 0) {
      shell.showToast('请先选择曲面或多重曲面')
      return false
    }
    const distance = takeDistance(typedDistance)
    if (distance === null) return false
    // Each mesh is shifted along its normals by the distance; one for which no shape results
    // counts as not added.
    const offsets = meshes.map((mesh) => ({ shape: meshShapeOf(mesh, distance), source: mesh }))
    const { count, unseen } = addSurfaces('偏移曲面', offsets)
    if (count > 0) shell.showToast(`已按显示网格法线偏移 ${count} 个曲面预览；原始NURBS不改写${unseen}`, 5200)
    else shell.showToast('选择过大或缺少曲面法线，无法生成偏移预览')
    return count > 0
  }

  function rebuildSelectedGeometry(typedCount: string): boolean {
    const [selected, meshes] = [selectedCurves(), selectedMeshes()]
    if (selected.length === 0 && meshes.length === 0) {
      shell.showToast('请先选择曲线或曲面')
      return false
    }
    // One number serves all selected curves, so a single closed one raises the minimum to 3 for
    // every one of them.
    const isClosed = selected.some(({ points }) => meetsItself(points))
    const pointCount = shell.takeNumber(typedCount, isClosed ? pointCounts.closed : pointCounts.open)
    if (pointCount === null) return false
    const resampled = selected.map(({ curve, points }) => ({
      points: resamplePolyline(points, pointCount),
      type: curveTypeOf(curve),
      source: curve,
    }))
    // Without a distance the shape is a copy of the displayed mesh; the typed count has no
    // influence on surfaces.
    const copied = meshes.map((mesh) => ({ shape: meshShapeOf(mesh), source: mesh }))
    const curves = makeCurves('重建曲线', resampled)
    const surfaces = makeSurfaces('重建曲面', copied)
    // A kind that yielded nothing is false here and filtered from the label: 3 curves and no
    // surface give 重建曲线 3 条.
    const made = [
      curves.length > 0 && `曲线 ${curves.length} 条`,
      surfaces.length > 0 && `曲面 ${surfaces.length} 个`,
    ]
    // Curves and surfaces are added in one call, so a single undo takes back both.
    const { count, unseen } = addObjects(`重建${made.filter(Boolean).join('、')}`, [...curves, ...surfaces])
    if (count === 0) {
      shell.showToast('所选曲线没有长度，或曲面过大，无法重建')
      return false
    }
    shell.showToast(
      `已重建 ${curves.length} 条曲线、${surfaces.length} 个曲面显示副本；曲面控制点按当前显示网格保留${unseen}`,
      5800,
    )
    return true
  }

  function intersectBoxes() {
    const roots = selection.transformableRoots()
    if (roots.length < 2) {
      shell.showToast('物件相交至少需要选择 2 个物件')
      return
    }
    // An infinite box leaves the first box unchanged when intersected. A new Box3 is empty and
    // would keep the result empty throughout.
    const everything = new Box3(new Vector3().setScalar(-Infinity), new Vector3().setScalar(Infinity))
    // What is intersected are the bounding boxes, not the shapes: extents of 0 to 4 and 3 to 6
    // along x leave 3 to 4.
    const common = roots.reduce((box, root) => box.intersect(computePreciseWorldBox(root)), everything)
    const corners = boxCorners(common)
    const edges = boxEdges.map(([from, to]) => ({
      points: [corners[from]!, corners[to]!],
      source: roots[0],
    }))
    // The edges computed above mean nothing for an empty box and are dropped then. Boxes that
    // merely touch still have a common box, as it is empty only when a maximum lies below its
    // minimum.
    const { count, unseen } = addCurves('相交曲线', common.isEmpty() ? [] : edges)
    if (count > 0) {
      shell.showToast(`已建立显示几何交集范围曲线；复杂NURBS交线以桌面 Rhino 精确结果为准${unseen}`, 5600)
    } else {
      shell.showToast('当前物件的显示包围范围没有交集')
    }
  }

  /**
   * Both take every point of a curve to the nearest corner of the surfaces' display meshes: on a large flat panel that is far
   * away.
   */
  function projectCurves(kind: '投影' | '拉回') {
    const [curves, meshes] = [selectedCurves(), selectedMeshes()]
    if (curves.length === 0 || meshes.length === 0) {
      shell.showToast('请同时选择曲线和目标曲面')
      return
    }
    const targets = sampledVertices(meshes)
    // An empty list must not get further, because nearestOf relies on a first target.
    if (targets.length === 0) {
      shell.showToast('目标曲面没有可用显示顶点')
      return
    }
    // Each curve keeps its number of points, but neighbours may land on the same corner. A curve
    // whose points all do so has no length left.
    const projected = curves.map(({ curve, points }) => ({
      points: points.map((point) => nearestOf(targets, point)),
      type: curveTypeOf(curve),
      source: curve,
    }))
    const { count, unseen } = addCurves(`${kind}曲线`, projected)
    if (count > 0)
      shell.showToast(`已按目标显示网格生成${kind}曲线预览；精确NURBS结果请以桌面 Rhino 为准${unseen}`, 5600)
    else shell.showToast(`所选曲线在目标曲面上缩为一点，无法生成${kind}曲线`)
  }

  function previewIsoCurves() {
    const [mesh] = selectedMeshes()
    if (!mesh) {
      shell.showToast('请先选择一个曲面')
      return
    }
    // The lines run along the world's x and y through the middle of this box. A box from (0, 0, 0)
    // to (4, 2, 1) has its middle at (2, 1, 0.5) and gives one line from (0, 1, 0.5) to (4, 1,
    // 0.5) and one from (2, 0, 0.5) to (2, 2, 0.5).
    const box = computePreciseWorldBox(mesh)
    const middle = box.getCenter(new Vector3())
    const lines = (['x', 'y'] as const).map((axis) => ({
      points: [box.min, box.max].map((end) => middle.clone().setComponent(axis === 'x' ? 0 : 1, end[axis])),
      source: mesh,
    }))
    const { count, unseen } = addCurves('结构线', lines)
    shell.showToast(
      count > 0
        ? `已从显示曲面中心生成 U / V 结构线预览；原3DM不变${unseen}`
        : '所选曲面在 U / V 方向没有长度，无法生成结构线',
    )
  }

  function untrimSurface() {
    const mesh = trimmedSurface()
    if (!mesh) return
    const { min, max } = computePreciseWorldBox(mesh)
    // The new surface is a level rectangle at half the height of the box, whatever the slope of
    // the mesh.
    const height = (min.z + max.z) / 2
    // The corners go round the rectangle; in another order its outline would cross itself.
    const corners = [
      [min.x, min.y],
      [max.x, min.y],
      [max.x, max.y],
      [min.x, max.y],
    ].map(([x, y]) => new Vector3(x, y, height))
    const shape = cornerSurface(corners)
    const { count, unseen } = addSurfaces('取消修剪曲面', [{ shape, source: mesh }])
    if (count > 0)
      shell.showToast(`已建立未修剪底面的显示近似；加载器未保留完整NURBS控制网，原3DM不改写${unseen}`, 6200)
    else shell.showToast('所选曲面的底面没有面积，无法取消修剪')
  }

  function shrinkSurface() {
    const mesh = trimmedSurface()
    if (!mesh) return
    // No distance is given, so the shape is the displayed mesh as it stands.
    const { count, unseen } = addSurfaces('缩回曲面', [{ shape: meshShapeOf(mesh), source: mesh }])
    if (count > 0)
      shell.showToast(`已建立缩回曲面的会话副本；该操作通常不改变可见外形，原3DM不改写${unseen}`, 5600)
    else shell.showToast('当前曲面过大，无法建立缩回预览')
  }

  // Takes the first selected mesh and leaves the others alone. It shows the message itself, so
  // callers simply stop on null.
  function trimmedSurface(): Mesh | null {
    const [mesh = null] = selectedMeshes()
    if (!mesh) shell.showToast('请先选择修剪曲面')
    return mesh
  }

  return {
    intersectBoxes,
    projectCurves,
    previewIsoCurves,
    untrimSurface,
    shrinkSurface,
    offsetSelectedCurves,
    offsetSelectedSurfaces,
    rebuildSelectedGeometry,
  } satisfies Module
}

export type GeometryCommands = ReturnType<typeof createGeometryCommands>

/** World points, evenly taken from all meshes. */
function sampledVertices(meshes: readonly Mesh[]): Vector3[] {
  // Triangles share vertices, so the set keeps each one once per mesh.
  const drawn = meshes.map((mesh) => ({ mesh, vertices: [...new Set(drawnVertices(mesh.geometry))] }))
  const total = drawn.reduce((sum, { vertices }) => sum + vertices.length, 0)
  // Rounded up to stay near the limit: 75,000 vertices give a step of 3 and about 25,000 targets.
  // The minimum of 1 keeps the remainder below defined when there are no vertices.
  const step = Math.max(1, Math.ceil(total / mostTargets))
  return drawn.flatMap(({ mesh, vertices }) => {
    // Parents are updated too, as their transforms are part of the world position that worldVertex
    // works out.
    mesh.updateWorldMatrix(true, false)
    // The index starts again with each mesh, so even a small one next to a huge one contributes at
    // least its first vertex.
    return vertices.filter((_, index) => index % step === 0).map((vertex) => worldVertex(mesh, vertex))
  })
}

/**
 * Compares squared distances, which order the targets just as well and spare a root for each. Of
 * equally near targets the first one wins. The result is the target itself and not a copy, so
 * several points may share one vector.
 */
function nearestOf(targets: readonly Vector3[], point: Vector3): Vector3 {
  let nearest = targets[0]!
  let shortest = Number.POSITIVE_INFINITY
  for (const target of targets) {
    const distance = target.distanceToSquared(point)
    if (distance < shortest) {
      shortest = distance
      nearest = target
    }
  }
  return nearest
}
