import {
  Box3,
  type DirectionalLight,
  type Light,
  Matrix4,
  type PointLight,
  type SpotLight,
  Vector3,
} from 'three'
import { boxCorners } from '../../base/geometry/box_corners.ts'

/** Room between the model and the edge of the shadow map, as a share of the model's extent. */
const margin = 0.02

/** Two measures against surfaces that shade themselves: as a share of the depth, and in pixels of the shadow map. */
const depthBias = -0.00015
const normalBiasPixels = 1.5

type ShadowLight = DirectionalLight | SpotLight | PointLight

/**
 * Makes a light's shadows reach the whole of a box. Left alone, a directional light covers ten units: a crumb of a model in
 * millimetres. `mapSize`: pixels along a side of the picture that the light takes of the model.
 */
export function fitShadow(light: Light, box: Box3, mapSize: number) {
  if (!('shadow' in light) || box.isEmpty()) return
  const { shadow } = light as ShadowLight
  shadow.bias = depthBias
  if (shadow.mapSize.x !== mapSize) {
    shadow.mapSize.setScalar(mapSize)
    releaseShadow(light)
  }
  light.updateWorldMatrix(true, true)
  const place = new Vector3().setFromMatrixPosition(light.matrixWorld)
  const corners = boxCorners(box)
  const extent =
    'isDirectionalLight' in light
      ? fitParallelShadow(light as DirectionalLight, place, corners)
      : fitSpreadingShadow(light as SpotLight | PointLight, place, corners)
  shadow.normalBias = (normalBiasPixels * extent) / mapSize
  shadow.camera.updateProjectionMatrix()
}

/** Gives back the picture that a light has taken of the model; it takes another one when it casts shadows again. */
export function releaseShadow(light: Light) {
  if (!('shadow' in light)) return
  const { shadow } = light as ShadowLight
  shadow.dispose()
  shadow.map = shadow.mapPass = null
}

/** Both answer how wide the shadow map's view is where it is widest. */
function fitSpreadingShadow({ shadow }: SpotLight | PointLight, place: Vector3, corners: readonly Vector3[]) {
  const far = Math.max(...corners.map((corner) => corner.distanceTo(place)))
  Object.assign(shadow.camera, { near: far / 1000, far })
  return far
}

function fitParallelShadow(
  { shadow, target }: DirectionalLight,
  place: Vector3,
  corners: readonly Vector3[],
) {
  const aim = new Vector3().setFromMatrixPosition(target.matrixWorld)
  const view = new Matrix4().lookAt(place, aim, shadow.camera.up).setPosition(place).invert()
  const { min, max } = new Box3().setFromPoints(corners.map((corner) => corner.applyMatrix4(view)))
  const room = min.distanceTo(max) * margin
  Object.assign(shadow.camera, {
    left: min.x - room,
    right: max.x + room,
    bottom: min.y - room,
    top: max.y + room,
    // The view looks along −Z.
    near: -max.z - room,
    far: -min.z + room,
  })
  return Math.max(max.x - min.x, max.y - min.y)
}
