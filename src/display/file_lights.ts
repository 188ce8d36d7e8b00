/*
 * Turns the lights, sun, sky and environment picture of the current model into three.js lights and
 * fits them to each view. loadFileLights runs once per model: it clears what was there, records
 * how each light was and starts loading the picture, which arrives later. applyFileLights can then
 * run as often as views change, because it always computes from those records and not from the
 * values it set last. Objects that others need sit in session.display, while the records, the
 * sky's intensity and the load number stay in the closure.
 */
import {
  AmbientLight,
  Box3,
  DirectionalLight,
  EquirectangularReflectionMapping,
  HemisphereLight,
  type Light,
  type Material,
  Mesh,
  PlaneGeometry,
  ShadowMaterial,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
  Vector3,
} from 'three'
import type { RenderSettingsRecord, SkylightRecord, SunRecord } from '../base/model/decoded_document.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import { isOverlay, isPlainMesh } from '../base/model/object_data.ts'
import { colorRecordToHex } from '../base/view/colors.ts'
import { fittingPicture, LARGEST_PICTURE, SURROUNDINGS_SIDE } from '../base/view/picture_sizes.ts'
import type { App, Module } from './app.ts'
import { roomForLights } from './core/light_room.ts'
import {
  fileLightsUsable,
  groundAltitude,
  hasFileAmbient,
  readLightIntensity,
} from './core/render_settings.ts'
import { fitShadow, releaseShadow } from './core/shadow_fit.ts'

/**
 * Passed as the fallback for the ambient colour, which also becomes the ground colour of the sky
 * light.
 */
const defaultAmbient = '#202020'
/** Of all shadows together; each pixel takes four bytes and more. */
const mostShadowPixels = 32 * 1024 * 1024
/** Where the sun stands when the file does not say. */
const defaultSunPlace = new Vector3(-4, -6, 10)

/** What a light was like in the file; the display settings work on top of it. */
interface LoadedLight {
  readonly light: Light
  readonly visible: boolean
  readonly intensity: number
  readonly castShadow: boolean
}

export interface RenderedLook {
  /** The view is rendered. */
  readonly rendered: boolean
  readonly shadows: boolean
  readonly brightness: number
}

/** Lights a rendered view as the file says: its lights, sun, sky and surroundings. */
export function createFileLights({ session, display }: App) {
  const state = session.display
  const settings = () => session.shell.displaySettings
  // The order is the priority when there is room for only some of them. Hidden lights are in here
  // too, but not in state.fileLights.
  let lights: LoadedLight[] = []
  let skyIntensity = 1
  /** Tells a picture that arrives late that its model is gone. */
  let loadNumber = 0

  function renderSettings(): RenderSettingsRecord {
    return tablesOf(session.opened.currentModel).settings?.renderSettings ?? {}
  }

  function loadFileLights() {
    display.modelChanged()
    // Comes before the check for a model, so that without a model nothing of the last one stays
    // behind.
    clearFileLights()
    const model = session.opened.currentModel
    if (!model) return
    model.traverse((object) => {
      if ('isLight' in object) takeOver(object as Light)
    })
    const { ambientLight, skylight, sun } = renderSettings()
    const ambientColor = colorRecordToHex(ambientLight, defaultAmbient)!
    state.fileAmbientLight = new AmbientLight(ambientColor)
    state.fileAmbientLight.name = 'Rhino文件环境光'
    session.shell.scene.add(state.fileAmbientLight)
    if (skylight?.enabled) addSkylight(skylight, ambientColor)
    if (sun?.enableOn) addSun(sun)
    loadEnvironment()
  }

  function takeOver(light: Light) {
    const { visible, castShadow } = light
    // Taken before applyFileLights overwrites the same three fields on the light. An intensity of
    // 0 or NaN is recorded as 1.
    const loaded = { light, visible, castShadow, intensity: light.intensity || 1 }
    // Sunlight comes first: it must not fall victim to a hundred lamps.
    if ('isDirectionalLight' in light) lights.unshift(loaded)
    else lights.push(loaded)
    // Only visible lights go in here, since their number helps decide whether the file's lights
    // are usable.
    if (visible) state.fileLights.push(light)
  }

  function addSkylight({ shadowIntensity }: Partial<SkylightRecord>, groundColor: string) {
    // Kept without the brightness, which applyFileLights multiplies in: 0.5 at a brightness of 2
    // gives 1.
    skyIntensity = readLightIntensity(shadowIntensity, 0.15, 3)
    state.fileHemisphereLight = new HemisphereLight('#ffffff', groundColor)
    state.fileHemisphereLight.name = 'Rhino文件天光'
    // The sky lies where the light stands.
    state.fileHemisphereLight.position.set(0, 0, 1)
    session.shell.scene.add(state.fileHemisphereLight)
  }

  function addSun(sun: Partial<SunRecord>) {
    // Only an explicit false keeps the sun out; a sun without a light record, or without this
    // flag, is still added.
    if (sun.light?.isEnabled === false) return
    const color = colorRecordToHex(sun.light?.diffuse, '#ffffff')!
    const light = new DirectionalLight(color, readLightIntensity(sun.intensity, 0.05, 5))
    light.name = 'Rhino文件太阳光'
    light.castShadow = true
    const { 0: x = 0, 1: y = 0, 2: z = 0 } = sun.light?.direction ?? {}
    const travel = new Vector3(x, y, z)
    // A direction of length zero would put the light on its own target, where it shines nowhere,
    // so it counts as unknown, as NaN does.
    const isKnown = [x, y, z].every(Number.isFinite) && travel.length() > 0
    // The direction says where the light travels, so the sun stands the opposite way: (0, 0, -1)
    // puts it at (0, 0, 100), shining down on its target at the origin.
    light.position.copy(isKnown ? travel.multiplyScalar(-100) : defaultSunPlace)
    // The target goes into the tree as well, because three.js updates its world matrix only there.
    // Both then follow the model's own transform.
    session.opened.currentModel!.add(light, light.target)
    takeOver(light)
  }

  function loadEnvironment() {
    const image = tablesOf(session.opened.currentModel).renderEnvironment?.image
    if (!image) return
    // If this load is number 4 and the model is cleared meanwhile, loadNumber is 5 when the
    // picture arrives, and onLoad drops it.
    const number = loadNumber
    const onLoad = (picture: Texture<HTMLImageElement>) => {
      const { width, height } = picture.image
      if (number !== loadNumber || width * height > LARGEST_PICTURE) return
      const texture = fittingPicture(picture, SURROUNDINGS_SIDE)
      texture.mapping = EquirectangularReflectionMapping
      texture.colorSpace = SRGBColorSpace
      state.fileEnvironmentMap = texture
      // The picture arrives after loadFileLights has returned, so the lights have to be set once
      // more for it to be seen.
      display.applyDisplayModeLights()
    }
    new TextureLoader().load(image, onLoad, undefined, () =>
      console.warn('3DM环境贴图读取失败，继续使用环境光。'),
    )
  }

  function clearFileLights() {
    loadNumber++
    const { scene } = session.shell
    // Dropping the reference would not free the memory on the graphics card; the same holds for
    // the plane's geometry and material below.
    state.fileEnvironmentMap?.dispose()
    scene.environment = null
    state.groundShadowPlane?.geometry.dispose()
    ;(state.groundShadowPlane?.material as Material | undefined)?.dispose()
    for (const object of [state.groundShadowPlane, state.fileAmbientLight, state.fileHemisphereLight]) {
      object?.removeFromParent()
    }
    state.fileEnvironmentMap = null
    state.groundShadowPlane = null
    state.fileAmbientLight = null
    state.fileHemisphereLight = null
    // Emptied in place, so whoever holds this array sees it empty too.
    state.fileLights.length = 0
    lights = []
  }

  /** Sets the file's lights for a view; false when they give it no light. */
  function applyFileLights({ rendered, shadows, brightness }: RenderedLook): boolean {
    // Both settings count as on unless they are exactly false, so a missing one leaves the feature
    // on.
    const { renderFileLights, renderEnvironment } = settings()
    const { ambientLight } = renderSettings()
    const hasSky = renderEnvironment !== false && state.fileHemisphereLight !== null
    const environment = renderEnvironment !== false ? state.fileEnvironmentMap : null
    const usable = fileLightsUsable({
      enabled: renderFileLights !== false,
      rendered,
      visibleLightCount: state.fileLights.length,
      skylightEnabled: hasSky,
      environmentAvailable: environment !== null,
    })
    // The ambient light is not among the things that make the file's lights usable; it only joins
    // in when a lamp, the sky or the surroundings do.
    if (state.fileAmbientLight) {
      state.fileAmbientLight.visible = usable && hasFileAmbient(ambientLight)
      state.fileAmbientLight.intensity = brightness
    }
    if (state.fileHemisphereLight) {
      state.fileHemisphereLight.visible = usable && hasSky
      state.fileHemisphereLight.intensity = skyIntensity * brightness
    }
    const { scene } = session.shell
    // Follows its own setting and not `usable`: with renderFileLights off, a rendered view still
    // shows the surroundings.
    scene.environment = rendered ? environment : null
    scene.environmentIntensity = brightness
    // The picture's sky lies in the direction of +Y, ours in that of +Z.
    scene.environmentRotation.x = Math.PI / 2

    const room = roomForLights(session.shell.renderer.capabilities)
    for (const { light, visible, intensity, castShadow } of lights) {
      // The count goes down only for lights that would shine, so hidden ones take no place. With
      // room for 2 and the list sun, hidden lamp, lamp, lamp, the sun and the first visible lamp
      // shine and the last stays dark.
      light.visible = usable && visible && room.lights-- > 0
      light.intensity = intensity * brightness
      // Reads the visibility set two lines above, so a light that found no room takes no place
      // among the shadows either.
      light.castShadow = shadows && castShadow && light.visible && room.shadows-- > 0
    }
    // Has to follow the loop, because castShadows picks its lights by the castShadow flags just
    // set.
    if (shadows) castShadows()
    else if (state.groundShadowPlane) state.groundShadowPlane.visible = false
    // The four views may take turns in casting shadows and not.
    if (!session.views.quadViewActive)
      for (const { light } of lights) if (!light.castShadow) releaseShadow(light)
    return usable
  }

  function castShadows() {
    for (const object of session.opened.renderableObjects) {
      if (isPlainMesh(object) && !isOverlay(object)) object.castShadow = object.receiveShadow = true
    }
    // A copy, since the ground plane enlarges it; modelBounds itself would otherwise grow with
    // each call. The shadows are fitted only afterwards, to the enlarged box.
    const reach = session.display.modelBounds.clone()
    placeGroundShadowPlane(reach)
    const casting = lights.map(({ light }) => light).filter(({ castShadow }) => castShadow)
    // A lamp that shines all around takes a picture on each of six sides.
    const pictures = casting.reduce((sum, light) => sum + ('isPointLight' in light ? 6 : 1), 0)
    let mapSize = shadowMapSize(renderSettings().shadowMapLevel ?? 0)
    // The limit is 33,554,432 pixels. Eight pictures of 2048 by 2048 fill it exactly; two point
    // lights need twelve, so their side is halved to 1024. Without casting lights the sum is 0 and
    // nothing is halved.
    while (pictures * mapSize ** 2 > mostShadowPixels) mapSize /= 2
    for (const light of casting) fitShadow(light, reach, mapSize)
  }

  /** Shows only the shadows that fall on it. `reach` grows by the part of it on which some can fall. */
  function placeGroundShadowPlane(reach: Box3) {
    const { groundPlane } = renderSettings()
    // An empty box has infinite corners and so no height to give to groundAltitude. The plane is
    // hidden, not disposed, and can be shown again later.
    if (!groundPlane?.enabled || reach.isEmpty()) {
      if (state.groundShadowPlane) state.groundShadowPlane.visible = false
      return
    }
    // Made on first need and after that only moved and scaled, until clearFileLights disposes of
    // it.
    if (!state.groundShadowPlane) {
      const shadow = new ShadowMaterial({ opacity: 0.28, depthWrite: false })
      state.groundShadowPlane = new Mesh(new PlaneGeometry(), shadow)
      state.groundShadowPlane.name = 'Rhino渲染地平面阴影'
      state.groundShadowPlane.receiveShadow = true
      state.groundShadowPlane.renderOrder = -10
      session.shell.scene.add(state.groundShadowPlane)
    }
    const center = reach.getCenter(new Vector3())
    // A model of 10 by 6 by 3 gives 10, and so a plane 40 wide on each side. The lower limit of 1
    // keeps the plane from shrinking to nothing under a single point.
    const extent = Math.max(1, ...reach.getSize(new Vector3()).toArray())
    center.z = groundAltitude(groundPlane, reach.min.z)
    state.groundShadowPlane.position.copy(center)
    state.groundShadowPlane.scale.setScalar(extent * 4)
    state.groundShadowPlane.visible = true
    reach.union(new Box3().setFromCenterAndSize(center, new Vector3(extent * 4, extent * 4, 0)))
  }

  return { loadFileLights, clearFileLights, applyFileLights } satisfies Module
}

export type FileLights = ReturnType<typeof createFileLights>

/**
 * Level 2 gives 1024, and 0 or less gives 512. Each size is a power of two, so castShadows can
 * halve it evenly.
 */
function shadowMapSize(level: number): number {
  return level >= 3 ? 2048 : level >= 1 ? 1024 : 512
}
