import type {
  LoadWarning,
  MaterialRecord,
  PhysicalMaterialRecord,
  TextureImageRecord,
  TextureRecord,
} from '../../base/model/decoded_document.ts'
import { LOADER_WARNING_PREFIX } from '../messages.ts'
import { shortEnumName, using } from '../reading/core_adapter.ts'
import type {
  CoreDocument,
  CoreMaterial,
  CorePhysicalMaterial,
  CoreTexture,
  ReadingCore,
} from '../reading/core_types.ts'

const textureTypes = ['Diffuse', 'Bump', 'Transparency', 'Opacity', 'Emap']

const pbrTextureTypes = [
  'PBR_BaseColor',
  'PBR_Subsurface',
  'PBR_SubsurfaceScattering',
  'PBR_SubsurfaceScatteringRadius',
  'PBR_Metallic',
  'PBR_Specular',
  'PBR_SpecularTint',
  'PBR_Roughness',
  'PBR_Anisotropic',
  'PBR_Anisotropic_Rotation',
  'PBR_Sheen',
  'PBR_SheenTint',
  'PBR_Clearcoat',
  'PBR_ClearcoatBump',
  'PBR_ClearcoatRoughness',
  'PBR_OpacityIor',
  'PBR_OpacityRoughness',
  'PBR_Emission',
  'PBR_AmbientOcclusion',
  'PBR_Displacement',
]

export interface TextureReading {
  core: ReadingCore
  document: CoreDocument
  warn(warning: LoadWarning): void
  /** Images of the decode by file name, null for those the document doesn't hold: each is read once. */
  embeddedTextureImages: Map<string, TextureImageRecord | null>
}

/** A material with its physically based part, where it has one, and its textures. */
export function extractMaterial(material: CoreMaterial, reading: TextureReading): MaterialRecord {
  const record: MaterialRecord = {
    id: material.id,
    name: material.name,
    diffuseColor: material.diffuseColor,
    emissionColor: material.emissionColor,
    specularColor: material.specularColor,
    indexOfRefraction: material.indexOfRefraction,
    reflectivity: material.reflectivity,
    transparency: material.transparency,
    disableLighting: material.disableLighting,
    textures: extractTextures(material, textureTypes, reading),
    pbrSupported: false,
  }
  using(material.physicallyBased(), (physical) => {
    if (!physical?.supported) return
    record.pbrSupported = true
    record.pbr = physicalRecord(physical)
    record.textures.push(...extractTextures(material, pbrTextureTypes, reading))
  })
  return record
}

function physicalRecord(physical: CorePhysicalMaterial): PhysicalMaterialRecord {
  return {
    baseColor: physical.baseColor,
    metallic: physical.metallic,
    roughness: physical.roughness,
    opacity: physical.opacity,
    specular: physical.specular,
    subsurface: physical.subsurface,
    sheen: physical.sheen,
    anisotropic: physical.anisotropic,
    anisotropicRotation: physical.anisotropicRotation,
    clearcoat: physical.clearcoat,
    clearcoatRoughness: physical.clearcoatRoughness,
  }
}

function extractTextures(
  material: CoreMaterial,
  types: readonly string[],
  reading: TextureReading,
): TextureRecord[] {
  const records: TextureRecord[] = []
  for (const name of types) {
    const type = reading.core.TextureType[name]!
    using(material.getTexture(type), (texture) => {
      if (texture) records.push(extractTextureData(texture, shortEnumName(type), reading))
    })
  }
  return records
}

function extractTextureData(texture: CoreTexture, type: string, reading: TextureReading): TextureRecord {
  const image = embeddedImage(texture.fileName, reading)
  if (!image) {
    const message = `${LOADER_WARNING_PREFIX}Image for ${type} texture not embedded in file.`
    reading.warn({ type: 'missing resource', message })
  }
  const transform = using(texture.uvwTransform, (uvw) => uvw.toFloatArray(true))
  return {
    type,
    wrapU: texture.wrapU,
    wrapV: texture.wrapV,
    wrapW: texture.wrapW,
    repeat: [transform[0]!, transform[5]!],
    image,
  }
}

function embeddedImage(fileName: string, reading: TextureReading): TextureImageRecord | null {
  const { embeddedTextureImages, document } = reading
  let image = embeddedTextureImages.get(fileName)
  if (image === undefined) {
    image = imageRecord(readEmbeddedFile(document, fileName))
    embeddedTextureImages.set(fileName, image)
  }
  return image
}

/** Pictures in different folders may have the same name, and a file may have moved since its material was made. */
function readEmbeddedFile(document: CoreDocument, fileName: string): string {
  const path = document
    .embeddedFilePaths()
    .find((stored) => comparablePath(stored) === comparablePath(fileName))
  return (
    (path && document.getEmbeddedFileAsBase64Strict(path, true)) || document.getEmbeddedFileAsBase64(fileName)
  )
}

/** The core takes drive letters and backslashes out of some paths and leaves them in others. */
function comparablePath(path: string): string {
  return path
    .replace(/^[a-z]:/i, '')
    .replaceAll('\\', '/')
    .toLowerCase()
}

function imageRecord(base64: string): TextureImageRecord | null {
  return base64 ? { url: imageUrl(base64) } : null
}

/** Browsers go by the bytes, not by the type named here. */
export function imageUrl(base64: string): string {
  return `data:image/png;base64,${base64}`
}
