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
import type { createDisplayModeMaterials } from './display_mode_materials.ts'
import type { createHighlight, StateLook } from './highlight.ts'
import type { ViewModes } from './view_modes.ts'

/** What a mesh wears in another display mode, and what that was derived from. */
interface Costume {
  /** The mesh's material outside of any temporary state, and the one that it wore. */
  readonly base: MaterialSlot | undefined
  readonly worn: MaterialSlot
  readonly clipping: Plane[] | null
  /** The surface in that mode, before selection and section. */
  readonly surface: MaterialSlot
  readonly material: MaterialSlot
}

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
  /** By display mode and view of the file. */
  let costumes = new Map<string, WeakMap<Mesh, Costume>>()
  /** For selected, locked and cut meshes: the surface's material → what is done to it → the clone. */
  let clones = new WeakMap<Material, Map<string, Material>>()
  let dressOf = createWardrobe()
  /** Nobody wears them in the single view. */
  let dresses = new Set<Dress>()

  /** Runs a draw with every mesh in the materials of a display mode. */
  function drawInMode(viewMode: DisplayMode, viewportId: string, draw: () => void) {
    const known = knownCostumes(`${viewMode} ${viewportId}`)
    const lookOf = createStateLooks()
    const former: [Mesh, MaterialSlot][] = []
    try {
      for (const mesh of quadMeshes()) {
        former.push([mesh, mesh.material])
        mesh.material = costumeOf(mesh, modeOf(mesh, viewMode, viewportId), known, lookOf).material
      }
      draw()
    } finally {
      for (const [mesh, material] of former) mesh.material = material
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

  function knownCostumes(view: string): WeakMap<Mesh, Costume> {
    let known = costumes.get(view)
    if (!known) {
      known = new WeakMap()
      costumes.set(view, known)
    }
    return known
  }

  function costumeOf(
    mesh: Mesh,
    mode: DisplayMode,
    known: WeakMap<Mesh, Costume>,
    lookOf: (mesh: Mesh) => StateLook | null,
  ): Costume {
    const former = known.get(mesh)
    const base = dataOf(mesh).tavikBaseMaterial
    const worn = mesh.material
    const clipping = materialsOf(worn)[0]?.clippingPlanes ?? null
    if (former && former.worn === worn && former.base === base && former.clipping === clipping) return former

    const surface = former && former.base === base ? former.surface : surfaceOf(mesh, mode)
    const look = mode === 'wireframe' ? null : lookOf(mesh)
    const isPlain = !look && !clipping && mode !== 'transparent'
    const material = isPlain
      ? surface
      : mapMaterialSlots(surface, (own) => stateClone(own, mode, look, materialsOf(worn)[0]!))
    const costume = { base, worn, clipping, surface, material }
    known.set(mesh, costume)
    return costume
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
    let siblings = clones.get(surface)
    if (!siblings) {
      siblings = new Map()
      clones.set(surface, siblings)
    }
    const key = `${mode} ${look?.key} ${cut.clippingPlanes !== null}`
    let clone = siblings.get(key)
    if (!clone) {
      clone = markOwnedMaterial(cloneMaterialKeepingPrograms(surface))
      if (mode === 'transparent') makeTransparent(clone)
      look?.dress(clone)
      siblings.set(key, clone)
      state.quadOwnedMaterials.add(clone)
    }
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

export type QuadMaterials = ReturnType<typeof createQuadMaterials>

function makeTransparent(material: Material) {
  material.transparent = true
  material.opacity = Math.min(material.opacity, transparentOpacity)
  material.depthWrite = false
  material.forceSinglePass = true
}
