import type { Line, Mesh, Object3D, Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { SnapType } from '../base/view/snap_types.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { CutFace } from '../display/records.ts'
import type { InteractionContext } from '../views/records.ts'
import type { SelectionCategory } from './core/categories.ts'

export interface SelectionFilterVerdict {
  readonly allowed: boolean
  readonly category: SelectionCategory | null
  readonly reason: 'disabled' | 'included' | 'excluded' | 'unknown'
}

export interface SnapCandidate {
  readonly type: SnapType
  readonly worldPoint: readonly [number, number, number]
  /** Pixels in the active view. */
  readonly screenPoint: { readonly x: number; readonly y: number }
  /** Distance along the pick ray. */
  readonly depth: number
  readonly object: Object3D
  readonly label: string
  readonly marker: 'circle' | 'square' | 'diamond' | 'cross'
  /** The ends of the straight step of an edge or a curve that the point lies on. */
  readonly step?: readonly [Vector3, Vector3]
  /** On the cut of the section plane, where it is seen. */
  readonly isOnCut?: boolean
  /** The start of the line that is being drawn: it lies over everything, and closes the line. */
  readonly isStart?: boolean
  /** What one sees in its place, before it. */
  readonly shownBy?: SnapCandidate
  /** Of another panel than that below the finger, which can't tell the two apart. */
  readonly isRival?: boolean
}

/** Where a curve passes a pointer. */
export interface CurveHit {
  readonly object: Line
  readonly point: Point3
  /** The number of the point at which the step begins that was hit. */
  readonly step: number
  readonly distancePx: number
}

/** Where a straight step of a solid's edge passes a pointer. */
export interface EdgeStep {
  readonly object: Mesh
  readonly point: Point3
  readonly ends: readonly [Vector3, Vector3]
  readonly distancePx: number
}

/** A place on the filled cut of the section plane. */
export interface CutFaceHit {
  readonly face: CutFace
  readonly point: Vector3
  /** Across the cut. */
  readonly normal: Vector3
  readonly distance: number
}

/** From its front the filled cut is seen; from its back it is hidden by what was cut. */
export type CutSide = 'front' | 'back'

/** A line around the cut, from one sharp corner to the next. */
export interface CutEdge {
  readonly solid: Mesh
  /** Where it passes the pointer. */
  readonly point: Vector3
  readonly points: readonly Vector3[]
  /** The number of the point at which the step begins that passes it. */
  readonly step: number
}

/** What a tap means, seen together with the one before it. */
export interface TapMeaning {
  readonly point: SnapCandidate
  /** What the tap before it meant, if that shows only now. */
  readonly last: SnapCandidate | null
  /** How much the distance between the two would change if they meant others of the points that the fingers covered. */
  readonly doubt: number
  /** An end is no corner but just where the finger came down, on a face, an edge or a line: no zoom makes the distance exact. */
  readonly isLoose?: boolean
  /** Where the two are the ends of one panel, but the fingers covered the next one as well: how long it is with the joint. */
  readonly withJoint?: number
  /** Of an angle: what its first tap meant, if that shows only now. */
  readonly first?: SnapCandidate
  /** How much the angle would change if the taps meant others of those points, in degrees; missing where nobody knows. */
  readonly turn?: number
}

/** What the markup layer draws of a snap. */
export interface SnapPreview {
  readonly visible: boolean
  readonly x: number
  readonly y: number
  readonly label: string
  readonly marker: SnapCandidate['marker']
  readonly color: string
  readonly haloColor: string
  readonly radiusPx: number
  readonly toleranceRadiusPx: number
}

export type SnapResult =
  | {
      readonly ok: true
      readonly type: SnapType
      readonly point: readonly [number, number, number]
      readonly candidate: SnapCandidate
      readonly tolerancePx: number
      readonly preview: SnapPreview
      /** On a commit. */
      readonly feedback: { readonly message: string; readonly hapticDurationMs: number } | null
      /** On a commit, as in the meaning of the tap. */
      readonly last?: TapMeaning['last']
      readonly doubt?: TapMeaning['doubt']
      readonly isLoose?: TapMeaning['isLoose']
      readonly withJoint?: TapMeaning['withJoint']
      readonly first?: TapMeaning['first']
      readonly turn?: TapMeaning['turn']
    }
  | {
      readonly ok: false
      readonly reason: 'no_candidate' | 'invalid_pointer'
      readonly type?: undefined
      readonly point?: null
      readonly candidate?: null
      readonly preview?: { readonly visible: false; readonly toleranceRadiusPx: number }
      readonly feedback?: null
    }

/** A place beside the model that a finger means. */
export interface FreeTap {
  readonly point: Vector3
  /** Of the plane that the point was found in. */
  readonly normal: Vector3
  readonly on: 'workplane' | 'level' | 'view'
  /** The way away from the eye, where the view doesn't show how deep the point lies, and nobody said so. */
  readonly depthless: Vector3 | null
}

/** The point that a drawing tool takes for a tap. */
export type ToolPoint =
  | { readonly point: Vector3; readonly snapped: true; readonly snap: SnapResult }
  /** `free`: how the place was found; missing on a line that the tool gave. */
  | { readonly point: Vector3; readonly snapped: false; readonly free?: FreeTap }

/**
 * Why a tap is none. "locked": something locked covers the place. "end-on": one looks along the line that the point is to lie on.
 */
export type NoToolPoint = { readonly point: null; readonly reason: 'locked' | 'end-on' | 'nowhere' }

/** A rectangle being dragged in a view. Positions are pixels relative to that view. */
export interface RectangleGesture {
  /** Selects what it catches, or fills the view with it. */
  readonly purpose: 'select' | 'zoom'
  readonly interactionContext: InteractionContext
  readonly quadView: ViewKey | ''
  readonly captureElement: HTMLElement
  /** The view's place inside the viewport element. */
  readonly offsetX: number
  readonly offsetY: number
  readonly viewWidth: number
  readonly viewHeight: number
  readonly pointerId: number
  readonly startX: number
  readonly startY: number
  currentX: number
  currentY: number
}

/** Where a workplane comes from that is being picked. */
export type WorkplanePickMode = 'object' | 'three-point' | ''
