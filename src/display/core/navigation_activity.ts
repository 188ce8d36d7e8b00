import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'

/** So long after its last step the wheel or a key counts as moving the view, and so does a finger that rests, in ms. */
const restingMs = 100

/** Tells whether somebody moves a view right now. */
export interface NavigationActivityTracker {
  bind(controls: OrbitControls): void
  /** Forgets every running gesture. */
  clear(): void
  isActive(): boolean
}

/** `isHeld`: a finger or the mouse holds the controls. */
export function createNavigationActivityTracker(
  isHeld: (controls: OrbitControls) => boolean,
  now: () => number,
): NavigationActivityTracker {
  /** Running gestures, and whether each began with a finger. */
  const gestures = new Map<OrbitControls, boolean>()
  let lastMove = -Infinity

  /** A view still swings when the finger has left it, but nobody moves it any more. */
  function endFingerGestures() {
    for (const [controls, byFinger] of gestures) {
      if (!byFinger || isHeld(controls)) continue
      gestures.delete(controls)
      if (gestures.size === 0) lastMove = -Infinity
    }
  }

  return {
    bind(controls) {
      controls.addEventListener('start', () => gestures.set(controls, isHeld(controls)))
      controls.addEventListener('change', () => {
        if (gestures.has(controls)) lastMove = now()
      })
      controls.addEventListener('end', () => {
        endFingerGestures()
        if (gestures.get(controls) === false) gestures.delete(controls)
      })
    },
    clear() {
      gestures.clear()
      lastMove = -Infinity
    },
    isActive() {
      endFingerGestures()
      return now() - lastMove < restingMs
    },
  }
}
