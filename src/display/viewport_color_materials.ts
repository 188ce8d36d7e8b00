import { Color, Material, type Mesh, MeshStandardMaterial, SRGBColorSpace } from 'three'
import { type ColorSource, resolveColorSource } from '../base/model/color_sources.ts'
import type { ColorRecord, EnumValueRecord } from '../base/model/decoded_objects.ts'
import {
  hasColorTexture,
  hasTransparency,
  isOwnedMaterial,
  mapMaterialSlots,
  markOwnedMaterial,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import { dataOf, isPlainMesh, type MaterialSlot, materialDataOf } from '../base/model/object_data.ts'
import type { ObjectType } from '../base/model/object_types.ts'
import { colorRecordToHex, hexColorToRgb, isSixDigitColor } from '../base/view/colors.ts'
import { lineColorOn } from '../base/view/contrast.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { cloneMaterialKeepingPrograms } from '../base/view/shader_patches.ts'
import type { App } from './app.ts'
import {
  type Channels,
  isDefaultMaterial,
  isExplicitRenderMaterial,
  isNearBlackColor,
  isNearWhiteColor,
  type ManualColor,
  mapDarkMeshColor,
  supportsViewportColor,
  wantsDarkEnhancement,
  wantsUnassignedRenderedWhite,
} from './core/color_policy.ts'
import { glowInRenderedViews } from './core/light_policy.ts'
import type { MaterialPool } from './core/material_pool.ts'
import type { ViewModes } from './view_modes.ts'

/** All that tells objects apart for what they wear; the settings decide the rest. Nothing in it but plain values and `loaded`. */
export interface MaterialFacts {
  /** The material that the object was loaded with. */
  readonly loaded: MaterialSlot
  readonly mode: DisplayMode
  /** The file draws it rendered, the view around it is shaded and has the lights for that. */
  readonly renderedInShadedView: boolean
  readonly isMesh: boolean
  readonly isAnnotation: boolean
  readonly blockMember: boolean
  readonly hasVertexColor: boolean
  readonly objectType: ObjectType | undefined
  /** The file draws it rendered in every view that it says anything about. */
  readonly alwaysRendered: boolean
  readonly colorSource: ColorSource
  readonly colorLayer: number
  /** That the user gave the object. */
  readonly ownColor: string | undefined
  /** That the user gave its layer. */
  readonly sessionLayerColor: string | undefined
  readonly red: number | undefined
  readonly green: number | undefined
  readonly blue: number | undefined
  readonly alpha: number | undefined
  readonly materialSource: EnumValueRecord['name'] | undefined
  readonly materialIndex: number | undefined
  readonly layerRenderMaterialIndex: number | undefined
}

/** What decides an object's colour, whichever of its material slots is asked for. */
interface ColorFacts extends MaterialFacts {
  /** Wireframe counts as shaded. */
  readonly mode: DisplayMode
  readonly manual: ManualColor
  /** Which of the colours won, for the material's name. */
  readonly source: keyof typeof colorSourceNames
  readonly channels: Channels | null
  readonly opacity: number
}

const colorSourceNames = {
  'object-override': '物件自定义色',
  'layer-override': '图层自定义色',
  'rhino-object-color': 'Rhino物件色',
  'rhino-layer-color': 'Rhino图层色',
  'rhino-draw-color': 'Rhino显示色',
} as const

const matteRoughness = 0.72

const fileColorSources = { object: 'rhino-object-color', layer: 'rhino-layer-color' } as const

/** Decides which colour an object shows and which material carries it. The first step of every display mode. */
export function createViewportColorMaterials(
  { session, opened }: App,
  pool: MaterialPool,
  { drawnMode, isAlwaysRendered }: ViewModes,
) {
  const settings = () => session.shell.displaySettings

  function materialFactsOf(object: Mesh, mode: DisplayMode): MaterialFacts {
    const { attributes, objectType, tavikObjectColorOverride, tavikOriginalMaterial } = dataOf(object)
    const { r: red, g: green, b: blue, a: alpha } = attributes?.drawColor ?? ({} as Partial<ColorRecord>)
    const colorLayer = opened.colorLayerOf(object)
    return {
      loaded: tavikOriginalMaterial ?? object.material,
      mode,
      renderedInShadedView: mode === 'rendered' && drawnMode() === 'shaded',
      isMesh: isPlainMesh(object),
      isAnnotation: opened.isAnnotationObject(object),
      blockMember: opened.instanceRootOf(object) !== null,
      hasVertexColor: object.geometry?.attributes['color'] !== undefined,
      objectType,
      alwaysRendered: isAlwaysRendered(object),
      colorSource: resolveColorSource(attributes),
      colorLayer,
      ownColor: tavikObjectColorOverride,
      sessionLayerColor: session.opened.layerSessionColors.get(colorLayer),
      red,
      green,
      blue,
      alpha,
      materialSource: attributes?.materialSource?.name,
      materialIndex: attributes?.materialIndex,
      layerRenderMaterialIndex: opened.modelLayers()[opened.layerIndexOf(object)]?.renderMaterialIndex,
    }
  }

  /** What such an object was loaded with, in its display colour, and the materials among it that were taken from the pool. */
  function viewportColorMaterial(objectFacts: MaterialFacts): {
    material: MaterialSlot
    ownedMaterials: Material[]
  } {
    const facts = colorFacts(objectFacts)
    const ownedMaterials: Material[] = []
    const material = mapMaterialSlots(objectFacts.loaded, (source) => {
      const colored = colorMaterial(source, facts)
      if (colored !== source && isOwnedMaterial(colored)) ownedMaterials.push(colored)
      return colored
    })
    return { material, ownedMaterials }
  }

  function colorFacts(objectFacts: MaterialFacts): ColorFacts {
    const { mode, isMesh, isAnnotation, colorLayer, colorSource, red, green, blue, alpha } = objectFacts
    const ownColor = isSixDigitColor(objectFacts.ownColor) ? objectFacts.ownColor : ''
    const manual = mapDarkMeshColor({
      color: ownColor || objectFacts.sessionLayerColor,
      isMesh,
      isAnnotation,
      darkSurfaceColor: settings().darkObjectColor,
    })
    const drawColor = red === undefined ? undefined : { r: red, g: green, b: blue }
    const layerColor = opened.modelLayers()[colorLayer]?.color
    const fileColor = colorSource === 'layer' ? (layerColor ?? drawColor) : (drawColor ?? layerColor)
    const color = manual.color || colorRecordToHex(fileColor, '')
    const ownSource =
      fileColorSources[colorSource as keyof typeof fileColorSources] ?? ('rhino-draw-color' as const)
    return {
      ...objectFacts,
      mode: mode === 'wireframe' ? 'shaded' : mode,
      manual,
      source: ownColor ? 'object-override' : manual.color ? 'layer-override' : ownSource,
      channels: hexColorToRgb(color && !isMesh ? lineColorOn(settings().backgroundColor, color) : color),
      opacity: opacityOf(alpha),
    }
  }

  function colorMaterial(source: SurfaceMaterial, facts: ColorFacts): Material {
    const explicit = isExplicitRenderMaterial({ ...facts, material: source })
    if (facts.mode === 'shaded') {
      const shaded = shadedFileColorMaterial(source, facts, explicit)
      if (shaded) return shaded
    }
    if (!source.color) return source
    if (explicit && facts.renderedInShadedView) return renderMaterialInShadedView(source, facts)
    if (explicit) return wantsGlow(source, facts) ? glowingPaint(source, facts) : source

    const white = wantsUnassignedRenderedWhite({
      displayMode: facts.mode,
      isMesh: facts.isMesh,
      explicitRenderMaterial: explicit,
      hasManualColor: facts.manual.color !== '',
      hasColorTexture: hasColorTexture(source),
      hasVertexColor: facts.hasVertexColor,
    })
    if (white) return coloredMaterial(source, 'Rhino无材质_纯白显示', facts, [255, 255, 255])

    if (facts.mode === 'rendered' && facts.hasVertexColor && isDefaultMaterial(source))
      return pool.take(source, 'vertex colours', () => matteClone(source, 'Rhino顶点色'))

    const supported = supportsColor(source, facts)
    const takesColor = supported || (!facts.isMesh && !facts.blockMember)
    if (!facts.channels || !takesColor || source.map || facts.hasVertexColor) return source
    if (isTooDark(source, facts, supported)) return darkMaterial(source)
    const name = `${colorSourceNames[facts.source]}_${facts.channels.join('_')}`
    return coloredMaterial(source, name, facts, facts.channels)
  }

  /** What a surface in a plain colour adds of it to the light on it. */
  function glowOf({ mode, isMesh, renderedInShadedView, manual }: ColorFacts, channels: Channels): number {
    if (mode !== 'rendered' || !isMesh) return manual.brighten ? 0.16 : 0
    return renderedInShadedView ? 0.25 : glowInRenderedViews(isNearWhiteColor(channels), isLitBySkyAlone())
  }

  const isLitByLamps = () => settings().renderFileLights !== false && session.display.fileLights.length > 0

  function isLitBySkyAlone(): boolean {
    const { renderFileLights, renderEnvironment } = settings()
    const hasSky = renderFileLights !== false && renderEnvironment !== false
    return hasSky && session.display.fileHemisphereLight !== null && !isLitByLamps()
  }

  function supportsColor(material: Material, facts: ColorFacts): boolean {
    return supportsViewportColor({
      displayMode: facts.mode,
      followFileAppearance: settings().followFileAppearance !== false,
      blockMember: facts.blockMember,
      hasOverride: facts.manual.color !== '',
      hasVertexColor: facts.hasVertexColor,
      material,
    })
  }

  function isTooDark(material: Material, facts: ColorFacts, supported: boolean): boolean {
    return wantsDarkEnhancement({
      isMesh: facts.isMesh,
      isAnnotation: facts.isAnnotation,
      displayMode: facts.mode,
      enabled: settings().darkObjectEnhancement !== false,
      hasOverride: facts.manual.color !== '',
      supportsViewportColor: supported,
      hasVertexColor: facts.hasVertexColor,
      material,
      channels: facts.channels,
    })
  }

  /** The matt surface of shaded views: a display colour, of the file or of the user, instead of the file's render material. */
  function shadedFileColorMaterial(
    source: SurfaceMaterial,
    facts: ColorFacts,
    explicit: boolean,
  ): Material | null {
    const { channels, objectType } = facts
    const showsVertexColors =
      source.vertexColors && facts.hasVertexColor && (!objectType || objectType === 'Mesh')
    const applies =
      source.color &&
      !source.isShaderMaterial &&
      facts.isMesh &&
      !facts.isAnnotation &&
      !hasColorTexture(source) &&
      !(explicit && facts.alwaysRendered) &&
      settings().followFileAppearance !== false &&
      (explicit || facts.manual.color === '') &&
      !showsVertexColors
    if (!applies || !channels) return null

    const opacity = explicit && hasTransparency(source) ? facts.opacity : 1
    const isDark = settings().darkObjectEnhancement !== false && isNearBlackColor(channels)
    const dark = isDark ? settings().darkObjectColor : ''
    return pool.take(source, `shaded ${channels} ${opacity} ${dark}`, () => {
      const material = new MeshStandardMaterial()
      // The common settings only: side, blending, depth, clipping. The surface itself is made new.
      Material.prototype.copy.call(material, source)
      material.setValues({
        name: `Rhino着色_${channels.join('_')}`,
        color: dark ? new Color(dark) : colorOf(channels),
        metalness: 0,
        roughness: matteRoughness,
        opacity,
        transparent: opacity < 1,
        alphaTest: 0,
        alphaHash: false,
        vertexColors: false,
      })
      materialDataOf(material).tavikHasColorTexture = false
      return markOwnedMaterial(material)
    })
  }

  /** The loader takes the file's colours for the lights of rendered views. Among shaded objects they would look washed out. */
  function renderMaterialInShadedView(source: SurfaceMaterial, { hasVertexColor }: ColorFacts): Material {
    const diffuse: Channels | undefined = materialDataOf(source).tavikLegacyDiffuseSrgb
    if (!diffuse) return source
    return pool.take(source, `in shaded view ${hasVertexColor}`, () => {
      const material: SurfaceMaterial = markOwnedMaterial(source.clone())
      materialDataOf(material).tavikLocalRenderedSrgb = true
      material.color!.copy(colorOf(diffuse))
      if (isPlain(source, hasVertexColor)) {
        material.emissive!.copy(material.color!)
        material.emissiveIntensity = 0.25
      }
      return material
    })
  }

  /** Lamps of the file light paint as its author wanted it. */
  function wantsGlow(source: SurfaceMaterial, { mode, hasVertexColor }: ColorFacts): boolean {
    return mode === 'rendered' && !isLitByLamps() && isPlain(source, hasVertexColor) && !source.envMap
  }

  /** As bright as surfaces without a material, beside which it would be nearly black. */
  function glowingPaint(source: SurfaceMaterial, facts: ColorFacts): Material {
    const [r, g, b] = source.color!.toArray()
    const glow = glowOf(facts, [255 * r, 255 * g, 255 * b])
    return pool.take(source, `paint ${glow}`, () => {
      const material = markOwnedMaterial(cloneMaterialKeepingPrograms(source))
      // The loader takes the file's colours for linear light.
      material.emissive!.copy(source.color!).convertSRGBToLinear()
      material.emissiveIntensity = glow
      // With nothing around it to mirror, metal would be black.
      if (material.metalness) material.metalness = 0
      return material
    })
  }

  function darkMaterial(source: SurfaceMaterial): Material {
    const color = settings().darkObjectColor
    return pool.take(source, `dark ${color}`, () => {
      const material = matteClone(source, `Tavik智能增强_${color}`)
      material.color?.set(color)
      return material
    })
  }

  function coloredMaterial(
    source: SurfaceMaterial,
    name: string,
    facts: ColorFacts,
    channels: Channels,
  ): Material {
    const glow = glowOf(facts, channels)
    return pool.take(source, `${name} ${glow}`, () => {
      const material = matteClone(source, name)
      material.color?.copy(colorOf(channels))
      if (glow > 0 && material.emissive) {
        material.emissive.copy(colorOf(channels))
        material.emissiveIntensity = glow
      }
      return material
    })
  }

  return { materialFactsOf, viewportColorMaterial }
}

function colorOf([r, g, b]: Channels): Color {
  return new Color().setRGB(r / 255, g / 255, b / 255, SRGBColorSpace)
}

/** Nothing but a colour that the lights fall on. */
function isPlain(material: SurfaceMaterial, hasVertexColor: boolean): boolean {
  return (
    !hasVertexColor &&
    !hasColorTexture(material) &&
    !hasTransparency(material) &&
    !material.emissiveMap &&
    !materialDataOf(material).tavikDisableLighting &&
    material.emissive?.getHex() === 0
  )
}

/** Fully transparent and fully opaque both mean that the file says nothing. */
function opacityOf(alpha: number | undefined): number {
  return Number.isInteger(alpha) && alpha! > 0 && alpha! < 255 ? alpha! / 255 : 1
}

/** Metal, as which the loader makes objects without a material, would show every colour much darker than it is. */
function matteClone(source: SurfaceMaterial, name: string): SurfaceMaterial {
  const material: SurfaceMaterial = markOwnedMaterial(cloneMaterialKeepingPrograms(source))
  material.name = name
  if (material.metalness !== undefined) material.metalness = 0
  if (material.roughness !== undefined) material.roughness = matteRoughness
  return material
}
