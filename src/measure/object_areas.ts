import type { Line, Object3D } from 'three'
import type { App } from '../app.ts'
import { isPlainMesh } from '../display/core/user_data_keys.ts'
import { kindFlags } from '../model_loading/core/object_kinds.ts'
import { outermostObjects } from '../session_edit/core/outermost_objects.ts'
import { type AreaTarget, areaCategoryOf } from './core/area_targets.ts'
import { measureRenderCurveLength } from './core/curve_length.ts'
import { measureMeshArea } from './core/mesh_area.ts'
import { closedPolygonArea, type PolygonArea } from './core/polygon_area.ts'
import { storedPrecision } from './core/stored_precision.ts'

/** One tap or command measures no more triangles than this, however many meshes they are in. */
const mostTriangles = 360_000
/** A small mesh is measured whole all the same. */
const fewestTrianglesPerMesh = 800

const surfaceTypes = ['Surface', 'Brep', 'Mesh']

/** The areas of the model's objects: of surfaces and meshes as they are drawn, and inside flat closed curves. */
export function createObjectAreas({ loading, edit }: App) {
  const meshesOf = (object: Object3D) =>
    loading
      .collectDrawableObjects(object)
      .filter(isPlainMesh)
      .filter((mesh) => !edit.isSessionRemoved(mesh))

  function measureMeshes(objects: readonly Object3D[], meshCount: number) {
    for (const object of objects) object.updateWorldMatrix(true, true)
    const trianglesPerMesh = Math.max(fewestTrianglesPerMesh, Math.floor(mostTriangles / meshCount))
    return measureMeshArea(objects.flatMap(meshesOf), trianglesPerMesh)
  }

  /** The surfaces and meshes among the objects. */
  function surfaceAreas(roots: readonly Object3D[]): AreaTarget[] {
    const surfaces = roots.filter(
      (root) => surfaceTypes.includes(loading.objectTypeOf(root)) && !loading.isAnnotationObject(root),
    )
    const meshCount = surfaces.flatMap(meshesOf).length
    return surfaces.flatMap((root) => {
      const measured = measureMeshes([root], meshCount)
      if (!measured) return []
      const type = loading.objectTypeOf(root)
      return {
        root,
        category: areaCategoryOf(type, loading.findBrepFaceCount(root)),
        value: measured.value,
        centroid: measured.centroid.toArray(),
        // A mesh is what it is drawn as; a surface bends between its triangles.
        approximate: measured.sampled || type !== 'Mesh',
        outline: null,
      }
    })
  }

  /** What a curve encloses, as far as it does; null for one without a length. */
  function outlineArea(curve: Line): { area: PolygonArea; approximate: boolean } | null {
    const measured = measureRenderCurveLength(curve)
    if (!measured) return null
    const planarityTolerance = 2 * storedPrecision(curve)
    return {
      area: closedPolygonArea(measured.points, { planarityTolerance }),
      approximate: measured.approximate,
    }
  }

  function curveArea(root: Object3D): AreaTarget | null {
    const outline = kindFlags(root).isLine ? outlineArea(root as Line) : null
    if (!outline?.area.ok) return null
    const { value, outline: ring, centroid } = outline.area
    return { root, category: 'curve', value, centroid, approximate: outline.approximate, outline: ring }
  }

  /** Everything among the objects that has an area. */
  function areasOf(roots: readonly Object3D[]): AreaTarget[] {
    const curves = roots.filter(loading.isCurveObject)
    return [...curves.flatMap((curve) => curveArea(curve) ?? []), ...surfaceAreas(roots)]
  }

  function objectsAreaSummary(objects: readonly Object3D[]): { area: number; sampled: boolean } {
    const outermost = outermostObjects(objects)
    const measured = measureMeshes(outermost, Math.max(1, outermost.flatMap(meshesOf).length))
    return { area: measured?.value ?? 0, sampled: measured?.sampled ?? false }
  }

  return { surfaceAreas, outlineArea, areasOf, objectsAreaSummary }
}

export type ObjectAreas = ReturnType<typeof createObjectAreas>
