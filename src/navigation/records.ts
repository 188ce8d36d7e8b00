import type { Object3D, OrthographicCamera, PerspectiveCamera } from 'three'
import type { SelectionItem } from '../selection/records.ts'
import type { ViewKey } from './core/view_keys.ts'

/** The view that a tap or a focus belongs to. */
export type ViewportKey = 'single' | ViewKey

export type ViewCamera = PerspectiveCamera | OrthographicCamera

/** The pointers on a view since the first one went down. Every change makes a new record. */
export interface PointerTrackingState {
  readonly activePointerIds: readonly number[]
  /** Two or more pointers were down together at some time of the gesture. */
  readonly hadMultiplePointers: boolean
  /** Where each pointer went down, in client pixels, by pointer id. */
  readonly pointerStarts: Readonly<Record<string, { readonly x: number; readonly y: number }>>
  /** Pointers that moved farther than a tap may. */
  readonly navigationPointerIds: readonly number[]
}

export type FramingTarget = 'selection' | 'all'

/** What was selected when a tap came; only the members that applied are there. */
export interface SelectionSnapshot {
  items?: readonly SelectionItem[]
  kind?: string
  model?: Object3D
  measurements?: readonly { readonly record: object; readonly id: string }[]
  markups?: readonly { readonly record: object; readonly id: string }[]
  sectionPlane?: true
}

/** The first tap of a possible double tap. */
export interface FirstTap {
  /** Milliseconds on the page's monotonic clock. */
  readonly time: number
  /** Client pixels. */
  readonly x: number
  readonly y: number
  readonly selectionKey: string
  readonly frameTarget: FramingTarget
  readonly frameViewportKey: ViewportKey
  readonly selectionSnapshot?: SelectionSnapshot | null
}

/** A view that the user can go back to. */
export interface NamedViewRecord {
  id: string
  name: string
  /** From the file, or saved by the user. */
  source: 'rhino' | 'session'
  projection: 'orthographic' | 'perspective'
  position: [number, number, number]
  target: [number, number, number]
  up: [number, number, number]
  /** Vertical, in degrees. */
  fov: number
  /** Null for a perspective view. */
  orthographicVisibleHeight: number | null
  /** Width by height of the picture that was saved; 0 when not known. */
  aspect: number
  displayMode: string
}

/** One view's part of the quad overlay, in overlay pixels. */
export interface QuadViewCell {
  readonly view: ViewKey
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

export interface QuadViewState {
  /** Fitted to the open model. */
  initialized: boolean
  /** The last cell size, in pixels. */
  width: number
  height: number
}
