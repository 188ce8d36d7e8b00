/*
 * Keeps the session's marks for deleted objects and layers in two sets of the shared state.
 * Marking touches only the given entries; what lies below them counts as removed because the test
 * walks up the parents.
 */
import type { Object3D } from 'three'
import { dataOf } from '../base/model/object_data.ts'
import type { App, Module } from './app.ts'

/**
 * Deleting never takes an object out of the scene: it is marked here, and everybody who draws, picks, searches or
 * measures asks `isSessionRemoved`.
 */
export function createSessionRemoved({ session }: App) {
  const state = session.opened

  function isSessionRemoved(object: Object3D): boolean {
    const { deletedObjects, deletedLayerIndices } = state
    // Without marks the answer needs no walk.
    if (deletedObjects.size === 0 && deletedLayerIndices.size === 0) return false
    const modelRoot = session.opened.currentModel
    for (let node: Object3D | null = object; node && node !== modelRoot; node = node.parent) {
      if (deletedObjects.has(node)) return true
      // The layer of every ancestor counts, not just the nearest; a node without one asks for -1.
      if (deletedLayerIndices.has(dataOf(node).attributes?.layerIndex ?? -1)) return true
    }
    return false
  }

  function markSessionRemoved(objects: Iterable<Object3D>, layerIndices: Iterable<number> = []) {
    for (const object of objects) state.deletedObjects.add(object)
    for (const index of layerIndices) state.deletedLayerIndices.add(index)
  }

  // A member marked by itself stays removed when only its block is unmarked.
  function unmarkSessionRemoved(objects: Iterable<Object3D>, layerIndices: Iterable<number> = []) {
    for (const object of objects) state.deletedObjects.delete(object)
    for (const index of layerIndices) state.deletedLayerIndices.delete(index)
  }

  return { isSessionRemoved, markSessionRemoved, unmarkSessionRemoved } satisfies Module
}
