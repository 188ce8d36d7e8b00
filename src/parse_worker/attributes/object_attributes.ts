import type {
  ColorRecord,
  CompactGeometryMetadata,
  CompactObjectAttributes,
  CurveType,
  DisplayModeOverride,
} from '../../base/model/decoded_objects.ts'
import { readRhinoObjectDisplayModeOverrides } from '../core/attributes_archive.ts'
import { coreClassName, enumRecord, readableMembers, shortEnumName } from '../reading/core_adapter.ts'
import type { CoreAttributes, CoreDocument, CoreGeometry, CoreLinetypeTable } from '../reading/core_types.ts'
import { compactObjectMetadataValue } from './plain_copy.ts'

/**
 * What the page knows of an object beside its shape: the members that it shows, searches or draws by. They are written
 * out one by one: tens of thousands of objects come by here, and a record built name by name takes twice the time.
 */
export function extractCompactObjectAttributes(
  attributes: CoreAttributes,
  geometry: CoreGeometry,
  appearance: Appearance,
): CompactObjectAttributes {
  const colorSource = enumRecord(attributes.colorSource)
  const layerIndex = attributes.layerIndex
  const record: CompactObjectAttributes = {
    id: attributes.id,
    name: attributes.name,
    url: attributes.url,
    layerIndex,
    mode: enumRecord(attributes.mode),
    visible: attributes.visible,
    isInstanceDefinitionObject: attributes.isInstanceDefinitionObject,
    materialIndex: attributes.materialIndex,
    materialSource: enumRecord(attributes.materialSource),
    colorSource,
    drawColor:
      colorSource.name === 'ObjectColorSource_ColorFromLayer'
        ? layerColor(attributes, layerIndex, appearance)
        : attributes.drawColor(appearance.document),
    castsShadows: attributes.castsShadows,
    receivesShadows: attributes.receivesShadows,
    geometry: extractCompactGeometryMetadata(geometry),
  }
  if (record.geometry.curveType && isDashed(attributes, appearance)) record.isDashed = true
  if (attributes.groupCount > 0) record.groupIds = attributes.getGroupList()
  if (attributes.userStringCount > 0) record.userStrings = attributes.getUserStrings()
  return record
}

/** What the tables of a document say of how its objects look. */
export interface Appearance {
  document: CoreDocument
  /** Null without any. */
  linetypes: CoreLinetypeTable | null
  /** Whether lines of a layer have gaps, as far as objects have asked. */
  dashedLayers: Map<number, boolean>
  /** Colours by layer index, as far as objects have asked for them. */
  layerColors: Map<number, ColorRecord>
}

/** Objects of one layer share its colour: the core is asked once, and the record crosses to the page once a message. */
function layerColor(attributes: CoreAttributes, layerIndex: number, colors: Appearance): ColorRecord {
  let color = colors.layerColors.get(layerIndex)
  if (!color) {
    color = attributes.drawColor(colors.document)
    colors.layerColors.set(layerIndex, color)
  }
  return color
}

function isDashed(attributes: CoreAttributes, { linetypes, dashedLayers }: Appearance): boolean {
  if (!linetypes) return false
  const hasGaps = () => (linetypes.fromAttributes(attributes)?.segmentCount ?? 0) > 1
  if (shortEnumName(attributes.linetypeSource) !== 'LinetypeFromLayer') return hasGaps()
  const { layerIndex } = attributes
  const known = dashedLayers.get(layerIndex) ?? hasGaps()
  dashedLayers.set(layerIndex, known)
  return known
}

const compactGeometryMetadataFields: readonly (keyof CompactGeometryMetadata)[] = [
  'degree',
  'isClosed',
  'isPeriodic',
  'isSolid',
  'isSurface',
  'isManifold',
  'faceCount',
  'radius',
  'angle',
  'angleRadians',
  'angleDegrees',
  'plane',
  'point',
  'points',
  'plainText',
  'plainTextWithFields',
  'text',
  'secondaryText',
  'fontFace',
  'fontHeight',
  'dimensionStyleId',
  'annotationType',
]

const metadataFieldsByClass = new WeakMap<object, typeof compactGeometryMetadataFields>()

/** Which of the fields a class of geometry has. */
function metadataFields(geometry: CoreGeometry): typeof compactGeometryMetadataFields {
  const prototype = Object.getPrototypeOf(geometry)
  let fields = metadataFieldsByClass.get(prototype)
  if (!fields) {
    const members = new Set(readableMembers(geometry))
    // Only annotations name their points; elsewhere they are the geometry itself.
    if (shortEnumName(geometry.objectType) !== 'Annotation') members.delete('points')
    fields = compactGeometryMetadataFields.filter((name) => members.has(name))
    metadataFieldsByClass.set(prototype, fields)
  }
  return fields
}

/** What the page shows and measures by, of an object's own geometry. */
function extractCompactGeometryMetadata(geometry: CoreGeometry): CompactGeometryMetadata {
  const objectType = enumRecord(geometry.objectType)
  const metadata: CompactGeometryMetadata = { objectType }
  // The core has no member for the kind of a curve: its class tells it.
  if (objectType.name === 'ObjectType_Curve') metadata.curveType = coreClassName(geometry) as CurveType
  for (const name of metadataFields(geometry)) {
    const value = (geometry as unknown as Record<string, unknown>)[name]
    if (value !== undefined) metadata[name] = compactObjectMetadataValue(value) as never
  }
  if (geometry.userStringCount > 0) metadata.userStrings = geometry.getUserStrings()
  return metadata
}

/**
 * The display modes saved for this object in single views. `viewportIds` are the viewports that could have one: asking
 * for them is far cheaper than encoding the attributes of every object.
 */
export function extractRhinoObjectDisplayModeOverrides(
  attributes: CoreAttributes,
  viewportIds: readonly string[],
): DisplayModeOverride[] {
  try {
    if (!viewportIds.some((id) => attributes.hasDisplayModeOverride(id))) return []
    return readRhinoObjectDisplayModeOverrides(attributes.encode(), attributes.id)
  } catch {
    return []
  }
}
