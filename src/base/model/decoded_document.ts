import type { DisplayMode } from '../view/display_modes.ts'
import type {
  ColorRecord,
  DecodedObjectRecord,
  EnumValueRecord,
  LightGeometry,
  PointTuple,
  UserStringPairs,
} from './decoded_objects.ts'

/** What a file holds beside its objects, as the parse worker sends it to the page. */

export interface LayerRecord {
  id: string
  /** The all-zero GUID for a top layer. */
  parentLayerId: string
  name: string
  /** Names from the top layer down, joined by "::". */
  fullPath: string
  color: ColorRecord
  visible: boolean
  locked: boolean
  /** The program that wrote the file showed the layers below it. */
  expanded: boolean
  /** -1 for none. */
  renderMaterialIndex: number
}

export interface GroupRecord {
  id: string
  name: string
  index: number
}

/** Vectors are real lists here; a point that the file leaves unset holds numbers around −1.23e308. */
export interface ViewportRecord extends StatedBackground {
  /** Display mode overrides of objects name views by this id. */
  id: string
  isPerspectiveProjection: boolean
  isParallelProjection: boolean
  cameraLocation: PointTuple
  cameraDirection: PointTuple
  cameraUp: PointTuple
  targetPoint: PointTuple
  /** Half the smaller angle of view, in radians. */
  cameraAngle: number
  /** Width and height of the picture on the near plane, in model units: what a parallel view shows. */
  frustumSize: [width: number, height: number]
  /** Left, top, right, bottom in pixels. */
  screenPort: number[]
}

/** The colour behind the model, where a document or a view states one: as a colour record or as "#" and digits. */
export interface StatedBackground {
  viewportBackgroundColor?: ColorRecord | string
  viewportBackground?: ColorRecord | string
  displayBackgroundColor?: ColorRecord | string
}

export interface ViewRecord extends StatedBackground {
  name: string
  viewport: ViewportRecord
  /** The mode that comes nearest to the view's own; absent when none does. */
  displayMode?: DisplayMode
  /** It filled the window when the file was saved. */
  maximized?: boolean
}

export interface TextureImageRecord {
  /** The image itself as a data URL; it always says PNG, whatever the file holds. */
  url: string
}

export interface TextureRecord {
  /** "Diffuse", "Bump", "Transparency", "Opacity", "Emap" or a physically based one such as "PBR_Roughness". */
  type: string
  /** 0 repeats the image, anything else clamps it. */
  wrapU: number
  wrapV: number
  wrapW: number
  repeat: [u: number, v: number]
  /** Shared by all textures of one file; null when the file is not embedded in the document. */
  image: TextureImageRecord | null
}

export interface PhysicalMaterialRecord {
  baseColor: ColorRecord
  metallic: number
  roughness: number
  opacity: number
  specular: number
  subsurface: number
  sheen: number
  anisotropic: number
  anisotropicRotation: number
  clearcoat: number
  clearcoatRoughness: number
}

export interface MaterialRecord {
  id: string
  name: string
  diffuseColor: ColorRecord
  emissionColor: ColorRecord
  specularColor: ColorRecord
  indexOfRefraction: number
  reflectivity: number
  transparency: number
  disableLighting: boolean
  textures: TextureRecord[]
  pbrSupported: boolean
  /** Present only when `pbrSupported`. */
  pbr?: PhysicalMaterialRecord
}

export interface GroundPlaneRecord {
  enabled: boolean
  altitude: number
  /** It lies below the model, whatever `altitude` says. */
  autoAltitude: boolean
}

export interface SkylightRecord {
  enabled: boolean
  shadowIntensity: number
}

export interface SunRecord {
  enableOn: boolean
  intensity: number
  light: LightGeometry
}

/** Whatever the file lacks is missing, also within the nested records. */
export interface RenderSettingsRecord {
  ambientLight?: ColorRecord
  /** 0 to 3. */
  shadowMapLevel?: number
  groundPlane?: Partial<GroundPlaneRecord>
  skylight?: Partial<SkylightRecord>
  sun?: Partial<SunRecord>

  backgroundColorTop?: ColorRecord
  backgroundColorBottom?: ColorRecord
  useHiddenLights?: boolean
  depthCue?: boolean
  flatShade?: boolean
  renderBackFaces?: boolean
  renderPoints?: boolean
  renderCurves?: boolean
  renderIsoParams?: boolean
  renderMeshEdges?: boolean
  renderAnnotations?: boolean
  useViewportSize?: boolean
  scaleBackgroundToFit?: boolean
  transparentBackground?: boolean
  imageDpi?: number
  namedView?: string
  snapShot?: string
  specificViewport?: string
  safeFrame?: object
  dithering?: object
  linearWorkflow?: object
  renderChannels?: object
  renderEnvironments?: object
  postEffects?: object
}

/** Image that reflecting materials mirror. */
export interface RenderEnvironmentRecord {
  type: 'renderEnvironment'
  /** A data URL. */
  image: string
  /** Name of the embedded file. */
  name: string
}

export interface DocumentSettingsRecord extends StatedBackground {
  modelUnitSystem: EnumValueRecord
}

export interface DecodeStatistics {
  sourceObjectCount: number
  /** Whatever became of them. */
  readObjectCount: number
  isDamaged: boolean
  /** Objects of a damaged file that could not be read; 0 when they can't be counted. */
  lostObjects: number
  /** Objects of classes that the reading core doesn't know. */
  unknownObjects: number
  performanceBudgetApplied: boolean
  retainedDocumentObjectsForFastDecode: boolean
  sourcePointCloudPoints: number
  retainedPointCloudPoints: number
  skippedPointCloudPoints: number
}

/** A decoded document: everything the page builds its scene from. */
export interface DecodedDocument {
  /** Source objects in their order, then the block definitions. A streamed decode leaves only the latter here. */
  objects: DecodedObjectRecord[]
  materials: MaterialRecord[]
  layers: LayerRecord[]
  views: ViewRecord[]
  namedViews: ViewRecord[]
  groups: GroupRecord[]
  /** The document's own user text. */
  strings: UserStringPairs
  settings: DocumentSettingsRecord
  renderSettings: RenderSettingsRecord
  renderEnvironment: RenderEnvironmentRecord | null
  decodeStats: DecodeStatistics
}

/** A problem with one object or texture that did not stop the decode. */
export interface LoadWarning {
  message: string
  /** "instance definition" and "placed objects" come from the page's own scene building, the others from the worker. */
  type:
    | 'missing mesh'
    | 'damaged geometry'
    | 'page space'
    | 'linked block'
    | 'missing resource'
    | 'no conversion'
    | 'not implemented'
    | 'instance definition'
    | 'placed objects'
  /** The object concerned, when there is one. */
  guid?: string
  /** The Brep face whose mesh failed, counted from 0. */
  faceIndex?: number
}
