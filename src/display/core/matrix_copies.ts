import { Matrix4 } from 'three'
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
