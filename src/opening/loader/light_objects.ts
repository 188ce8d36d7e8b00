import { DirectionalLight, PointLight, RectAreaLight, SpotLight, Vector3 } from 'three'
import type { CompactObjectAttributes, KeyedList, LightGeometry } from '../../base/model/decoded_objects.ts'

/** Keeps surfaces from shading themselves. */
const SHADOW_NORMAL_BIAS = 0.1

/** Models measure in millimetres: a light that fades with the distance would reach nothing. */
const NO_DECAY = 0

const vector = (axes: KeyedList<number>) => new Vector3(axes[0], axes[1], axes[2])

let areaLightTables: Promise<void> | undefined

/** Rectangular lights give no light without these tables, which are large and fetched with the first such light. */
function fetchAreaLightTables() {
  areaLightTables ??= import('three/addons/lights/RectAreaLightUniformsLib.js')
    .then(({ RectAreaLightUniformsLib }) => RectAreaLightUniformsLib.init())
    .catch(() => {
      areaLightTables = undefined
    })
}

/** Settles once every light made so far can shine. */
export async function areaLightsReady() {
  await areaLightTables
}

/** A light of the file; null for a style that the viewer does not show. */
export function buildLight(record: LightGeometry, attributes: CompactObjectAttributes): FileLight | null {
  const light = lightOfStyle(record)
  if (!light) return null
  const { r, g, b } = record.diffuse
  light.color.setRGB(r / 255, g / 255, b / 255)
  light.intensity = record.intensity
  if (!(light instanceof RectAreaLight)) {
    light.castShadow = attributes.castsShadows
    light.shadow.normalBias = SHADOW_NORMAL_BIAS
  }
  return light
}

type FileLight = PointLight | SpotLight | DirectionalLight | RectAreaLight

function lightOfStyle(record: LightGeometry): FileLight | null {
  const location = vector(record.location)
  const direction = vector(record.direction)
  switch (record.lightStyle.name) {
    case 'LightStyle_WorldPoint': {
      const light = new PointLight()
      light.decay = NO_DECAY
      light.position.copy(location)
      return light
    }
    case 'LightStyle_WorldSpot': {
      const light = new SpotLight()
      light.decay = NO_DECAY
      light.angle = record.spotAngleRadians
      return aimed(light, location, direction)
    }
    case 'LightStyle_WorldDirectional':
      return aimed(new DirectionalLight(), location, direction)
    case 'LightStyle_WorldRectangular': {
      fetchAreaLightTables()
      const width = Math.abs(record.length[0]!)
      const height = Math.abs(record.width[2]!)
      const light = new RectAreaLight(undefined, undefined, width, height)
      light.position.set(location.x - width / 2, location.y, location.z - height / 2)
      light.lookAt(light.position.clone().add(direction))
      return light
    }
    default:
      return null
  }
}

/** The target hangs below the light, so that both keep together in a placed or moved block. */
function aimed<L extends SpotLight | DirectionalLight>(light: L, location: Vector3, direction: Vector3): L {
  light.position.copy(location)
  light.target.position.copy(direction)
  light.add(light.target)
  return light
}
