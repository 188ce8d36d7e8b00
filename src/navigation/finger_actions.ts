import { MOUSE, TOUCH } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { OneFingerAction } from './core/view_math.ts'

/** Any value that the controls don't know leaves them idle; they take null for it, their types don't. */
const noAction = null as unknown as MOUSE & TOUCH

const touchActions: Record<OneFingerAction, TOUCH> = {
  rotate: TOUCH.ROTATE,
  pan: TOUCH.PAN,
  none: noAction,
}
const mouseActions: Record<OneFingerAction, MOUSE> = { rotate: MOUSE.ROTATE, pan: MOUSE.PAN, none: noAction }

/** Of one finger and the left mouse button; two fingers and the other buttons always zoom and move. */
export function setOneFingerAction(controls: OrbitControls, action: OneFingerAction) {
  controls.touches = { ONE: touchActions[action], TWO: TOUCH.DOLLY_PAN }
  controls.mouseButtons = { LEFT: mouseActions[action], MIDDLE: MOUSE.DOLLY, RIGHT: MOUSE.PAN }
}
