import type {
  BufferAttribute,
  BufferGeometry,
  Camera,
  Color,
  DataTexture,
  Material,
  Mesh,
  Scene,
  ShaderMaterial,
  Side,
  TypedArray,
  WebGLRenderer,
} from 'three'
import { DoubleSide, Vector3 } from 'three'
import { drawnRange } from '../../src/base/model/drawn_geometry.ts'
import { materialsOf, type SurfaceMaterial } from '../../src/base/model/material_slots.ts'

interface DrawnPoint {
  readonly place: Vector3
  readonly facts: string
}

/** Without the noise of the last digits. */
export const rounded = (values: Iterable<number>) =>
  Array.from(values, (value) => Math.round(value * 1e3) / 1e3 + 0).join()

/** A line for each point that the graphics card would draw: where it stands in the world, and how it looks. */
export function drawnPoints(renderer: WebGLRenderer, scene: Scene, camera: Camera): string[] {
  const lines: string[] = []
  scene.updateMatrixWorld()
  scene.traverseVisible((object) => {
    const { geometry, matrixWorld, renderOrder } = object as Mesh
    const materials = materialsOf((object as Mesh).material)
    const [material] = materials
    if (!geometry || !material?.visible) return
    object.onBeforeRender(renderer, scene, camera, geometry, material, null as never)
    if (geometry.index) sendToCard(geometry.index)
    const look = `${renderOrder} ${lookOf(material, materials.length > 1 ? DoubleSide : material.side)}`
    const { lineTable } = (material as ShaderMaterial).uniforms ?? {}
    const points = lineTable ? edgeEnds(lineTable.value, geometry) : corners(geometry, cornersOf(object))
    for (const { place, facts } of points)
      lines.push(`${rounded(place.applyMatrix4(matrixWorld))} ${facts} ${look}`)
  })
  return lines.sort()
}

/** What is drawn in two turns, one for each side, looks like what is drawn on both at once. */
function lookOf(material: Material, side: Side): string {
  const { type, transparent, opacity, depthTest, polygonOffset, clippingPlanes } = material
  const { emissive, color = (material as ShaderMaterial).uniforms?.['color']?.value as Color } =
    material as SurfaceMaterial
  const colors = [color, emissive].map((one) => one?.getHexString())
  return [type, ...colors, transparent, opacity, side, depthTest, polygonOffset, clippingPlanes?.length].join(
    ' ',
  )
}

/** Of texts also their size, their picture and their colour. */
function corners(geometry: BufferGeometry, cornersOfPiece: number): DrawnPoint[] {
  const { position, corner, place, tint } = geometry.attributes
  if (!position) return []
  const others = [corner, place, tint].filter((attribute) => attribute !== undefined)
  const { start, end } = drawnRange(geometry)
  const indices = geometry.index && onCard.get(geometry.index)
  const vertices = Array.from({ length: end - start }, (_, at) =>
    indices ? indices[start + at]! : start + at,
  )
  return withoutPoints(vertices, cornersOfPiece).map((vertex) => ({
    place: new Vector3().fromBufferAttribute(position, vertex),
    facts: others
      .map(({ array, itemSize }) => rounded(array.slice(vertex * itemSize, (vertex + 1) * itemSize)))
      .join(' '),
  }))
}

/** Edges are drawn from a table that holds the bits of their ends. */
function edgeEnds(table: DataTexture | null, { index }: BufferGeometry): DrawnPoint[] {
  if (!table || !index) return []
  const ends = new Float32Array((table.image.data as Uint32Array).buffer)
  const indices = onCard.get(index)!
  // Two triangles for each line; those of one that is left out have no room between their corners.
  const drawn = Array.from({ length: index.count / 3 }, (_, end) => end).filter(
    (end) => indices[end * 3] !== indices[end * 3 + 1],
  )
  return drawn.map((end) => ({
    place: new Vector3().fromArray(ends, end * 4),
    facts: 'edge',
  }))
}

const cornersOf = (object: object) => ('isMesh' in object ? 3 : 'isLineSegments' in object ? 2 : 1)

/** Triangles and lines that end where they begin show nothing: merged objects leave parts out by them. */
function withoutPoints(vertices: readonly number[], cornersOfPiece: number): readonly number[] {
  if (cornersOfPiece === 1) return vertices
  return vertices.filter((_, at) => {
    const start = at - (at % cornersOfPiece)
    const piece = vertices.slice(start, start + cornersOfPiece)
    return piece.some((vertex) => vertex !== piece[0])
  })
}

/** The graphics card's copies of index lists, and which version of the list each is. */
const onCard = new WeakMap<BufferAttribute, TypedArray>()
const versions = new WeakMap<BufferAttribute, number>()

/** As the library does: all of it at first, then the stretches that are named. The list may be dropped after it. */
function sendToCard(index: BufferAttribute) {
  const copy = onCard.get(index)
  if (copy && versions.get(index) === index.version) return
  versions.set(index, index.version)
  if (!copy) onCard.set(index, index.array.slice())
  else if (index.updateRanges.length === 0) copy.set(index.array)
  else
    for (const { start, count } of index.updateRanges)
      copy.set(index.array.subarray(start, start + count), start)
  if (copy) index.clearUpdateRanges()
  index.onUploadCallback()
}
