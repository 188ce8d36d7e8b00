import type { Mesh, Object3D } from 'three'

/** A surface: wide lines are meshes to the library, but not to us. */
export function isPlainMesh(object: Object3D): object is Mesh {
  return (object as Mesh).isMesh === true && !('isLineSegments2' in object)
}

export function isEdgeOverlay(object: Object3D): boolean {
  return object.userData['tavikEdgeOverlay'] === true
}

/**
 * A display aid that hangs below a model object and is no part of it. Exactly `true`: a label sprite keeps its proxy
 * under the same key.
 */
export function isOverlay(object: Object3D): boolean {
  const { tavikEdgeOverlay, tavikNakedEdgeOverlay, tavikPlanarLabelProxy } = object.userData
  return tavikEdgeOverlay === true || tavikNakedEdgeOverlay === true || tavikPlanarLabelProxy === true
}
