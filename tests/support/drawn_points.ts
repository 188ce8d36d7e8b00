import type {
  BufferGeometry,
  Camera,
  Color,
  DataTexture,
  Material,
  Mesh,
  Scene,
  ShaderMaterial,
  WebGLRenderer,
} from 'three'
import { Vector3 } from 'three'
import { drawnVertices } from '../../src/base/model/drawn_geometry.ts'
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
    const [material] = materialsOf((object as Mesh).material)
    if (!geometry || !material?.visible) return
    object.onBeforeRender(renderer, scene, camera, geometry, material, null as never)
    const look = `${renderOrder} ${lookOf(material)}`
    const { lineTable } = (material as ShaderMaterial).uniforms ?? {}
    const points = lineTable ? edgeEnds(lineTable.value, geometry) : corners(geometry)
    for (const { place, facts } of points)
      lines.push(`${rounded(place.applyMatrix4(matrixWorld))} ${facts} ${look}`)
  })
  return lines.sort()
}

function lookOf(material: Material): string {
  const { type, transparent, opacity, side, depthTest, polygonOffset, clippingPlanes } = material
  const { emissive, color = (material as ShaderMaterial).uniforms?.['color']?.value as Color } =
    material as SurfaceMaterial
  const colors = [color, emissive].map((one) => one?.getHexString())
  return [type, ...colors, transparent, opacity, side, depthTest, polygonOffset, clippingPlanes?.length].join(
    ' ',
  )
}

/** Of texts also their size, their picture and their colour. */
function corners(geometry: BufferGeometry): DrawnPoint[] {
  const { position, corner, place, tint } = geometry.attributes
  if (!position) return []
  const others = [corner, place, tint].filter((attribute) => attribute !== undefined)
  return drawnVertices(geometry).map((vertex) => ({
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
  return Array.from({ length: index.count / 3 }, (_, end) => ({
    place: new Vector3().fromArray(ends, end * 4),
    facts: 'edge',
  }))
}
