import type { Box3, Camera, Mesh, Object3D, Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { IsolationMode } from '../open_model/records.ts'

/** What changed in the model, and nothing else did. */
export interface ModelChange {
  readonly objects: readonly Object3D[]
  /** They look different, and are where they were. Otherwise they and what is below them may have come, gone or become others. */
  readonly isRestyle: boolean
  /** That of the model when it happened last. */
  revision: number
}

export type SectionScope = 'all' | 'selected' | 'layer'

export type SectionOrientation = 'horizontal' | 'vertical-x' | 'vertical-y' | 'workplane'

export interface SectionPlaneState {
  /** Clipping is on. */
  enabled: boolean
  name: string
  /** The name that the panel and the status line show. */
  label: string
  /** Keep the other side. */
  flipped: boolean
  /** Keep only a slab of `depthMillimeters`. */
  customDepth: boolean
  depthMillimeters: number
  scope: SectionScope
  /** The layer of scope "layer". */
  layerIndex: number | null
  /** The object keys of scope "selected". */
  selectedKeys: readonly string[]
  /** The plane's frame and arrows may show in the view. */
  viewportEnabled: boolean
  capEnabled: boolean
  edgeEnabled: boolean
}

/** The plane on which the two corners of a new section rectangle are tapped. */
export interface SectionDrawPlane {
  origin: Point3
  xAxis: Point3
  yAxis: Point3
  zAxis: Point3
  normal: Point3
  orientation: SectionOrientation
  source: 'section-plane-draw'
  sourceLabel: string
}

/** One area of the filled cut. */
export interface CutFace {
  /** Null where several surfaces enclose it. */
  readonly solid: Mesh | null
  /** The lines around it and around its holes, in the world. */
  loops(): Vector3[][]
}

/** A straight side of a solid's cut; the next one around it begins at the same point. */
export interface SectionSide {
  readonly from: Vector3
  readonly to: Vector3
  /** Its ends, unless the cut goes on around a bend there. */
  readonly corners: readonly Vector3[]
  readonly solid: Mesh | null
}

export interface SectionCapOutcome {
  state: 'idle' | 'computing' | 'empty' | 'ready'
  polygonCount: number
  contourCount: number
  edgeSegmentCount: number
  reasons: string[]
}

export interface WorkplaneRecord {
  readonly ok: true
  readonly origin: Point3
  readonly xAxis: Point3
  readonly yAxis: Point3
  /** The plane's normal. */
  readonly zAxis: Point3
  readonly source: 'world-xy' | 'three-point' | 'object'
  readonly rightHanded: boolean
  /** The object whose face was tapped, on records of source "object". */
  readonly sourceObjectKey?: string
}

export interface WorkplaneFailure {
  readonly ok: false
  readonly reason: string
}

/** Names one piece of edge work and the model it belongs to. Compared field by field, never by identity. */
export interface EdgeTaskSnapshot {
  readonly owner: Object3D | null
  readonly ownerGeneration: number
  readonly taskToken: number
}

/** One running change of the selection; the display passes that it causes read it. */
export interface SelectionTransition {
  /** The open model, the isolation mode and the selected members that were in the model when the change began. */
  readonly model: Object3D | null
  readonly mode: IsolationMode
  readonly previous: readonly Object3D[]
  readonly camera: Camera
  /** Position, rotation and zoom of that camera. */
  readonly pose: readonly number[]
}

/** Something of the model that is switched on. */
export interface ShownThing {
  readonly box: Box3
  readonly object: Object3D | null
}
