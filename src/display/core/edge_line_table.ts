import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  type Camera,
  DataTexture,
  Matrix3,
  type Matrix4,
  Mesh,
  RGBAIntegerFormat,
  Sphere,
  type TypedArray,
  UnsignedIntType,
  Vector3,
  Vector4,
} from 'three'
import type { EdgeLines, FineOutline } from '../../base/geometry/feature_edges.ts'
import { totalLength } from '../../base/geometry/known_edges.ts'
import { pixelsPerWorldUnit } from '../../base/view/camera_math.ts'
import { type EdgeLineMaterial, NO_FACE, SHOWS_ALWAYS, TABLE_WIDTH } from './edge_line_material.ts'
import { entryOf } from './entry_of.ts'
import { foldDirection } from './folded_direction.ts'
import { createIndexList, type IndexList } from './merged/index_list.ts'
import { placePoints } from './merged/merge_geometry.ts'
import type { Merged } from './merged/merged_set.ts'
import { createSharedMakes } from './merged/shared_makes.ts'
import { placeOfMost } from './place_of_most.ts'

export interface PlacedEdgeLines {
  readonly lines: EdgeLines
  readonly matrixWorld: Matrix4
}

/** So that a frame isn't held up; `atOnce` is for pictures, which have no next one. */
interface TableTurns {
  readonly takeLines: (outline: FineOutline, options: { atOnce: boolean }) => EdgeLines | null
  readonly makeInTurn: (make: () => void, options: { atOnce: boolean }) => void
}

/** What the edges of the same parts are drawn from, in whichever colour. */
interface LineBuffers {
  readonly origin: Vector3
  /** About how far the lines are apart, in model units. */
  readonly gap: number
  readonly bounds: Sphere
  /** Made when a view shows them. */
  table: { readonly texture: DataTexture; readonly list: IndexList } | null
}

const shareBuffers = createSharedMakes<PlacedEdgeLines, LineBuffers>(({ lines }) => lines)

/** Each line has four vertices, and 16 bits do for their numbers. Objects with more lines are drawn by themselves. */
export const largestLineCount = 16_000

/** A line is two entries of the table: a point and a normal each. */
const valuesPerLine = 8

/**
 * One object that draws the edges of many, as they stand in the world; its positions count from `origin`. `isLeftOut` decides
 * by how far the lines are apart on the screen. Nothing is written or sent to the graphics card before a view shows them: the
 * outlines of fine meshes have three times their triangles. The lines of such an outline, which stands for itself, are then asked
 * for with `takeLines`; until it has them they are left out. `makeInTurn` may put the writing off to the next frame.
 */
export function makeEdgeLineObject(
  parts: readonly PlacedEdgeLines[],
  material: EdgeLineMaterial,
  isLeftOut: (gapPixels: number) => boolean,
  { takeLines, makeInTurn }: TableTurns = { takeLines: () => null, makeInTurn: (make) => make() },
): Merged & { drawable: Mesh<BufferGeometry, EdgeLineMaterial> } {
  const { lines, matrixWorld } = parts[0]!
  const { fineOutline } = lines
  const { made: buffers, release } = shareBuffers(parts, () => measureLines(parts))
  const { origin, gap, bounds } = buffers
  const geometry = new BufferGeometry()
  geometry.boundingSphere = bounds

  let switchPart: Merged['showPart'] | null = null
  /** Before there is a table. */
  const leftOut = new Set<number>()
  const drawable = new Mesh(geometry, material)
  drawable.onBeforeRender = (renderer, _scene, camera) => {
    renderer.getViewport(viewport)
    const picture = renderer.getRenderTarget()
    const isWanted = !isLeftOut(gap * pixelsPerUnitAt(drawable, camera, viewport.w))
    if (isWanted && !buffers.table) {
      const atOnce = picture !== null
      const all = fineOutline ? takeLines(fineOutline, { atOnce }) : lines
      const drawn = all === lines ? parts : all && [{ lines: all, matrixWorld }]
      if (drawn) makeInTurn(() => (buffers.table = makeTable(drawn, origin)), { atOnce })
    }
    if (isWanted && !geometry.index) takeList()
    const { uniforms } = drawable.material
    const { lineTable, resolution, pixelSize, wholePixels } = uniforms
    lineTable.value = buffers.table?.texture ?? null
    resolution.value.set(viewport.z, viewport.w)
    pixelSize.value = picture ? viewport.w / picture.height : 1 / renderer.getPixelRatio()
    wholePixels.value = picture !== null
    drawable.material.uniformsNeedUpdate = true
    // The library draws a range of no lines as well, here without a table. One that ends before its start it passes over.
    const isDrawn = isWanted && geometry.index !== null
    geometry.setDrawRange(isDrawn ? 0 : 1, isDrawn ? Infinity : -1)
  }
  geometry.addEventListener('dispose', function leave() {
    geometry.removeEventListener('dispose', leave)
    buffers.table?.list.leave(geometry)
    if (release()) buffers.table?.texture.dispose()
  })

  function takeList() {
    if (!buffers.table) return
    const { list } = buffers.table
    list.share(geometry)
    if (fineOutline) return
    switchPart = list.createPartSwitch(geometry)
    for (const part of leftOut) switchPart(part, false)
  }

  function showPart(part: number, isShown: boolean) {
    if (switchPart) switchPart(part, isShown)
    else if (isShown) leftOut.delete(part)
    else leftOut.add(part)
  }
  return fineOutline ? { drawable, origin } : { drawable, origin, showPart }
}

function makeTable(parts: readonly PlacedEdgeLines[], origin: Vector3): LineBuffers['table'] {
  const placed = placeLines(parts, origin)
  const texture = createTableTexture(writeTable(parts, placed))
  // A line has as many indices as coordinates.
  const starts = new Uint32Array(parts.length + 1)
  for (const [part, { lines }] of parts.entries()) starts[part + 1] = starts[part]! + lines.positions.length
  const index = new BufferAttribute(quadIndices(placed.length / 6), 1)
  return {
    texture,
    list: createIndexList(index, starts, (_, target, start) => writeQuads(target, start / 6)),
  }
}

function placeLines(parts: readonly PlacedEdgeLines[], origin: Vector3): Float32Array {
  const positions = new Float32Array(parts.reduce((sum, { lines }) => sum + lines.positions.length, 0))
  let at = 0
  for (const { lines, matrixWorld } of parts) {
    placePoints(lines.positions, matrixWorld, origin, positions, at)
    at += lines.positions.length
  }
  return positions
}

/** The gap is that of the object where it is most. Its lines' length tells, not their number: a round edge is many short ones. */
function measureLines(parts: readonly PlacedEdgeLines[]): LineBuffers {
  const origin = placeOfMost(parts)
  let gap = 0
  const all = new Box3()
  for (const { lines, matrixWorld } of parts) {
    const { box: own, length } = lines.fineOutline ?? sizeOf(lines)
    gap = Math.max(gap, gapBetween(own, length) * matrixWorld.getMaxScaleOnAxis())
    all.union(box.copy(own).applyMatrix4(matrixWorld))
  }
  const bounds = all.translate(origin.clone().negate()).getBoundingSphere(new Sphere())
  return { origin, gap, bounds, table: null }
}

/** Equal objects share their lines. */
const knownSizes = new WeakMap<EdgeLines, Pick<FineOutline, 'box' | 'length'>>()

const sizeOf = (lines: EdgeLines) =>
  entryOf(knownSizes, lines, () => ({
    box: new Box3().setFromArray(lines.positions),
    length: totalLength(lines.positions),
  }))

const gapBetween = ({ min, max }: Box3, linesLength: number) =>
  linesLength > 0 ? min.distanceToSquared(max) / linesLength : 0

const box = new Box3()

function writeTable(parts: readonly PlacedEdgeLines[], positions: Float32Array): Uint32Array<ArrayBuffer> {
  const lineCount = positions.length / 6
  const table = new Uint32Array(Math.ceil((lineCount * 2) / TABLE_WIDTH) * TABLE_WIDTH * 4)
  let at = 0
  for (const { lines, matrixWorld } of parts) {
    writeNormals(lines, matrixWorld, table, (at / 6) * valuesPerLine)
    at += lines.positions.length
  }
  writePoints(positions, table)
  return table
}

function createTableTexture(table: Uint32Array<ArrayBuffer>): DataTexture {
  const rows = table.length / (TABLE_WIDTH * 4)
  const texture = new DataTexture(table, TABLE_WIDTH, rows, RGBAIntegerFormat, UnsignedIntType)
  texture.internalFormat = 'RGBA32UI'
  texture.needsUpdate = true
  // The graphics card has its copy.
  texture.onUpdate = () => {
    texture.image.data = new Uint32Array()
  }
  return texture
}

const viewport = new Vector4()
const sphere = new Sphere()

/** Screen pixels of one model unit at the nearest place of an object. */
function pixelsPerUnitAt({ geometry, matrixWorld }: Mesh, camera: Camera, height: number): number {
  sphere.copy(geometry.boundingSphere!).applyMatrix4(matrixWorld)
  const distance = sphere.distanceToPoint(cameraPlace.setFromMatrixPosition(camera.matrixWorld))
  return distance > 0 ? (pixelsPerWorldUnit(camera, height, distance) ?? Infinity) : Infinity
}

const cameraPlace = new Vector3()
const normal = new Vector3()
const normalMatrix = new Matrix3()

/** The bits of the numbers: the table holds whole ones. */
function writePoints(positions: Float32Array, table: Uint32Array) {
  const bits = new Uint32Array(positions.buffer)
  for (let point = 0; point < positions.length / 3; point++) {
    for (let axis = 0; axis < 3; axis++) table[point * 4 + axis] = bits[point * 3 + axis]!
  }
}

function writeNormals(
  { positions, normals, isOutline, outlineFrom = isOutline ? 0 : Infinity }: EdgeLines,
  matrixWorld: Matrix4,
  table: Uint32Array,
  start: number,
) {
  normalMatrix.getNormalMatrix(matrixWorld)
  // Mirrored, a ridge would be a valley by the order of its normals. Outlines have none, and their second one may be missing.
  const isMirrored = matrixWorld.determinant() < 0
  for (let line = 0; line < positions.length / 6; line++) {
    const isOfOutline = line >= outlineFrom
    const first = !isOfOutline && isMirrored ? 1 : 0
    for (let face = 0; face < 2; face++) {
      if (normals) normal.fromArray(normals, line * 6 + (face === first ? 0 : 3)).applyMatrix3(normalMatrix)
      else normal.set(0, 0, 0)
      const mark = face === 0 && !isOfOutline ? SHOWS_ALWAYS : 0
      table[start + line * valuesPerLine + face * 4 + 3] = (packNormal(normal) | mark) >>> 0
    }
  }
}

function packNormal(direction: Vector3): number {
  const folded = foldDirection(direction)
  if (!folded) return NO_FACE
  const [u, v] = folded
  // An even number: the last bit is that of SHOWS_ALWAYS.
  return (((2 * Math.round(u * 16383)) & 0xffff) | (Math.round(v * 32767) << 16)) >>> 0
}

const quadCorners = [0, 1, 2, 2, 1, 3]

/** Two triangles for each line's four vertices. */
function quadIndices(lineCount: number): Uint16Array | Uint32Array {
  const Numbers = lineCount > largestLineCount ? Uint32Array : Uint16Array
  const indices = new Numbers(lineCount * 6)
  writeQuads(indices, 0)
  return indices
}

function writeQuads(target: TypedArray, firstLine: number) {
  for (let line = 0; line < target.length / 6; line++) {
    for (let corner = 0; corner < 6; corner++)
      target[line * 6 + corner] = (firstLine + line) * 4 + quadCorners[corner]!
  }
}
