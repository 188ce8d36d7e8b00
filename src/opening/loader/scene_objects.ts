import { BufferAttribute, BufferGeometry, Line, Material, Mesh, type Object3D, Points } from 'three'
import type {
  CompactObjectAttributes,
  DecodedObjectRecord,
  GeometryPayload,
  InstanceDefinitionRecord,
  SourceObjectRecord,
} from '../../base/model/decoded_objects.ts'
import { lightCopyOf } from '../../base/model/light_copy.ts'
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

/** Stands in until the document's tables are there and the object gets its own. */
const undressed = new Material()

/**
 * Every object of a file is a light copy of one of these. It keeps its matrix until `transform_snapshot.ts` moves it: else the library
 * would make those of the whole model anew for every look at it.
 */
const plain = {
  mesh: new Mesh(new BufferGeometry(), undressed),
  line: new Line(new BufferGeometry(), undressed),
  points: new Points(new BufferGeometry(), undressed),
}
for (const object of Object.values(plain)) {
  object.updateMatrix()
  object.matrixAutoUpdate = false
}

/** Stands where the points of its geometry count from. */
function draw<Kind extends keyof typeof plain>(kind: Kind, geometry: BufferGeometry): (typeof plain)[Kind] {
  const object = lightCopyOf(plain[kind]) as (typeof plain)[Kind]
  object.geometry = geometry
  const origin = renderOriginOf(object)
  if (origin) object.matrix.setPosition(...origin)
  return object
}

export type PlaceableRecord = Exclude<
  DecodedObjectRecord,
  InstanceDefinitionRecord | SourceObjectRecord<'InstanceReference'>
>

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
      return draw('points', readGeometry(record.geometry))
    case 'Mesh':
    case 'Extrusion':
    case 'SubD':
    case 'Brep':
      return buildMesh(record)
    case 'Curve':
      return draw('line', readGeometry(record.geometry))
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
  const mesh = draw('mesh', readGeometry(record.geometry))
  mesh.castShadow = attributes.castsShadows
  mesh.receiveShadow = attributes.receivesShadows
  if (record.objectType === 'Brep') {
    const data = dataOf(mesh)
    if (record.brepFaceCount) data.brepFaceCount = record.brepFaceCount
    if (record.brepFaceGroups) data.brepFaceGroups = record.brepFaceGroups
  }
  return mesh
}
