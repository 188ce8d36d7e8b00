import { PerspectiveCamera, Vector3 } from 'three'
import type { OrbitControls } from 'three/addons/controls/OrbitControls.js'
import type { ViewKey } from '../base/view/view_keys.ts'
import { type FingerPlace, fingerPlaces, resumePinch } from '../views/orbit_internals.ts'
import type { App, Module } from './app.ts'

/** A curve or a point this close to a finger is held, in CSS pixels. */
const holdRadius = 22
/** Where to look for the nearest thing when the fingers hold none: rings around their middle, in CSS pixels. */
const searchRings = [50, 120, 240]
const placesPerRing = 8
/** Fingers on the joint between two panels hold the panels, not what shows through it. */
const jointRadius = 12

/**
 * Zooming brings a perspective camera to the depth of what it turns about. It would go through a surface in front of that,
 * and one behind it would never be reached. So when two fingers come down, or the wheel turns, the target moves along the
 * line of sight to the depth of what they hold. The picture stays as it is.
 */
export function createZoomHold({ ui, session, views, navigation }: App) {
  const state = session.views
  const forward = new Vector3()

  function installZoomHold() {
    const freeViews = [
      [state.orbitControls, ''],
      [state.quadViewControls.iso, 'iso'],
    ] as const
    for (const [controls, view] of freeViews) {
      controls.addEventListener('start', () => {
        const fingers = fingerPlaces(controls)
        if (fingers.length !== 2) return
        const middle = middleOf(fingers)
        hold(controls, view, [[middle, ...ringAround(middle, jointRadius)], fingers])
      })
    }
    ui.viewport.addEventListener('wheel', holdUnderWheel, { capture: true, passive: true })
    // The controls listen below the window, and have let go of the finger by then. The system takes a palm away.
    for (const type of ['pointerup', 'pointercancel'])
      window.addEventListener(type, () => {
        for (const controls of [state.orbitControls, ...Object.values(state.quadViewControls)])
          resumePinch(controls)
      })
  }

  function holdUnderWheel({ clientX, clientY, target }: WheelEvent) {
    const view = views.quadViewOfEvent({ clientX, clientY, pointerId: 0, target })
    hold(view ? state.quadViewControls[view] : state.orbitControls, view, [[{ x: clientX, y: clientY }]])
  }

  /** Takes the nearest thing at the first of the places that has any. */
  function hold(controls: OrbitControls, view: ViewKey | '', places: readonly FingerPlace[][]) {
    const camera = controls.object
    if (!(camera instanceof PerspectiveCamera)) return
    camera.getWorldDirection(forward)
    const [middle] = places[0]!
    const around = searchRings.map((radius) => ringAround(middle!, radius))
    for (const group of [...places, ...around]) {
      const depth = Math.min(...group.map((place) => depthAt(place, view, camera)))
      if (!Number.isFinite(depth) || depth < controls.minDistance) continue
      controls.target.copy(camera.position).addScaledVector(forward, depth)
      return
    }
  }

  /** How far in front of the camera the nearest thing at a place lies; infinite where there is none. */
  function depthAt({ x, y }: FingerPlace, quadView: ViewKey | '', camera: PerspectiveCamera): number {
    const hits = navigation.modelHitsAt({ clientX: x, clientY: y, pointerId: 0, quadView }, holdRadius)
    const depths = hits.map(({ point }) => point.clone().sub(camera.position).dot(forward))
    return depths.find((depth) => depth >= camera.near) ?? Number.POSITIVE_INFINITY
  }

  return { installZoomHold } satisfies Module
}

function middleOf([one, other]: readonly FingerPlace[]): FingerPlace {
  return { x: (one!.x + other!.x) / 2, y: (one!.y + other!.y) / 2 }
}

function ringAround({ x, y }: FingerPlace, radius: number): FingerPlace[] {
  return Array.from({ length: placesPerRing }, (_, index) => {
    const angle = (index * 2 * Math.PI) / placesPerRing
    return { x: x + radius * Math.cos(angle), y: y + radius * Math.sin(angle) }
  })
}
