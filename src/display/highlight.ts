import { Color, type Material, type Mesh, type Object3D } from 'three'
import { finish, forEachInSteps } from '../base/interaction/steps.ts'
import {
  hasColorTexture,
  isPicture,
  mapMaterialSlots,
  materialsOf,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import { dataOf, type MaterialSlot, materialDataOf } from '../base/model/object_data.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import { blackOrWhiteOn, lineColorOn, standOut } from '../base/view/contrast.ts'
import { defaultDisplaySettings } from '../base/view/settings_record.ts'
import {
  cloneMaterialKeepingPrograms,
  hasBackFaceColor,
  installBackFaceColor,
  installTextPlate,
} from '../base/view/shader_patches.ts'
import type { App, Module } from './app.ts'
import { isPlainTextLabel, labelDepthPolicy } from './core/annotation_policy.ts'
import { entryOf } from './core/entry_of.ts'
import { selectionHighlightRole } from './core/highlight_roles.ts'

/** How far a selected object's own colour moves toward the selection colour; mixed in linear light. */
const selectionTint = 0.62
/** How far the colour of selected labels lies from the selection colour toward white. */
const labelLightening = 0.38
/**
 * The same for locked dots, which wear the lock's colour over their own: under a darker one neither dark letters nor light ones
 * could be read.
 */
const lockedDotLightening = 0.7
const ghostOpacity = 0.14

const white = new Color('#ffffff')

const lettersOn = (plate: Color) => (blackOrWhiteOn(plate).equals(white) ? 'white' : 'black')

/** Draws selection, locks and ghosting on top of the base materials. */
export function createHighlight({ session, opened, display }: App) {
  const state = session.display

  /**
   * Clones of this pass: source, then state. Ghosting a façade of 20,000 panels then needs as many clones as the façade
   * has colours.
   */
  let clones = new Map<Material, Map<string, Material>>()

  function stateMaterial(
    slot: MaterialSlot,
    key: string,
    change: (material: SurfaceMaterial) => void,
  ): MaterialSlot {
    return mapMaterialSlots(slot, (source) => {
      const siblings = entryOf(clones, source, () => new Map())
      return entryOf(siblings, key, () => {
        const clone = cloneMaterialKeepingPrograms(source as Material)
        materialDataOf(clone).tavikOwnedMaterial = true
        change(clone)
        state.ownedDisplayMaterials.push(clone)
        return clone
      })
    })
  }

  function applyHighlightMaterials({ letGo }: { letGo?: readonly Object3D[] } = {}) {
    const { restore, end } = display.beginRestoring()
    finish(drawStatesInSteps({ letGo, before: restore }))
    end()
    display.refreshEdgeOverlays({ scheduleSectionRebuild: false, restyle: !letGo })
    if (state.sectionPlaneState.enabled) display.applySectionClipping()
    display.modelChanged()
  }

  function* drawStatesInSteps({
    letGo,
    before = () => {},
  }: {
    letGo?: readonly Object3D[] | undefined
    /** Is done with each object first. */
    before?: (object: Object3D) => void
  } = {}): Generator<void, void> {
    clones = new Map()
    const colors = highlightColors()
    const highlightOf = createHighlightChoice(colors)
    const { selectedMembers } = session.opened

    const highlight = (object: Object3D, isSelected: boolean) => {
      before(object)
      if (!dataOf(object).tavikBaseMaterial) return
      const look = highlightOf(object as Mesh, isSelected)
      if (look) show(object as Mesh, look)
    }
    if (letGo) {
      for (const object of selectedMembers) highlight(object, true)
      for (const object of letGo) highlight(object, false)
    } else {
      yield* forEachInSteps(state.objectsOfPass ?? session.opened.renderableObjects, (object) => {
        const isSelected = selectedMembers.has(object)
        if (opened.isAnnotationObject(object)) {
          before(object)
          highlightAnnotation(object as Mesh, isSelected, colors)
        } else highlight(object, isSelected)
      })
    }
    clones = new Map()
  }

  function highlightColors(): HighlightColors {
    const { selectedObjectColor, lockedObjectColor, backgroundColor, backFaceColor } =
      session.shell.displaySettings
    const selected = new Color(selectedObjectColor || defaultDisplaySettings.selectedObjectColor)
    const lockedColor = lockedObjectColor || defaultDisplaySettings.lockedObjectColor
    const locked = new Color(lockedColor)
    const ground = new Color(backgroundColor)
    return {
      selected,
      selectedBack: new Color(backFaceColor).lerp(selected, selectionTint),
      locked,
      lockedLine: new Color(lineColorOn(backgroundColor, lockedColor)),
      lockedDot: locked.clone().lerp(white, lockedDotLightening),
      label: selected.clone().lerp(white, labelLightening),
      plate: standOut(selected, ground),
      ground,
    }
  }

  function recolor(object: Mesh, key: string, color: Color) {
    object.material = stateMaterial(dataOf(object).tavikBaseMaterial!, key, (material) => {
      material.color?.copy(color)
    })
  }

  function show(object: Mesh, { key, change, renderOrder }: Highlight) {
    object.material = stateMaterial(dataOf(object).tavikBaseMaterial!, key, change)
    if (renderOrder !== null) object.renderOrder = renderOrder
  }

  /**
   * Answers what ghosting, locking and selecting do together to an object's material; null when it is in none of these states.
   * Objects in the same state share the answer. It holds while no setting changes.
   */
  function createHighlightChoice(
    colors = highlightColors(),
  ): (object: Mesh, selected?: boolean) => Highlight | null {
    const { selectedMembers } = session.opened
    const isGhosting = session.opened.isolationMode === 'ghost'
    const known: Highlight[] = []
    const textures = new Map<MaterialSlot, Textures>()
    return (object, selected = selectedMembers.has(object)) => {
      const locked = opened.isEffectivelyLocked(object)
      const ghosted = !selected && isGhosting
      if (!selected && !locked && !ghosted) return null
      const base = dataOf(object).tavikBaseMaterial!
      const worn = entryOf(textures, base, () => texturesOf(base))
      const textured = worn.hasPicture || (worn.hasVertexColors && object.geometry.hasAttribute('color'))
      const { isMesh, isPoints } = kindFlags(object)
      const kind = isMesh ? 2 : isPoints ? 1 : 0
      const state = 16 * kind + 8 * +ghosted + 4 * +locked + 2 * +selected + +textured
      known[state] ??= makeHighlight(object, { selected, locked, ghosted, textured }, colors)
      return known[state]
    }
  }

  function makeHighlight(
    object: Mesh,
    { selected, locked, ghosted, textured }: Record<'selected' | 'locked' | 'ghosted' | 'textured', boolean>,
    colors: HighlightColors,
  ): Highlight {
    const { isMesh, isPoints } = kindFlags(object)
    const role = selectionHighlightRole(object, { annotation: false, locked, textured })
    const kind = isMesh ? 'mesh' : isPoints ? 'points' : 'line'
    return {
      key: `${kind} ${ghosted} ${locked} ${selected} ${textured} ${colors.selected.getHex()} ${colors.locked.getHex()}`,
      renderOrder: selected ? role.renderOrder : null,
      change(material) {
        if (ghosted) ghost(material)
        if (locked) {
          // A plan below a drawing is locked to be out of the way, not to be dark.
          if (!isPicture(material)) material.color?.copy(isMesh ? colors.locked : colors.lockedLine)
          material.emissive?.set(0)
          if (isMesh) material.vertexColors = false
        }
        if (selected) {
          const glow = glowOf(material)
          if (role.tint) material.color?.lerp(colors.selected, selectionTint)
          // Light falls on surfaces, and their edges stand out for them.
          if (!isMesh && !locked) material.color?.copy(standOut(material.color, colors.ground))
          if (material.emissive && role.emissiveIntensity > 0) {
            material.emissive.copy(colors.selected)
            // In rendered views it would be dark among others that glow.
            material.emissiveIntensity = Math.max(role.emissiveIntensity, glow)
          }
          if (hasBackFaceColor(material)) installBackFaceColor(material, colors.selectedBack)
          if (isMesh) {
            material.polygonOffset = false
            material.depthTest = role.depthTest
            material.depthWrite = role.depthWrite
            material.forceSinglePass = true
          } else if (!isPoints) {
            material.depthTest = false
            material.depthWrite = false
          }
        }
        if (isMesh && (locked || selected)) {
          material.transparent = false
          material.opacity = 1
        }
      },
    }
  }

  function highlightAnnotation(object: Mesh, isSelected: boolean, colors: HighlightColors) {
    const data = dataOf(object)
    if (!data.tavikBaseMaterial) return
    const locked = opened.isEffectivelyLocked(object)
    if (locked) recolor(object, ...lockedLook(object, colors))
    if (!isSelected) return
    const { isSprite, isMesh } = kindFlags(object)
    const role = selectionHighlightRole(object, { annotation: true, locked, textured: false })
    if (isSprite) {
      // Their size and their place over the others are those that the display of texts gives them.
      const isDot = data.objectType === 'TextDot'
      const owner = opened.annotationOwnerOf(object)
      const depth = labelDepthPolicy(opened.objectTypeOf(object))
      if (!isPlainTextLabel(object, owner) && !isDot && !data.tavikPlanarLabelProxy)
        object.scale.multiplyScalar(role.scale)
      drawLabelOver(object, object, `label ${depth.depthTest}`, locked, depth, colors)
    } else if (isMesh) {
      const label = data.tavikLabelSource as Object3D | undefined
      const depth = { depthTest: true, depthWrite: false }
      drawLabelOver(object, label, 'plane label', locked, depth, colors)
    } else {
      drawOver(object, `annotation ${locked}`, {
        color: locked ? colors.lockedLine : colors.plate,
        hasPlate: false,
        depthTest: true,
        depthWrite: role.depthWrite,
      })
    }
    object.renderOrder = role.renderOrder
  }

  /** Letters that stand on nothing get a plate in the colour. */
  function drawLabelOver(
    object: Mesh,
    label: Object3D | undefined,
    key: string,
    locked: boolean,
    depth: { depthTest: boolean; depthWrite: boolean },
    colors: HighlightColors,
  ) {
    const recipe = label && dataOf(label).tavikLabelRecipe
    const hasPlate = recipe !== undefined && !recipe.options.background
    const lockedColor = hasPlate ? colors.locked : colors.lockedDot
    const color = locked ? lockedColor : hasPlate ? colors.plate : colors.label
    drawOver(object, `${key} ${locked} ${hasPlate}`, { color, hasPlate, ...depth })
  }

  function drawOver(
    object: Mesh,
    key: string,
    highlight: { color: Color; hasPlate: boolean; depthTest: boolean; depthWrite: boolean },
  ) {
    object.material = stateMaterial(dataOf(object).tavikBaseMaterial!, key, (material) => {
      material.color?.copy(highlight.color)
      if (highlight.hasPlate && material.map) installTextPlate(material, lettersOn(highlight.color))
      material.depthTest = highlight.depthTest
      material.depthWrite = highlight.depthWrite
      material.transparent = true
      material.opacity = 1
    })
  }

  return { applyHighlightMaterials, drawStatesInSteps, createHighlightChoice } satisfies Module
}

export interface Highlight {
  /** Equal keys: the same change to the same material. */
  readonly key: string
  change(material: SurfaceMaterial): void
  /** Null: the object keeps its own. */
  readonly renderOrder: number | null
}

interface HighlightColors {
  readonly selected: Color
  /** Of selected surfaces that are seen from behind. */
  readonly selectedBack: Color
  readonly locked: Color
  /** Of locked lines and letters. */
  readonly lockedLine: Color
  /** Of locked labels that bring their own ground. */
  readonly lockedDot: Color
  /** Of labels that bring their own ground. */
  readonly label: Color
  /** Behind texts that are nothing but letters, and of selected lines. */
  readonly plate: Color
  /** What lies behind the model. */
  readonly ground: Color
}

function lockedLook(
  label: Object3D,
  { lockedLine, lockedDot }: HighlightColors,
): [key: string, color: Color] {
  return dataOf(label).tavikLabelRecipe?.options.background
    ? ['locked dot', lockedDot]
    : ['locked', lockedLine]
}

interface Textures {
  readonly hasPicture: boolean
  /** On geometries that have them. */
  readonly hasVertexColors: boolean
}

function texturesOf(slot: MaterialSlot): Textures {
  const materials = materialsOf(slot)
  return {
    hasPicture: materials.some(hasColorTexture),
    hasVertexColors: materials.some((material) => material.vertexColors),
  }
}

function glowOf({ emissive, emissiveIntensity = 0 }: SurfaceMaterial): number {
  return emissive ? Math.max(...emissive.toArray()) * emissiveIntensity : 0
}

function ghost(material: Material) {
  material.transparent = true
  material.opacity = ghostOpacity
  material.depthWrite = true
  material.forceSinglePass = true
}
