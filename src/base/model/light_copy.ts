import {
  type BufferGeometry,
  Euler,
  Group,
  Layers,
  Line,
  type Material,
  MathUtils,
  Matrix3,
  Matrix4,
  Mesh,
  Object3D,
  Points,
  Quaternion,
  Vector3,
} from 'three'
import type { SceneObjectData } from './object_data.ts'
import { shareMatrix } from './shared_matrix.ts'

type Lightened = Group | Mesh | Line | Points

const placeFields = ['position', 'rotation', 'quaternion', 'scale'] as const

/**
 * Of a façade of placed blocks a phone holds hundreds of thousands of objects. Two thirds of what the library makes for each is
 * never asked for: position, rotation and scale beside the matrix, an identity, room for animations. These copies have it when
 * somebody asks, and are in all else what the library's own objects are.
 */
const lightKinds = new Map<unknown, new (source: Lightened) => object>(
  [Group, Mesh, Line, Points].map((Kind) => [Kind, lightKindOf(Kind)]),
)

/** A copy without children; null for objects that need all of it. */
export function lightCopyOf(source: Object3D): Object3D | null {
  const LightKind = lightKinds.get(source.constructor)
  if (!LightKind || source.matrixAutoUpdate) return null
  if (!('tavikReindexed' in source.userData)) makeRoomIn(source)
  const { geometry } = source as Partial<Mesh>
  for (const _ in geometry?.morphAttributes) return null
  return new LightKind(source as Lightened) as Object3D
}

/**
 * Whatever is written into the records of an object later on finds its place there, and in those of its copies. Otherwise each of
 * them would get a second one for it.
 */
function makeRoomIn(source: Object3D) {
  const room: SceneObjectData = {
    attributes: undefined,
    objectType: undefined,
    brepFaceCount: undefined,
    brepFaceGroups: undefined,
    tavikSearchRecord: undefined,
    tavikReindexed: undefined,
    tavikInitialVisible: undefined,
    tavikSourceVisible: undefined,
    tavikBaseVisible: undefined,
    tavikBaseRenderOrder: undefined,
    tavikBaseMaterial: undefined,
    tavikOriginalMaterial: undefined,
    tavikDisplayMaterial: undefined,
    tavikRhinoDisplayMode: undefined,
    tavikSessionOnly: undefined,
  } as never
  source.userData = Object.assign(room, source.userData)
}

function lightKindOf(Kind: new () => Lightened) {
  class LightCopy {
    name: string
    parent = null
    children = []
    declare geometry: BufferGeometry
    declare material: Material | Material[]
    matrix: Matrix4
    matrixWorld: Matrix4
    matrixWorldNeedsUpdate: boolean
    layers = new Layers()
    visible: boolean
    castShadow: boolean
    receiveShadow: boolean
    renderOrder: number
    userData: object
    /** Asked for by whoever selects them all. */
    ownIdentity = ''

    constructor(source: Lightened) {
      this.name = source.name
      this.matrix = shareMatrix(source, 'matrix')
      this.matrixWorld = shareMatrix(source, 'matrixWorld')
      this.matrixWorldNeedsUpdate = source.matrixWorldNeedsUpdate
      this.layers.mask = source.layers.mask
      this.visible = source.visible
      this.castShadow = source.castShadow
      this.receiveShadow = source.receiveShadow
      this.renderOrder = source.renderOrder
      this.userData = { ...source.userData }
      if ('geometry' in source) {
        this.geometry = source.geometry
        this.material = Array.isArray(source.material) ? [...source.material] : source.material
      }
      if (!source.frustumCulled) Object.assign(this, { frustumCulled: false })
    }
  }
  // Whatever the library sets to the same plain value for all.
  const plain = new Kind()
  const shared = Object.entries(plain).filter(([, value]) => typeof value !== 'object' || value === null)
  const prototype = Object.assign(Object.create(Kind.prototype) as object, Object.fromEntries(shared), {
    matrixAutoUpdate: false,
  })
  Object.defineProperties(prototype, {
    // The library works them out for each draw.
    modelViewMatrix: { value: new Matrix4() },
    normalMatrix: { value: new Matrix3() },
    id: onDemand('id', () => new Object3D().id),
    uuid: {
      get(this: LightCopy) {
        this.ownIdentity ||= MathUtils.generateUUID()
        return this.ownIdentity
      },
      set(this: LightCopy, identity: string) {
        this.ownIdentity = identity
      },
    },
    up: onDemand('up', () => Object3D.DEFAULT_UP.clone()),
    animations: onDemand('animations', () => []),
    ...Object.fromEntries(placeFields.map((field) => [field, { get: placeOf(field) }])),
  })
  Object.setPrototypeOf(LightCopy.prototype, prototype)
  // Copies of a copy are the library's own.
  Object.defineProperty(LightCopy.prototype, 'constructor', { value: Kind })
  return LightCopy
}

function onDemand<Value>(field: string, make: () => Value): PropertyDescriptor & ThisType<object> {
  const keep = (object: object, value: unknown) =>
    Object.defineProperty(object, field, { value, writable: true, enumerable: true, configurable: true })
  return {
    get() {
      const value = make()
      keep(this, value)
      return value
    },
    set(value) {
      keep(this, value)
    },
  }
}

/** They belong together: a new rotation changes the quaternion, and the other way round. */
function placeOf(field: (typeof placeFields)[number]) {
  return function (this: Object3D) {
    const place = {
      position: new Vector3(),
      rotation: new Euler(),
      quaternion: new Quaternion(),
      scale: new Vector3(),
    }
    const { rotation, quaternion } = place
    rotation._onChange(() => quaternion.setFromEuler(rotation, false))
    quaternion._onChange(() => rotation.setFromQuaternion(quaternion, undefined, false))
    this.matrix.decompose(place.position, quaternion, place.scale)
    for (const own of placeFields)
      Object.defineProperty(this, own, { value: place[own], enumerable: true, configurable: true })
    return place[field]
  }
}
