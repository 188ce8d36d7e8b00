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
  isUsableObject?: ((object: Object3D) => boolean) | undefined
  /** Measure in this frame instead of the world's. */
  worldToTarget?: Matrix4 | null
}

/** The box of everything drawn below an object, without edge overlays and label proxies; empty when there is nothing. */
export function computePreciseWorldBox(root: Object3D | null | undefined, options?: PreciseBoxOptions): Box3 {
  return computePreciseBoxAround(root ? [root] : [], options)
}

/** One box around several. */
export function computePreciseBoxAround(roots: Iterable<Object3D>, options: PreciseBoxOptions = {}): Box3 {
  const box = new Box3()
  const { worldToTarget } = options
  if (worldToTarget && !isFiniteMatrix(worldToTarget)) return box
  refreshPlaces(roots)
  for (const root of roots) growByTree(box, root, options)
  return box
}

/**
 * Brings the world matrices of objects up to date, and those below them. What hangs in the same parent is mostly given together: its
 * ancestors are looked at once.
 */
export function refreshPlaces(roots: Iterable<Object3D>) {
  let parent: Object3D | null = null
  for (const root of roots) {
    if (root.parent !== parent) {
      parent = root.parent
      parent?.updateWorldMatrix(true, false)
    }
    root.updateWorldMatrix(false, true)
  }
}

// Thousands of small objects are measured at a time: what would be made anew for each costs more than its points.
const nodeMatrix = new Matrix4()
const instanceMatrix = new Matrix4()
const point = new Vector3()
const nodeBox = new Box3()

function growByTree(box: Box3, node: Object3D, options: PreciseBoxOptions) {
  const { worldToTarget, isUsableObject } = options
  let matrix = node.matrixWorld
  if (worldToTarget) matrix = nodeMatrix.multiplyMatrices(worldToTarget, matrix)
  const isMeasured = !(node as Mesh).geometry || isInside(box, node as Mesh, matrix)
  if (isMeasured && node.children.length === 0) return
  if (isOverlay(node) || (isUsableObject && !answersTrue(isUsableObject, node))) return
  if (!isMeasured && isFiniteMatrix(matrix)) {
    measureNode(node as Mesh, matrix)
    if (!nodeBox.isEmpty()) box.union(nodeBox)
  }
  for (const child of node.children) growByTree(box, child, options)
}

/** Most of thousands of objects lie within the box around those before them: their own boxes say so, without a look at a point. */
function isInside({ min, max }: Box3, mesh: Mesh, { elements }: Matrix4): boolean {
  const { boundingBox } = mesh.geometry
  if (!boundingBox || 'isInstancedMesh' in mesh || drawsMovedVertices(mesh)) return false
  return (
    reachesDownTo(boundingBox, elements, 0) >= min.x &&
    reachesUpTo(boundingBox, elements, 0) <= max.x &&
    reachesDownTo(boundingBox, elements, 1) >= min.y &&
    reachesUpTo(boundingBox, elements, 1) <= max.y &&
    reachesDownTo(boundingBox, elements, 2) >= min.z &&
    reachesUpTo(boundingBox, elements, 2) <= max.z
  )
}

/** Around the corners of the box of all that the object draws: larger than it, where it is turned, but found without a look at a point. */
export function computeRoughWorldBox(object: Object3D): Box3 {
  const box = new Box3()
  const { geometry } = object as Partial<Mesh>
  if (!geometry || 'boundingBox' in object || object.children.length > 0) return box.setFromObject(object)
  object.updateWorldMatrix(false, false)
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  const own = geometry.boundingBox!
  if (own.isEmpty()) return box
  const { elements } = object.matrixWorld
  box.min.set(
    reachesDownTo(own, elements, 0),
    reachesDownTo(own, elements, 1),
    reachesDownTo(own, elements, 2),
  )
  box.max.set(reachesUpTo(own, elements, 0), reachesUpTo(own, elements, 1), reachesUpTo(own, elements, 2))
  return box
}

/** The least that a coordinate of a box's corner can be in another frame, to the last digit. */
function reachesDownTo({ min, max }: Box3, frame: readonly number[], row: number): number {
  const x = frame[row]!
  const y = frame[row + 4]!
  const z = frame[row + 8]!
  return (
    x * (x < 0 ? max.x : min.x) + y * (y < 0 ? max.y : min.y) + z * (z < 0 ? max.z : min.z) + frame[row + 12]!
  )
}

function reachesUpTo({ min, max }: Box3, frame: readonly number[], row: number): number {
  const x = frame[row]!
  const y = frame[row + 4]!
  const z = frame[row + 8]!
  return (
    x * (x < 0 ? min.x : max.x) + y * (y < 0 ? min.y : max.y) + z * (z < 0 ? min.z : max.z) + frame[row + 12]!
  )
}

function measureNode(mesh: Mesh, matrix: Matrix4) {
  nodeBox.makeEmpty()
  if ((mesh as InstancedMesh).isInstancedMesh) expandByInstances(nodeBox, mesh as InstancedMesh, matrix)
  else expandBoxByUsedVertices(nodeBox, mesh, matrix)
}

function expandByInstances(box: Box3, mesh: InstancedMesh, matrix: Matrix4) {
  const count = Math.min(mesh.instanceMatrix?.count ?? 0, mesh.count)
  for (let i = 0; i < count; i++) {
    mesh.getMatrixAt(i, instanceMatrix)
    if (!isFiniteMatrix(instanceMatrix)) continue
    expandBoxByUsedVertices(box, mesh, instanceMatrix.premultiply(matrix))
  }
}

/** Grows the box by every vertex that the object draws; the matrix takes the points to the box's frame. */
function expandBoxByUsedVertices(box: Box3, mesh: Mesh, matrix: Matrix4) {
  const { geometry } = mesh
  const { instanceStart, instanceEnd } = geometry.attributes
  if (instanceStart && instanceEnd) {
    const segments = fatLineSegmentCount(geometry, instanceStart.count, instanceEnd.count)
    for (let i = 0; i < segments; i++) {
      expandByPoint(box, point.fromBufferAttribute(instanceStart as BufferAttribute, i), matrix)
      expandByPoint(box, point.fromBufferAttribute(instanceEnd as BufferAttribute, i), matrix)
    }
    return
  }

  const position = geometry.attributes['position'] as BufferAttribute | undefined
  if (!position || 'isGLBufferAttribute' in position) {
    const stored = geometry.boundingBox
    if (stored && isValidBox(stored)) box.union(stored.clone().applyMatrix4(matrix))
    return
  }

  const isMorphed = drawsMovedVertices(mesh)
  const { index } = geometry
  const { start, end } = drawnRange(geometry)
  if (index) forgetSeen(position.count)
  for (let i = start; i < end; i++) {
    const vertex = index ? index.getX(i) : i
    if (index && !isFirstOf(vertex, position.count)) continue
    if (isMorphed) mesh.getVertexPosition(vertex, point)
    else point.fromBufferAttribute(position, vertex)
    expandByPoint(box, point, matrix)
  }
}

/** Morphed and skinned vertices count where they are drawn. */
function drawsMovedVertices(mesh: Mesh): boolean {
  return mesh.isMesh && (mesh.morphTargetInfluences !== undefined || 'isSkinnedMesh' in mesh)
}

/** A mesh names each vertex about six times; one bit per vertex keeps the repeats out. */
let seen = new Uint32Array(64)

function forgetSeen(vertexCount: number) {
  const words = Math.ceil(vertexCount / 32)
  if (words > seen.length) seen = new Uint32Array(words)
  else seen.fill(0, 0, words)
}

function isFirstOf(vertex: number, vertexCount: number): boolean {
  if (!(vertex >= 0 && vertex < vertexCount)) return false
  const word = vertex >>> 5
  const bit = 1 << (vertex & 31)
  if (seen[word]! & bit) return false
  seen[word]! |= bit
  return true
}

function expandByPoint({ min, max }: Box3, { x, y, z }: Vector3, { elements }: Matrix4) {
  const placedX = elements[0] * x + elements[4] * y + elements[8] * z + elements[12]
  const placedY = elements[1] * x + elements[5] * y + elements[9] * z + elements[13]
  const placedZ = elements[2] * x + elements[6] * y + elements[10] * z + elements[14]
  if (!Number.isFinite(placedX + placedY + placedZ)) return
  if (placedX < min.x) min.x = placedX
  if (placedX > max.x) max.x = placedX
  if (placedY < min.y) min.y = placedY
  if (placedY > max.y) max.y = placedY
  if (placedZ < min.z) min.z = placedZ
  if (placedZ > max.z) max.z = placedZ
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
  readonly members: readonly Object3D[]
  readonly annotation: boolean
}

/** The box around selected things. An annotation counts with the box that its label fills, when there is one. */
export function computeSelectionWorldBounds<Item extends MeasuredItem>(
  items: readonly Item[],
  options: {
    isUsableObject?: (object: Object3D) => boolean
    annotationBoundsOf?: (item: Item) => Box3 | null
  } = {},
): WorldBoxResult {
  const { isUsableObject, annotationBoundsOf } = options
  const box = new Box3()
  const measured: Object3D[] = []
  for (const item of items) {
    const labelBox = item.annotation ? annotationBoundsOf?.(item) : null
    if (labelBox && isValidBox(labelBox)) box.union(labelBox)
    else for (const member of item.members) measured.push(member)
  }
  refreshPlaces(measured)
  const boxOptions = { isUsableObject }
  for (const object of measured) growByTree(box, object, boxOptions)
  const result = worldBoxResult(box)
  if (result.ok) return result
  return { ...result, reason: items.length === 0 ? 'empty-selection' : 'empty-world-bounds' }
}

export function isValidBox(box: Box3): boolean {
  return !box.isEmpty() && isFinitePoint(box.min) && isFinitePoint(box.max)
}

function isFinitePoint(point: Vector3): boolean {
  return Number.isFinite(point.x) && Number.isFinite(point.y) && Number.isFinite(point.z)
}

export function isFiniteMatrix(matrix: Matrix4): boolean {
  const { elements } = matrix
  for (let at = 0; at < elements.length; at++) if (!Number.isFinite(elements[at])) return false
  return true
}

function answersTrue(test: (object: Object3D) => boolean, object: Object3D): boolean {
  try {
    return test(object)
  } catch {
    return false
  }
}
