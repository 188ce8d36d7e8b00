import type { BufferGeometry, Mesh } from 'three'
import { dataOf } from '../model/object_data.ts'
import { buildFeatureEdges, type EdgeLines } from './feature_edges.ts'
import { type GeometryVersion, isCurrentVersion, versionOf } from './geometry_version.ts'
import { buildMeshOutline } from './mesh_outline.ts'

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
  let lines: EdgeLines = { positions: new Float32Array(), normals: null }
  try {
    lines = outline ? buildMeshOutline(geometry) : buildFeatureEdges(geometry, dataOf(mesh).brepFaceGroups)
  } catch (error) {
    // One broken mesh must not cost the model its edges.
    console.error('[Tavik edge batch] mesh generation failed', error)
  }
  knownEdges.set(geometry, { version: versionOf(geometry), outline, lines })
  return true
}

/** Those that are drawn, or would be: found now if nobody has looked for them, or the geometry has changed. */
export function edgesOf(mesh: Mesh): EdgeLines {
  findEdges(mesh, { outline: knownEdges.get(mesh.geometry)?.outline ?? false })
  return knownEdges.get(mesh.geometry)!.lines
}

/** Undefined while nobody has looked for them. */
export function edgesFoundOn({ geometry }: Mesh): EdgeLines | undefined {
  return knownEdges.get(geometry)?.lines
}
