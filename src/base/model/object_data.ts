import type { BufferAttribute, BufferGeometry, Color, Material, Mesh, Object3D } from 'three'
import type { DisplayMode } from '../view/display_modes.ts'
import type {
  AnnotationRecord,
  BrepFaceGroup,
  ColorRecord,
  CompactObjectAttributes,
  EnumValueRecord,
  GeometryUserData,
  PointTuple,
  UserStringPairs,
} from './decoded_objects.ts'
import type { ObjectSearchRecord } from './object_search_record.ts'
import type { ObjectType } from './object_types.ts'

/*
 * The library lets every object, geometry and material carry any data. Here is all that this page puts there, with its
 * types. Whoever reads or writes it does so through `dataOf`, `geometryDataOf` and `materialDataOf`.
 */

/** What a text dot shows, in the place of an annotation record. */
export interface TextDotRecord {
  kind: 'TextDot'
  text: string
  secondaryText: string
  point: PointTuple
}

/** `rawText`: the text before block fields were filled in. */
export type ShownAnnotation = (AnnotationRecord | TextDotRecord) & { rawText?: string }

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
  updateType: EnumValueRecord | null
  userStrings: UserStringPairs
  missing?: true
  /** The block contains itself; this placement was left empty. */
  cycleSkipped?: true
}

/** Objects made in the session have only some of them. */
export type ObjectAttributes = Readonly<Partial<CompactObjectAttributes>>

/** On the objects of the scene. */
export interface SceneObjectData {
  // Written while the model is built

  /** Shared by all placements of a block member: an edit puts a new record in its place. */
  attributes?: ObjectAttributes
  objectType?: ObjectType
  brepFaceCount?: number
  brepFaceGroups?: BrepFaceGroup[]
  annotation?: ShownAnnotation
  annotationText?: string
  /** Positions of dimension lines at the dimension's scale and at scale 1. */
  tavikScaledAnnotationPosition?: BufferAttribute
  tavikUnscaledAnnotationPosition?: BufferAttribute

  // Block instances

  isRhinoInstance?: true
  /** Ids of the placements from the outermost one down, joined by "/". */
  instanceKey?: string
  instanceDefinition?: InstanceDefinitionInfo
  userStrings?: UserStringPairs

  // Label sprites

  tavikLabelMode?: 'screen' | 'world'
  tavikLabelRecipe?: LabelRecipe
  tavikBaseLabelScale?: PointTuple
  /** The wanted scale before the scale of the parents is taken out. */
  tavikScreenDesiredScale?: PointTuple
  tavikScreenSpaceLabel?: LabelMetrics
  tavikWorldSpaceLabel?: LabelMetrics

  // Labels that lie in a plane

  /** On the label: its flat stand-in; on the stand-in: true. */
  tavikPlanarLabelProxy?: Mesh | true
  /** On the stand-in: its label. */
  tavikLabelSource?: Object3D
  /** Where the file has the text of a dimension. */
  tavikDimensionAuthoredAnchor?: PointTuple
  /** On the stand-in: how much larger it is drawn now than it is in the model, to be seen. */
  tavikLabelGrowth?: number
  /** The text is enlarged to be read. */
  tavikDimensionReadabilityActive?: boolean

  // Text dots

  /** Left out, since another one lies where it would be. */
  tavikIsCovered?: boolean

  // Written by the index and the display

  tavikSearchRecord?: ObjectSearchRecord | undefined
  /** The last time that it was indexed with others that changed. */
  tavikReindexed?: number
  /** Shown when it was first indexed. */
  tavikInitialVisible?: boolean
  /** The file hid neither it nor anything around it when it was indexed. */
  tavikSourceVisible?: boolean | undefined
  tavikBaseVisible?: boolean | undefined
  tavikBaseRenderOrder?: number | undefined
  /** The material that the object shows outside temporary passes. */
  tavikBaseMaterial?: MaterialSlot | undefined
  /** The material that the object was loaded with. */
  tavikOriginalMaterial?: MaterialSlot | undefined
  /** What it wears in its colour and its display mode. Objects that look alike share one. */
  tavikDisplayMaterial?: DisplayMaterial | undefined
  /** The display mode that the surface is dressed for. */
  tavikRhinoDisplayMode?: DisplayMode
  /** A display aid that hangs below the object it shows, and is no part of the model. */
  tavikEdgeOverlay?: true

  // Written by session editing

  /** Made in this session; never part of the file. */
  tavikSessionOnly?: true
  /** Taken apart: its parts stand in its place. */
  tavikSessionBrepExploded?: true
  tavikSessionCurveExploded?: true
  /** On the parts and on the group that holds them. */
  tavikBrepExplosionId?: string
  tavikCurveExplosionId?: string
  sourceBrepFaceIndex?: number
  /** "#" and six hexadecimal digits; wins over the layer's colour. */
  tavikObjectColorOverride?: string
  /** The twelve edges of a box belong together. */
  tavikMinimumBoundingBoxGroupId?: string

  // Beside the model

  /** On the grid lines of one plane. */
  worldGridPlane?: WorldGridPlane
  /** On a handle of the gizmo: its colour while it is not dragged. */
  handleColor?: Color
}

/** On geometries: what the parse worker says of their points, and marks of session editing. */
export interface GeometryData extends Partial<GeometryUserData> {
  /** The curve was turned round: its sides are counted from the end. */
  tavikRunsBack?: boolean
  /** It draws a part of a buffer that belongs to an object that was taken apart. */
  tavikSharedBrepFaceGeometry?: true
  tavikSharedCurveSegmentGeometry?: true
}

/** On materials. */
export interface MaterialData {
  /** Id of the file's material. */
  id?: string
  /** The file shows it in its plain colours, whatever the light. */
  tavikDisableLighting?: boolean
  /** The colour as the file has it, 0 to 255, of a material that is not physically based. */
  tavikLegacyDiffuseSrgb?: [r: number, g: number, b: number]
  tavikHasColorTexture?: boolean
  /** The display made it and may dispose of it; the file's materials belong to the model. */
  tavikOwnedMaterial?: true
  /** A rendered object among shaded ones: its colour is made for their light. */
  tavikLocalRenderedSrgb?: true
  /** Of a surface that the user made: where it lies in a wall, it is what one sees and taps. */
  tavikIsSketch?: true
  /** A label of the same size in every projection. */
  tavikScreenFacingAllProjections?: true
}

/** What the index and the display keep on an object for themselves: a copy of the object starts without it. */
export function forgetDisplayState(data: SceneObjectData) {
  // Taking the members away would make each of thousands of records slow and large.
  data.tavikSourceVisible = undefined
  data.tavikBaseVisible = undefined
  data.tavikBaseRenderOrder = undefined
  data.tavikBaseMaterial = undefined
  data.tavikOriginalMaterial = undefined
  data.tavikDisplayMaterial = undefined
}

export function dataOf(object: Object3D): SceneObjectData {
  return object.userData
}

export function geometryDataOf(geometry: BufferGeometry): GeometryData {
  return geometry.userData
}

export function materialDataOf(material: Material): MaterialData {
  return material.userData
}

/** The point of the file that an object's positions count from, if that is not the model's origin. */
export function renderOriginOf(object: Object3D): PointTuple | undefined {
  const { geometry } = object as Partial<Mesh>
  return geometry && geometryDataOf(geometry).tavikBrepRenderOrigin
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

/** A text as it is drawn: turned to the viewer, or flat in its plane. */
export function isTextLabel(object: Object3D): boolean {
  return 'isSprite' in object || dataOf(object).tavikPlanarLabelProxy === true
}

/** Taken apart in this session: its parts stand in its place. */
export function isReplaced(object: Object3D): boolean {
  const { tavikSessionBrepExploded, tavikSessionCurveExploded } = dataOf(object)
  return tavikSessionBrepExploded === true || tavikSessionCurveExploded === true
}

/** One material, or one per geometry group, as three.js objects hold it. */
export type MaterialSlot = Material | Material[]

/** What the display made for objects to wear. */
export interface DisplayMaterial {
  /** In the display colour. */
  readonly colored: MaterialSlot
  /** The same for the display mode. */
  readonly material: MaterialSlot
  /** Those of the display's pool, by what they are for. */
  readonly taken: Readonly<Record<'forColor' | 'forMode' | 'forFaces', readonly Material[]>>
  users: number
}

export type WorldGridPlane = 'xy' | 'xz' | 'yz'

export interface LabelOptions {
  rawText?: string
  fontFace?: string
  fontHeight?: number
  bold?: boolean
  italic?: boolean
  background?: boolean
  rounded?: boolean
  textOutline?: boolean
  screenSpace?: boolean
  screenFacingAllProjections?: boolean
  depthTest?: boolean
  pixelHeight?: number
  worldHeight?: number
  displayHeightScale?: number
  normalizeGlyphHeight?: boolean
  /** The point of the label that stands at its position, from the left and from below; 0.5 is the middle. */
  centerX?: number
  centerY?: number
}

/** Everything needed to draw a label again (`tavikLabelRecipe` of its sprite). */
export interface LabelRecipe {
  rawText: string
  drawColor: ColorRecord
  options: LabelOptions
}
