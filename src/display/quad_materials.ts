import type { Material, Mesh, Plane } from 'three'
import {
  mapMaterialSlots,
  markOwnedMaterial,
  materialsOf,
  type SurfaceMaterial,
} from '../base/model/material_slots.ts'
import { type Dress, dataOf, isOverlay, isPlainMesh, type MaterialSlot } from '../base/model/object_data.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { cloneMaterialKeepingPrograms } from '../base/view/shader_patches.ts'
import type { App } from './app.ts'
import { entryOf } from './core/entry_of.ts'
import type { createDisplayModeMaterials } from './display_mode_materials.ts'
import type { createHighlight, StateLook } from './highlight.ts'
import type { ViewModes } from './view_modes.ts'

/** What meshes wear in another display mode. */
interface Costume {
  readonly material: MaterialSlot
  readonly clipping: Plane[] | null
}

/**
 * By display mode, then by the dress in the single view, then by what is worn there just now: that says whether a mesh is selected,
 * locked or ghosted. A façade of 20,000 panels has as many costumes as it has colours.
 */
type Costumes = Map<DisplayMode, Map<Dress | Mesh, WeakMap<MaterialSlot, Costume>>>

const transparentOpacity = 0.3

/**
 * Each of the four views has its own display mode, but the model exists once. For the time of one draw its meshes change
 * into the materials of that mode; those are kept, so that a frame costs a look-up for each mesh and no new material.
 */
export function createQuadMaterials(
  { session, loading }: App,
  { createWardrobe, giveBack }: ReturnType<typeof createDisplayModeMaterials>,
  { createStateLooks }: ReturnType<typeof createHighlight>,
  { modeOf }: ViewModes,
) {
  const state = session.display
  /** By the display mode of the view: rendered objects look different in a shaded one. */
  let costumes = new Map<DisplayMode, Costumes>()
  /** For selected, locked and cut meshes: the surface's material → what is done to it → the clone. */
  let clones = new WeakMap<Material, Map<string, Material>>()
  let dressOf = createWardrobe()
  /** Nobody wears them in the single view. */
  let dresses = new Set<Dress>()

  /** Runs a draw with every mesh in the materials of a display mode. */
  function drawInMode(viewMode: DisplayMode, viewportId: string, draw: () => void) {
    const known: Costumes = entryOf(costumes, viewMode, () => new Map())
    const lookOf = createStateLooks()
    const meshes = quadMeshes()
    const worn = meshes.map(({ material }) => material)
    try {
      for (const mesh of meshes) {
        mesh.material = costumeOf(mesh, modeOf(mesh, viewMode, viewportId), known, lookOf)
      }
      draw()
    } finally {
      for (const [index, mesh] of meshes.entries()) mesh.material = worn[index]!
    }
  }

  function quadMeshes(): readonly Mesh[] {
    const model = session.loading.currentModel
    if (!model) return []
    if (state.modelMeshListCache?.model !== model) {
      const meshes = session.loading.renderableObjects.filter(
        (object): object is Mesh =>
          isPlainMesh(object) &&
          materialsOf(object.material).length > 0 &&
          !isOverlay(object) &&
          !loading.isAnnotationObject(object),
      )
      state.modelMeshListCache = { model, meshes }
    }
    return state.modelMeshListCache.meshes
  }

  function costumeOf(
    mesh: Mesh,
    mode: DisplayMode,
    known: Costumes,
    lookOf: (mesh: Mesh) => StateLook | null,
  ): MaterialSlot {
    const { material: worn } = mesh
    const ofMode = entryOf(known, mode, () => new Map())
    const alike = entryOf(ofMode, dataOf(mesh).tavikDress ?? mesh, () => new WeakMap())
    const clipping = firstOf(worn)?.clippingPlanes ?? null
    let costume = alike.get(worn)
    if (costume?.clipping !== clipping) {
      costume = { material: makeCostume(mesh, mode, clipping !== null, lookOf), clipping }
      alike.set(worn, costume)
    }
    return costume.material
  }

  function makeCostume(
    mesh: Mesh,
    mode: DisplayMode,
    isCut: boolean,
    lookOf: (mesh: Mesh) => StateLook | null,
  ): MaterialSlot {
    const surface = surfaceOf(mesh, mode)
    const look = mode === 'wireframe' ? null : lookOf(mesh)
    if (!look && !isCut && mode !== 'transparent') return surface
    return mapMaterialSlots(surface, (own) => stateClone(own, mode, look, firstOf(mesh.material)!))
  }

  function surfaceOf(mesh: Mesh, mode: DisplayMode): MaterialSlot {
    const dress = dressOf(mesh, mode)
    dresses.add(dress)
    return dress.material
  }

  /** The surface in the mesh's state, and cut like the mesh. */
  function stateClone(
    surface: SurfaceMaterial,
    mode: DisplayMode,
    look: StateLook | null,
    cut: Material,
  ): Material {
    const siblings = entryOf(clones, surface, () => new Map())
    const clone = entryOf(siblings, `${mode} ${look?.key} ${cut.clippingPlanes !== null}`, () => {
      const made = markOwnedMaterial(cloneMaterialKeepingPrograms(surface))
      if (mode === 'transparent') makeTransparent(made)
      look?.dress(made)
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
    const released = dresses
    dresses = new Set()
    dressOf = createWardrobe()
    costumes = new Map()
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
