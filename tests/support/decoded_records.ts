/*
 * Builds decoded records by laying the caller's values over full defaults, so a test names only
 * what matters to it. `meshRecord` combines `attributesOf`, `payloadOf` and `recordOf`, and
 * `documentOf` puts such objects beside a single layer, the one that the default `layerIndex` of 0
 * points to. Merging is shallow: a nested value from the caller replaces the default as a whole.
 */
import type {
  DecodedDocument,
  DecodeStatistics,
  LayerRecord,
  MaterialRecord,
  ViewportRecord,
  ViewRecord,
} from '../../src/base/model/decoded_document.ts'
import type {
  CompactObjectAttributes,
  DecodedObjectRecord,
  GeometryPayload,
  ObjectGeometries,
  SourceObjectRecord,
} from '../../src/base/model/decoded_objects.ts'

/** Small records as the parse worker sends them, for tests. */

export function attributesOf(
  id: string,
  more: Partial<CompactObjectAttributes> = {},
): CompactObjectAttributes {
  // The id serves as the name too, unless `more` brings another. A key that is present but
  // undefined also replaces its default.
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

/** The `mode` of an object that the file locks. */
export const lockedMode = { name: 'ObjectMode_Locked', value: 2 }

export function recordOf<Type extends keyof ObjectGeometries>(
  objectType: Type,
  geometry: ObjectGeometries[Type],
  attributes: CompactObjectAttributes,
): DecodedObjectRecord {
  // Typed by `Type` before the cast at the end, so the compiler still reports a missing field or a
  // geometry that does not fit.
  const record: SourceObjectRecord<Type> = {
    objectType,
    geometry,
    attributes,
    brepFaceCount: null,
    brepFaceGroups: null,
  }
  return record as DecodedObjectRecord
}

const floats = (numbers: number[], itemSize = 3) => ({
  itemSize,
  array: new Float32Array(numbers),
})

/** One triangle, or a polyline over three points. */
export function payloadOf({ colored = false } = {}): GeometryPayload {
  // Nine numbers at three per point make three corners, with no index list.
  const position = floats([0, 0, 0, 1, 0, 0, 0, 1, 0])
  // Nine ones are white for each of the three points; the colours must match the positions in
  // number.
  return { data: { attributes: colored ? { position, color: floats(Array(9).fill(1)) } : { position } } }
}

/**
 * `colored` is taken out first, so it shapes the geometry and does not end up among the
 * attributes.
 */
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
  // `tables` comes last and can replace even `objects`. The statistics stay at zero however many
  // objects are passed; a test that reads counts must give them.
  return {
    objects,
    materials: [],
    layers: [layerRecord()],
    views: [],
    namedViews: [],
    groups: [],
    strings: [],
    settings: { modelUnitSystem: { name: 'UnitSystem_Millimeters', value: 2 } },
    renderSettings: {},
    renderEnvironment: null,
    decodeStats: decodeStatistics(),
    ...tables,
  }
}

export function layerRecord(more: Partial<LayerRecord> = {}): LayerRecord {
  return {
    id: '',
    parentLayerId: '',
    name: '',
    fullPath: '',
    color: { r: 0, g: 0, b: 0, a: 255 },
    visible: true,
    locked: false,
    expanded: true,
    renderMaterialIndex: -1,
    ...more,
  }
}

/** A perspective view of the origin. */
export function viewRecord(name: string, viewport: Partial<ViewportRecord> = {}): ViewRecord {
  // The camera stands 10 before the target and looks along y. Direction and target are not derived
  // from the location, so whoever moves the camera must pass them as well.
  return {
    name,
    viewport: {
      id: '',
      isPerspectiveProjection: true,
      isParallelProjection: false,
      cameraLocation: [0, -10, 0],
      cameraDirection: [0, 1, 0],
      cameraUp: [0, 0, 1],
      targetPoint: [0, 0, 0],
      cameraAngle: 0.3,
      frustumSize: [10, 10],
      screenPort: [0, 0, 100, 100],
      ...viewport,
    },
  }
}

/** Of a sound file of which nothing was left out. */
export function decodeStatistics(more: Partial<DecodeStatistics> = {}): DecodeStatistics {
  return {
    sourceObjectCount: 0,
    readObjectCount: 0,
    isDamaged: false,
    lostObjects: 0,
    unknownObjects: 0,
    performanceBudgetApplied: false,
    retainedDocumentObjectsForFastDecode: false,
    sourcePointCloudPoints: 0,
    retainedPointCloudPoints: 0,
    skippedPointCloudPoints: 0,
    ...more,
  }
}

/** A grey material without texture. */
export function materialRecord(id: string, more: Partial<MaterialRecord> = {}): MaterialRecord {
  // Diffuse and specular colour share this one object: changing it in place changes both, while
  // passing a new colour in `more` replaces only one.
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
