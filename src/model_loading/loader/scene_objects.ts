/*
 * Turns one decoded record into a three.js object. The record's type selects a builder, which
 * reads the geometry and takes its material or label from the shared makers passed in. Name,
 * attributes and type are then attached in one place, so the builders add only data peculiar to
 * their kind. Null travels up unchanged when there is nothing to draw.
 */
import { BufferGeometryLoader, Line, Mesh, type Object3D, Points } from 'three'
import { dataOf } from '../../display/core/user_data_keys.ts'
import type {
  DecodedObjectRecord,
  GeometryPayload,
  InstanceDefinitionRecord,
  SourceObjectRecord,
} from '../../parse_worker/records.ts'
import { curveSegmentsInOrder, normalizeNakedEdges } from '../core/object_metadata.ts'
import { buildAnnotation, buildTextDot } from './annotation_objects.ts'
import type { LabelMaker } from './label_sprites.ts'
import { buildLight } from './light_objects.ts'
import type { DocumentMaterials } from './materials.ts'

/** Makes views on the bytes that the worker moved here; nothing is copied. */
const geometryReader = new BufferGeometryLoader()
const readGeometry = (payload: GeometryPayload) => geometryReader.parse(payload)

/**
 * Definitions and references of blocks are left out, because buildGeometry handles them before it
 * comes here.
 */
export type PlaceableRecord = Exclude<
  DecodedObjectRecord,
  InstanceDefinitionRecord | SourceObjectRecord<'InstanceReference'>
>

/** The scene object of a record; null for a record that has nothing to draw. */
export function buildSceneObject(
  record: PlaceableRecord,
  materials: DocumentMaterials,
  labels: LabelMaker,
): Object3D | null {
  const { attributes, objectType } = record
  const object = drawableOf(record, materials, labels)
  if (!object) return null
  if (attributes.name) object.name = attributes.name
  const data = dataOf(object)
  data.attributes = attributes
  // A type that the builder has already set wins over the record's.
  data.objectType ??= objectType
  return object
}

function drawableOf(
  record: PlaceableRecord,
  materials: DocumentMaterials,
  labels: LabelMaker,
): Object3D | null {
  switch (record.objectType) {
    case 'Point':
    case 'PointSet':
      return buildPoints(record, materials)
    case 'Mesh':
    case 'Extrusion':
    case 'SubD':
    case 'Brep':
      return buildMesh(record, materials)
    case 'Curve':
      return buildCurve(record, materials)
    case 'TextDot':
      return buildTextDot(record, labels)
    case 'Annotation':
      return buildAnnotation(record, labels)
    case 'Light':
      return buildLight(record.geometry, record.attributes)
    default:
      return null
  }
}

function buildPoints(
  { geometry, attributes }: SourceObjectRecord<'Point' | 'PointSet'>,
  materials: DocumentMaterials,
) {
  const points = readGeometry(geometry)
  // Points with colours of their own get no draw color, so null is passed for them; otherwise the
  // color comes from the attributes.
  return new Points(
    points,
    materials.pointMaterial(points.hasAttribute('color') ? null : attributes.drawColor),
  )
}

type SurfaceRecord = SourceObjectRecord<'Mesh' | 'Extrusion' | 'SubD' | 'Brep'>

function buildMesh(record: SurfaceRecord, materials: DocumentMaterials): Mesh | null {
  const { attributes } = record
  // A surface can arrive without a mesh; buildGeometry then skips the record.
  if (!record.geometry) return null
  const geometry = readGeometry(record.geometry)
  const mesh = new Mesh(geometry, materials.surfaceMaterial(attributes, geometry.hasAttribute('color')))
  mesh.castShadow = attributes.castsShadows
  mesh.receiveShadow = attributes.receivesShadows
  // Vertices are relative to this origin when there is one. With origin [1000, 0, 0], a vertex at
  // (1, 2, 3) appears at (1001, 2, 3) in the parent's space, so code that reads raw positions has
  // to apply the mesh's matrix.
  const origin = record.geometry.userData?.tavikBrepRenderOrigin
  if (origin) mesh.position.fromArray(origin)
  if (record.objectType === 'Brep') {
    const data = dataOf(mesh)
    // Zero and missing counts are both left unset, so readers must expect the field to be absent.
    if (record.brepFaceCount) data.brepFaceCount = record.brepFaceCount
    if (record.brepFaceGroups) data.brepFaceGroups = record.brepFaceGroups
    if (record.brepNakedEdgeData) data.brepNakedEdgeData = normalizeNakedEdges(record.brepNakedEdgeData)
  }
  return mesh
}

function buildCurve(record: SourceObjectRecord<'Curve'>, materials: DocumentMaterials): Line {
  const geometry = readGeometry(record.geometry)
  // Line joins consecutive vertices without closing the curve: 4 vertices draw 3 segments.
  const line = new Line(geometry, materials.lineMaterial(record.attributes.drawColor))
  // The groups are put in order against the number of vertices actually read; without a result the
  // line carries no segment data.
  const segments = curveSegmentsInOrder(record.curveSegmentGroups, geometry.getAttribute('position').count)
  if (segments) dataOf(line).curveSegmentGroups = segments
  return line
}
