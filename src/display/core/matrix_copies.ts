import { Matrix4 } from 'three'

/**
 * Copies matrices of objects one after the other. Most objects of a file stand where they were drawn, with the same matrix: one
 * copy does for all of them.
 */
export function createMatrixCopies(): (matrix: Matrix4, known?: Matrix4) => Matrix4 {
  let last = new Matrix4()
  return (matrix, known) => {
    if (known?.equals(matrix)) last = known
    else if (!last.equals(matrix)) last = matrix.clone()
    return last
  }
}
