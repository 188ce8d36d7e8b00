import { BufferAttribute, BufferGeometry, Line, Material, Mesh, type Object3D, Points } from 'three'
import type {
  CompactObjectAttributes,
  DecodedObjectRecord,
  GeometryPayload,
  InstanceDefinitionRecord,
  SourceObjectRecord,
} from '../../base/model/decoded_objects.ts'
import { dataOf, geometryDataOf, renderOriginOf } from '../../base/model/object_data.ts'
import type { LabelMaker } from '../../open_model/labels/label_sprites.ts'
import { buildAnnotation, buildTextDot } from './annotation_objects.ts'
import { buildLight } from './light_objects.ts'

/** Draws from the arrays as the worker sent them; nothing is copied. */
function readGeometry({ data, userData }: GeometryPayload): BufferGeometry {
  const geometry = new BufferGeometry()
  if (data.index) geometry.setIndex(new BufferAttribute(data.index.array, 1))
  for (const [name, { array, itemSize }] of Object.entries(data.attributes)) {
    geometry.setAttribute(name, new BufferAttribute(array, itemSize))
  }
  Object.assign(geometryDataOf(geometry), userData)
  return geometry
}

/**
 * Puts an object where its points count from. It keeps its matrix until `transform_snapshot.ts` moves it: else the library would
 * make those of the whole model anew for every look at it.
 */
function placed<Drawn extends Mesh | Line | Points>(object: Drawn): Drawn {
  const origin = renderOriginOf(object)
  if (origin) object.position.fromArray(origin)
  object.updateMatrix()
  object.matrixAutoUpdate = false
  return object
}

export type PlaceableRecord = Exclude<
  DecodedObjectRecord,
  InstanceDefinitionRecord | SourceObjectRecord<'InstanceReference'>
>

/** Stands in until the document's tables are there and the object gets its own. */
const undressed = new Material()

/** An object of the file has all of them. */
export function fileAttributesOf(object: Object3D): CompactObjectAttributes {
  return dataOf(object).attributes as CompactObjectAttributes
}

/** The scene object of a record, still without its material; null for a record that has nothing to draw. */
export function buildSceneObject(record: PlaceableRecord, labels: LabelMaker): Object3D | null {
  const { attributes, objectType } = record
  const object = drawableOf(record, labels)
  if (!object) return null
  if (attributes.name) object.name = attributes.name
  const data = dataOf(object)
  data.attributes = attributes
  data.objectType ??= objectType
  return object
}

function drawableOf(record: PlaceableRecord, labels: LabelMaker): Object3D | null {
  switch (record.objectType) {
    case 'Point':
    case 'PointSet':
      return placed(new Points(readGeometry(record.geometry), undressed))
    case 'Mesh':
    case 'Extrusion':
    case 'SubD':
    case 'Brep':
      return buildMesh(record)
    case 'Curve':
      return placed(new Line(readGeometry(record.geometry), undressed))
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

function buildMesh(record: SourceObjectRecord<'Mesh' | 'Extrusion' | 'SubD' | 'Brep'>): Mesh | null {
  const { attributes } = record
  if (!record.geometry) return null
  const mesh = placed(new Mesh(readGeometry(record.geometry), undressed))
  mesh.castShadow = attributes.castsShadows
  mesh.receiveShadow = attributes.receivesShadows
  if (record.objectType === 'Brep') {
    const data = dataOf(mesh)
    if (record.brepFaceCount) data.brepFaceCount = record.brepFaceCount
    if (record.brepFaceGroups) data.brepFaceGroups = record.brepFaceGroups
  }
  return mesh
}
