/*
 * Finds the view that a pointer belongs to and converts between client pixels, normalized device
 * coordinates and pixels within a view. The conversions rest on an InteractionContext, which is
 * built anew with camera, controls and rectangle at each request. With four views open, only the
 * active one answers unless allowInactive is set. Without a context the pointer conversions fall
 * back to the rectangle of a fixed element, while projectToLayerPixels gives null.
 */
import { Vector2, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { isViewKey, type ViewKey } from '../base/view/view_keys.ts'
import type { App } from './app.ts'
import type { InteractionContext } from './records.ts'

/** Which view a pointer is in, and where in it. Asked for every event, because views change size, camera and owner. */
export function createInteractionContexts({ ui, session, navigation }: App) {
  const state = session.navigation
  const pointerNdc = new Vector2()

  function quadViewOfEvent({ quadView, target }: PointerRecord): ViewKey | '' {
    // A view named in the record goes before the element under the pointer, so a record without a
    // target works too.
    if (isViewKey(quadView)) return quadView
    // An event target can also be the document or the window, which have no closest.
    const input = target instanceof Element ? target.closest<HTMLElement>('[data-quad-input]') : null
    const view = input?.dataset.quadInput
    return isViewKey(view) ? view : ''
  }

  function singleViewContext(): InteractionContext {
    return {
      view: state.singleViewPreset,
      camera: state.activeCamera,
      controls: state.orbitControls,
      rect: ui.canvas.getBoundingClientRect(),
      quad: false,
    }
  }

  function quadViewContext(view: ViewKey): InteractionContext | null {
    const element = navigation.quadViewInputElement(view)
    return (
      element && {
        view,
        camera: state.quadViewCameras[view],
        controls: state.quadViewControls[view],
        rect: element.getBoundingClientRect(),
        quad: true,
      }
    )
  }

  function interactionContextOf(
    pointer: PointerRecord,
    { allowInactive = false }: { allowInactive?: boolean } = {},
  ): InteractionContext | null {
    // A single view takes every pointer, even one outside the canvas.
    if (!state.quadViewActive) return singleViewContext()
    const view = quadViewOfEvent(pointer)
    if (view === '' || (view !== state.activeQuadView && !allowInactive)) return null
    return quadViewContext(view)
  }

  function activeInteractionContext(): InteractionContext | null {
    return state.quadViewActive ? quadViewContext(state.activeQuadView) : singleViewContext()
  }

  /** The answer is one vector for all calls: read it before the next one. */
  function pointerToNdc(pointer: PointerRecord, context = interactionContextOf(pointer)): Vector2 {
    const rect = context?.rect ?? ui.canvas.getBoundingClientRect()
    // With left 100 and width 400, clientX 200 gives -0.5. The sign of y is turned because it
    // grows downwards on the screen and upwards here.
    return pointerNdc.set(
      ((pointer.clientX - rect.left) / rect.width) * 2 - 1,
      -((pointer.clientY - rect.top) / rect.height) * 2 + 1,
    )
  }

  function pointerLayerPoint(pointer: PointerRecord): { x: number; y: number } {
    const rect = interactionContextOf(pointer)?.rect ?? ui.markupLayer.getBoundingClientRect()
    return { x: pointer.clientX - rect.left, y: pointer.clientY - rect.top }
  }

  function projectToLayerPixels(
    point: Vector3 | readonly [number, number, number],
  ): { x: number; y: number } | null {
    const context = activeInteractionContext()
    if (!context) return null
    const { camera, rect } = context
    // project writes into its vector, so the caller's point is copied first.
    const place = point instanceof Vector3 ? point.clone() : new Vector3(...point)
    // Refreshes the inverse matrix that project uses; a camera moved since the last frame would
    // otherwise give an old place.
    camera.updateMatrixWorld()
    place.project(camera)
    // Only the depth is limited. A point beside the view still gets pixels, which then lie outside
    // the rectangle.
    const isInView = [place.x, place.y, place.z].every(Number.isFinite) && Math.abs(place.z) <= 1
    return isInView ? { x: ((place.x + 1) / 2) * rect.width, y: ((1 - place.y) / 2) * rect.height } : null
  }

  return {
    quadViewOfEvent,
    interactionContextOf,
    activeInteractionContext,
    pointerToNdc,
    pointerLayerPoint,
    projectToLayerPixels,
  }
}

export type InteractionContexts = ReturnType<typeof createInteractionContexts>
