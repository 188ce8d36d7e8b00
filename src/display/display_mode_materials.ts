import { Color, DoubleSide, type Material, type Mesh, MeshBasicMaterial, type Object3D } from 'three'
import {
  hasColorTexture,
  isOwnedMaterial,
  mapMaterialSlots,
  markOwnedMaterial,
  materialsOf,
  ownedMaterialsOf,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import {
  dataOf,
  isEdgeOverlay,
  isPlainMesh,
  type MaterialSlot,
  materialDataOf,
} from '../base/model/object_data.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { installBackFaceColor } from '../base/view/shader_patches.ts'
import type { App } from './app.ts'
import { isExplicitRenderMaterial, wantsSolidBlockColor } from './core/color_policy.ts'
import type { MaterialPool } from './core/material_pool.ts'
import type { ViewModes } from './view_modes.ts'
import type { createViewportColorMaterials } from './viewport_color_materials.ts'

/**
 * Every object shows a material that comes from the one it was loaded with in three steps: its display colour, the variant
 * for the display mode, and for surfaces the two-sided one with the colour of back faces. The result is its base material;
 * highlight and section start from there and go back to it.
 */
export function createDisplayModeMaterials(
  { session, shell, loading, display }: App,
  pool: MaterialPool,
  { viewportColorMaterial, materialChoiceOf }: ReturnType<typeof createViewportColorMaterials>,
  { modeOf }: ViewModes,
) {
  const state = session.display
  const settings = () => session.shell.displaySettings

  function rebuildDisplayMaterials({ refreshHighlights = true }: { refreshHighlights?: boolean } = {}) {
    if (!session.loading.currentModel) return
    display.clearQuadModeCaches()
    restoreBaseMaterials()
    const objects = state.objectsOfPass ?? session.loading.renderableObjects
    for (const object of objects) applyDisplayModeMaterial(object)
    if (refreshHighlights) shell.runMaterialPass()
  }

  function applyDisplayModeMaterial(object: Object3D) {
    if (!wearsMaterial(object) || isEdgeOverlay(object)) return
    const data = dataOf(object)
    if (data.tavikPlanarLabelProxy === true) {
      data.tavikBaseMaterial = object.material
      return
    }
    // An empty entry counts as present: the object was looked at before.
    if (!('tavikOriginalMaterial' in data)) data.tavikOriginalMaterial = object.material
    const formerMaterials = takenMaterials(object)
    const mode = modeOf(object)
    const colored = viewportColorMaterial(object, {
      blockMember: loading.instanceRootOf(object) !== null,
      displayMode: mode,
    })
    data.tavikPreparedMaterials = colored.ownedMaterials
    data.tavikRhinoMaterial = colored.material
    data.tavikBaseMaterial = colored.material
    if (isPlainMesh(object)) {
      const surface = surfaceMaterial(object, colored.material, mode)
      data.tavikModeMaterial = surface.takenForMode
      data.tavikFaceMaterial = surface.takenForFaces
      data.tavikRhinoDisplayMode = mode
      data.tavikBaseMaterial = surface.material
    }
    object.material = data.tavikBaseMaterial
    // Only now: what stays the same must not be disposed in between.
    pool.release(formerMaterials)
  }

  /**
   * What a surface would wear in another display mode. The object does not know of it: whoever asks gives the taken
   * materials back to the pool.
   */
  function surfaceMaterialInMode(
    object: Mesh,
    mode: DisplayMode,
  ): { material: MaterialSlot; taken: Material[] } {
    const blockMember = loading.instanceRootOf(object) !== null
    const colored = viewportColorMaterial(object, { blockMember, displayMode: mode })
    const { material, takenForMode, takenForFaces } = surfaceMaterial(object, colored.material, mode)
    return { material, taken: [...colored.ownedMaterials, ...takenForMode, ...takenForFaces] }
  }

  function surfaceMaterial(object: Mesh, colored: MaterialSlot, mode: DisplayMode) {
    const isAnnotation = loading.isAnnotationObject(object)
    const blockMember = loading.instanceRootOf(object) !== null
    const modeMaterial = mapMaterialSlots(colored, (source) => {
      const solidBlock =
        mode === 'rendered' &&
        wantsSolidBlockColor({
          displayMode: mode,
          blockMember,
          explicitRenderMaterial: isExplicitRenderMaterial({
            ...materialChoiceOf(object),
            material: source,
          }),
          isAnnotation,
          material: source,
        })
      return modeVariant(source, mode, solidBlock)
    })
    const faceMaterial = mapMaterialSlots(modeMaterial, (source) =>
      mode === 'wireframe' || isAnnotation || source.isShaderMaterial ? source : makeFaceMaterial(source),
    )
    return {
      material: faceMaterial,
      takenForMode: takenAmong(modeMaterial, colored),
      takenForFaces: takenAmong(faceMaterial, modeMaterial),
    }
  }

  function modeVariant(source: SurfaceMaterial, mode: DisplayMode, solidBlock: boolean): Material {
    if (mode === 'wireframe') return pool.take(source, mode, () => makeWireframeSurfaceMaterial(source))
    const textured = hasColorTexture(source)
    if (!textured && !solidBlock && mode !== 'transparent') return source
    return pool.take(source, `${mode} ${solidBlock}`, () => {
      const material = textured
        ? makeTextureMaterial(source, mode)
        : solidBlock
          ? makeSolidBlockColorMaterial(source)
          : source
      return mode === 'transparent' ? makeTransparentModeMaterial(material) : material
    })
  }

  /** Both sides show; the back one in a colour of its own, so that turned faces are seen. */
  function makeFaceMaterial(source: SurfaceMaterial): Material {
    const { faceColorsEnabled, backFaceColor } = settings()
    const unlitPicture = Boolean(source.map) && materialDataOf(source).tavikDisableLighting === true
    const backColor = faceColorsEnabled !== false && !unlitPicture ? backFaceColor : ''
    return pool.take(source, `face ${backColor}`, () => {
      const material = markOwnedMaterial(source.clone())
      material.setValues({ side: DoubleSide })
      if ('flatShading' in material) material.flatShading = false
      if (backColor) installBackFaceColor(material, backColor)
      return material
    })
  }

  function restoreBaseMaterials() {
    display.modelChanged()
    display.restoreSectionMaterials()
    for (const object of state.objectsOfPass ?? session.loading.renderableObjects) {
      const { tavikBaseMaterial, tavikBaseRenderOrder, tavikBaseLabelScale, tavikPlanarLabelProxy } =
        dataOf(object)
      if (tavikBaseMaterial) (object as Mesh).material = tavikBaseMaterial
      if (Number.isFinite(tavikBaseRenderOrder)) object.renderOrder = tavikBaseRenderOrder!
      // A text that lies in a plane, and its flat stand-in, have the size that the camera asks for.
      if (tavikBaseLabelScale && !tavikPlanarLabelProxy) object.scale.fromArray(tavikBaseLabelScale)
    }
    for (const material of state.ownedDisplayMaterials) material.dispose()
    state.ownedDisplayMaterials = []
  }

  function disposeSessionObjectMaterials(object: Object3D) {
    const data = dataOf(object)
    if (data.tavikSessionOnly !== true) return
    const loaded = new Set<Material>(materialsOf(data.tavikOriginalMaterial))
    const worn = [(object as Mesh).material, data.tavikBaseMaterial]
      .flatMap(ownedMaterialsOf)
      .filter((material) => !takenMaterials(object).includes(material))
    pool.release(new Set([...takenMaterials(object), ...worn].filter((material) => !loaded.has(material))))
    if (data.tavikOriginalMaterial) (object as Mesh).material = data.tavikOriginalMaterial
    for (const key of displaySlots) delete data[key]
  }

  return {
    applyDisplayModeMaterial,
    surfaceMaterialInMode,
    rebuildDisplayMaterials,
    restoreBaseMaterials,
    disposeSessionObjectMaterials,
  }
}

const displaySlots = [
  'tavikBaseMaterial',
  'tavikRhinoMaterial',
  'tavikFaceMaterial',
  'tavikModeMaterial',
  'tavikPreparedMaterials',
] as const

function wearsMaterial(object: Object3D): object is Mesh {
  return Boolean((object as Mesh).material) && !('isSprite' in object)
}

/** Everything that the object holds from the pool: what the three steps took for it. */
function takenMaterials(object: Object3D): Material[] {
  const { tavikPreparedMaterials, tavikModeMaterial, tavikFaceMaterial } = dataOf(object)
  return [...(tavikPreparedMaterials ?? []), ...(tavikModeMaterial ?? []), ...(tavikFaceMaterial ?? [])]
}

/** The materials that a step added to those it was given. */
function takenAmong(result: MaterialSlot, given: MaterialSlot): Material[] {
  const before = materialsOf(given)
  return materialsOf(result).filter(
    (material, index) => material !== before[index] && isOwnedMaterial(material),
  )
}

/** Surfaces draw nothing, but can be tapped: the pick ray respects the sides of a material, not its visibility. */
function makeWireframeSurfaceMaterial(source: Material): Material {
  const material = new MeshBasicMaterial({
    name: `${source.name || 'Rhino物件'}_隐藏三角面`,
    visible: false,
    side: DoubleSide,
    colorWrite: false,
    depthWrite: false,
    depthTest: false,
  })
  return markOwnedMaterial(material)
}

function makeTextureMaterial(source: SurfaceMaterial, mode: DisplayMode): Material {
  if (materialDataOf(source).tavikDisableLighting) {
    const material = new MeshBasicMaterial({
      name: `${source.name || 'Rhino图片'}_明亮原色`,
      map: source.map ?? null,
      alphaMap: source.alphaMap ?? null,
      alphaTest: source.alphaTest,
      opacity: source.opacity,
      side: source.side,
      transparent: source.transparent || Boolean(source.alphaMap) || source.opacity < 1,
      depthTest: source.depthTest,
      depthWrite: source.depthWrite,
      toneMapped: source.toneMapped,
    })
    Object.assign(materialDataOf(material), materialDataOf(source), { tavikHasColorTexture: true })
    return markOwnedMaterial(material)
  }
  const material: SurfaceMaterial = markOwnedMaterial(source.clone())
  material.color?.set('#ffffff')
  material.side = DoubleSide
  materialDataOf(material).tavikHasColorTexture = true
  if (mode === 'rendered' && material.emissive && source.map) {
    const glows = Boolean(source.emissiveMap) || source.emissive?.getHex() !== 0
    material.emissive.set('#ffffff')
    material.emissiveMap = source.map
    material.emissiveIntensity = Math.max(glows ? (source.emissiveIntensity ?? 0) : 0, 0.48)
  }
  return material
}

function makeSolidBlockColorMaterial(source: SurfaceMaterial): Material {
  const material: SurfaceMaterial = markOwnedMaterial(source.clone())
  material.emissive?.copy(material.color ?? new Color(0))
  material.emissiveIntensity = Math.max(source.emissiveIntensity ?? 0, 0.48)
  return material
}

function makeTransparentModeMaterial(source: Material): Material {
  const material = markOwnedMaterial(source.clone())
  material.transparent = true
  material.opacity = Math.min(source.opacity, 0.34)
  material.depthWrite = true
  material.forceSinglePass = true
  return material
}
