/*
 * Sorts the selection into curves and surface meshes for the geometry commands. Most readers start
 * from the transformable roots and collect the drawable objects below them; two read the selected
 * members directly and so include locked ones.
 */
import type { Line, Mesh, Object3D } from 'three'
import { readLineWorldPoints } from '../../base/model/drawn_geometry.ts'
import { isOverlay, isPlainMesh } from '../../base/model/object_data.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App, Module } from '../app.ts'

/** What the geometry commands find in the selection. A locked object in it leaves them nothing to work on. */
export function createSelectedGeometry({ session, opened, selection }: App) {
  const isCurve = (object: Object3D): object is Line =>
    kindFlags(object).isLine === true && opened.isCurveObject(object)

  // Overlays and annotations can be meshes as well, but they are no surfaces to work on.
  const isSurface = (object: Object3D): object is Mesh =>
    isPlainMesh(object) && !isOverlay(object) && !opened.isAnnotationObject(object)

  // The set drops an object that is reached through more than one root, so a command handles it
  // once.
  const selectedObjects = () => [
    ...new Set(selection.transformableRoots().flatMap(opened.collectDrawableObjects)),
  ]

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
    opened.withPassCache(() => [...session.opened.selectedMembers].filter(isCurveOrSurface))

  return {
    isCurve,
    selectedMeshes,
    selectedCurves,
    selectedCurvesAndMeshes,
    // Asks only for the kind. A curve without points counts here, while `selectedCurves` leaves it
    // out.
    hasSelectedCurves: () => selectedObjects().some(isCurve),
    // Reads the members directly, so a locked curve or mesh also gives true.
    hasSelectedCurvesOrMeshes: () => [...session.opened.selectedMembers].some(isCurveOrSurface),
  } satisfies Module
}

export type SelectedGeometry = ReturnType<typeof createSelectedGeometry>
