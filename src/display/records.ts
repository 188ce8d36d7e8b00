import type { Material } from 'three'

export type Triple = readonly [number, number, number]

/** One material, or one per geometry group, as three.js objects hold it. */
export type MaterialSlot = Material | Material[]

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
  selectedKeys: string[]
  /** The plane's frame and arrows may show in the view. */
  viewportEnabled: boolean
  capEnabled: boolean
  edgeEnabled: boolean
}

/** The plane on which the two corners of a new section rectangle are tapped. */
export interface SectionDrawPlane {
  origin: Triple
  xAxis: Triple
  yAxis: Triple
  zAxis: Triple
  normal: Triple
  orientation: SectionOrientation
  source: 'section-plane-draw'
  sourceLabel: string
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
  readonly origin: Triple
  readonly xAxis: Triple
  readonly yAxis: Triple
  /** The plane's normal. */
  readonly zAxis: Triple
  readonly source: 'world-xy' | 'three-point' | 'object'
  readonly rightHanded: boolean
  /** The object whose face was tapped, on records of source "object". */
  readonly sourceObjectKey?: string
}

export interface WorkplaneFailure {
  readonly ok: false
  readonly reason: string
}
