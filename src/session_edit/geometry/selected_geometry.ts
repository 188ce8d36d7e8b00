import type { Line, Mesh, Object3D } from 'three'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { isOverlay, isPlainMesh } from '../../base/model/object_data.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import type { SelectionQueries } from '../selection_queries.ts'

/** What the geometry commands find in the selection. A locked object in it leaves them nothing to work on. */
export function createSelectedGeometry(
  { session, shell, loading }: App,
  { transformableRoots }: SelectionQueries,
) {
  const isCurve = (object: Object3D): object is Line =>
    kindFlags(object).isLine === true && loading.isCurveObject(object)

  const isSurface = (object: Object3D): object is Mesh =>
    isPlainMesh(object) && !isOverlay(object) && !loading.isAnnotationObject(object)

  const selectedObjects = () => [...new Set(transformableRoots().flatMap(loading.collectDrawableObjects))]

  const selectedMeshes = (): Mesh[] => selectedObjects().filter(isSurface)

  /** The selected curves with their world points. */
  const selectedCurves = () =>
    selectedObjects()
      .filter(isCurve)
      .map((curve) => ({ curve, points: readLineWorldPoints(curve) }))
      .filter(({ points }) => points.length > 0)

  const isCurveOrSurface = (object: Object3D): object is Line | Mesh => isCurve(object) || isSurface(object)

  /** Locked ones too. */
  const selectedCurvesAndMeshes = () =>
    shell.withPassCache(() => [...session.selection.selectedMembers].filter(isCurveOrSurface))

  return {
    isCurve,
    selectedMeshes,
    selectedCurves,
    selectedCurvesAndMeshes,
    hasSelectedCurves: () => selectedObjects().some(isCurve),
    hasSelectedCurvesOrMeshes: () => [...session.selection.selectedMembers].some(isCurveOrSurface),
  }
}

export type SelectedGeometry = ReturnType<typeof createSelectedGeometry>
