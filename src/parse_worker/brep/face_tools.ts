import type {
  BrepTrimEdgeGroup,
  GeometryArray,
  GeometryPayload,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import { localBrepFaceGeometry, mergeBrepFaceGeometries } from '../core/face_parts.ts'
import { faceMeshOptions } from '../core/mesh_options.ts'
import { using } from '../reading/core_adapter.ts'
import type { CoreBrep, CoreBrepFace, CoreCurve, CoreDocument, ReadingCore } from '../reading/core_types.ts'
import { createBrepFaceRenderMesh } from './face_mesh.ts'
import { readBrepRenderTrims } from './trim_tables.ts'

/** Tolerances of triangulated faces. */
export interface BrepMeshOptions {
  /** Model units: how far a mesh may stand off its surface. */
  displayTolerance: number
  /** The same as a share of the face's diagonal; the smaller of the two holds. */
  relativeTolerance: number
  /** Model units: no face is made finer than this. */
  tolerance: number
  maximumVertices?: number
}

/** One curve along a face's border, in the face's parameter plane. */
export interface TrimRecord {
  /** Which 2D curve of the Brep. */
  curve: number
  /** Interval on that curve. */
  from: number
  to: number
  /** The trim runs from `to` back to `from`. */
  reversed: boolean
}

export interface TrimLoopRecord {
  /** 1 for an outer loop, 2 for an inner one. */
  type: number
  /** An entry is missing where the loop names a trim that doesn't exist. */
  trims: (TrimRecord | undefined)[]
}

export interface BrepTrimTables {
  /** Loops by face index. */
  faces: Map<number, TrimLoopRecord[]>
  /** The 2D curve with this index; the caller deletes it. */
  curve(index: number): CoreCurve
}

/** A triangulated face in world coordinates. */
export interface GeneratedFaceMesh {
  data: GeometryPayload['data'] & { index: GeometryArray }
  /** Model units. */
  tolerance: number
  vertexCount: number
  triangleCount: number
  /** The face's outline, six coordinates per segment; null when the face may have edges inside it too. */
  renderEdges: number[] | null
}

/** The mesh of one face, or of several, with positions relative to the Brep's render origin. */
export type BrepFacePart = Pick<GeneratedFaceMesh, 'data'>

/** What it takes to triangulate faces that were saved without a mesh. Each operation fails with an error. */
export interface BrepFaceTools {
  brepRenderMeshOptions(document: CoreDocument, displayQuality: string): BrepMeshOptions
  readBrepRenderTrims(brep: CoreBrep, core: ReadingCore): BrepTrimTables
  createBrepFaceRenderMesh(
    face: CoreBrepFace,
    faceIndex: number,
    trims: BrepTrimTables,
    options: BrepMeshOptions,
  ): GeneratedFaceMesh
  /** `generated` also turns triangles that disagree with their normals. */
  localBrepFaceGeometry(mesh: GeometryPayload, origin: PointTuple, generated?: boolean): BrepFacePart
  mergeBrepFaceGeometries(
    parts: BrepFacePart[],
    origin: PointTuple,
    trimEdges: Float32Array[],
    trimEdgeGroups: BrepTrimEdgeGroup[],
  ): GeometryPayload
}

export const brepFaceTools: BrepFaceTools = {
  brepRenderMeshOptions: (document, displayQuality) =>
    using(document.settings(), ({ modelUnitSystem, modelAbsoluteTolerance }) =>
      faceMeshOptions(displayQuality, modelUnitSystem.value, modelAbsoluteTolerance),
    ),
  readBrepRenderTrims,
  createBrepFaceRenderMesh,
  localBrepFaceGeometry,
  mergeBrepFaceGeometries,
}
