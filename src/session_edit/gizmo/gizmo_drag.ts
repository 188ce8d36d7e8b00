import { type Matrix4, type Ray, Raycaster, Vector2 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { eventTimestamp, pointerDistance, swallow } from '../../base/interaction/pointer_samples.ts'
import type { App, Module } from '../app.ts'
import { type GizmoHandle, modeWords, pickHandle } from '../core/gizmo_layout.ts'
import { draggedPivot, type HandleGrip } from '../core/gizmo_motion.ts'
import {
  applyPivotDelta,
  captureTransformSnapshot,
  restoreTransformSnapshot,
} from '../core/transform_snapshot.ts'
import type { TransformSnapshot } from '../records.ts'
import type { SelectionQueries } from '../selection_queries.ts'
import type { SessionEditServices } from '../services.ts'
import type { TransformGizmo } from './transform_gizmo.ts'

/** A press that moves further, in pixels, drags the handle. */
const dragThresholdPx = 9
/** A press held longer is no tap. Fingers in gloves are slower. */
const longestTapMs = (pointerType: string) => (pointerType === 'touch' ? 680 : 540)

interface HandlePress {
  readonly pointerId: number
  readonly pointerType: string
  readonly handle: GizmoHandle
  readonly x: number
  readonly y: number
  readonly startedAt: number
  drag: HandleDrag | null
}

interface HandleDrag {
  readonly grip: HandleGrip
  readonly before: TransformSnapshot
  readonly sectionPlane: boolean
  /** Where the last step took the pivot. */
  reached: Matrix4 | null
}

/**
 * The pointers on the gizmo. A press on a handle belongs to the gizmo alone: a short one asks for an exact value, a longer
 * way drags. Every step starts from where the objects were at first, so nothing adds up, and whatever ends the drag other
 * than lifting the finger puts them back there.
 */
export function createGizmoDrag(
  { session, shell, display, navigation, views, markupTools, edit, opened, selection }: App,
  { transformTargets }: SelectionQueries,
  { pivot, figure }: TransformGizmo,
  openPrecisionDialog: (handle: GizmoHandle) => void,
) {
  const state = session.edit
  let press: HandlePress | null = null
  let turnsInQuarters = false

  function handlePointerDown(event: PointerEvent) {
    // A first finger while one is still held: the end of the other one never arrived.
    if (press?.pointerType === event.pointerType && event.isPrimary) cancelGizmoGesture()
    if (press) {
      state.gizmoIgnoredPointers.add(event.pointerId)
      swallow(event)
      return
    }
    state.gizmoIgnoredPointers.delete(event.pointerId)
    const handle = event.isPrimary && event.button === 0 ? handleAt(event) : null
    highlight(handle)
    if (!handle) return
    const { pointerId, pointerType, clientX: x, clientY: y } = event
    press = { pointerId, pointerType, handle, x, y, startedAt: eventTimestamp(event), drag: null }
    capturePointer(pointerId)
    shell.dropDeferredWork()
    navigation.stopMainOrbitMotion()
    swallow(event)
  }

  function handlePointerMove(event: PointerEvent) {
    if (state.gizmoIgnoredPointers.has(event.pointerId)) {
      swallow(event)
    } else if (press?.pointerId === event.pointerId) {
      swallow(event)
      followPointer(press, event)
    } else if (!press && event.pointerType !== 'touch' && event.buttons === 0) {
      highlight(handleAt(event))
    }
  }

  function handlePointerUp(event: PointerEvent) {
    if (state.gizmoIgnoredPointers.delete(event.pointerId)) {
      swallow(event)
      return
    }
    if (press?.pointerId !== event.pointerId) return
    swallow(event)
    // The last stretch may come without a move.
    followPointer(press, event)
    if (press?.drag) finishDrag(press, press.drag)
    else if (press) finishPress(press, event)
  }

  function handlePointerCancel(event: PointerEvent) {
    const isIgnored = state.gizmoIgnoredPointers.delete(event.pointerId)
    if (!isIgnored && press?.pointerId !== event.pointerId) return
    swallow(event)
    if (!isIgnored) {
      cancelGizmoGesture()
      state.gizmoIgnoredPointers.delete(event.pointerId)
    }
  }

  function handleAt(event: PointerEvent): GizmoHandle | null {
    const element = figure.view?.element
    if (!figure.visible || !element?.contains(event.target as Node) || shell.anyFloatingMenuOpen())
      return null
    return pickHandle(figure.gripsOnScreen(), placeInView(event), event.pointerType)
  }

  function placeInView({ clientX, clientY }: { clientX: number; clientY: number }): ScreenPoint {
    const { left, top } = figure.view!.element.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }

  function rayThrough({ x, y }: ScreenPoint): Ray {
    const { camera, element } = figure.view!
    const raycaster = new Raycaster()
    camera.updateMatrixWorld()
    const place = new Vector2((x / element.clientWidth) * 2 - 1, 1 - (y / element.clientHeight) * 2)
    raycaster.setFromCamera(place, camera)
    return raycaster.ray
  }

  function highlight(handle: GizmoHandle | null) {
    if (figure.active?.mode === handle?.mode && figure.active?.axis === handle?.axis) return
    figure.active = handle
    display.overlayChanged()
  }

  function capturePointer(pointerId: number) {
    try {
      figure.view?.element.setPointerCapture(pointerId)
    } catch {
      // The pointer was lifted in the meantime; the window's listeners do without.
    }
  }

  function followPointer(given: HandlePress, event: PointerEvent) {
    if (!given.drag && pointerDistance(given, event) <= dragThresholdPx) return
    given.drag ??= startDrag(given)
    if (given.drag) stepDrag(given.drag, placeInView(event))
  }

  function startDrag(given: HandlePress): HandleDrag | null {
    const targets = transformTargets()
    const before = captureTransformSnapshot(targets.roots)
    if (!targets.ok || !before.ok) {
      cancelGizmoGesture()
      shell.showToast('当前选择无法安全变换')
      return null
    }
    const place = placeInView({ clientX: given.x, clientY: given.y })
    pivot.updateMatrixWorld()
    const grip = {
      handle: given.handle,
      startPivot: pivot.matrixWorld.clone(),
      isLocal: figure.isLocal,
      ray: rayThrough(place),
      place,
      gizmoUnit: figure.scale.x,
      scaleBoxDistance: figure.scaleBoxDistance(given.handle.axis),
    }
    shell.endDoubleTap()
    figure.showsActiveOnly = true
    display.setGizmoDragged(true)
    navigation.refreshViewControls()
    return { grip, before, sectionPlane: targets.sectionPlane, reached: null }
  }

  function stepDrag(drag: HandleDrag, place: ScreenPoint) {
    const { grip, before, sectionPlane, reached } = drag
    const moved = draggedPivot(grip, rayThrough(place), place, turnsInQuarters)
    // A finger is mostly lifted where it was: thousands of objects need not be moved there again.
    if (!moved || reached?.equals(moved)) return
    if (!applyPivotDelta(before, grip.startPivot, moved).ok) {
      cancelGizmoGesture()
      shell.showToast('操作轴变换已取消：物件层级或坐标无效')
      return
    }
    drag.reached = moved
    placePivot(moved)
    if (sectionPlane) display.scheduleSectionRefresh()
    else display.scheduleSectionCapRebuild()
    display.objectsDragged(before.roots, moved)
    // How large a text is drawn depends on its size, and whether a section leaves it on its place.
    if (grip.handle.mode === 'scale' || display.isModelCut()) display.scheduleAnnotationLodUpdate()
    markupTools.scheduleMarkupRedraw()
  }

  function placePivot(matrix: Matrix4) {
    matrix.decompose(pivot.position, pivot.quaternion, pivot.scale)
    pivot.updateMatrixWorld()
  }

  function endGesture() {
    press = null
    display.setGizmoDragged(false)
    figure.showsActiveOnly = false
    highlight(null)
  }

  /** The gizmo stays where the finger left it; the middle of the selection may be elsewhere after a turn. */
  function finishDrag({ handle }: HandlePress, { before }: HandleDrag) {
    endGesture()
    opened.withPassCache(() => {
      edit.refreshAfterTransform(before.roots)
      edit.recordTransformEdit(`操作轴${modeWords[handle.mode]} ${before.roots.length} 个物件`, before)
      edit.attachTransformGizmo({ fallbackCenter: pivot.position.clone(), detachOnInvalid: false })
    })
    navigation.refreshViewControls()
  }

  /** After a tap that selected the object, its gizmo lies under the second tap of a double tap. */
  function finishPress({ handle, startedAt, pointerType }: HandlePress, event: PointerEvent) {
    endGesture()
    if (eventTimestamp(event) - startedAt > longestTapMs(pointerType)) return
    const view = views.quadViewOfEvent(event) || 'single'
    if (selection.isSecondTap(event, view) && selection.handleDoubleTapFraming(event, view)) return
    shell.endDoubleTap()
    shell.guardAgainstOwnClick(event)
    openPrecisionDialog(handle)
  }

  const cancelGizmoGesture: SessionEditServices['cancelGizmoGesture'] = ({
    pointerId = press?.pointerId,
    restoreSelection = true,
    resync = true,
  } = {}) => {
    if (!press || press.pointerId !== pointerId) return
    const { drag } = press
    // What is still to come of this finger is no press on the model.
    state.gizmoIgnoredPointers.add(press.pointerId)
    endGesture()
    if (drag) {
      placePivot(drag.grip.startPivot)
      if (restoreSelection) {
        restoreTransformSnapshot(drag.before)
        edit.refreshAfterTransform(drag.before.roots)
      }
    }
    navigation.refreshViewControls()
    if (resync) edit.attachTransformGizmo()
  }

  function resetGizmoPointers() {
    cancelGizmoGesture()
    state.gizmoIgnoredPointers.clear()
  }

  /** These must see the events before the views and the orbit controls do. */
  function installGizmoListeners() {
    window.addEventListener('pointerdown', handlePointerDown, true)
    window.addEventListener('pointermove', handlePointerMove, true)
    window.addEventListener('pointerup', handlePointerUp, true)
    window.addEventListener('pointercancel', handlePointerCancel, true)
  }

  return {
    installGizmoListeners,
    cancelGizmoGesture,
    resetGizmoPointers,
    hasGizmoGesture: () => press !== null,
    setGizmoRotationSnap(on: boolean) {
      turnsInQuarters = on
    },
  } satisfies Module
}
