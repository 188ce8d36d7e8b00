import type { Material, Mesh, Plane } from 'three'
import {
  mapMaterialSlots,
  markOwnedMaterial,
  materialsOf,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import {
  type DisplayMaterial,
  dataOf,
  isOverlay,
  isPlainMesh,
  type MaterialSlot,
} from '../base/model/object_data.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { cloneMaterialKeepingPrograms } from '../base/view/shader_patches.ts'
import type { App } from './app.ts'
import { entryOf } from './core/entry_of.ts'
import type { createDisplayModeMaterials } from './display_mode_materials.ts'
import type { createHighlight, Highlight } from './highlight.ts'
import type { ViewModes } from './view_modes.ts'

/** What meshes wear in another display mode. */
interface ViewMaterial {
  readonly material: MaterialSlot
  readonly clipping: Plane[] | null
}

/**
 * By display mode, then by the display material of the single view, then by what is worn there just now: that says whether
 * a mesh is selected, locked or ghosted. A façade of 20,000 panels has as many view materials as it has colours.
 */
type ViewMaterials = Map<DisplayMode, Map<DisplayMaterial | Mesh, WeakMap<MaterialSlot, ViewMaterial>>>

const transparentOpacity = 0.3

/**
 * Each of the four views has its own display mode, but the model exists once. For the time of one draw its meshes change
 * into the materials of that mode; those are kept, so that a frame costs a look-up for each mesh and no new material.
 */
export function createQuadMaterials(
  { session, opened }: App,
  { createDisplayMaterialChoice, giveBack }: ReturnType<typeof createDisplayModeMaterials>,
  { createHighlightChoice }: ReturnType<typeof createHighlight>,
  { modeOf }: ViewModes,
) {
  const state = session.display
  /** By the display mode of the view: rendered objects look different in a shaded one. */
  let viewMaterials = new Map<DisplayMode, ViewMaterials>()
  /** For selected, locked and cut meshes: the surface's material → what is done to it → the clone. */
  let clones = new WeakMap<Material, Map<string, Material>>()
  let displayMaterialOf = createDisplayMaterialChoice()
  /** Nobody wears them in the single view. */
  let displayMaterials = new Set<DisplayMaterial>()

  /** Runs a draw with every mesh in the materials of a display mode. */
  function drawInMode(viewMode: DisplayMode, viewportId: string, draw: () => void) {
    const known: ViewMaterials = entryOf(viewMaterials, viewMode, () => new Map())
    const highlightOf = createHighlightChoice()
    const meshes = quadMeshes()
    const worn = meshes.map(({ material }) => material)
    try {
      for (const mesh of meshes) {
        mesh.material = viewMaterialOf(mesh, modeOf(mesh, viewMode, viewportId), known, highlightOf)
      }
      draw()
    } finally {
      for (const [index, mesh] of meshes.entries()) mesh.material = worn[index]!
    }
  }

  function quadMeshes(): readonly Mesh[] {
    const model = session.opened.currentModel
    if (!model) return []
    if (state.modelMeshListCache?.model !== model) {
      const meshes = session.opened.renderableObjects.filter(
        (object): object is Mesh =>
          isPlainMesh(object) &&
          materialsOf(object.material).length > 0 &&
          !isOverlay(object) &&
          !opened.isAnnotationObject(object),
      )
      state.modelMeshListCache = { model, meshes }
    }
    return state.modelMeshListCache.meshes
  }

  function viewMaterialOf(
    mesh: Mesh,
    mode: DisplayMode,
    known: ViewMaterials,
    highlightOf: (mesh: Mesh) => Highlight | null,
  ): MaterialSlot {
    const { material: worn } = mesh
    const ofMode = entryOf(known, mode, () => new Map())
    const alike = entryOf(ofMode, dataOf(mesh).tavikDisplayMaterial ?? mesh, () => new WeakMap())
    const clipping = firstOf(worn)?.clippingPlanes ?? null
    let viewMaterial = alike.get(worn)
    if (viewMaterial?.clipping !== clipping) {
      viewMaterial = { material: makeViewMaterial(mesh, mode, clipping !== null, highlightOf), clipping }
      alike.set(worn, viewMaterial)
    }
    return viewMaterial.material
  }

  function makeViewMaterial(
    mesh: Mesh,
    mode: DisplayMode,
    isCut: boolean,
    highlightOf: (mesh: Mesh) => Highlight | null,
  ): MaterialSlot {
    const surface = surfaceOf(mesh, mode)
    const highlight = mode === 'wireframe' ? null : highlightOf(mesh)
    if (!highlight && !isCut && mode !== 'transparent') return surface
    return mapMaterialSlots(surface, (own) => stateClone(own, mode, highlight, firstOf(mesh.material)!))
  }

  function surfaceOf(mesh: Mesh, mode: DisplayMode): MaterialSlot {
    const displayMaterial = displayMaterialOf(mesh, mode)
    displayMaterials.add(displayMaterial)
    return displayMaterial.material
  }

  /** The surface in the mesh's state, and cut like the mesh. */
  function stateClone(
    surface: SurfaceMaterial,
    mode: DisplayMode,
    highlight: Highlight | null,
    cut: Material,
  ): Material {
    const siblings = entryOf(clones, surface, () => new Map())
    const clone = entryOf(siblings, `${mode} ${highlight?.key} ${cut.clippingPlanes !== null}`, () => {
      const made = markOwnedMaterial(cloneMaterialKeepingPrograms(surface))
      if (mode === 'transparent') makeTransparent(made)
      highlight?.change(made)
      state.quadOwnedMaterials.add(made)
      return made
    })
    const { clippingPlanes, clipIntersection, clipShadows } = cut
    Object.assign(clone, { clippingPlanes, clipIntersection, clipShadows })
    return clone
  }

  function clearQuadMaterials() {
    for (const material of state.quadOwnedMaterials) material.dispose()
    state.quadOwnedMaterials.clear()
    const released = displayMaterials
    displayMaterials = new Set()
    displayMaterialOf = createDisplayMaterialChoice()
    viewMaterials = new Map()
    clones = new WeakMap()
    released.forEach(giveBack)
  }

  return { drawInMode, clearQuadMaterials }
}

const firstOf = (slot: MaterialSlot) => (Array.isArray(slot) ? slot.find(Boolean) : slot)

export type QuadMaterials = ReturnType<typeof createQuadMaterials>

function makeTransparent(material: Material) {
  material.transparent = true
  material.opacity = Math.min(material.opacity, transparentOpacity)
  material.depthWrite = false
  material.forceSinglePass = true
}
