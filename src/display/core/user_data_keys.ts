import type { BufferAttribute, Material, Mesh, Object3D } from 'three'
import type { LabelRecipe } from '../../model_loading/records.ts'
import type {
  AnnotationRecord,
  BrepFaceGroup,
  BrepNakedEdgeRecord,
  CompactObjectAttributes,
  CurveSegmentGroup,
  UserStringPairs,
} from '../../parse_worker/records.ts'

/** What a text dot shows, in the place of an annotation record. */
export interface TextDotRecord {
  kind: 'TextDot'
  text: string
  secondaryText: string
  point: [x: number, y: number, z: number]
}

/** How a label was drawn. */
export interface LabelMetrics {
  text: string
  /** Width of the label in canvas pixels. */
  pixelWidth: number
  /** The wanted size of one line on screen. */
  pixelHeight: number
  lineCount: number
  /** Height of one line as the sprite's scale has it. */
  singleLineHeight: number
  /** Labels of constant size on screen only. */
  screenHeight: number | null
  /** Labels sized in model units only: without and with the display height scale. */
  worldHeight: number | null
  displayWorldHeight: number | null
  displayHeightScale: number
  texturePixelRatio: number
  /** In device pixels. */
  textureWidth: number
  textureHeight: number
}

export interface InstanceDefinitionInfo {
  id: string
  name: string
  description: string
  objectCount: number
  /** Everything drawn below the instance. */
  renderedObjectCount: number
  renderedMemberCount: number
  sourceArchive: string
  updateType: unknown
  userStrings: UserStringPairs
  missing?: true
  /** The block contains itself; this placement was left empty. */
  cycleSkipped?: true
}

type Triple = [x: number, y: number, z: number]

/**
 * What modules keep in the `userData` of a scene object. A module that stores something new there names it here, so that
 * every reader sees its type.
 */
export interface SceneObjectData {
  // Written while the model is built

  /** Shared by all placements of a block member: an edit puts a new record in its place. */
  attributes?: Readonly<CompactObjectAttributes>
  /** "Mesh", "Brep", "Curve", "TextDot", "InstanceReference" …; parts of an annotation carry its kind. */
  objectType?: string
  brepFaceCount?: number
  brepFaceGroups?: BrepFaceGroup[]
  brepNakedEdgeData?: Omit<BrepNakedEdgeRecord, 'positions'> & { positions: Float32Array }
  curveSegmentGroups?: CurveSegmentGroup[]
  /** `rawText`: the text before block fields were filled in. */
  annotation?: (AnnotationRecord | TextDotRecord) & { rawText?: string }
  annotationText?: string
  /** Positions of dimension lines at the dimension's scale and at scale 1. */
  tavikScaledAnnotationPosition?: BufferAttribute
  tavikUnscaledAnnotationPosition?: BufferAttribute

  // Block instances

  isRhinoInstance?: true
  /** Ids of the placements from the outermost one down, joined by "/". */
  instanceKey?: string
  instanceReferenceId?: string
  instanceDefinitionId?: string
  instanceAttributes?: Readonly<CompactObjectAttributes>
  instanceDefinitionAttributes?: Record<string, unknown>
  instanceDefinition?: InstanceDefinitionInfo
  userStrings?: UserStringPairs

  // Label sprites

  tavikLabelMode?: 'screen' | 'world'
  tavikLabelRecipe?: LabelRecipe
  tavikBaseLabelScale?: Triple
  /** The wanted scale before the scale of the parents is taken out. */
  tavikScreenDesiredScale?: Triple
  tavikScreenSpaceLabel?: LabelMetrics
  tavikWorldSpaceLabel?: LabelMetrics

  // Labels that lie in a plane

  /** On the label: its flat stand-in; on the stand-in: true. */
  tavikPlanarLabelProxy?: Mesh | true
  /** On the stand-in: its label. */
  tavikLabelSource?: Object3D
  /** Where the file has the text of a dimension. */
  tavikDimensionAuthoredAnchor?: Triple
  /** On the stand-in: how much larger it is drawn now than it is in the model, to be seen. */
  tavikLabelGrowth?: number
  /** The text is enlarged to be read. */
  tavikDimensionReadabilityActive?: boolean

  // Written by the index and the display

  tavikInitialVisible?: boolean
  tavikBaseVisible?: boolean
  tavikBaseRenderOrder?: number
  /** The material that the object shows outside temporary passes. */
  tavikBaseMaterial?: Material | Material[]
  /** The material that the object was loaded with. */
  tavikOriginalMaterial?: Material | Material[]

  // Written by session editing

  /** Made in this session; never part of the file. */
  tavikSessionOnly?: true
  /** The root of a copy is selected and moved as a whole. */
  tavikSessionCopyRoot?: true
  /** Taken apart: its parts stand in its place. */
  tavikSessionBrepExploded?: true
  tavikSessionCurveExploded?: true
  /** On the parts and on the group that holds them. */
  tavikBrepExplosionId?: string
  tavikCurveExplosionId?: string
  sourceBrepFaceIndex?: number
  /** "#" and six hexadecimal digits; wins over the layer's colour. */
  tavikObjectColorOverride?: string

  [key: string]: unknown
}

/** What the index and the display keep on an object for themselves: a copy of the object starts without it. */
export const displayStateKeys = [
  'tavikSourceVisible',
  'tavikBaseVisible',
  'tavikBaseRenderOrder',
  'tavikBaseMaterial',
  'tavikOriginalMaterial',
  'tavikRhinoMaterial',
  'tavikModeMaterial',
  'tavikFaceMaterial',
  'tavikPreparedMaterials',
] as const

export function dataOf(object: Object3D): SceneObjectData {
  return object.userData
}

/** The point of the file that an object's positions count from, if that is not the model's origin. */
export function renderOriginOf(object: Object3D): Triple | undefined {
  return (object as Partial<Mesh>).geometry?.userData['tavikBrepRenderOrigin']
}

/** A surface: wide lines are meshes to the library, but not to us. */
export function isPlainMesh(object: Object3D): object is Mesh {
  return (object as Mesh).isMesh === true && !('isLineSegments2' in object)
}

export function isEdgeOverlay(object: Object3D): boolean {
  return dataOf(object).tavikEdgeOverlay === true
}

/**
 * A display aid that hangs below a model object and is no part of it. Exactly `true`: a label sprite keeps its proxy
 * under the same key.
 */
export function isOverlay(object: Object3D): boolean {
  const { tavikEdgeOverlay, tavikPlanarLabelProxy } = dataOf(object)
  return tavikEdgeOverlay === true || tavikPlanarLabelProxy === true
}

/** Taken apart in this session: its parts stand in its place. */
export function isReplaced(object: Object3D): boolean {
  const { tavikSessionBrepExploded, tavikSessionCurveExploded } = dataOf(object)
  return tavikSessionBrepExploded === true || tavikSessionCurveExploded === true
}
