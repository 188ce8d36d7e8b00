import { type Box3, type Intersection, type Object3D, OrthographicCamera, Vector3 } from 'three'
import { kindFlags } from '../base/model/object_kinds.ts'
import { boxDepthRange, halfExtentAlong } from '../base/view/camera_math.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import { cameraOf } from '../views/view_cameras.ts'
import type { App, Module } from './app.ts'
import { isSameSight, type Sight, sightOf } from './core/view_sight.ts'

/**
 * What stands so much before what was focused, as a share of its size, hides nothing of it: a frame, or a handle that moves it. An
 * object lies close behind the next one, as a wall behind its panels.
 */
const roomBefore = 0.05
const roomBeforeObject = 0.001
/** From the middle of it, as shares of half its width and height. */
const probes = [-0.6, 0, 0.6]
const leastHidden = 2

const isMesh = (object: Object3D) => kindFlags(object).isMesh === true

/** What a view showed when something in it was uncovered. */
interface UncoveredSight extends Sight {
  readonly cut: string
}

/**
 * A parallel view has no eye that could stand inside the model: it shows all that is switched on, and its camera steps back as far
 * as that takes. Only where something hides what was focused, all that stands before that is left out, until the view is moved or
 * something is shown, hidden, cut or uncut.
 */
export function createUncovering({ ui, session, navigation, display, views }: App) {
  const uncovered = new Map<ViewportKey, UncoveredSight>()

  /** To be called when a view was brought to a box. The camera of a covered one comes as close as it takes. */
  function uncoverFocus(view: ViewportKey, box: Box3) {
    uncovered.delete(view)
    const camera = cameraOf(session.views, view)
    const everything = display.currentVisibleBounds({ withCutAway: true })
    if (!(camera instanceof OrthographicCamera) || box.containsBox(everything)) return
    stepOutOfModel(view, everything)
    const hits = hitsOn(view, box)
    const isOfFocus = ({ object }: Intersection) => session.opened.selectedMembers.has(object)
    const onObject = hits.filter((atPlace) => atPlace.some(isOfFocus))
    const room = (onObject.length > 0 ? roomBeforeObject : roomBefore) * box.min.distanceTo(box.max)
    const front = boxDepthRange(box, camera).nearest - room
    const sight = camera.getWorldDirection(new Vector3())
    const hidesFocus = ({ point }: Intersection) => point.clone().sub(camera.position).dot(sight) < front
    const hidden = (onObject.length > 0 ? onObject : hits).filter((atPlace) => atPlace.some(hidesFocus))
    if (hidden.length < leastHidden) return
    camera.position.addScaledVector(sight, front)
    camera.updateMatrixWorld()
    keepUncovered(view)
  }

  /** What a finger would meet at nine places, so that a rail or the frame of a window does not count. */
  function hitsOn(view: ViewportKey, box: Box3): Intersection[][] {
    const camera = cameraOf(session.views, view)
    const area = (view === 'single' ? ui.canvas : views.quadViewInputElement(view))?.getBoundingClientRect()
    if (!area) return []
    const [right, upward] = [new Vector3(), new Vector3()]
    camera.matrixWorld.extractBasis(right, upward, new Vector3())
    right.multiplyScalar(halfExtentAlong(box, right))
    upward.multiplyScalar(halfExtentAlong(box, upward))
    const places = probes.flatMap((across) => probes.map((up) => [across, up] as const))
    return places.map(([across, up]) => {
      const place = box.getCenter(new Vector3()).addScaledVector(right, across).addScaledVector(upward, up)
      const { x, y } = place.project(camera)
      const clientX = area.left + ((1 + x) / 2) * area.width
      const clientY = area.top + ((1 - y) / 2) * area.height
      const quadView = view === 'single' ? '' : view
      return navigation.modelHitsAt({ clientX, clientY, pointerId: 0, quadView }, 0, isMesh)
    })
  }

  /** Leaves out what stands before the camera now. */
  function keepUncovered(view: ViewportKey) {
    const sight = sightIn(view)
    if (sight) uncovered.set(view, sight)
  }

  function coverFocus(...views: ViewportKey[]) {
    if (views.length === 0) uncovered.clear()
    for (const view of views) uncovered.delete(view)
  }

  function isFocusUncovered(view: ViewportKey): boolean {
    const [then, now] = [uncovered.get(view), sightIn(view)]
    const isSame = then !== undefined && now !== null && now.cut === then.cut && isSameSight(then, now)
    if (!isSame) uncovered.delete(view)
    return isSame
  }

  function sightIn(view: ViewportKey): UncoveredSight | null {
    const camera = cameraOf(session.views, view)
    if (!(camera instanceof OrthographicCamera)) return null
    const { sectionPlaneState, sectionCutObjects, sectionClippingPlanes } = session.display
    const planes = sectionClippingPlanes.flatMap(({ normal, constant }) => [...normal, constant])
    const cut = sectionPlaneState.enabled ? [sectionCutObjects.size, ...planes].join() : ''
    return { ...sightOf(camera), cut }
  }

  /** True when the camera moved, which changes nothing in its picture but what it had left out. */
  function stepOutOfModel(view: ViewportKey, box: Box3): boolean {
    const camera = cameraOf(session.views, view)
    if (!(camera instanceof OrthographicCamera) || isFocusUncovered(view)) return false
    camera.updateMatrixWorld()
    const { nearest } = boxDepthRange(box, camera)
    if (nearest > 0) return false
    const room = Math.max(box.min.distanceTo(box.max) / 2, 1e-3)
    camera.position.addScaledVector(camera.getWorldDirection(new Vector3()), nearest - room)
    camera.updateMatrixWorld()
    return true
  }

  return { uncoverFocus, keepUncovered, coverFocus, isFocusUncovered, stepOutOfModel } satisfies Module
}

export type Uncovering = ReturnType<typeof createUncovering>
