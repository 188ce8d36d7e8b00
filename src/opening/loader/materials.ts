/*
 * Turns the material records of a file into three.js materials and puts them on the objects of the
 * scene. Meshes get theirs by material index, lines and points by draw colour, each through a map
 * here and then through the SharedMaterials given from outside. A material is returned at once and
 * its pictures are placed in it later, as they arrive. Pictures are loaded once per address and
 * draw on one common allowance of pixels. Whoever needs them in place calls picturesArrived after
 * the last dress.
 */
import {
  ClampToEdgeWrapping,
  Color,
  DoubleSide,
  EquirectangularReflectionMapping,
  Line,
  LineBasicMaterial,
  Loader,
  type Material,
  Mesh,
  MeshPhysicalMaterial,
  MeshStandardMaterial,
  type Object3D,
  Points,
  PointsMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
} from 'three'
import type {
  DecodedDocument,
  LoadWarning,
  MaterialRecord,
  TextureRecord,
} from '../../base/model/decoded_document.ts'
import type { ColorRecord, CompactObjectAttributes } from '../../base/model/decoded_objects.ts'
import { materialDataOf } from '../../base/model/object_data.ts'
import { installLineLift } from '../../base/view/line_lift.ts'
import { fittingPicture, LARGEST_PICTURE, SURROUNDINGS_SIDE } from '../../base/view/picture_sizes.ts'
import { installTextDepthBias } from '../../base/view/shader_patches.ts'
import type { SharedMaterials } from '../core/shared_materials.ts'
import { fileAttributesOf } from './scene_objects.ts'

/** Texture type of the file → slot of the material. */
const TEXTURE_SLOTS = {
  Bump: 'bumpMap',
  Diffuse: 'map',
  Emap: 'envMap',
  Opacity: 'transmissionMap',
  Transparency: 'alphaMap',
  PBR_Alpha: 'alphaMap',
  PBR_AmbientOcclusion: 'aoMap',
  PBR_Anisotropic: 'anisotropyMap',
  PBR_BaseColor: 'map',
  PBR_Clearcoat: 'clearcoatMap',
  PBR_ClearcoatBump: 'clearcoatNormalMap',
  PBR_ClearcoatRoughness: 'clearcoatRoughnessMap',
  PBR_Displacement: 'displacementMap',
  PBR_Emission: 'emissiveMap',
  PBR_Metallic: 'metalnessMap',
  PBR_Roughness: 'roughnessMap',
  PBR_Sheen: 'sheenColorMap',
  PBR_Specular: 'specularColorMap',
  PBR_Subsurface: 'thicknessMap',
} as const

/** Of all pictures together: half a gigabyte on the graphics card, and the page stands still while they get there. */
const MOST_PICTURE_PIXELS = 96 * 1024 * 1024

/** Colours of the file go into the material as they are: the light levels of the display are made for these numbers. */
const rawColor = ({ r, g, b }: ColorRecord) => new Color(r / 255, g / 255, b / 255)
/**
 * Packs a colour into one number to serve as a map key: 255, 128, 0 becomes 16744448. Channels
 * must be whole numbers from 0 to 255, or different colours could meet in one key.
 */
const colorNumber = ({ r, g, b }: ColorRecord) => (r << 16) | (g << 8) | b

/** The materials for the objects of one document. Each is made once, however many objects ask for it. */
export class DocumentMaterials {
  private readonly document: MaterialTables
  private readonly shared: SharedMaterials
  /**
   * The caller's own list. Warnings about picture sizes are added as pictures arrive, so it is
   * complete only after picturesArrived.
   */
  private readonly warnings: LoadWarning[]
  private readonly loadImage: (address: string) => Promise<Texture>
  /** By material index (-1: none) and whether the mesh has vertex colours. */
  private readonly surfaces = new Map<number, Material>()
  /**
   * By packed draw colour; alpha does not tell two lines apart.
   */
  private readonly lines = new Map<number, LineBasicMaterial>()
  /**
   * By packed draw colour, with -1 for points that carry their own colours.
   */
  private readonly points = new Map<number, PointsMaterial>()
  /**
   * Holds the promise rather than the texture, so that a second request during loading joins the
   * first. A failed one stays too, and is not tried again.
   */
  private readonly images = new Map<string, Promise<Texture>>()
  /**
   * One entry for each use of a picture, not for each picture. A failed load counts as settled.
   */
  private readonly arriving: Promise<void>[] = []
  /**
   * Pixels that may still be accepted for this document. It only shrinks.
   */
  private pictureRoom = MOST_PICTURE_PIXELS
  /** By the picture of the file. */
  private readonly reflections = new Map<Texture, Texture>()

  constructor(
    document: MaterialTables,
    shared: SharedMaterials,
    warnings: LoadWarning[],
    loadImage = (address: string): Promise<Texture> => new TextureLoader().loadAsync(address),
  ) {
    this.document = document
    this.shared = shared
    this.warnings = warnings
    this.loadImage = loadImage
  }

  /** Gives a mesh, curve or point object its material; texts and lights come with theirs. */
  dress(object: Object3D) {
    const attributes = fileAttributesOf(object)
    if (object instanceof Mesh) {
      // The mesh keeps this very material, so pictures that arrive later show without dressing it
      // again.
      object.material = this.surfaceMaterial(attributes, object.geometry.hasAttribute('color'))
    } else if (object instanceof Line) {
      object.material = this.lineMaterial(attributes.drawColor)
    } else if (object instanceof Points) {
      // Colours stored in the points win over the draw colour of the object.
      const hasColors = object.geometry.hasAttribute('color')
      object.material = this.pointMaterial(hasColors ? null : attributes.drawColor)
    }
  }

  private surfaceMaterial(attributes: CompactObjectAttributes, vertexColors: boolean): Material {
    const index = this.materialIndexOf(attributes)
    // Gives every pair its own key: index 3 with vertex colours is 7, without them 6, and no
    // material (-1) takes -1 and -2.
    const key = index * 2 + Number(vertexColors)
    let material = this.surfaces.get(key)
    if (!material) {
      // Index -1 finds no record, which leads to the default material.
      material = this.makeSurfaceMaterial(this.document.materials[index], vertexColors)
      this.surfaces.set(key, material)
    }
    return material
  }

  private lineMaterial(color: ColorRecord): LineBasicMaterial {
    const key = colorNumber(color)
    let material = this.lines.get(key)
    if (!material) {
      material = this.shared.share(new LineBasicMaterial({ color: rawColor(color) }))
      installLineLift(material)
      this.lines.set(key, material)
    }
    return material
  }

  /** Without a colour the points show their own ones. */
  private pointMaterial(color: ColorRecord | null): PointsMaterial {
    // Packed colours are never negative, so -1 cannot meet one of them.
    const key = color ? colorNumber(color) : -1
    let material = this.points.get(key)
    if (!material) {
      const look = color ? { color: rawColor(color) } : { vertexColors: true }
      // Without attenuation the size is in pixels, so points stay 2 pixels wide at any distance.
      material = this.shared.share(new PointsMaterial({ size: 2, sizeAttenuation: false, ...look }))
      // Drill marks lie on their plate as texts do.
      installTextDepthBias(material, 'tavik-annotation-depth-bias-v1')
      this.points.set(key, material)
    }
    return material
  }

  /** Settles once every picture stands in its materials; one that cannot be read is left out. */
  async picturesArrived() {
    // Waits for the pictures asked for up to this call; those of objects dressed later are not
    // included.
    await Promise.all(this.arriving)
  }

  /** -1 when the object names no material of the file. */
  private materialIndexOf({ materialSource, materialIndex, layerIndex }: CompactObjectAttributes): number {
    // The index comes from the layer or from the object, as its source says; any other source
    // gives -1. A missing layer or an index outside the table also ends as -1, for instance 7 in a
    // table of three, so all such objects share one default material.
    const { materials, layers } = this.document
    const index =
      materialSource?.name === 'ObjectMaterialSource_MaterialFromLayer'
        ? layers[layerIndex]?.renderMaterialIndex
        : materialSource?.name === 'ObjectMaterialSource_MaterialFromObject'
          ? materialIndex
          : -1
    return index !== undefined && materials[index] ? index : -1
  }

  private makeSurfaceMaterial(record: MaterialRecord | undefined, vertexColors: boolean): Material {
    const material = record ? fileMaterial(record) : defaultMaterial()
    material.vertexColors = vertexColors
    // Textures without an image are dropped here, which is why attachTexture can rely on one.
    const textures = record?.textures.filter(({ image }) => image) ?? []
    const shared = this.shared.share(material, { textured: textures.length > 0 })
    // If another material came back, the new one is not used and needs no pictures. The default
    // material is not a physical one and is passed over too, so it mirrors no environment.
    if (shared === material && material instanceof MeshPhysicalMaterial) {
      for (const texture of textures) this.attachTexture(material, texture)
      this.attachReflections(material)
    }
    return shared
  }

  private attachTexture(material: MeshPhysicalMaterial, record: TextureRecord) {
    const slot = TEXTURE_SLOTS[record.type as keyof typeof TEXTURE_SLOTS]
    // The material is still made; only this texture is missing from it.
    if (!slot) {
      this.warnings.push({ message: `No conversion exists for 3dm ${record.type}.`, type: 'no conversion' })
      return
    }
    this.onPicture(record.image!.url, (picture) => {
      if (slot === 'envMap') {
        // Together with the environment, which always overwrites, this makes the result
        // independent of arrival order: the material's own picture stays only if the file has no
        // readable environment.
        if (!material.envMap) this.setReflections(material, picture)
        return
      }
      // Wrapping and repeat belong to the texture, so each use needs its own copy. The copies
      // still share the loaded image.
      const texture = picture.clone()
      texture.wrapS = record.wrapU === 0 ? RepeatWrapping : ClampToEdgeWrapping
      texture.wrapT = record.wrapV === 0 ? RepeatWrapping : ClampToEdgeWrapping
      if (record.repeat) texture.repeat.fromArray(record.repeat)
      if (slot === 'map') {
        texture.colorSpace = SRGBColorSpace
        // Marked only on arrival, so a picture that fails leaves the material counted as
        // untextured.
        materialDataOf(material).tavikHasColorTexture = true
      }
      // Without blending, partial values of the alpha picture would not show.
      if (slot === 'alphaMap') material.transparent = true
      // Some types share a slot, such as Diffuse and PBR_BaseColor; the one that arrives last
      // stays.
      material[slot] = texture
    })
  }

  /** The environment of the file takes the place of a picture that the material itself mirrors. */
  private attachReflections(material: MeshPhysicalMaterial) {
    const environment = this.document.renderEnvironment
    if (environment?.image)
      this.onPicture(environment.image, (picture) => this.setReflections(material, picture))
  }

  private setReflections(material: MeshPhysicalMaterial, picture: Texture) {
    // Kept by the loaded picture, so a large environment is reduced once and all materials mirror
    // the same texture.
    const reflections = this.reflections.get(picture) ?? fittingPicture(picture, SURROUNDINGS_SIDE)
    this.reflections.set(picture, reflections)
    reflections.mapping = EquirectangularReflectionMapping
    reflections.colorSpace = SRGBColorSpace
    material.envMap = reflections
    // Mirrored pictures have Y up, the model has Z up.
    material.envMapRotation.x = Math.PI / 2
  }

  private onPicture(address: string, use: (picture: Texture) => void) {
    let picture = this.images.get(address)
    if (!picture) {
      // The check is part of the stored promise, so a picture used by many materials is counted
      // once.
      picture = this.loadImage(address).then((loaded) => this.checkSize(loaded))
      this.images.set(address, picture)
    }
    // The empty handler turns a failed load into a settled entry, and the material keeps what it
    // had.
    this.arriving.push(picture.then(use, () => {}))
  }

  /** The browser knows a picture's size from its header, and unpacks it when it is first drawn. */
  private checkSize(picture: Texture): Texture {
    const { width, height } = picture.image as { width: number; height: number }
    const pixels = width * height
    // After four pictures of 5000 × 5000, 663,296 pixels of the allowance remain: one of 1024 ×
    // 1024 is refused, one of 512 × 512 still fits.
    if (pixels > Math.min(LARGEST_PICTURE, this.pictureRoom)) {
      const message = `A picture of ${width} × ${height} pixels is too large to show.`
      this.warnings.push({ message, type: 'missing resource' })
      // Rejects the stored promise, so every material that wants this picture goes without it,
      // after a single warning.
      throw new Error(message)
    }
    this.pictureRoom -= pixels
    return picture
  }
}

type MaterialTables = Pick<DecodedDocument, 'materials' | 'layers' | 'renderEnvironment'>

/**
 * For objects without a usable material record.
 */
function defaultMaterial(): Material {
  return new MeshStandardMaterial({
    color: 0xffffff,
    metalness: 0.8,
    name: Loader.DEFAULT_MATERIAL_NAME,
    side: DoubleSide,
  })
}

/**
 * Starts from the classic values of the record and lays the physically based ones over them where
 * the file has them.
 */
function fileMaterial(record: MaterialRecord): MeshPhysicalMaterial {
  const { diffuseColor, transparency } = record
  const material = new MeshPhysicalMaterial({
    color: rawColor(diffuseColor),
    emissive: rawColor(record.emissionColor),
    flatShading: false,
    ior: record.indexOfRefraction,
    name: record.name,
    reflectivity: record.reflectivity,
    opacity: 1 - transparency,
    side: DoubleSide,
    specularColor: rawColor(record.specularColor),
    transparent: transparency > 0,
  })
  // These values go with the material's data, as three.js has no properties for them.
  materialDataOf(material).id = record.id
  materialDataOf(material).tavikDisableLighting = Boolean(record.disableLighting)
  if (record.pbrSupported && record.pbr) {
    const { pbr } = record
    material.setValues({
      anisotropy: pbr.anisotropic,
      anisotropyRotation: pbr.anisotropicRotation,
      color: new Color(pbr.baseColor.r, pbr.baseColor.g, pbr.baseColor.b),
      clearcoat: pbr.clearcoat,
      clearcoatRoughness: pbr.clearcoatRoughness,
      metalness: pbr.metallic,
      transmission: 1 - pbr.opacity,
      roughness: pbr.roughness,
      sheen: pbr.sheen,
      specularIntensity: pbr.specular,
      thickness: pbr.subsurface,
    })
    // Opacity would be 0 here and the object could not be seen at all, so a trace of it is kept.
    if (pbr.opacity === 0 && transparency === 1) material.setValues({ opacity: 0.2, transmission: 1 })
  } else {
    // The diffuse colour in the file's numbers from 0 to 255, noted only when no physical values
    // replaced it.
    materialDataOf(material).tavikLegacyDiffuseSrgb = [diffuseColor.r, diffuseColor.g, diffuseColor.b]
  }
  return material
}
