import { Matrix4 } from 'three'

type Placed = Record<'matrix' | 'matrixWorld', Matrix4>

/**
 * Of thousands of copies most stay where their originals stand. Their matrices have the numbers in common, which are most of what
 * such a copy would hold. One that is written to takes its own first.
 */
class SharedMatrix {
  elements: number[]
  isShared = true

  constructor(elements: number[]) {
    this.elements = elements
  }
}

const readers = [
  'constructor',
  'clone',
  'decompose',
  'determinant',
  'determinantAffine',
  'equals',
  'extractBasis',
  'getMaxScaleOnAxis',
  'toArray',
]

const writers = Object.getOwnPropertyNames(Matrix4.prototype).filter((name) => !readers.includes(name))
for (const name of writers) {
  const write = Matrix4.prototype[name as 'multiplyMatrices']
  Object.defineProperty(SharedMatrix.prototype, name, {
    value(this: SharedMatrix & Matrix4, ...given: Parameters<typeof write>) {
      if (this.isShared) {
        this.elements = this.elements.slice() as never
        this.isShared = false
      }
      return write.apply(this, given)
    },
  })
}
Object.setPrototypeOf(SharedMatrix.prototype, Matrix4.prototype)

/** The same matrix for another object. */
export function shareMatrix(holder: Placed, field: keyof Placed): Matrix4 {
  let matrix = holder[field] as unknown as SharedMatrix
  if (matrix.isShared === undefined) {
    matrix = new SharedMatrix(matrix.elements)
    holder[field] = matrix as unknown as Matrix4
  }
  matrix.isShared = true
  return new SharedMatrix(matrix.elements) as unknown as Matrix4
}

/** What a matrix is now, for somebody who keeps it. */
export function keepMatrix(matrix: Matrix4): Matrix4 {
  if (!(matrix instanceof SharedMatrix)) return matrix.clone()
  matrix.isShared = true
  return new SharedMatrix(matrix.elements) as unknown as Matrix4
}

/** Mostly they have their numbers in common. */
export const isSameMatrix = (one: Matrix4, other: Matrix4) => hasElements(one, other.elements)

export function hasElements({ elements }: Matrix4, others: Matrix4['elements']): boolean {
  if (elements === others) return true
  // Asked for each of thousands of objects several times a frame.
  for (let at = 0; at < 16; at++) if (elements[at] !== others[at]) return false
  return true
}

/** Keeping it takes no room for its numbers. */
export const isSharedMatrix = (matrix: Matrix4) => matrix instanceof SharedMatrix
