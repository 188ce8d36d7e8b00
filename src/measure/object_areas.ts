import type { Line, Object3D } from 'three'
import { hasOnlyStraightRims } from '../base/geometry/edge_length.ts'
import { formatArea } from '../base/geometry/formats.ts'
import { storedPrecision } from '../base/geometry/stored_precision.ts'
import { bendsOf } from '../base/model/curve_sides.ts'
import { isOverlay, isPlainMesh } from '../base/model/object_data.ts'
import { isSolid, kindFlags } from '../base/model/object_kinds.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import { outermostObjects } from '../base/model/outermost_objects.ts'
import type { App } from './app.ts'
import { type AreaTarget, areaCategoryOf, areaNameOf } from './core/area_targets.ts'
import { areaBesideSteps } from './core/bent_curve.ts'
import { measureRenderCurveLength } from './core/curve_length.ts'
import { largestFaceArea, measureMeshArea } from './core/mesh_area.ts'
import { closedPolygonArea, type PolygonArea } from './core/polygon_area.ts'

/** Of one mesh, and of all meshes that a tap or the details of a selection are about. */
const mostTriangles = 360_000
/** A small mesh is measured whole all the same. */
const fewestTrianglesPerMesh = 800

/** What bends add to an outline is known to a few hundredths: as long as it is such a part of the area, no digit depends on it. */
const mostBesideSteps = 1e-3

const surfaceTypes = ['Surface', 'Brep', 'Extrusion', 'SubD', 'Mesh']

/** The areas of the model's objects: of surfaces and meshes as they are drawn, and inside flat closed curves. */
export function createObjectAreas({ opened }: App) {
  const meshesOf = (object: Object3D) =>
    opened
      .collectDrawableObjects(object)
      .filter(isPlainMesh)
      .filter((mesh) => !isOverlay(mesh) && !opened.isSessionRemoved(mesh))

  /** The budget of each mesh when all of them together keep to the limit. */
  function sharedBudget(objects: readonly Object3D[]): number {
    const meshCount = Math.max(1, objects.flatMap(meshesOf).length)
    return Math.max(fewestTrianglesPerMesh, Math.floor(mostTriangles / meshCount))
  }

  function measureMeshes(objects: readonly Object3D[], trianglesPerMesh: number) {
    for (const object of objects) object.updateWorldMatrix(true, true)
    return measureMeshArea(objects.flatMap(meshesOf), trianglesPerMesh)
  }

  const isSurface = (root: Object3D) =>
    surfaceTypes.includes(opened.objectTypeOf(root)) && !opened.isAnnotationObject(root)

  /** The surfaces and meshes among what a tap means together. */
  function surfaceAreas(roots: readonly Object3D[]): AreaTarget[] {
    const surfaces = roots.filter(isSurface)
    const trianglesPerMesh = sharedBudget(surfaces)
    return surfaces.flatMap((root) => surfaceArea(root, trianglesPerMesh) ?? [])
  }

  function surfaceArea(root: Object3D, trianglesPerMesh: number): AreaTarget | null {
    const measured = measureMeshes([root], trianglesPerMesh)
    if (!measured) return null
    const type = opened.objectTypeOf(root)
    return {
      root,
      category: areaCategoryOf(type, opened.findBrepFaceCount(root)),
      value: measured.value,
      centroid: measured.centroid.toArray(),
      // A mesh is what it is drawn as; a surface may bend between its triangles, and so may its rim.
      approximate: measured.sampled || (type !== 'Mesh' && (measured.bent || !hasStraightRims(root, type))),
      outline: null,
      isSolid: isSolid(root),
    }
  }

  /** Of a solid; 0 when nobody knows. */
  const largestFaceOf = (root: Object3D) =>
    meshesOf(root).reduce((largest, mesh) => Math.max(largest, largestFaceArea(mesh, mostTriangles)), 0)

  /** What a curve encloses, as far as it does; null for a straight line. */
  function outlineArea(curve: Line): { area: PolygonArea; approximate: boolean } | null {
    const measured = measureRenderCurveLength(curve)
    if (!measured || measured.points.length < 3) return null
    const planarityTolerance = 2 * storedPrecision(curve)
    const area = closedPolygonArea(measured.points, { planarityTolerance })
    if (!area.ok) return { area, approximate: measured.approximate }
    const besideSteps = bendsOf(curve).reduce(
      (sum, { start, steps }) =>
        sum + areaBesideSteps(measured.points.slice(start, start + steps + 1), area.normal),
      0,
    )
    return {
      area: { ...area, value: area.value + besideSteps },
      approximate: measured.approximate || Math.abs(besideSteps) > mostBesideSteps * area.value,
    }
  }

  function curveArea(root: Object3D): AreaTarget | null {
    const outline = kindFlags(root).isLine ? outlineArea(root as Line) : null
    if (!outline?.area.ok) return null
    const { value, outline: ring, centroid } = outline.area
    const { approximate } = outline
    return { root, category: 'curve', value, centroid, approximate, outline: ring, isSolid: false }
  }

  /** Everything among the objects that has an area, each measured as closely as if it were alone. */
  function areasOf(roots: readonly Object3D[]): AreaTarget[] {
    const curves = roots.filter(opened.isCurveObject).flatMap((curve) => curveArea(curve) ?? [])
    const surfaces = roots.filter(isSurface).flatMap((root) => surfaceArea(root, mostTriangles) ?? [])
    return [...curves, ...surfaces]
  }

  function objectsAreaSummary(objects: readonly Object3D[]) {
    const outermost = outermostObjects(objects)
    const measured = measureMeshes(outermost, sharedBudget(outermost))
    const name = areaNameOf(outermost.flatMap(meshesOf).some(isSolid))
    return { name, area: measured?.value ?? 0, sampled: measured?.sampled ?? false }
  }

  /** For the list in the field panel. */
  function describeArea(objects: readonly Object3D[]): string[] {
    const { name, area, sampled } = objectsAreaSummary(objects)
    if (area <= 0) return []
    const unit = opened.millimetersPerModelUnit()
    const note = unit ? '' : '（无法可靠换算）'
    return [`显示网格估算${name}：${sampled ? '约 ' : ''}${formatArea(area, unit)}${note}`]
  }

  return { surfaceAreas, outlineArea, areasOf, largestFaceOf, objectsAreaSummary, describeArea }
}

/** Where the wall of an extrusion is flat, so is its rim. */
const hasStraightRims = (root: Object3D, type: ObjectType | 'Unknown') =>
  type === 'Extrusion' || (isPlainMesh(root) && hasOnlyStraightRims(root))

export type ObjectAreas = ReturnType<typeof createObjectAreas>
