import { Matrix4, type Object3D } from 'three'
import { isSameMatrix, isSharedMatrix, keepMatrix } from '../../base/model/shared_matrix.ts'

/**
 * Copies matrices of objects one after the other. Most objects of a file stand where they were drawn, with the same matrix: one
 * copy does for all of them. `known`: the copy that an object had before.
 */
export function createMatrixCopies(): (matrix: Matrix4, known?: Matrix4) => Matrix4 {
  let last = new Matrix4()
  return (matrix, known) => {
    if (known && isSameMatrix(known, matrix)) last = known
    else if (isSharedMatrix(matrix) || !last.equals(matrix)) last = keepMatrix(matrix)
    return last
  }
}

/** Where an object stands: the copy that is known of it, if it stands there still. */
export type WorldMatrices = (object: Object3D, known?: Matrix4) => Matrix4

/** For one look at a model that stands still. Whoever asks for the object that another one has just asked for shares its copy. */
export function createWorldMatrices(): WorldMatrices {
  const copyOf = createMatrixCopies()
  let asked: Object3D | null = null
  let copy = new Matrix4()
  return (object, known) => {
    if (object === asked && (!known || known === copy)) return copy
    copy = copyOf(object.matrixWorld, known)
    asked = object
    return copy
  }
}
