import { Box3, type BufferGeometry, type Mesh } from 'three'
import { dataOf } from '../model/object_data.ts'
import { buildFeatureEdges, type EdgeLines } from './feature_edges.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from './geometry_version.ts'
import { buildMeshOutline, isSharpLine, type MeshOutline, searchMeshOutline } from './mesh_outline.ts'
import { forRecurringShapes } from './recurring_shapes.ts'

interface KnownEdges {
  readonly version: GeometryVersion
  readonly outline: boolean
  readonly lines: EdgeLines
  readonly drawn: EdgeLines
}

/**
 * Objects that share a geometry share its lines. They are kept for as long as the geometry lives, so switching edges off and
 * on costs nothing.
 */
const knownEdges = new WeakMap<BufferGeometry, KnownEdges>()

/** Outlines of fewer lines are kept as they are. */
const fineLineCount = 4000

/** Of a fine outline only the sharp lines are kept: tools snap to them. */
const findOutline = forRecurringShapes((geometry: BufferGeometry): EdgeLines => {
  const outline = buildMeshOutline(geometry)
  const lineCount = outline.positions.length / 6
  if (lineCount < fineLineCount) return outline
  const sharp = sharpLinesOf(outline)
  if (sharp.positions.length > outline.positions.length / 2) return outline
  const fineOutline = {
    lineCount,
    length: totalLength(outline.positions),
    box: new Box3().setFromArray(outline.positions),
    search: () => searchMeshOutline(geometry),
  }
  return { ...sharp, fineOutline }
})

function sharpLinesOf({ positions, normals }: MeshOutline): MeshOutline {
  const places: number[] = []
  for (let at = 0; at < normals.length; at += 6) if (isSharpLine(normals, at)) places.push(at)
  const sharp = {
    positions: new Float32Array(places.length * 6),
    normals: new Int16Array(places.length * 6),
    isOutline: true,
  }
  for (const [line, at] of places.entries()) {
    sharp.positions.set(positions.subarray(at, at + 6), line * 6)
    sharp.normals.set(normals.subarray(at, at + 6), line * 6)
  }
  return sharp
}

/** Of lines, six values each. */
export function totalLength(positions: Float32Array): number {
  let sum = 0
  for (let at = 0; at < positions.length; at += 6) {
    const x = positions[at + 3]! - positions[at]!
    const y = positions[at + 4]! - positions[at + 1]!
    const z = positions[at + 5]! - positions[at + 2]!
    sum += Math.sqrt(x * x + y * y + z * z)
  }
  return sum
}

/**
 * Finds the edge lines of a mesh, or its outline, unless they are known and the geometry is unchanged. True when there are
 * new ones.
 */
export function findEdges(mesh: Mesh, { outline }: { outline: boolean }): boolean {
  const { geometry } = mesh
  const known = knownEdges.get(geometry)
  if (known?.outline === outline && isCurrentVersion(known.version, geometry)) return false
  let lines: ReturnType<typeof buildFeatureEdges> = { positions: new Float32Array(), normals: null }
  try {
    if (!outline) lines = buildFeatureEdges(geometry, dataOf(mesh).brepFaceGroups)
    // A ball has no edges; where no surfaces are drawn it would not be there.
    if (lines.positions.length === 0) lines = findOutline(geometry)
  } catch (error) {
    // One broken mesh must not cost the model its edges.
    console.error('[Tavik edge batch] mesh generation failed', error)
  }
  knownEdges.set(geometry, { version: versionOf(geometry), outline, lines, drawn: lines.drawn ?? lines })
  return true
}

/** Those that tools snap to: found now if nobody has looked for them, or the geometry has changed. */
export function edgesOf(mesh: Mesh): EdgeLines {
  findEdges(mesh, { outline: knownEdges.get(mesh.geometry)?.outline ?? false })
  return knownEdges.get(mesh.geometry)!.lines
}

/** What is drawn of them; undefined while nobody has looked for them. */
export function edgesFoundOn({ geometry }: Mesh): EdgeLines | undefined {
  return knownEdges.get(geometry)?.drawn
}
