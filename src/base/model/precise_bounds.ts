import {
  Box3,
  type BufferAttribute,
  type BufferGeometry,
  type InstancedBufferGeometry,
  type InstancedMesh,
  Matrix4,
  type Mesh,
  type Object3D,
  Vector3,
} from 'three'
import { drawnRange } from './drawn_geometry.ts'
import { isOverlay } from './object_data.ts'

// Exact boxes: every vertex that is drawn is taken to the target frame once. A transformed local box would be too
// large as soon as an object is turned.

export interface PreciseBoxOptions {
  /** Objects that answer false are left out with everything below them. */
  isUsableObject?: (object: Object3D) => boolean
  /** Shared between calls, so that nothing counts twice in a union. */
  visited?: Set<Object3D>
  /** Measure in this frame instead of the world's. */
  worldToTarget?: Matrix4 | null
}

/** The box of everything drawn below an object, without edge overlays and label proxies; empty when there is nothing. */
export function computePreciseWorldBox(
  root: Object3D | null | undefined,
  options: PreciseBoxOptions = {},
): Box3 {
  const box = new Box3()
  const { visited = new Set<Object3D>(), worldToTarget = null, isUsableObject } = options
  if (!root || (worldToTarget && !isFiniteMatrix(worldToTarget))) return box

  root.updateWorldMatrix(true, true)
  const scratch = new Vector3()
  const matrix = new Matrix4()
  const waiting = [root]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (visited.has(node)) continue
    visited.add(node)
    if (isOverlay(node) || (isUsableObject && !answersTrue(isUsableObject, node))) continue
    for (const child of node.children) waiting.push(child)

    const geometry = (node as Mesh).geometry
    if (!geometry || !isFiniteMatrix(node.matrixWorld)) continue
    if (worldToTarget) matrix.multiplyMatrices(worldToTarget, node.matrixWorld)
    else matrix.copy(node.matrixWorld)
    if ((node as InstancedMesh).isInstancedMesh)
      expandByInstances(box, node as InstancedMesh, matrix, scratch)
    else expandBoxByUsedVertices(box, node, matrix, scratch)
  }
  return box
}

function expandByInstances(box: Box3, mesh: InstancedMesh, nodeMatrix: Matrix4, scratch: Vector3) {
  const count = Math.min(mesh.instanceMatrix?.count ?? 0, mesh.count)
  const matrix = new Matrix4()
  for (let i = 0; i < count; i++) {
    mesh.getMatrixAt(i, matrix)
    if (!isFiniteMatrix(matrix)) continue
    expandBoxByUsedVertices(box, mesh, matrix.premultiply(nodeMatrix), scratch)
  }
}

/** Grows the box by every vertex that the object draws; the matrix takes the points to the box's frame. */
function expandBoxByUsedVertices(box: Box3, object: Object3D, matrix: Matrix4, scratch: Vector3) {
  const geometry = (object as Mesh).geometry
  const grow = () => {
    scratch.applyMatrix4(matrix)
    if (isFinitePoint(scratch)) box.expandByPoint(scratch)
  }

  const { instanceStart, instanceEnd } = geometry.attributes
  if (instanceStart && instanceEnd) {
    const segments = fatLineSegmentCount(geometry, instanceStart.count, instanceEnd.count)
    for (let i = 0; i < segments; i++) {
      scratch.fromBufferAttribute(instanceStart as BufferAttribute, i)
      grow()
      scratch.fromBufferAttribute(instanceEnd as BufferAttribute, i)
      grow()
    }
    return
  }

  const position = geometry.attributes['position'] as BufferAttribute | undefined
  if (!position || 'isGLBufferAttribute' in position) {
    const stored = geometry.boundingBox
    if (stored && isValidBox(stored)) box.union(stored.clone().applyMatrix4(matrix))
    return
  }

  const readVertex = vertexReader(object, position, scratch)
  forEachDrawnVertex(geometry, position.count, (vertex) => {
    readVertex(vertex)
    grow()
  })
}

/** Each vertex once. */
function forEachDrawnVertex(geometry: BufferGeometry, vertexCount: number, visit: (vertex: number) => void) {
  const { start, end } = drawnRange(geometry)
  const { index } = geometry
  if (!index) {
    for (let vertex = start; vertex < end; vertex++) visit(vertex)
    return
  }
  // A mesh names each vertex about six times; one bit per vertex keeps the repeats out.
  const seen = new Uint32Array(Math.ceil(vertexCount / 32))
  for (let i = start; i < end; i++) {
    const vertex = index.getX(i)
    if (!Number.isInteger(vertex) || vertex < 0 || vertex >= vertexCount) continue
    const word = vertex >>> 5
    const bit = 1 << (vertex & 31)
    if (seen[word]! & bit) continue
    seen[word]! |= bit
    visit(vertex)
  }
}

/** Morphed and skinned vertices count where they are drawn. */
function vertexReader(
  object: Object3D,
  position: BufferAttribute,
  target: Vector3,
): (vertex: number) => void {
  const mesh = object as Mesh
  const moves = mesh.isMesh && (mesh.morphTargetInfluences || 'isSkinnedMesh' in mesh)
  return moves
    ? (vertex) => mesh.getVertexPosition(vertex, target)
    : (vertex) => target.fromBufferAttribute(position, vertex)
}

function fatLineSegmentCount(geometry: BufferGeometry, starts: number, ends: number): number {
  const stored = Math.min(starts, ends)
  const drawn = (geometry as InstancedBufferGeometry).instanceCount
  return Number.isFinite(drawn) ? Math.min(stored, Math.max(0, Math.floor(drawn))) : stored
}

export type WorldBoxResult =
  | { readonly ok: true; readonly reason: null; readonly box: Box3; readonly center: Vector3 }
  | { readonly ok: false; readonly reason: string; readonly box: null; readonly center: null }

export function worldBoxResult(box: Box3 | null | undefined): WorldBoxResult {
  if (!box || !isValidBox(box)) return { ok: false, reason: 'invalid-world-bounds', box: null, center: null }
  return { ok: true, reason: null, box: box.clone(), center: box.getCenter(new Vector3()) }
}

interface MeasuredItem {
  readonly root?: Object3D | null
  readonly roots?: readonly Object3D[] | null
  readonly members?: readonly Object3D[] | null
  readonly annotation?: unknown
}

/** The box around selected things. An annotation counts with the box that its label fills, when there is one. */
export function computeSelectionWorldBounds<Item extends MeasuredItem>(
  items: readonly (Item | null | undefined)[],
  options: {
    isUsableObject?: (object: Object3D) => boolean
    annotationBoundsOf?: (item: Item) => Box3 | null
  } = {},
): WorldBoxResult & { readonly objectCount: number } {
  const box = new Box3()
  const visited = new Set<Object3D>()
  const measured = new Set<Object3D>()
  const { isUsableObject, annotationBoundsOf } = options
  let itemCount = 0
  let objectCount = 0

  for (const item of items) {
    if (!item) continue
    itemCount++
    const labelBox = item.annotation && annotationBoundsOf ? quietly(() => annotationBoundsOf(item)) : null
    if (labelBox && isValidBox(labelBox)) {
      box.union(labelBox)
      objectCount++
      continue
    }
    for (const object of measuredObjects(item)) {
      if (measured.has(object)) continue
      measured.add(object)
      if (isUsableObject && !answersTrue(isUsableObject, object)) continue
      const objectBox = quietly(() => computePreciseWorldBox(object, { isUsableObject, visited }))
      if (!objectBox || !isValidBox(objectBox)) continue
      box.union(objectBox)
      objectCount++
    }
  }

  if (itemCount === 0) return { ok: false, reason: 'empty-selection', box: null, center: null, objectCount }
  const result = worldBoxResult(box)
  return result.ok ? { ...result, objectCount } : { ...result, reason: 'empty-world-bounds', objectCount }
}

function measuredObjects(item: MeasuredItem): readonly Object3D[] {
  if (item.members?.length) return item.members
  if (item.roots?.length) return item.roots
  return item.root ? [item.root] : []
}

export function isValidBox(box: Box3): boolean {
  return !box.isEmpty() && isFinitePoint(box.min) && isFinitePoint(box.max)
}

function isFinitePoint(point: Vector3): boolean {
  return Number.isFinite(point.x) && Number.isFinite(point.y) && Number.isFinite(point.z)
}

export function isFiniteMatrix(matrix: Matrix4): boolean {
  return matrix.elements.every(Number.isFinite)
}

function answersTrue(test: (object: Object3D) => boolean, object: Object3D): boolean {
  return quietly(() => test(object)) === true
}

function quietly<Result>(run: () => Result): Result | null {
  try {
    return run()
  } catch {
    return null
  }
}
