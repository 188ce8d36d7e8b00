import { type Quaternion, type Spherical, Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/**
 * The only file that touches private fields of the library's orbit controls, with its version pinned: they offer no way to
 * turn the orbit axis, to stop their motion or to forget a pointer that they lost. A test fails when a field goes away.
 */
export interface OrbitInternals {
  /** Rotation from the camera's up vector onto +Y, and back. The constructor sets them once. */
  readonly _quat: Quaternion
  readonly _quatInverse: Quaternion
  readonly _sphericalDelta: Spherical
  readonly _panOffset: Vector3
  _scale: number
  _performCursorZoom: boolean
  readonly _pointers: number[]
  /** Where each pointer is, in page pixels. */
  _pointerPositions: Record<string, FingerPlace>
  _controlActive: boolean
  state: number
  readonly _onPointerMove: (event: Event) => void
  readonly _onPointerUp: (event: Event) => void
  readonly _onTouchStart: (finger: { pointerId: number; pageX: number; pageY: number }) => void
}

/** In CSS pixels of the page, which never scrolls. */
export interface FingerPlace {
  readonly x: number
  readonly y: number
}

const idleState = -1

export function internalsOf(controls: OrbitControls): OrbitInternals {
  return controls as unknown as OrbitInternals
}

/** Makes drags turn the camera about this axis. Needed whenever the camera's up vector changes. */
export function setOrbitControlsUpAxis(controls: OrbitControls, up: Readonly<Vector3>) {
  const { _quat, _quatInverse } = internalsOf(controls)
  _quat.setFromUnitVectors(new Vector3().copy(up).normalize(), new Vector3(0, 1, 0)).normalize()
  _quatInverse.copy(_quat).invert()
}

/** Drops what rotation, panning and zooming are still to come. */
export function stopOrbitMotion(controls: OrbitControls) {
  const internals = internalsOf(controls)
  internals._sphericalDelta.set(0, 0, 0)
  internals._panOffset.set(0, 0, 0)
  internals._scale = 1
  internals._performCursorZoom = false
}

export function isOrbitIdle(controls: OrbitControls): boolean {
  return internalsOf(controls).state === idleState
}

export function heldPointerIds(controls: OrbitControls): readonly number[] {
  return internalsOf(controls)._pointers
}

export function fingerPlaces(controls: OrbitControls): FingerPlace[] {
  const { _pointers, _pointerPositions } = internalsOf(controls)
  return _pointers.flatMap((pointerId) => _pointerPositions[pointerId] ?? [])
}

/** Once a third finger has touched, the controls ignore all of them. When it is gone the other two go on. */
export function resumePinch(controls: OrbitControls) {
  const { _pointers, _pointerPositions, _onTouchStart } = internalsOf(controls)
  const [, second] = _pointers
  if (_pointers.length !== 2 || !controls.enabled || !isOrbitIdle(controls)) return
  const { x, y } = _pointerPositions[second!]!
  _onTouchStart({ pointerId: second!, pageX: x, pageY: y })
}

/** Frees controls from pointers whose release they will never see. Harmless in the middle of an event. */
export function resetOrbitPointerState(
  controls: OrbitControls,
  { element = controls.domElement }: { element?: HTMLElement | SVGElement | null } = {},
): { clearedPointerCount: number } {
  const internals = internalsOf(controls)
  const held = [...internals._pointers]
  for (const pointerId of held) releaseCapture(element, pointerId)
  internals._pointers.length = 0
  internals._pointerPositions = {}
  internals.state = idleState
  internals._controlActive = false
  element?.ownerDocument.removeEventListener('pointermove', internals._onPointerMove)
  element?.ownerDocument.removeEventListener('pointerup', internals._onPointerUp)
  return { clearedPointerCount: held.length }
}

function releaseCapture(element: HTMLElement | SVGElement | null, pointerId: number) {
  try {
    if (element?.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId)
  } catch {
    // The pointer is gone already, and its capture with it.
  }
}
