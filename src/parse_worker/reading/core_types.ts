import type {
  GroupRecord,
  LayerRecord,
  MaterialRecord,
  PhysicalMaterialRecord,
} from '../../base/model/decoded_document.ts'
import type { ColorRecord, PointTuple, UserStringPairs } from '../../base/model/decoded_objects.ts'

/**
 * The reading core as it is used here; the declarations it ships with lag behind its members. Every wrapper stands for
 * memory of the core, which `delete` gives back, so whoever takes one deletes it once.
 */
export interface CoreWrapper {
  delete(): void
  isDeleted?(): boolean
}

/** Carries its qualified name, such as "ObjectType_Curve", as the name of its `constructor`. */
export interface CoreEnumValue {
  value: number
}

export interface CoreList<Item> extends CoreWrapper {
  readonly count: number
  get(index: number): Item | null
}

/** These tables delete their entries with `delete`, which hides the operation that deletes the wrapper itself. */
export interface CoreTable<Entry> {
  readonly count: number
  get(index: number): Entry | null
}

export interface CoreObjectTable extends CoreTable<CoreFileObject> {
  delete(id: string): void
  addPoint(location: PointTuple, attributes: CoreAttributes | null): void
}

/** Asked twice, it gives two wrappers of one thing, and deleting both corrupts the core's memory. */
export interface CoreFileObject extends CoreWrapper {
  geometry(): CoreGeometry | null
  attributes(): CoreAttributes
}

/** What `encode` gives: an archive of one object as Base64 text. */
export interface EncodedObject {
  version: number
  archive3dm: number
  opennurbs: number
  data: string
}

export interface CoreObject extends CoreWrapper {
  readonly userStringCount: number
  getUserStrings(): UserStringPairs
  encode(): EncodedObject
}

export interface CoreAttributes extends CoreObject {
  readonly id: string
  readonly name: string
  readonly url: string
  readonly layerIndex: number
  readonly mode: CoreEnumValue
  readonly activeSpace: CoreEnumValue
  readonly visible: boolean
  readonly isInstanceDefinitionObject: boolean
  readonly materialIndex: number
  readonly materialSource: CoreEnumValue
  readonly colorSource: CoreEnumValue
  readonly linetypeSource: CoreEnumValue
  readonly castsShadows: boolean
  readonly receivesShadows: boolean
  readonly groupCount: number
  getGroupList(): number[]
  drawColor(document: CoreDocument): ColorRecord
  decals(): CoreList<CoreWrapper>
  hasDisplayModeOverride(viewportId: string): boolean
}

export interface CoreGeometry extends CoreObject {
  translate(way: PointTuple): boolean
  readonly objectType: CoreEnumValue
}

export interface CorePlane {
  readonly origin: PointTuple
  readonly xAxis: PointTuple
  readonly yAxis: PointTuple
  readonly zAxis: PointTuple
}

export interface CorePointRecord {
  X: number
  Y: number
  Z: number
}

/** A text, leader, dimension or centre mark. */
export interface CoreAnnotation extends CoreGeometry {
  readonly annotationType?: CoreEnumValue
  readonly dimensionStyleId: string
  /** It changes something of its style for itself. */
  readonly hasPropertyOverrides: boolean
  readonly plainText: string
  readonly plainTextWithFields: string
  readonly plane: CorePlane
  /** World points: those of a dimension by name, the corners of a leader as a list. */
  readonly points?: Record<string, CorePointRecord> | CorePointRecord[]
  /** Angular dimensions: radians. */
  readonly angle?: number
  readonly radius?: number
  /** The style with what this annotation has of its own; a new wrapper. */
  getDimensionStyle(parent: CoreDimensionStyle): CoreDimensionStyle | null
  getTextHeight(style: CoreDimensionStyle): number
  getDimensionLengthDisplay(style: CoreDimensionStyle): CoreEnumValue
  /** Dimensions and centre marks. */
  getDisplayLines?(style: CoreDimensionStyle): CoreDisplayLines | CoreVector<CoreLine>
}

export interface CoreVector<Item> extends CoreWrapper {
  size(): number
  get(index: number): Item
}

export interface CoreLine extends CoreWrapper {
  readonly from: PointTuple
  readonly to: PointTuple
}

export interface CoreDisplayLines {
  lines: CoreVector<CoreLine>
  text_rect: CoreVector<unknown>
  /** Angular dimensions. */
  arcs?: CoreVector<CoreWrapper>
}

export interface CoreFont extends CoreWrapper {
  readonly familyName: string
  readonly richTextFontName: string
  readonly faceName: string
  readonly bold: boolean
  readonly italic: boolean
}

export interface CoreDimensionStyle extends CoreObject {
  name: string
  readonly textHeight: number
  readonly textGap: number
  readonly dimensionScale: number
  readonly lengthFactor: number
  readonly arrowLength: number
  readonly leaderArrowLength: number
  readonly arrowType1: CoreEnumValue
  readonly arrowType2: CoreEnumValue
  readonly leaderArrowType: CoreEnumValue
  readonly suppressArrow1: boolean
  readonly suppressArrow2: boolean
  readonly suppressExtension1: boolean
  readonly suppressExtension2: boolean
  readonly arrowBlockId1: string
  readonly arrowBlockId2: string
  readonly leaderArrowBlockId: string
  getFont(): CoreFont | null
  scaleLengthValues(factor: number): void
}

export interface CoreDimensionStyleTable extends CoreTable<CoreDimensionStyle> {
  findId(id: string): CoreDimensionStyle | null
}

/** A few bytes that must not be deleted: the core would free what its document still holds. */
export interface CoreLinetype {
  /** Lines and gaps of the pattern. */
  readonly segmentCount: number
}

export interface CoreLinetypeTable extends CoreTable<CoreLinetype> {
  /** The object's own, or that of its layer; null for a line without gaps. */
  fromAttributes(attributes: CoreAttributes): CoreLinetype | null
}

export interface CoreBoundingBox extends CoreWrapper {
  readonly min: PointTuple
  readonly max: PointTuple
}

/** `toThreejsBuffers`: copies of a mesh's arrays, each missing when the mesh has none. */
export interface CoreMeshBuffers {
  vertexCount: number
  position?: Float32Array
  normal?: Float32Array
  uv?: Float32Array
  color?: Float32Array
  index?: Uint32Array
}

export interface CoreMesh extends CoreGeometry {
  vertices(): CoreMeshVertices
  toThreejsBuffers(rotateToYUp: boolean): CoreMeshBuffers
  faces(): CoreMeshFaces
  append(other: CoreMesh): void
  compact(): boolean
}

export interface CoreMeshVertices extends CoreWrapper {
  readonly count: number
  /** In 64-bit numbers where the file has them. */
  point3dAt(index: number): PointTuple
}

export interface CoreMeshFaces extends CoreWrapper {
  readonly triangleCount: number
  readonly quadCount: number
}

export interface CorePoint extends CoreGeometry {
  readonly location: PointTuple
}

export interface CorePointCloud extends CoreGeometry {
  readonly count: number
  pointAt(index: number): PointTuple
  toThreejsJSON(): { data: { attributes: Record<string, { itemSize: number; array: number[] }> } }
}

export interface CoreCurve extends CoreGeometry {
  readonly domain: [start: number, end: number]
  readonly degree: number
  readonly spanCount: number
  readonly dimension: number
  readonly pointAtStart: PointTuple
  readonly pointAtEnd: PointTuple
  pointAt(parameter: number): PointTuple
  /** Of length 1. */
  tangentAt(parameter: number): PointTuple
  isLinear(): boolean
  isPolyline(): boolean
  tryGetPolyline(): CorePolyline | null
  /** True also for some that only look like one. */
  isArc(): boolean
  /** Only of a curve that is one by that. */
  tryGetArc(): CoreArc | null
  toNurbsCurve(): CoreNurbsCurve | null
  /** A new curve: the part between two parameters. */
  trim(from: number, to: number): CoreCurve | null
}

export interface CoreArc extends CoreWrapper {
  readonly center: PointTuple
  readonly radius: number
  readonly length: number
  readonly angleDomain: [start: number, end: number]
  pointAt(angle: number): PointTuple
}

export interface CorePolylineCurve extends CoreCurve {
  readonly pointCount: number
  point(index: number): PointTuple
}

export interface CorePolyCurve extends CoreCurve {
  readonly segmentCount: number
  segmentCurve(index: number): CoreCurve
}

export interface CoreArcCurve extends CoreCurve {
  readonly angleDegrees: number
  readonly radius: number
}

export interface CoreNurbsCurve extends CoreCurve {
  knots(): CoreList<number>
  /** Homogeneous: x·w, y·w, z·w, w. */
  points(): CoreList<[x: number, y: number, z: number, w: number]>
}

export interface CorePolyline extends CoreWrapper {
  readonly count: number
  get(index: number): PointTuple
}

export interface CoreBrep extends CoreGeometry {
  /** Closed: every edge joins exactly two trims. */
  readonly isSolid: boolean
  faces(): CoreList<CoreBrepFace>
  edges(): CoreList<CoreCurve>
  vertices(): CoreList<CorePoint>
  getBoundingBox(): CoreBoundingBox
}

/** Directions are 0 for u and 1 for v. The tests for a shape need their tolerance: without one they say yes too easily. */
export interface CoreSurface extends CoreGeometry {
  domain(direction: number): [start: number, end: number]
  degree(direction: number): number
  /** Parameters at which the surface's pieces meet, with both ends. */
  getSpanVector(direction: number): number[]
  pointAt(u: number, v: number): PointTuple
  normalAt(u: number, v: number): PointTuple
  isPlanar(tolerance: number): boolean
  isSphere(tolerance: number): boolean
  isCylinder(tolerance: number): boolean
  isCone(tolerance: number): boolean
  isTorus(tolerance: number): boolean
  getBoundingBox(): CoreBoundingBox
  toNurbsSurface(): CoreNurbsSurface | null
}

export interface CoreNurbsSurface extends CoreSurface {
  /** As many as control points, plus the degree, less one. */
  knotsU(): CoreList<number>
  knotsV(): CoreList<number>
  points(): CoreSurfacePoints
}

export interface CoreSurfacePoints extends CoreWrapper {
  readonly countU: number
  readonly countV: number
  /** Homogeneous: x·w, y·w, z·w, w. */
  get(u: number, v: number): [x: number, y: number, z: number, w: number]
}

export interface CoreBrepFace extends CoreSurface {
  readonly loops: CoreList<CoreBrepLoop>
  /** The face looks against its surface's normals. */
  readonly orientationIsReversed: boolean
  /** The mesh saved with the face, or null. */
  getMesh(type: CoreEnumValue): CoreMesh | null
}

export interface CoreBrepLoop extends CoreWrapper {
  readonly trimCount: number
  readonly trims: CoreList<CoreBrepTrim>
}

export interface CoreBrepTrim extends CoreWrapper {
  /** −1 for a trim that runs along a single point. */
  readonly edgeIndex: number
}

export interface CoreExtrusion extends CoreGeometry {
  readonly pathStart: PointTuple
  readonly pathEnd: PointTuple
  /** Its end is cut at a slant. */
  readonly isMiteredAtStart: boolean
  readonly isMiteredAtEnd: boolean
  readonly isCappedAtBottom: boolean
  readonly isCappedAtTop: boolean
  /** The outline, and one for each hole. */
  readonly profileCount: number
  /** A profile where it stands: 0 at the start of the path, 1 at its end. */
  profile3d(index: number, share: number): CoreCurve | null
  getMesh(type: CoreEnumValue): CoreMesh | null
  /** A polysurface of the same shape; smooth sides are split where their profile has a kink. */
  toBrep(splitKinkyFaces: boolean): CoreBrep | null
}

export interface CoreTextDot extends CoreGeometry {
  readonly point: PointTuple
  readonly text: string
  readonly secondaryText: string
  readonly fontHeight: number
  readonly fontFace: string
}

export interface CoreLight extends CoreGeometry {
  readonly isEnabled: boolean
  readonly lightStyle: CoreEnumValue
  readonly location: PointTuple
  readonly direction: PointTuple
  readonly width: PointTuple
  readonly length: PointTuple
  readonly spotAngleRadians: number
  readonly intensity: number
  readonly diffuse: ColorRecord
}

export interface CoreSubD extends CoreGeometry {
  subdivide(levels: number): boolean
}

type MatrixIndex = 0 | 1 | 2 | 3

/** `m03` is the translation along x. */
export type CoreTransform = CoreWrapper &
  Readonly<Record<`m${MatrixIndex}${MatrixIndex}`, number>> & { toFloatArray(rowByRow: boolean): number[] }

export interface CoreInstanceReference extends CoreGeometry {
  readonly parentIdefId: string
  readonly xform: CoreTransform
}

/** Part of its view: it goes when the view is deleted, and must not be deleted itself. */
export interface CoreViewport {
  readonly id: string
  readonly isPerspectiveProjection: boolean
  readonly isParallelProjection: boolean
  readonly cameraLocation: PointTuple
  readonly cameraDirection: PointTuple
  readonly cameraUp: PointTuple
  readonly targetPoint: PointTuple
  readonly cameraAngle: number
  readonly screenPort: number[]
  getFrustum(): Readonly<Record<'left' | 'right' | 'bottom' | 'top' | 'near' | 'far', number>>
}

export interface CoreView extends CoreWrapper {
  readonly name: string
  getViewport(): CoreViewport
}

export interface CoreInstanceDefinition extends CoreWrapper {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly sourceArchive: string
  readonly updateType: CoreEnumValue
  getObjectIds(): string[]
  getUserStrings(): UserStringPairs
}

export interface CoreLayer extends CoreWrapper, LayerRecord {}

export interface CoreGroup extends CoreWrapper, GroupRecord {}

export interface CoreTexture extends CoreWrapper {
  readonly fileName: string
  readonly wrapU: number
  readonly wrapV: number
  readonly wrapW: number
  readonly uvwTransform: CoreTransform
}

export interface CoreMaterial extends CoreWrapper, Omit<MaterialRecord, 'textures' | 'pbrSupported' | 'pbr'> {
  getTexture(type: CoreEnumValue): CoreTexture | null
  physicallyBased(): CorePhysicalMaterial | null
}

export interface CorePhysicalMaterial extends CoreWrapper, PhysicalMaterialRecord {
  /** Without it the other members throw. */
  readonly supported: boolean
}

export interface CoreSettings extends CoreWrapper {
  readonly modelUnitSystem: CoreEnumValue
  readonly modelAbsoluteTolerance: number
}

export interface CoreDocument extends CoreWrapper {
  settings(): CoreSettings
  /** Each call copies the whole list: take it once. The same holds for the other tables. */
  objects(): CoreObjectTable
  instanceDefinitions(): CoreTable<CoreInstanceDefinition>
  dimstyles(): CoreDimensionStyleTable
  linetypes(): CoreLinetypeTable
  materials(): CoreTable<CoreMaterial>
  layers(): CoreTable<CoreLayer>
  groups(): CoreTable<CoreGroup>
  views(): CoreTable<CoreView>
  namedViews(): CoreTable<CoreView>
  strings(): CoreTable<[key: string, value: string]>
  /** Materials, environments and textures as the renderer knows them. */
  renderContent(): CoreList<CoreWrapper & { readonly kind: string }>
  /** The first one whose name, without its folder, is this one's. */
  getEmbeddedFileAsBase64(fileName: string): string
  getEmbeddedFileAsBase64Strict(fileName: string, comparesFolders: boolean): string
  embeddedFilePaths(): string[]
  toByteArray(): Iterable<number>
}

export interface ReadingCore {
  CommonObject: { decode(encoded: EncodedObject): CoreObject | null }
  DimensionStyle: new () => CoreDimensionStyle
  File3dm: {
    new (): CoreDocument
    fromByteArray(bytes: Uint8Array): CoreDocument | null
    prototype: object
  }
  Mesh: {
    new (): CoreMesh
    createFromSubDControlNet(subd: CoreSubD, includeTextureCoordinates: boolean): CoreMesh | null
  }
  MeshType: { Any: CoreEnumValue }
  TextureType: Record<string, CoreEnumValue>
}
