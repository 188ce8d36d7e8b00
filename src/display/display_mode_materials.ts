import {
  type BufferGeometry,
  Color,
  DoubleSide,
  type Material,
  type Mesh,
  MeshBasicMaterial,
  type Object3D,
  type Sprite,
} from 'three'
import { forEachInSteps } from '../base/interaction/steps.ts'
import type { InheritedFacts } from '../base/model/ancestor_cache.ts'
import { resolveColorSource } from '../base/model/color_sources.ts'
import {
  hasColorTexture,
  isOwnedMaterial,
  isPicture,
  mapMaterialSlots,
  markOwnedMaterial,
  materialsOf,
  ownedMaterialsOf,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import {
  type DisplayMaterial,
  dataOf,
  isEdgeOverlay,
  isPlainMesh,
  type MaterialSlot,
  materialDataOf,
  type ObjectAttributes,
} from '../base/model/object_data.ts'
import { type DisplayMode, normalizeDisplayMode } from '../base/view/display_modes.ts'
import {
  cloneMaterialKeepingPrograms,
  installBackFaceColor,
  installDeeperBackFaces,
} from '../base/view/shader_patches.ts'
import type { App, Module } from './app.ts'
import { isExplicitRenderMaterial, wantsSolidBlockColor } from './core/color_policy.ts'
import { entryOf } from './core/entry_of.ts'
import { membershipOf } from './core/family_members.ts'
import type { MaterialPool } from './core/material_pool.ts'
import type { ViewModes } from './view_modes.ts'
import type { createViewportColorMaterials, MaterialFacts } from './viewport_color_materials.ts'

/** When so many materials of former passes may be worn still, it is worth a look at all objects which of them are. */
const mostFormer = 200

/**
 * Every object shows a material that comes from the one it was loaded with in three steps: its display colour, the variant
 * for the display mode, and for surfaces the two-sided one with the colour of back faces. The result is its base material;
 * highlight and section start from there and go back to it.
 */
export function createDisplayModeMaterials(
  { session, display, opened }: App,
  pool: MaterialPool,
  { materialFactsOf, viewportColorMaterial }: ReturnType<typeof createViewportColorMaterials>,
  { modeOf }: ViewModes,
) {
  const state = session.display
  const settings = () => session.shell.displaySettings

  function* rebuildDisplayMaterialsInSteps({
    refreshHighlights = true,
  }: {
    refreshHighlights?: boolean
  } = {}): Generator<void, void> {
    if (!session.opened.currentModel) return
    display.clearQuadModeCaches()
    const isLimited = state.objectsOfPass !== null && !display.isModelCut()
    const dress = createDresser()
    const isMarked = createMarkCheck()
    let isAnyMarked = !isLimited
    const { restore, end } = beginRestoring()
    // Among hundreds of thousands, each further look at all of them would be felt.
    yield* forEachInSteps(objectsToDress(), (object) => {
      restore(object)
      dress(object)
      isAnyMarked ||= isMarked(object)
    })
    end()
    if (!refreshHighlights) return
    if (isAnyMarked) display.runMaterialPass()
    else display.refreshEdgeOverlays({ scheduleSectionRebuild: false })
  }

  const objectsToDress = () => state.objectsOfPass ?? session.opened.renderableObjects

  /** Whether an object wears something over its own look. */
  function createMarkCheck(): (object: Object3D) => boolean {
    const isSelected = membershipOf(session.opened.selectedMembers)
    const isGhosting = session.opened.isolationMode === 'ghost'
    return (object) => isGhosting || isSelected(object) || opened.isEffectivelyLocked(object)
  }

  /** Gives objects their base materials; for one pass. */
  function createDresser(): (object: Object3D) => void {
    const displayMaterialOf = createDisplayMaterialChoice()
    const viewMode = normalizeDisplayMode(settings().displayMode)
    return (object) => {
      if ('isSprite' in object) display.colorLetters(object as Sprite)
      if (!hasMaterial(object) || isEdgeOverlay(object)) return
      const data = dataOf(object)
      if (data.tavikPlanarLabelProxy === true) {
        data.tavikBaseMaterial = object.material
        return
      }
      data.tavikOriginalMaterial ??= object.material
      const mode = modeOf(object, viewMode)
      const former = data.tavikDisplayMaterial
      const shown = displayMaterialOf(object, mode)
      shown.users += 1
      data.tavikDisplayMaterial = shown
      data.tavikBaseMaterial = shown.material
      if (isPlainMesh(object)) data.tavikRhinoDisplayMode = mode
      object.material = shown.material
      // Only now: what stays the same must not be disposed in between.
      if (former) letGo(former)
    }
  }

  function applyDisplayMaterials(objects: Iterable<Object3D>) {
    const dress = createDresser()
    for (const object of objects) dress(object)
  }

  /**
   * Answers what objects wear in a display mode. Of a large model most look like another one of their layer, and share its
   * answer. It holds while no setting changes.
   */
  function createDisplayMaterialChoice(): (object: Mesh, mode: DisplayMode) => DisplayMaterial {
    const latest = new Map<MaterialSlot, Map<number, { facts: MaterialFacts; shown: DisplayMaterial }>>()
    const choose = (object: Mesh, mode: DisplayMode) => {
      const facts = materialFactsOf(object, mode)
      const ofLayer = entryOf(latest, facts.loaded, () => new Map())
      const known = ofLayer.get(facts.colorLayer)
      if (known && areAlike(known.facts, facts)) return known.shown
      const shown = makeDisplayMaterial(facts)
      ofLayer.set(facts.colorLayer, { facts, shown })
      return shown
    }
    const ofPart = new Map<ObjectAttributes, PartLook>()
    return (object, mode) => {
      const { attributes, tavikOriginalMaterial: loaded, tavikObjectColorOverride: ownColor } = dataOf(object)
      // What the file says of the blocks around it may count, too.
      if (
        !attributes ||
        session.opened.modelHasOwnDisplayModes ||
        resolveColorSource(attributes) === 'parent'
      )
        return choose(object, mode)
      const inherited = opened.inheritedFactsOf(object)
      // Others have records of their own.
      if (!inherited.inBlock) return choose(object, mode)
      const { geometry } = object
      const known = ofPart.get(attributes)
      if (
        known &&
        known.inherited === inherited &&
        known.geometry === geometry &&
        known.loaded === loaded &&
        known.ownColor === ownColor &&
        known.mode === mode
      )
        return known.shown
      const shown = choose(object, mode)
      ofPart.set(attributes, { inherited, geometry, loaded, ownColor, mode, shown })
      return shown
    }
  }

  function makeDisplayMaterial(facts: MaterialFacts): DisplayMaterial {
    const { material: colored, ownedMaterials: forColor } = viewportColorMaterial(facts)
    if (!facts.isMesh) {
      return { colored, material: colored, taken: { forColor, forMode: [], forFaces: [] }, users: 0 }
    }
    const { mode, isAnnotation, blockMember } = facts
    const inMode = mapMaterialSlots(colored, (source) => {
      const solidBlock =
        mode === 'rendered' &&
        wantsSolidBlockColor({
          displayMode: mode,
          blockMember,
          explicitRenderMaterial: isExplicitRenderMaterial({ ...facts, material: source }),
          isAnnotation,
          material: source,
        })
      return modeVariant(source, mode, solidBlock)
    })
    const material = mapMaterialSlots(inMode, (source) =>
      mode === 'wireframe' || isAnnotation || source.isShaderMaterial
        ? source
        : makeFaceMaterial(source, mode),
    )
    const taken = { forColor, forMode: takenAmong(inMode, colored), forFaces: takenAmong(material, inMode) }
    return { colored, material, taken, users: 0 }
  }

  const giveBack = ({ taken }: DisplayMaterial) => pool.release(Object.values(taken).flat())

  function letGo(shown: DisplayMaterial) {
    shown.users -= 1
    if (shown.users === 0) giveBack(shown)
  }

  function modeVariant(source: SurfaceMaterial, mode: DisplayMode, solidBlock: boolean): Material {
    if (mode === 'wireframe' && !isPicture(source))
      return pool.take(source, mode, () => makeWireframeSurfaceMaterial(source))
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

  /**
   * Both sides show; the back one in a colour of its own, so that turned faces are seen. Through the front of a solid it would
   * look like a stain.
   */
  function makeFaceMaterial(source: SurfaceMaterial, mode: DisplayMode): Material {
    const { faceColorsEnabled, backFaceColor } = settings()
    const hasBackColor = faceColorsEnabled !== false && !isPicture(source) && mode !== 'transparent'
    const backColor = hasBackColor ? backFaceColor : ''
    return pool.take(source, `face ${backColor}`, () => {
      const material = markOwnedMaterial(cloneMaterialKeepingPrograms(source))
      material.setValues({ side: DoubleSide })
      if ('flatShading' in material) material.flatShading = false
      if (backColor) installBackFaceColor(material, backColor)
      else if (!isPicture(source) || materialDataOf(source).tavikIsSketch) installDeeperBackFaces(material)
      return material
    })
  }

  function restoreBaseMaterials() {
    const { restore, end } = beginRestoring()
    for (const object of objectsToDress()) restore(object)
    end()
  }

  function beginRestoring() {
    display.modelChanged()
    display.restoreSectionMaterials()
    const former = state.ownedDisplayMaterials
    state.ownedDisplayMaterials = []
    return {
      restore,
      end() {
        // Others may wear what the objects of a limited pass took off.
        const kept = state.objectsOfPass && (former.length > mostFormer ? wornNow() : new Set(former))
        for (const material of former) {
          if (kept?.has(material)) state.ownedDisplayMaterials.push(material)
          else material.dispose()
        }
      },
    }
  }

  function wornNow(): Set<Material> {
    const worn = new Set<MaterialSlot>()
    let last: MaterialSlot | undefined
    for (const { material } of session.opened.renderableObjects as readonly unknown[] as readonly Mesh[]) {
      // Of thousands of objects most wear what the one before them does.
      if (material !== last) worn.add(material)
      last = material
    }
    return new Set([...worn].flatMap(materialsOf))
  }

  function restore(object: Object3D) {
    const { tavikBaseMaterial, tavikBaseRenderOrder, tavikBaseLabelScale, tavikPlanarLabelProxy } =
      dataOf(object)
    if (tavikBaseMaterial) (object as Mesh).material = tavikBaseMaterial
    if (Number.isFinite(tavikBaseRenderOrder)) object.renderOrder = tavikBaseRenderOrder!
    // A text that lies in a plane, and its flat stand-in, have the size that the camera asks for.
    if (tavikBaseLabelScale && !tavikPlanarLabelProxy) object.scale.fromArray(tavikBaseLabelScale)
  }

  function disposeSessionObjectMaterials(object: Object3D) {
    const data = dataOf(object)
    if (data.tavikSessionOnly !== true) return
    const { tavikDisplayMaterial: shown } = data
    const { material } = object as Mesh
    // Mostly there is nothing else on it.
    if (!shown || material !== shown.material || data.tavikBaseMaterial !== material) {
      const kept = new Set<Material>([
        ...materialsOf(data.tavikOriginalMaterial),
        ...Object.values(shown?.taken ?? {}).flat(),
      ])
      // What marks it as selected or locked, others may wear as well.
      const marks = state.ownedDisplayMaterials
      const worn = [material, data.tavikBaseMaterial].flatMap(ownedMaterialsOf)
      pool.release(new Set(worn.filter((own) => !kept.has(own) && !marks.includes(own))))
    }
    if (shown) letGo(shown)
    if (data.tavikOriginalMaterial) (object as Mesh).material = data.tavikOriginalMaterial
    // Taking the members away would make each of thousands of records slow and large.
    data.tavikBaseMaterial = undefined
    data.tavikDisplayMaterial = undefined
  }

  return {
    applyDisplayModeMaterial: (object: Object3D) => applyDisplayMaterials([object]),
    applyDisplayMaterials,
    createDisplayMaterialChoice,
    giveBack,
    rebuildDisplayMaterialsInSteps,
    restoreBaseMaterials,
    beginRestoring,
    disposeSessionObjectMaterials,
  } satisfies Module
}

/** What a part of a placed block wears. In the other placements it has the same records, and the same geometry. */
interface PartLook {
  readonly inherited: InheritedFacts
  readonly geometry: BufferGeometry
  readonly loaded: MaterialSlot | undefined
  readonly ownColor: string | undefined
  readonly mode: DisplayMode
  readonly shown: DisplayMaterial
}

function hasMaterial(object: Object3D): object is Mesh {
  return Boolean((object as Mesh).material) && !('isSprite' in object)
}

function areAlike(one: MaterialFacts, other: MaterialFacts): boolean {
  for (const key in one)
    if (one[key as keyof MaterialFacts] !== other[key as keyof MaterialFacts]) return false
  return true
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
  // Made unlit by the viewer itself.
  if (source instanceof MeshBasicMaterial) return markOwnedMaterial(cloneMaterialKeepingPrograms(source))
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
  material.emissiveIntensity = 0.48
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
