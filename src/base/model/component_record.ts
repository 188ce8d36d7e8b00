import type { Object3D } from 'three'
import type { ObjectAttributes } from './object_data.ts'

/**
 * One component of the model, as search, the selection and site issues know it: a placed block with all that is in it, a file
 * group or a single object.
 */
export interface FieldComponentRecord {
  readonly key: string
  /** Place in the index. */
  readonly index: number
  readonly objects: readonly Object3D[]
  /** Of each object, its own or those of the nearest node above it; then of the block around them. */
  readonly attributes: readonly (ObjectAttributes | undefined)[]
  /** Not empty for a group of the file. */
  readonly groupIds: readonly string[]
  /** What people call it: the number in its own texts and names, else in a text beside it. Empty for what has none. */
  number: string
  readonly names: readonly string[]
  readonly types: readonly string[]
  readonly layerIndices: readonly number[]
  /** Distinct layer paths. */
  readonly layerPaths: readonly string[]
  readonly layerPath: string
  boardNumbers: readonly string[]
  labels: readonly BoardLabelMatch[]
  /** Everything that a search compares with, in the form of `normalizeBoardNumberKey`. */
  searchText: string
}

/** A text of the model that stands for a component. */
export interface BoardLabelMatch {
  /** The node of the annotation. */
  readonly owner: Object3D
  readonly text: string
  readonly boardNumber: string
  /** In the same group as the component, or only close to it. */
  readonly method: 'group' | 'nearest'
  /** Medium: another component is about as close. */
  readonly confidence: 'high' | 'medium'
  /** Model units. */
  readonly distance: number
}
