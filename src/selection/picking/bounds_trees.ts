import { type BufferGeometry, Line, Mesh, type Object3D, Points } from 'three'
import { acceleratedRaycast } from 'three-mesh-bvh'
import { requestIdleSlot } from '../../base/interaction/idle_work.ts'
import { isPlainMesh } from '../../base/model/object_data.ts'
import type { Module } from '../app.ts'
import { buildBoundsTree, countTriangles, isWorthTree } from '../core/bounds_tree.ts'
import { raycastLine, raycastPoints } from '../core/thin_raycast.ts'

const defaultMaximumTriangles = 4_000_000

/** On a page that is never idle the next tree is built after this time. */
const idleTimeoutMs = 600

/**
 * Trees over the triangles of large meshes make picks fast. They are built after the model is shown, one per free moment
 * and the largest mesh first; until a mesh has its tree, the plain test gives the same answer.
 */
export function createBoundsTrees() {
  let stopBoundsTreeBuild = () => {}

  function scheduleBoundsTreeBuild(
    root: Object3D,
    { maximumTriangles = defaultMaximumTriangles }: { maximumTriangles?: number } = {},
  ) {
    stopBoundsTreeBuild()
    installRaycasts()
    const waiting = collectBoundsTreeCandidates(root, maximumTriangles)
    let cancelSlot = () => {}
    const buildNext = () => {
      const geometry = waiting.shift()
      if (!geometry) return
      buildBoundsTree(geometry)
      if (waiting.length > 0) cancelSlot = requestIdleSlot(buildNext, idleTimeoutMs)
    }
    cancelSlot = requestIdleSlot(buildNext, idleTimeoutMs)
    stopBoundsTreeBuild = () => {
      waiting.length = 0
      cancelSlot()
    }
  }

  function disposeBoundsTrees(root: Object3D) {
    stopBoundsTreeBuild()
    root.traverse((node) => {
      const geometry: BufferGeometry | undefined = (node as Mesh).geometry
      if (geometry?.boundsTree) geometry.boundsTree = undefined
    })
  }

  return { scheduleBoundsTreeBuild, disposeBoundsTrees } satisfies Module
}

function installRaycasts() {
  Mesh.prototype.raycast = acceleratedRaycast
  Line.prototype.raycast = raycastLine
  Points.prototype.raycast = raycastPoints
}

/** Largest first, each geometry once, until the triangles reach the budget; the one that crosses it is still taken. */
export function collectBoundsTreeCandidates(root: Object3D, maximumTriangles: number): BufferGeometry[] {
  const triangles = new Map<BufferGeometry, number>()
  root.traverse((node) => {
    if (!isPlainMesh(node) || triangles.has(node.geometry)) return
    const { geometry } = node
    if (geometry.attributes.position && isWorthTree(geometry))
      triangles.set(geometry, countTriangles(geometry))
  })
  const largestFirst = [...triangles].sort(([, a], [, b]) => b - a)
  const taken: BufferGeometry[] = []
  let total = 0
  for (const [geometry, count] of largestFirst) {
    if (total >= maximumTriangles) break
    taken.push(geometry)
    total += count
  }
  return taken
}
