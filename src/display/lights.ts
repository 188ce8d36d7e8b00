import { AmbientLight, type Camera, Color, DirectionalLight, Group, HemisphereLight, Vector3 } from 'three'
import { type DisplayMode, normalizeDisplayMode } from '../base/view/display_modes.ts'
import type { App, Module } from './app.ts'
import {
  environmentIntensity,
  fallbackLightIntensities,
  shadedLightIntensities,
  shadedLights,
} from './core/light_policy.ts'
import type { FileLights } from './file_lights.ts'

/** A light that travels with the camera, and the way its light goes: right, up, toward the viewer. */
interface HeadLight {
  readonly light: DirectionalLight
  readonly direction: Vector3
}

/** How far ahead of the camera the lights aim; only their direction counts. */
const aimDistance = 10

/** The viewer's own lights. They stand still in relation to the viewer, so turning the model does not change its look. */
export function createLights({ session, display }: App, { applyFileLights }: FileLights) {
  const state = session.display
  const shadedSet = new Group()
  const shadedAmbient = new AmbientLight(grey(shadedLights.ambient))
  const shadedHeadLights = shadedLights.directional.map(({ direction, level }) =>
    headLight(grey(level), direction),
  )
  const fallbackSet = new Group()
  const fallbackHemisphere = new HemisphereLight('#ffffff', new Color(102 / 255, 113 / 255, 128 / 255))
  const fallbackKey = headLight(new Color(1, 1, 1), [1, -1, -3])
  const headLights = [...shadedHeadLights, fallbackKey]

  function createViewerLights() {
    shadedSet.add(shadedAmbient, ...shadedHeadLights.flatMap(({ light }) => [light, light.target]))
    // The sky of a hemisphere light lies where it stands.
    fallbackHemisphere.position.set(0, 0, 1)
    fallbackSet.add(fallbackHemisphere, fallbackKey.light, fallbackKey.light.target)
    state.viewerLightRig.name = 'Tavik默认查看灯光'
    state.viewerLightRig.add(shadedSet, fallbackSet)
    session.shell.scene.add(state.viewerLightRig)
  }

  function applyDisplayModeLights(displayMode: DisplayMode = session.shell.displaySettings.displayMode) {
    display.modelChanged()
    const { environmentBrightness, renderShadows } = session.shell.displaySettings
    const mode = normalizeDisplayMode(displayMode)
    const rendered = session.opened.currentModel !== null && mode === 'rendered'
    const shadows = rendered && renderShadows !== false
    const brightness = environmentIntensity(environmentBrightness)
    shadedAmbient.intensity = shadedLightIntensities.ambient * brightness
    for (const { light } of shadedHeadLights) {
      light.intensity = shadedLightIntensities.directional * brightness
    }
    const fallback = fallbackLightIntensities(mode)
    fallbackHemisphere.intensity = fallback.hemisphere * brightness
    fallbackKey.light.intensity = fallback.key * brightness
    const litByFile = applyFileLights({ rendered, shadows, brightness })
    shadedSet.visible = !rendered
    fallbackSet.visible = rendered && !litByFile
    session.shell.renderer.shadowMap.enabled = shadows
  }

  function aimCameraLights(camera: Camera) {
    const ahead = camera.getWorldDirection(new Vector3()).multiplyScalar(aimDistance)
    for (const { light, direction } of headLights) {
      const travel = direction.clone().applyQuaternion(camera.quaternion)
      light.target.position.copy(camera.position).add(ahead)
      light.position.copy(light.target.position).addScaledVector(travel, -aimDistance)
      light.updateMatrixWorld()
      light.target.updateMatrixWorld()
    }
  }

  return { createViewerLights, applyDisplayModeLights, aimCameraLights } satisfies Module
}

/** The levels are numbers of the working space, no sRGB colours. */
function grey(level: number): Color {
  return new Color(level / 255, level / 255, level / 255)
}

function headLight(color: Color, [x, y, z]: readonly [number, number, number]): HeadLight {
  return { light: new DirectionalLight(color), direction: new Vector3(x, y, z).normalize() }
}
