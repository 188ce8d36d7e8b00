import type { Vector2, Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { InteractionContext, ViewCamera } from './records.ts'

/** What the folders above may call. */
export interface ViewsServices {
  /** The controls of the single view hold no gesture. */
  isOrbitIdle(): boolean

  // Which views are shown

  /** The single view is drawn with this camera, and its controls move it. */
  showWith(camera: ViewCamera): void

  /** The single view goes by this preset. When it went by another one, which is the answer, its controls let go of what they hold. */
  showPreset(preset: ViewKey): boolean

  /** The four views take the place of the single one, or give it back. */
  showFourViews(on: boolean): void

  /** Gestures and tools belong to this one of the four views; answers whether they belonged to another. */
  workInQuadView(view: ViewKey): boolean

  /** These of the four views wear the display mode from the next frame on. */
  showQuadViewsIn(mode: DisplayMode, quadViews: readonly ViewKey[]): void

  /** The turntable turns the view that is worked in. */
  setTurning(on: boolean): void

  // Orbit controls of any view

  /** Frees controls from pointers that they lost track of. */
  resetOrbitPointerState(
    controls: OrbitControls,
    options?: { element?: HTMLElement | SVGElement | null },
  ): { clearedPointerCount: number }

  /** Ids of the pointers that the controls hold. */
  heldPointerIds(controls: OrbitControls): readonly number[]

  // The view under a pointer

  /** The view that a pointer is in; null in a quad view that is not the active one. */
  interactionContextOf(
    pointer: PointerRecord,
    options?: { allowInactive?: boolean },
  ): InteractionContext | null

  /** The single view, or the active quad view. */
  activeInteractionContext(): InteractionContext | null

  /** The quad view that a pointer is in; empty outside of them. */
  quadViewOfEvent(pointer: PointerRecord): ViewKey | ''

  /** Normalised device coordinates of a pointer, in a vector that the next call reuses. */
  pointerToNdc(pointer: PointerRecord, context?: InteractionContext | null): Vector2

  /** Runs what asks for many places on the screen and changes nothing of the views meanwhile. */
  whileViewsRest<Result>(run: () => Result): Result

  /** Finds an answer only once within `whileViewsRest`. */
  onceAtRest<Answer>(question: string, find: () => Answer): Answer

  /** Pixels relative to the view under the pointer. */
  pointerLayerPoint(pointer: PointerRecord): { x: number; y: number }

  /** Pixels of a world point in the active view; null when it is not in front of the camera. */
  projectToLayerPixels(point: Vector3 | readonly [number, number, number]): { x: number; y: number } | null

  /** How one finger moves the view in the current tool, to be added to a prompt. */
  navigationHintText(): string

  /** Canvas pixels that one model unit covers at a distance from the camera; 0 when unknown. */
  mainPixelsPerWorldUnit(distance: number, pixelHeight?: number): number

  /** The element that takes a quad view's pointer input. */
  quadViewInputElement(view: ViewKey): HTMLElement | null

  /** The four views start as the open file says, and for the rest as usual. The caller sees to the edges. */
  takeQuadDisplayModes(modes: Partial<Record<ViewKey, DisplayMode>>): void
}
