/*
 * Finds the view that belongs to a pointer and converts between page pixels, normalised device
 * coordinates and pixels of the view. An event first leads to a view key, then to a context with
 * camera, controls and rectangle, from which the conversions work. Measuring is repeated for each
 * call unless it runs inside `whileViewsRest`, which keeps rectangles, camera updates and named
 * answers until the outermost run ends.
 */
import { type Camera, Vector2, Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { isViewKey, type ViewKey } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import type { InteractionContext } from './records.ts'

/** Which view a pointer is in, and where in it. Asked for every event, because views change size, camera and owner. */
export function createInteractionContexts({ ui, session, views }: App) {
  const state = session.views
  const pointerNdc = new Vector2()
  /** What is known of the views while they rest; null while they may change. */
  let resting: {
    readonly rects: Map<Element, DOMRect>
    readonly cameras: Set<Camera>
    readonly answers: Map<string, unknown>
  } | null = null

  /** Within `run` views and cameras stay as they are: thousands of points are told where they show, and ask for it only once. */
  function whileViewsRest<Result>(run: () => Result): Result {
    // A nested run joins the outer one. If it started its own, its end would drop what the outer
    // run has gathered.
    if (resting) return run()
    resting = { rects: new Map(), cameras: new Set(), answers: new Map() }
    // The memory is dropped even when `run` throws. It covers synchronous work only: with an async
    // `run` it is gone as soon as the promise is returned.
    try {
      return run()
    } finally {
      resting = null
    }
  }

  // The question text is the whole key, so it must name everything the answer depends on. Two
  // callers with the same text share the first answer, whatever its type.
  function onceAtRest<Answer>(question: string, find: () => Answer): Answer {
    if (!resting) return find()
    // Asks `has` instead of testing the value, so that null or undefined is remembered as an
    // answer too.
    if (!resting.answers.has(question)) resting.answers.set(question, find())
    return resting.answers.get(question) as Answer
  }

  function rectOf(element: Element): DOMRect {
    const rect = resting?.rects.get(element) ?? element.getBoundingClientRect()
    resting?.rects.set(element, rect)
    return rect
  }

  function updateCamera(camera: Camera) {
    if (resting?.cameras.has(camera)) return
    // For a camera this also renews the inverse matrix that `project` relies on; without it points
    // would land where the camera stood before.
    camera.updateMatrixWorld()
    resting?.cameras.add(camera)
  }

  function quadViewOfEvent({ quadView, target }: PointerRecord): ViewKey | '' {
    // A view noted in the record wins over the target element, which is only searched upwards when
    // the record has none.
    if (isViewKey(quadView)) return quadView
    const input = target instanceof Element ? target.closest<HTMLElement>('[data-quad-input]') : null
    const view = input?.dataset.quadInput
    return isViewKey(view) ? view : ''
  }

  function singleViewContext(): InteractionContext {
    return {
      view: state.singleViewPreset,
      camera: state.activeCamera,
      controls: state.orbitControls,
      rect: rectOf(ui.canvas),
      quad: false,
    }
  }

  function quadViewContext(view: ViewKey): InteractionContext | null {
    const element = views.quadViewInputElement(view)
    return (
      element && {
        view,
        camera: state.quadViewCameras[view],
        controls: state.quadViewControls[view],
        rect: rectOf(element),
        quad: true,
      }
    )
  }

  function interactionContextOf(
    pointer: PointerRecord,
    { allowInactive = false }: { allowInactive?: boolean } = {},
  ): InteractionContext | null {
    if (!state.quadViewActive) return singleViewContext()
    const view = quadViewOfEvent(pointer)
    // Inactive views are refused by default, so a gesture cannot act on a view that is not being
    // worked in.
    if (view === '' || (view !== state.activeQuadView && !allowInactive)) return null
    return quadViewContext(view)
  }

  function activeInteractionContext(): InteractionContext | null {
    return state.quadViewActive ? quadViewContext(state.activeQuadView) : singleViewContext()
  }

  /** The answer is one vector for all calls: read it before the next one. */
  function pointerToNdc(pointer: PointerRecord, context = interactionContextOf(pointer)): Vector2 {
    // Without a context the canvas is measured instead. With left 100 and width 400, clientX 300
    // gives 200 / 400 * 2 - 1 = 0, the middle. Y is negated because page pixels grow downwards.
    const rect = context?.rect ?? rectOf(ui.canvas)
    return pointerNdc.set(
      ((pointer.clientX - rect.left) / rect.width) * 2 - 1,
      -((pointer.clientY - rect.top) / rect.height) * 2 + 1,
    )
  }

  function pointerLayerPoint(pointer: PointerRecord): { x: number; y: number } {
    const rect = interactionContextOf(pointer)?.rect ?? rectOf(ui.markupLayer)
    return { x: pointer.clientX - rect.left, y: pointer.clientY - rect.top }
  }

  function projectToLayerPixels(
    point: Vector3 | readonly [number, number, number],
  ): { x: number; y: number } | null {
    const context = activeInteractionContext()
    if (!context) return null
    const { camera, rect } = context
    // Projecting overwrites the vector, so a caller's Vector3 is cloned first.
    const place = point instanceof Vector3 ? point.clone() : new Vector3(...point)
    updateCamera(camera)
    place.project(camera)
    // Only depth is limited to the range between near and far plane. A point beyond the left or
    // right edge still gets a place, which may be negative or larger than the view.
    const isInView = [place.x, place.y, place.z].every(Number.isFinite) && Math.abs(place.z) <= 1
    // In a view of 800 by 600, a place of (0.5, 0.5) becomes x = 0.75 * 800 = 600 and y = 0.25 *
    // 600 = 150.
    return isInView ? { x: ((place.x + 1) / 2) * rect.width, y: ((1 - place.y) / 2) * rect.height } : null
  }

  return {
    whileViewsRest,
    onceAtRest,
    quadViewOfEvent,
    interactionContextOf,
    activeInteractionContext,
    pointerToNdc,
    pointerLayerPoint,
    projectToLayerPixels,
  } satisfies Module
}

export type InteractionContexts = ReturnType<typeof createInteractionContexts>
