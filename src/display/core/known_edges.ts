import type { BufferGeometry, Mesh } from 'three'
import type { EdgeLines } from './edge_line_table.ts'
import { buildFeatureEdges } from './feature_edges.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from './geometry_version.ts'
import { buildMeshOutline } from './mesh_outline.ts'
import { dataOf } from './user_data_keys.ts'

interface KnownEdges {
  readonly version: GeometryVersion
  readonly outline: boolean
  readonly lines: EdgeLines
}

/**
 * Objects that share a geometry share its lines. They are kept for as long as the geometry lives, so switching edges off and
 * on costs nothing.
 */
const knownEdges = new WeakMap<BufferGeometry, KnownEdges>()

/**
 * Finds the edge lines of a mesh, or its outline, unless they are known and the geometry is unchanged. True when there are
 * new ones.
 */
export function findEdges(mesh: Mesh, { outline }: { outline: boolean }): boolean {
  const { geometry } = mesh
  const known = knownEdges.get(geometry)
  if (known?.outline === outline && isCurrentVersion(known.version, geometry)) return false
  const lines = outline
    ? buildMeshOutline(geometry)
    : { positions: buildFeatureEdges(geometry, dataOf(mesh).brepFaceGroups), normals: null }
  knownEdges.set(geometry, { version: versionOf(geometry), outline, lines })
  return true
}

/** Undefined while nobody has looked for them. */
export function edgesFoundOn({ geometry }: Mesh): EdgeLines | undefined {
  return knownEdges.get(geometry)?.lines
}
