import type { CurveType, ObjectGeometries } from './decoded_objects.ts'

/*
 * What an object is, as the `objectType` of its data says. The parts of an annotation carry what the whole is. A table with
 * a line for each type is a `Record<ObjectType, …>`: whoever adds a type here is told of all of them.
 */

const dimensionTypes = ['DimLinear', 'DimAngular', 'DimRadial', 'DimOrdinate'] as const

/** Annotations with words that the user can change. */
const writtenTypes = ['Text', 'TextDot', 'Leader', ...dimensionTypes] as const

/** "Annotation" stands for kinds that the page has no name for. */
const annotationTypes = [...writtenTypes, 'Centermark', 'Annotation'] as const

export type DimensionType = (typeof dimensionTypes)[number]
export type WrittenType = (typeof writtenTypes)[number]
export type AnnotationType = (typeof annotationTypes)[number]

/** "Surface" is a single one that was made or taken out of a Brep in this session. */
export type ObjectType =
  | keyof ObjectGeometries
  | AnnotationType
  | 'Surface'
  // The groups that hold the parts of an object that was taken apart.
  | 'BrepExplosion'
  | 'CurveExplosion'

type MaybeType = string | undefined

export function isDimensionType(type: MaybeType): type is DimensionType {
  return dimensionTypes.some((known) => known === type)
}

export function isWrittenType(type: MaybeType): type is WrittenType {
  return writtenTypes.some((known) => known === type)
}

const annotationTypeSet: ReadonlySet<MaybeType> = new Set(annotationTypes)

let lastType: MaybeType
let isLastAnnotation = false

/** Every object is asked about in each pass over the model, and mostly the one before it was of the same type. */
export function isAnnotationType(type: MaybeType): type is AnnotationType {
  if (type !== lastType) {
    lastType = type
    isLastAnnotation = annotationTypeSet.has(type)
  }
  return isLastAnnotation
}

/** Curves that have no bends between the points that they are drawn with. */
export const straightCurves: readonly CurveType[] = ['LineCurve', 'PolylineCurve']
