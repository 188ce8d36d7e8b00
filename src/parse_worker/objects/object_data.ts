import type { LoadWarning } from '../../base/model/decoded_document.ts'
import type {
  DecodedObjectRecord,
  GeometryPayload,
  LightGeometry,
  ObjectGeometries,
  PointTuple,
  SourceObjectRecord,
} from '../../base/model/decoded_objects.ts'
import { extractAnnotationData } from '../annotation/annotation_record.ts'
import {
  type Appearance,
  extractCompactObjectAttributes,
  extractRhinoObjectDisplayModeOverrides,
} from '../attributes/object_attributes.ts'
import { exportBrepGeometry } from '../brep/brep_geometry.ts'
import type { BrepFaceTools } from '../brep/face_tools.ts'
import { readExtrusionEdges } from '../brep/file_edges.ts'
import { restoreSavedCorners } from '../brep/saved_corners.ts'
import { LOADER_WARNING_PREFIX } from '../messages.ts'
import { enumName, enumRecord, shortEnumName, using } from '../reading/core_adapter.ts'
import type {
  CoreAnnotation,
  CoreAttributes,
  CoreBrep,
  CoreCurve,
  CoreExtrusion,
  CoreGeometry,
  CoreInstanceReference,
  CoreLight,
  CoreMesh,
  CorePoint,
  CorePointCloud,
  CoreSubD,
  CoreTextDot,
  ReadingCore,
} from '../reading/core_types.ts'
import { hasUsableCoordinates } from './coordinates.ts'
import { curveProfile, curveToPoints } from './curve_sampling.ts'
import { extrusionMesh } from './extrusion_mesh.ts'
import { budgetPointCloudGeometry, exportMeshGeometry, type PointCloudStatistics } from './mesh_export.ts'

/** What the conversions of one decode share; the budgets and statistics run on from object to object. */
export interface ObjectReading extends Appearance {
  core: ReadingCore
  displayQuality: string
  /** Coarser where there are many: a perforated sheet has a circle for each hole. */
  curveQuality: string
  faceTools: BrepFaceTools
  /** Viewports that an object may have a display mode of its own in. */
  viewportIds: readonly string[]
  /** Decals show textures of the document; without any, no object has to be asked for them. */
  hasTextures: boolean
  pointCloudDecodeStats: PointCloudStatistics
  warn(warning: LoadWarning): void
}

/** The parts of a record that depend on the type of its geometry. */
interface Conversion
  extends Partial<
    Omit<SourceObjectRecord<keyof ObjectGeometries>, 'geometry' | 'objectType' | 'attributes'>
  > {
  geometry: ObjectGeometries[keyof ObjectGeometries] | null
}

type Converter = (geometry: never, reading: ObjectReading, attributes: CoreAttributes) => Conversion

const MATRIX_INDICES = [0, 1, 2, 3] as const
const TRANSFORM_MEMBERS = MATRIX_INDICES.flatMap((row) =>
  MATRIX_INDICES.map((column) => `m${row}${column}` as const),
)

/** By type name; objects of every other type are reported and left out. */
const converters: Record<keyof ObjectGeometries, Converter> = {
  Curve: convertCurve,
  Point: convertPoint,
  PointSet: (cloud: CorePointCloud, { displayQuality, pointCloudDecodeStats }) => ({
    geometry: budgetPointCloudGeometry(cloud, displayQuality, pointCloudDecodeStats),
  }),
  Mesh: (mesh: CoreMesh) => ({ geometry: exportMeshGeometry(mesh) }),
  Brep: convertBrep,
  Extrusion: convertExtrusion,
  SubD: convertSubD,
  TextDot: ({ point, text, secondaryText, fontHeight, fontFace }: CoreTextDot) => ({
    geometry: { point, text, secondaryText, fontHeight, fontFace },
  }),
  Light: convertLight,
  InstanceReference: convertInstanceReference,
  Annotation: (annotation: CoreAnnotation, reading) => ({
    geometry: extractAnnotationData(annotation, reading),
  }),
}

/** The record of one source object, or null when it has nothing to show. The caller deletes both wrappers. */
export function extractObjectData(
  geometry: CoreGeometry,
  attributes: CoreAttributes,
  reading: ObjectReading,
): DecodedObjectRecord | null {
  const objectType = shortEnumName(geometry.objectType) as keyof ObjectGeometries
  const convert = converters[objectType] as Converter | undefined
  const warn = (type: LoadWarning['type'], text: string) =>
    reading.warn({ type, message: LOADER_WARNING_PREFIX + text, guid: attributes.id })

  // What a block is made of stands where the block is placed.
  if (shortEnumName(attributes.activeSpace) === 'PageSpace' && !attributes.isInstanceDefinitionObject) {
    // Millimetres of paper; in the model they would lie about its origin.
    warn('page space', `${enumName(geometry.objectType)} stands on a printed page.`)
    return null
  }
  if (!convert) {
    warn('not implemented', `Conversion not implemented for ${enumName(geometry.objectType)}`)
  }
  const conversion = convert?.(geometry as never, reading, attributes)
  if (!conversion?.geometry) {
    warn('missing mesh', `${enumName(geometry.objectType)} has no associated mesh geometry.`)
    return null
  }
  if (!hasUsableCoordinates(conversion.geometry)) {
    warn('damaged geometry', `${enumName(geometry.objectType)} has coordinates that are no place.`)
    return null
  }
  if (reading.hasTextures && using(attributes.decals(), (decals) => decals.count) > 0) {
    warn('no conversion', 'No conversion exists for the decals associated with this object.')
  }
  const record = {
    geometry: conversion.geometry,
    attributes: extractCompactObjectAttributes(attributes, geometry, reading),
    objectType,
    brepFaceCount: conversion.brepFaceCount ?? null,
    brepFaceGroups: conversion.brepFaceGroups ?? null,
  }
  const overrides = extractRhinoObjectDisplayModeOverrides(attributes, reading.viewportIds)
  if (overrides.length > 0) record.attributes.displayModeOverrides = overrides
  return record as DecodedObjectRecord
}

function pointsGeometry(points: PointTuple[]): GeometryPayload {
  const [origin = [0, 0, 0]] = points
  const position = new Float32Array(points.length * 3)
  points.forEach((point, index) => {
    for (let axis = 0; axis < 3; axis++) position[index * 3 + axis] = point[axis]! - origin[axis]!
  })
  return {
    data: { attributes: { position: { itemSize: 3, array: position } } },
    userData: { tavikBrepRenderOrigin: origin },
  }
}

function convertCurve(curve: CoreCurve, reading: ObjectReading): Conversion {
  const bends: number[] = []
  const geometry = pointsGeometry(curveToPoints(curve, curveProfile(reading.curveQuality), bends))
  geometry.userData!.tavikCurveBends = bends
  return { geometry }
}

function convertPoint(point: CorePoint, { document }: ObjectReading, attributes: CoreAttributes): Conversion {
  const geometry = pointsGeometry([point.location])
  const { r, g, b } = attributes.drawColor(document)
  const color = new Float32Array([r / 255, g / 255, b / 255])
  geometry.data.attributes['color'] = { itemSize: 3, array: color }
  return { geometry }
}

function convertBrep(brep: CoreBrep, reading: ObjectReading, attributes: CoreAttributes): Conversion {
  const reportFace = (faceIndex: number, reason: string) => {
    const message = `曲面 ${faceIndex + 1} 显示网格生成失败：${reason}`
    reading.warn({ type: 'missing mesh', message, guid: attributes.id, faceIndex })
  }
  const conversion = exportBrepGeometry(brep, { ...reading, reportFace })
  return { ...conversion, brepFaceCount: conversion.brepFaceGroups.length }
}

function convertExtrusion(
  extrusion: CoreExtrusion,
  reading: ObjectReading,
  attributes: CoreAttributes,
): Conversion {
  const { core, document, displayQuality, faceTools } = reading
  const ownMesh = () =>
    extrusionMesh(extrusion, faceTools.brepRenderMeshOptions(document, displayQuality).displayTolerance)
  const saved = exportAndRelease(extrusion.getMesh(core.MeshType.Any))
  if (saved.geometry?.data.index) {
    restoreSavedCorners(saved.geometry, () => verticesOf(ownMesh()))
    return { geometry: withEdges(saved.geometry, extrusion) }
  }
  const geometry = ownMesh()
  if (geometry) return { geometry: withEdges(geometry, extrusion) }
  return using(extrusion.toBrep(true), (brep) => ({
    geometry: brep && convertBrep(brep, reading, attributes).geometry,
  }))
}

/** A box has none that bend. */
const cornersOfBox = 36

function withEdges(geometry: GeometryPayload, extrusion: CoreExtrusion): GeometryPayload {
  const { data, userData } = geometry
  if (data.index!.array.length > cornersOfBox)
    userData!.tavikFileEdges = readExtrusionEdges(extrusion, userData!.tavikBrepRenderOrigin)
  return geometry
}

/** In the file's coordinates. */
function verticesOf(mesh: GeometryPayload | null): PointTuple[] {
  if (!mesh) return []
  const positions = mesh.data.attributes['position']!.array as Float32Array
  const [x, y, z] = mesh.userData!.tavikBrepRenderOrigin
  return Array.from({ length: positions.length / 3 }, (_, vertex) => [
    positions[vertex * 3]! + x,
    positions[vertex * 3 + 1]! + y,
    positions[vertex * 3 + 2]! + z,
  ])
}

function exportAndRelease(mesh: CoreMesh | null): { geometry: GeometryPayload | null } {
  return using(mesh, () => ({ geometry: mesh && exportMeshGeometry(mesh) }))
}

function convertSubD(subd: CoreSubD, { core }: ObjectReading): Conversion {
  subd.subdivide(3)
  return exportAndRelease(core.Mesh.createFromSubDControlNet(subd, false))
}

function convertLight(light: CoreLight, reading: ObjectReading, attributes: CoreAttributes): Conversion {
  const geometry: LightGeometry = {
    isEnabled: light.isEnabled,
    lightStyle: enumRecord(light.lightStyle),
    location: light.location,
    direction: light.direction,
    width: light.width,
    length: light.length,
    spotAngleRadians: light.spotAngleRadians,
    intensity: light.intensity,
    diffuse: light.diffuse,
  }
  const style = geometry.lightStyle.name
  if (style === 'LightStyle_WorldLinear') {
    const message = `${LOADER_WARNING_PREFIX}No conversion exists for ${enumName(light.objectType)} ${style}`
    reading.warn({ type: 'no conversion', message, guid: attributes.id })
  }
  return { geometry }
}

function convertInstanceReference(reference: CoreInstanceReference): Conversion {
  // Entry by entry: the core's own list is rounded to 32-bit floats, which moves a block far from the origin.
  const array = using(reference.xform, (transform) => TRANSFORM_MEMBERS.map((member) => transform[member]))
  return { geometry: { parentIdefId: reference.parentIdefId, xform: { array } } }
}
