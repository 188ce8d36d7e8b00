import type {
  CompactObjectAttributes,
  DecodedDocument,
  DecodedObjectRecord,
  GeometryPayload,
  LayerRecord,
  MaterialRecord,
  ObjectGeometries,
  SourceObjectRecord,
} from '../../src/parse_worker/records.ts'

/** Small records as the parse worker sends them, for tests. */

export function attributesOf(
  id: string,
  more: Partial<CompactObjectAttributes> = {},
): CompactObjectAttributes {
  return {
    id,
    name: id,
    url: '',
    layerIndex: 0,
    mode: { name: 'ObjectMode_Normal', value: 0 },
    visible: true,
    isInstanceDefinitionObject: false,
    materialIndex: -1,
    materialSource: { name: 'ObjectMaterialSource_MaterialFromObject', value: 1 },
    colorSource: { name: 'ObjectColorSource_ColorFromLayer', value: 0 },
    castsShadows: true,
    receivesShadows: true,
    drawColor: { r: 255, g: 0, b: 0, a: 255 },
    geometry: {},
    ...more,
  }
}

export function recordOf<Type extends keyof ObjectGeometries>(
  objectType: Type,
  geometry: ObjectGeometries[Type],
  attributes: CompactObjectAttributes,
): DecodedObjectRecord {
  const record: SourceObjectRecord<Type> = {
    objectType,
    geometry,
    attributes,
    brepFaceCount: null,
    brepFaceGroups: null,
    brepNakedEdgeData: null,
    curveSegmentGroups: null,
  }
  return record as DecodedObjectRecord
}

const floats = (numbers: number[], itemSize = 3) => ({
  itemSize,
  type: 'Float32Array' as const,
  array: new Float32Array(numbers).buffer,
})

/** One triangle, or a polyline over three points. */
export function payloadOf({ colored = false } = {}): GeometryPayload {
  const position = floats([0, 0, 0, 1, 0, 0, 0, 1, 0])
  return { data: { attributes: colored ? { position, color: floats(Array(9).fill(1)) } : { position } } }
}

export function meshRecord(
  id: string,
  { colored = false, ...attributes }: Partial<CompactObjectAttributes> & { colored?: boolean } = {},
): DecodedObjectRecord {
  return recordOf('Mesh', payloadOf({ colored }), attributesOf(id, attributes))
}

export function documentOf(
  objects: DecodedObjectRecord[],
  tables: Partial<DecodedDocument> = {},
): DecodedDocument {
  return {
    objects,
    materials: [],
    layers: [{ visible: true, renderMaterialIndex: -1 } as LayerRecord],
    views: [],
    namedViews: [],
    groups: [],
    strings: [],
    settings: {},
    renderSettings: {},
    renderEnvironment: null,
    decodeStats: {} as DecodedDocument['decodeStats'],
    ...tables,
  }
}

/** A grey material without texture. */
export function materialRecord(id: string, more: Partial<MaterialRecord> = {}): MaterialRecord {
  const grey = { r: 100, g: 100, b: 100, a: 255 }
  return {
    id,
    name: '铝板',
    diffuseColor: grey,
    emissionColor: { r: 0, g: 0, b: 0, a: 255 },
    specularColor: grey,
    indexOfRefraction: 1,
    reflectivity: 0,
    transparency: 0,
    disableLighting: false,
    textures: [],
    pbrSupported: false,
    ...more,
  }
}
