import type {
  BrepFaceGroup,
  BrepTrimEdgeGroup,
  GeometryPayload,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import { exportMeshAround, exportMeshGeometry, savedRoundingAt } from '../objects/mesh_export.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrep, CoreBrepFace, CoreDocument, CoreMesh, ReadingCore } from '../reading/core_types.ts'
import type {
  BrepFacePart,
  BrepFaceTools,
  BrepMeshOptions,
  BrepTrimTables,
  GeneratedFaceMesh,
} from './face_tools.ts'
import { readFileEdges } from './file_edges.ts'
import { cornersOfBrep, restoreSavedCorners } from './saved_corners.ts'

export interface BrepReading {
  core: ReadingCore
  document: CoreDocument
  displayQuality: string
  faceTools: BrepFaceTools
  /** A face that stays without a mesh, and why. */
  reportFace(faceIndex: number, reason: string): void
}

export interface BrepExport {
  /** One mesh for all faces, or null when none gave triangles. */
  geometry: GeometryPayload | null
  brepFaceGroups: BrepFaceGroup[]
}

/** Puts a Brep together from the meshes saved with its faces, and triangulates the faces saved without one. */
export function exportBrepGeometry(brep: CoreBrep, reading: BrepReading): BrepExport {
  const { core } = reading
  return using(new core.Mesh(), (savedMeshes) =>
    using(brep.faces(), (faces) => {
      const meshes = new FaceMeshes(brep, savedMeshes, reading)
      const brepFaceGroups: BrepFaceGroup[] = []
      let start = 0
      for (let faceIndex = 0; faceIndex < faces.count; faceIndex++) {
        const count = using(faces.get(faceIndex)!, (face) => meshes.addFace(face, faceIndex, start))
        brepFaceGroups.push({ faceIndex, start, count })
        start += count
      }
      const geometry = meshes.merge()
      if (geometry) geometry.userData!.tavikFileEdges = readFileEdges(brep, geometry, brepFaceGroups)
      return { geometry, brepFaceGroups }
    }),
  )
}

/** What a Brep needs from the first face on that has to be triangulated. */
interface GeneratedFaces {
  tools: BrepFaceTools
  /** Positions are kept relative to the middle of the Brep, so that 32-bit floats hold them exactly enough. */
  origin: PointTuple
  parts: BrepFacePart[]
  trimEdges: Float32Array[]
  trimEdgeGroups: BrepTrimEdgeGroup[]
  trimTables?: BrepTrimTables
  meshOptions?: BrepMeshOptions
}

/**
 * Gathers the meshes of one Brep's faces. While all faces bring their own, the core joins them; from the first face on
 * that has to be triangulated, every mesh is a part relative to the render origin.
 */
class FaceMeshes {
  private generated: GeneratedFaces | null = null
  private hasSavedMeshes = false

  constructor(
    private readonly brep: CoreBrep,
    private readonly savedMeshes: CoreMesh,
    private readonly reading: BrepReading,
  ) {}

  /** Gives the number of vertex indices that the face adds; 0 when it has no mesh. */
  addFace(face: CoreBrepFace, faceIndex: number, start: number): number {
    const { core, reportFace } = this.reading
    const saved = using(face.getMesh(core.MeshType.Any), (mesh) => (mesh ? this.addSaved(mesh) : 0))
    if (saved > 0) return saved
    try {
      return this.addGenerated(face, faceIndex, start)
    } catch (error) {
      reportFace(faceIndex, error instanceof Error ? error.message : String(error))
      return 0
    }
  }

  private addSaved(mesh: CoreMesh): number {
    const count = indexCount(mesh)
    if (count === 0) return 0
    this.hasSavedMeshes = true
    if (this.generated) this.addPart(this.generated, mesh)
    else this.savedMeshes.append(mesh)
    return count
  }

  private addGenerated(face: CoreBrepFace, faceIndex: number, start: number): number {
    this.generated ??= this.startParts()
    const { generated, brep, reading } = this
    const { tools, origin, trimEdges, trimEdgeGroups } = generated
    generated.trimTables ??= tools.readBrepRenderTrims(brep, reading.core)
    generated.meshOptions ??= tools.brepRenderMeshOptions(reading.document, reading.displayQuality)

    const mesh = generateFaceMesh(tools, face, faceIndex, generated.trimTables, generated.meshOptions)
    const part = tools.localBrepFaceGeometry(mesh, origin, true)
    const count = part.data.index.array.length
    if (count === 0) throw new Error('Generated Brep face has no triangles')
    generated.parts.push(part)

    if (mesh.renderEdges) {
      const edges = Float32Array.from(makeRelative(mesh.renderEdges, origin))
      const edgeStart = trimEdges.reduce((total, list) => total + list.length, 0)
      trimEdges.push(edges)
      trimEdgeGroups.push({ start, count, edgeStart, edgeCount: edges.length })
    }
    return count
  }

  private startParts(): GeneratedFaces {
    const tools = this.reading.faceTools
    const origin = using(this.brep.getBoundingBox(), ({ min, max }) =>
      min.map((low, axis) => (low + max[axis]!) / 2),
    ) as PointTuple
    if (!origin.every(Number.isFinite)) throw new Error('Invalid Brep render origin')
    const generated: GeneratedFaces = { tools, origin, parts: [], trimEdges: [], trimEdgeGroups: [] }
    if (indexCount(this.savedMeshes) > 0) this.addPart(generated, this.savedMeshes)
    return generated
  }

  private addPart({ tools, parts, origin }: GeneratedFaces, mesh: CoreMesh): void {
    parts.push(tools.localBrepFaceGeometry(exportMeshAround(origin, mesh), [0, 0, 0]))
  }

  merge(): GeometryPayload | null {
    const geometry = this.joined()
    if (geometry && this.hasSavedMeshes) {
      const { userData } = geometry
      userData!.tavikSavedRounding = savedRoundingAt(userData!.tavikBrepRenderOrigin)
      restoreSavedCorners(geometry, () => cornersOfBrep(this.brep))
    }
    return geometry
  }

  private joined(): GeometryPayload | null {
    const { generated, savedMeshes } = this
    if (generated?.parts.length) {
      const { tools, parts, origin, trimEdges, trimEdgeGroups } = generated
      return tools.mergeBrepFaceGeometries(parts, origin, trimEdges, trimEdgeGroups)
    }
    if (indexCount(savedMeshes) === 0) return null
    savedMeshes.compact()
    return exportMeshGeometry(savedMeshes)
  }
}

const SIZE_LIMITS = ['Surface mesh vertex limit', 'Surface mesh refinement limit']
const COARSER_ATTEMPTS = 5

/** A face too large for its tolerance gets a coarser mesh: a roof drawn roughly is better than no roof. */
function generateFaceMesh(
  tools: BrepFaceTools,
  face: CoreBrepFace,
  faceIndex: number,
  trims: BrepTrimTables,
  options: BrepMeshOptions,
): GeneratedFaceMesh {
  let { displayTolerance, relativeTolerance } = options
  for (let attempt = 0; ; attempt++) {
    try {
      const faceOptions = { ...options, displayTolerance, relativeTolerance }
      return tools.createBrepFaceRenderMesh(face, faceIndex, trims, faceOptions)
    } catch (error) {
      const tooLarge = error instanceof Error && SIZE_LIMITS.includes(error.message)
      if (!tooLarge || attempt === COARSER_ATTEMPTS) throw error
      displayTolerance *= 4
      relativeTolerance *= 4
    }
  }
}

function indexCount(mesh: CoreMesh): number {
  return using(mesh.faces(), (faces) => faces.triangleCount * 3 + faces.quadCount * 6)
}

function makeRelative(coordinates: number[], origin: PointTuple): number[] {
  for (let index = 0; index < coordinates.length; index++) coordinates[index]! -= origin[index % 3]!
  return coordinates
}
