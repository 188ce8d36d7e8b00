import { Box3, type Material, type Mesh, type Object3D, Vector3 } from 'three'
import { segmentPartInside } from '../../base/geometry/segment_part.ts'
import { placedId } from '../../base/model/id_in_model.ts'
import { mapMaterialSlots, materialsOf } from '../../base/model/material_slots.ts'
import { dataOf, isTextLabel } from '../../base/model/object_data.ts'
import { cloneMaterialKeepingPrograms } from '../../base/view/shader_patches.ts'
import type { App, Module } from '../app.ts'
import { entryOf } from '../core/entry_of.ts'
import { isBehind, keptBox, liesFlatIn, liesIn, samePlaceIn } from '../core/section/kept_box.ts'
import { sectionClipPlanes } from '../core/section/section_geometry.ts'
import type { DisplayServices } from '../services.ts'
import type { SectionCaps } from './section_caps.ts'
import type { SectionScene } from './section_scene.ts'

/** What a section limited to selected objects remembers of each. Pieces of one that came apart later are cut as it was. */
export const sectionKeyOf = (object: Object3D) => placedId(object) || object.uuid

/**
 * Cuts the model. The materials of what is cut hold the section's planes; since all of them hold the same list, a plane that
 * moves moves everywhere at once. The merged copies that are drawn for large models wear the same materials.
 */
export function createSectionClipping(
  { session, display, opened }: App,
  { rebuildSectionCaps, hideSectionCaps, scheduleSectionCapRebuild }: SectionCaps,
  { updateSectionPlaneMarker }: SectionScene,
) {
  const state = session.display
  const clones = new Map<Material, Material>()
  const uncutClones = new Map<Material, Material>()
  const textPlace = new Vector3()
  /** Flat things in the plane of the cut are on neither of its sides. */
  let flatInCut = new Set<Object3D>()
  /** As it was when the planes were placed. */
  let samePlace = 0
  let refreshFrame = 0

  function applySectionClipping() {
    restoreSectionMaterials()
    updateSectionRuntimePlanes()
    if (state.sectionPlaneState.enabled && session.opened.currentModel) cutModel()
    rebuildSectionCaps()
  }

  function cutModel() {
    const isInScope = scopeTest()
    flatInCut = flatIn(session.opened.renderableObjects)
    /** What objects outside the scope wear must not be cut. */
    const spared = new Set<Material>()
    for (const object of session.opened.renderableObjects) {
      const materials = materialsOf((object as Mesh).material)
      if (materials.length === 0 || opened.isSessionRemoved(object)) continue
      if (!isInScope(object)) for (const material of materials) spared.add(material)
      // They are few: thousands of panels that wear the same would have to be merged anew.
      else if (flatInCut.has(object)) wearClones(object as Mesh, uncutClones)
      else state.sectionCutObjects.add(object)
    }
    for (const object of state.sectionCutObjects) {
      if (!isTextLabel(object)) cutObject(object as Mesh, spared)
    }
  }

  function cutObject(object: Mesh, spared: ReadonlySet<Material>) {
    if (materialsOf(object.material).some((material) => spared.has(material)))
      wearClones(object, clones, (material) => spared.has(material))
    for (const material of materialsOf(object.material)) cutMaterial(material)
  }

  function wearClones(
    object: Mesh,
    known: Map<Material, Material>,
    isReplaced: (material: Material) => boolean = () => true,
  ) {
    const previous = object.material
    const replacement = mapMaterialSlots(previous, (material) =>
      isReplaced(material)
        ? entryOf(known, material, () => cloneMaterialKeepingPrograms(material))
        : material,
    )
    state.sectionOriginalMaterials.set(object, { previous, replacement })
    object.material = replacement
  }

  function cutMaterial(material: Material) {
    if (state.sectionMaterialStates.has(material)) return
    const { clippingPlanes, clipIntersection, clipShadows } = material
    state.sectionMaterialStates.set(material, { clippingPlanes, clipIntersection, clipShadows })
    material.clippingPlanes = state.sectionClippingPlanes
    material.clipIntersection = false
    material.clipShadows = true
  }

  function restoreSectionMaterials() {
    display.modelChanged()
    // Text dots that come back or go leave the others other places.
    display.scheduleAnnotationLodUpdate()
    hideSectionCaps()
    for (const [object, { previous, replacement }] of state.sectionOriginalMaterials) {
      // Whoever has given the object another material since then knows better.
      if ((object as Mesh).material === replacement) (object as Mesh).material = previous
    }
    for (const [material, former] of state.sectionMaterialStates) Object.assign(material, former)
    for (const clone of [...clones.values(), ...uncutClones.values()]) clone.dispose()
    state.sectionOriginalMaterials.clear()
    state.sectionMaterialStates.clear()
    state.sectionCutObjects.clear()
    flatInCut.clear()
    clones.clear()
    uncutClones.clear()
  }

  /** Which objects the section is meant for. */
  function scopeTest(): (object: Object3D) => boolean {
    const { scope, layerIndex, selectedKeys } = state.sectionPlaneState
    if (scope === 'all') return () => true
    if (scope === 'layer')
      return (object) => layerIndex !== null && opened.layerIndexOf(object) === layerIndex
    const keys = new Set(selectedKeys)
    // Earlier versions stored the id alone, also of what lies in a block.
    const isSelected = (node: Object3D) =>
      keys.has(sectionKeyOf(node)) || keys.has(dataOf(node).attributes?.id ?? '')
    return (object) => {
      let node: Object3D | null = object
      while (node && node !== session.opened.currentModel && !isSelected(node)) {
        node = node.parent
      }
      return node !== null && node !== session.opened.currentModel
    }
  }

  /** Edits the one list in place, its length included: the materials hold it. */
  function updateSectionRuntimePlanes() {
    const { sectionPlaneHandle: handle, sectionClippingPlanes } = state
    const normal = new Vector3(0, 0, 1).applyQuaternion(handle.quaternion)
    const unit = opened.millimetersPerModelUnit()
    samePlace = samePlaceIn(state.modelBounds, unit)
    const planes = sectionClipPlanes(handle.position, normal, state.sectionPlaneState, unit ?? 1, samePlace)
    sectionClippingPlanes.splice(0, sectionClippingPlanes.length, ...planes)
  }

  function flatIn(objects: Iterable<Object3D>): Set<Object3D> {
    const flat = new Set<Object3D>()
    for (const object of objects) {
      if (isTextLabel(object)) continue
      const box = opened.objectRecordOf(object)?.box
      if (state.sectionClippingPlanes.some((plane) => liesFlatIn(plane, object as Mesh, box, samePlace)))
        flat.add(object)
    }
    return flat
  }

  /**
   * Something flat has come into the plane of the cut, or has left it: the plane moved, or these objects did. Where a finger drags the
   * plane through the model, it won't stay.
   */
  function isOtherFlat(moved: readonly Object3D[] | undefined): boolean {
    const objects = moved
      ? cutAmong(moved)
      : [...(state.gizmoIsDragged ? [] : state.sectionCutObjects), ...flatInCut]
    const flat = flatIn(objects)
    return objects.some((object) => flat.has(object) !== flatInCut.has(object))
  }

  function cutAmong(roots: readonly Object3D[]): Object3D[] {
    const found: Object3D[] = []
    const note = (object: Object3D) => {
      if (state.sectionCutObjects.has(object) || flatInCut.has(object)) found.push(object)
    }
    for (const root of roots) root.traverse(note)
    return found
  }

  /** A moved plane shows in the very next frame; new materials are made once for all changes before it. */
  const scheduleSectionRefresh: DisplayServices['scheduleSectionRefresh'] = ({
    rebuildMaterials = false,
    moved,
  } = {}) => {
    if (!rebuildMaterials && !refreshFrame) {
      updateSectionRuntimePlanes()
      if (isOtherFlat(moved)) applySectionClipping()
      // What is cut away throws no shadow.
      session.shell.renderer.shadowMap.needsUpdate = true
      scheduleSectionCapRebuild()
      updateSectionPlaneMarker()
      display.textsPlaced()
      display.scheduleAnnotationLodUpdate()
      return
    }
    refreshFrame ||= requestAnimationFrame(() => {
      refreshFrame = 0
      applySectionClipping()
      updateSectionPlaneMarker()
    })
  }

  function cancelSectionRefresh() {
    cancelAnimationFrame(refreshFrame)
    refreshFrame = 0
  }

  function isKeptBySection(object: Object3D, point: Vector3): boolean {
    if (!state.sectionCutObjects.has(object)) return true
    // Nobody can read half a text: it is there or not.
    const decisive = isTextLabel(object) ? textPlace.setFromMatrixPosition(object.matrixWorld) : point
    return state.sectionClippingPlanes.every(
      (plane) => plane.distanceToPoint(decisive) >= 0 || liesIn(plane, decisive, samePlace),
    )
  }

  function isLineKeptBySection(object: Object3D, from: Vector3, to: Vector3): boolean {
    if (!state.sectionCutObjects.has(object)) return true
    if (isTextLabel(object)) return isKeptBySection(object, from)
    const limits = state.sectionClippingPlanes.map(
      (plane) => [plane.distanceToPoint(from), plane.distanceToPoint(to)] as const,
    )
    return segmentPartInside(limits) !== null
  }

  function isCutAway(object: Object3D): boolean {
    if (!state.sectionCutObjects.has(object)) return false
    const box = opened.objectRecordOf(object)?.box ?? new Box3()
    if (box.isEmpty()) return !isKeptBySection(object, object.getWorldPosition(new Vector3()))
    return state.sectionClippingPlanes.some((plane) => isBehind(box, plane))
  }

  function boxKeptBySection(object: Object3D, box: Box3): Box3 {
    return state.sectionCutObjects.has(object) ? keptBox(object, box, state.sectionClippingPlanes) : box
  }

  return {
    cancelSectionRefresh,
    applySectionClipping,
    restoreSectionMaterials,
    scheduleSectionRefresh,
    isKeptBySection,
    isLineKeptBySection,
    isHitKeptBySection: (object: Object3D, point: Vector3) => isLineKeptBySection(object, point, point),
    liesOnCut: (object: Object3D) => flatInCut.has(object),
    isCutAway,
    boxKeptBySection,
  } satisfies Module
}

export type SectionClipping = ReturnType<typeof createSectionClipping>
