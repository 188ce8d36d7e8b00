/**
 * The objects of a file as the parse worker sends them to the page: plain values and number arrays only, never a wrapper of
 * the reading core.
 */

// ── Plain copies of core values ──────────────────────────────────────────────────────────────────────────────────

/** An enumeration value of the core, such as {name: "ObjectMaterialSource_MaterialFromLayer", value: 0}. */
export type EnumValueRecord = {
  name: string
  value: number
}

/** Channels from 0 to 255; those of physically based materials from 0 to 1. */
export type ColorRecord = {
  r: number
  g: number
  b: number
  a: number
}

/** A list in a plain copy: a record keyed "0", "1", … Read it by position, never with array methods. */
export interface KeyedList<T> {
  readonly [position: number]: T
}

export type PlainValue = string | number | boolean | null | undefined | PlainRecord

/** Plain copy of a wrapper of the core: its readable members by name, structured ones copied likewise. */
export interface PlainRecord {
  [member: string]: PlainValue
}

/** A point in the order x, y, z. */
export type PointTuple = [x: number, y: number, z: number]

/** User text in the order it was written. */
export type UserStringPairs = readonly (readonly [key: string, value: string])[]

// ── Geometry ─────────────────────────────────────────────────────────────────────────────────────────────────────

export type ElementArray = Float32Array | Float64Array | Uint16Array | Uint32Array

/** In a message small arrays are parts of one common buffer. */
export interface GeometryArray {
  array: ElementArray
}

export interface GeometryAttribute extends GeometryArray {
  /** Components per vertex. */
  itemSize: number
}

/** Points, curves and meshes, in the record form of three.js' `BufferGeometryLoader`. */
export interface GeometryPayload {
  data: {
    /** `position`, `normal`, `uv`, `color`. */
    attributes: Record<string, GeometryAttribute>
    /** Three vertex indices per triangle; absent for points and curves. */
    index?: GeometryArray
  }
  userData?: GeometryUserData
}

/** 32-bit floats hold positions near an object exactly enough, but not those of a survey. */
export interface GeometryUserData {
  /** World point that every position, trim edge and naked edge of this object is relative to. */
  tavikBrepRenderOrigin: PointTuple
  /**
   * Present when positions come from meshes of the file, which has them in 32-bit numbers: so far they may lie from where they
   * belong.
   */
  tavikSavedRounding?: number
  /**
   * Curves with bent parts: for each the point that it begins at, the number of steps that it is drawn with, how long it truly is,
   * and its radius (0 for what is no arc). All other steps are sides by themselves. Read it by `curve_sides.ts`.
   */
  tavikCurveBends?: readonly number[]
  /** Surfaces only. */
  tavikFileEdges?: FileEdgeSet
  /** Present only when a triangulated face offers display edges. */
  tavikBrepTrimEdges?: BrepTrimEdgeSet
}

/** Outlines of triangulated faces; a face that has a group here is outlined completely. */
export interface BrepTrimEdgeSet {
  /** Line segments of six values each, relative to the render origin. */
  positions: Float32Array
  groups: BrepTrimEdgeGroup[]
}

export interface BrepTrimEdgeGroup {
  /** First index of the face's triangles in the geometry's index list. */
  start: number
  /** Number of indices of the face's triangles. */
  count: number
  /** First value of the face's segments in `positions`, counted in single coordinates. */
  edgeStart: number
  /** Number of single coordinates. */
  edgeCount: number
}

/** Index range of one Brep face; each starts where the one before ends, a face without a mesh has count 0. */
export interface BrepFaceGroup {
  faceIndex: number
  start: number
  count: number
}

/**
 * Edges of a surface as the file has them: those that bend, and those that not exactly two faces share. All others run straight from
 * corner to corner of the mesh. Read it by `file_edges.ts`.
 */
export interface FileEdgeSet {
  /** Of all edges; 0 where the file doesn't say it. */
  count: number
  /** The points of the edges, one behind the other, relative to the render origin. An arc has four, evenly spread. */
  positions?: GeometryArray
  /** For each edge the number of its points, its true length, its radius (0 for what is no arc), and how many faces meet in it. */
  edges?: readonly number[]
}

export interface TextDotGeometry {
  point: PointTuple
  text: string
  secondaryText: string
  fontHeight: number
  fontFace: string
}

/** A light of the document, or its sun. */
export interface LightGeometry {
  isEnabled: boolean
  /** "LightStyle_WorldPoint", "…WorldSpot", "…WorldRectangular", "…WorldDirectional" or "…WorldLinear". */
  lightStyle: EnumValueRecord
  location: KeyedList<number>
  direction: KeyedList<number>
  width: KeyedList<number>
  length: KeyedList<number>
  spotAngleRadians: number
  intensity: number
  diffuse: ColorRecord
}

/** Placement of a block. */
export interface InstanceReferenceGeometry {
  parentIdefId: string
  /** `array`: the transform's 16 entries row by row. */
  xform: { array: number[] }
}

// ── Annotations ──────────────────────────────────────────────────────────────────────────────────────────────────

/** Axes as the core gives them, not normalised. */
export interface AnnotationPlane {
  origin: PointTuple | null
  xAxis: PointTuple | null
  yAxis: PointTuple | null
  zAxis: PointTuple | null
}

export interface AnnotationLine {
  from: PointTuple
  to: PointTuple
}

/** The style's own enumeration codes for where its text and arrows stand. */
export interface DimensionTextLayout {
  /** Dimensions: 0 above the line, 1 in the line, 2 below it. */
  location: number
  /**
   * Texts: the part that stands at the text point. 0 top, 1 middle and 2 bottom of the first line, 3 middle of all, 4 middle
   * and 5 bottom of the last line, 6 bottom of all.
   */
  verticalAlignment: number
  /** Texts: 0 left, 1 centre, 2 right, 3 automatic. */
  horizontalAlignment: number
  orientation: number
  angleStyle: number
  textFit: number
  arrowFit: number
}

export interface AnnotationStyleRecord {
  name: string
  textLayout: DimensionTextLayout | null
  /** Model units before `dimensionScale`; always above 0. */
  textHeight: number
  dimensionScale: number
  textGap: number
  arrowLength: number
  leaderArrowLength: number
  arrowType1: number
  arrowType2: number
  leaderArrowType: number
  suppressArrow1: boolean
  suppressArrow2: boolean
  suppressExtension1: boolean
  suppressExtension2: boolean
  arrowBlockId1: string
  arrowBlockId2: string
  leaderArrowBlockId: string
  fontFace: string
  bold: boolean
  italic: boolean
}

/** What the worker dropped, repaired and drew itself. */
export interface AnnotationDiagnostics {
  skippedUnsafeDisplayLines: number
  generatedFallbackAndArrowLines: number
  /** 1 when the text point was moved back to its lines. */
  repairedDetachedAnchor: 0 | 1
  /** Dimensions only. */
  skippedOutlierDisplayLines?: number
  /** Only when the anchor was repaired. */
  suppressedDetachedDisplayLines?: number
}

/** A text, leader, dimension or centre mark. */
export interface AnnotationRecord {
  /** "Text", "Leader", "DimLinear", "DimAngular", "DimRadial", "DimOrdinate", "Centermark" or another class name. */
  kind: string
  annotationType: string
  dimensionStyleId: string
  /** The text to display, measured values filled in. */
  text: string
  /** The authored text with its field codes. */
  plainTextWithFields: string
  plane: AnnotationPlane | null
  /** Where the label stands, in world coordinates. */
  textPoint: PointTuple | null
  /** A unit vector, when the annotation's line ends at the text point: the text stands beyond that end. */
  textDirection: PointTuple | null
  /** Lines at the style's dimension scale. */
  displayLines: AnnotationLine[]
  /** The same lines at dimension scale 1; present only when the style's scale is another. */
  unscaledDisplayLines?: AnnotationLine[]
  style: AnnotationStyleRecord | null
  diagnostics: AnnotationDiagnostics
}

// ── Objects ──────────────────────────────────────────────────────────────────────────────────────────────────────

/** Display mode saved for an object in one view; both are GUID texts in lower case. */
export interface DisplayModeOverride {
  viewportId: string
  displayModeId: string
}

export type CurveType = 'LineCurve' | 'PolylineCurve' | 'ArcCurve' | 'NurbsCurve' | 'PolyCurve'

/** Facts about an object's own geometry, each present only when its class has it. Objects are found by them, too. */
export interface CompactGeometryMetadata {
  objectType?: EnumValueRecord
  /** Curves only. */
  curveType?: CurveType
  degree?: number
  isClosed?: boolean
  isPeriodic?: boolean
  isSolid?: boolean
  isSurface?: boolean
  isManifold?: boolean
  faceCount?: number
  radius?: number
  angle?: number
  angleRadians?: number
  angleDegrees?: number
  plane?: PlainRecord
  point?: PlainRecord
  points?: PlainRecord
  plainText?: string
  plainTextWithFields?: string
  text?: string
  secondaryText?: string
  fontFace?: string
  fontHeight?: number
  dimensionStyleId?: string
  annotationType?: EnumValueRecord
  userStrings?: UserStringPairs
}

export interface CompactObjectAttributes {
  id: string
  name: string
  url: string
  layerIndex: number
  /** "ObjectMode_Normal", "ObjectMode_Hidden", "ObjectMode_Locked" or "ObjectMode_InstanceDefinitionObject". */
  mode: EnumValueRecord
  visible: boolean
  isInstanceDefinitionObject: boolean
  materialIndex: number
  materialSource: EnumValueRecord
  colorSource: EnumValueRecord
  /** The colour that holds after layer and material have been asked. */
  drawColor: ColorRecord
  castsShadows: boolean
  receivesShadows: boolean
  /** A curve that the file draws with gaps. */
  isDashed?: true
  /** Absent without groups. */
  groupIds?: readonly number[]
  /** Absent without user text. */
  userStrings?: UserStringPairs
  /** Absent when no view has a display mode of its own for this object. */
  displayModeOverrides?: readonly DisplayModeOverride[]
  geometry: CompactGeometryMetadata
}

/** Geometry by object type. */
export interface ObjectGeometries {
  Curve: GeometryPayload
  Point: GeometryPayload
  PointSet: GeometryPayload
  Mesh: GeometryPayload
  Brep: GeometryPayload
  Extrusion: GeometryPayload
  SubD: GeometryPayload
  TextDot: TextDotGeometry
  Light: LightGeometry
  InstanceReference: InstanceReferenceGeometry
  Annotation: AnnotationRecord
}

export interface SourceObjectRecord<Type extends keyof ObjectGeometries> {
  objectType: Type
  geometry: ObjectGeometries[Type]
  attributes: CompactObjectAttributes
  /** These two: Breps only. */
  brepFaceCount: number | null
  brepFaceGroups: BrepFaceGroup[] | null
}

/** A block: its members are objects of the document, named by their ids. */
export interface InstanceDefinitionRecord {
  objectType: 'InstanceDefinition'
  geometry: null
  attributes: {
    id: string
    name: string
    description: string
    objectIds: string[]
    /** Path of the file that the block is linked to; empty for a block of the document's own. */
    sourceArchive: string
    updateType: EnumValueRecord
    userStrings: UserStringPairs
  }
}

/** One converted object of the document, or one of its block definitions. */
export type DecodedObjectRecord =
  | { [Type in keyof ObjectGeometries]: SourceObjectRecord<Type> }[keyof ObjectGeometries]
  | InstanceDefinitionRecord
