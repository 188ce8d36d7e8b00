import type {
  DecodedDocument,
  DocumentSettingsRecord,
  LayerRecord,
  LoadWarning,
  ViewportRecord,
  ViewRecord,
} from '../base/model/decoded_document.ts'
import type { InstanceDefinitionRecord } from '../base/model/decoded_objects.ts'
import { NIL_GUID } from '../base/model/guid.ts'
import { extractProperties } from './attributes/plain_copy.ts'
import type { ViewState } from './core/view_display_modes.ts'
import { enumRecord, mapTable, using } from './reading/core_adapter.ts'
import type { CoreLayer, CoreView, CoreViewport, ReadingCore } from './reading/core_types.ts'
import type { OpenedDocument } from './reading/document_reader.ts'
import {
  extractRenderEnvironmentSafe,
  extractRenderSettingsSafe,
  getNativeRenderSettings,
  safeRenderDelete,
} from './render/render_settings.ts'
import { extractMaterial } from './render/textures.ts'

/** The blocks of a document, each with the ids of the objects it is made of. */
export function readInstanceDefinitions(
  core: ReadingCore,
  { document }: OpenedDocument,
): InstanceDefinitionRecord[] {
  return mapTable(core, document.instanceDefinitions(), (definition) => ({
    objectType: 'InstanceDefinition',
    geometry: null,
    attributes: {
      id: definition.id,
      name: definition.name,
      description: definition.description,
      objectIds: definition.getObjectIds(),
      sourceArchive: definition.sourceArchive,
      updateType: enumRecord(definition.updateType),
      userStrings: definition.getUserStrings(),
    },
  }))
}

/** Everything of a document but its objects. */
export function readDocumentTables(
  core: ReadingCore,
  { document, viewStates }: OpenedDocument,
  warn: (warning: LoadWarning) => void,
): Omit<DecodedDocument, 'objects' | 'decodeStats'> {
  const textures = { core, document, warn, embeddedTextureImages: new Map() }
  return using(document.settings(), (settings) => {
    const renderSettings = getNativeRenderSettings(settings)
    try {
      return {
        materials: mapTable(core, document.materials(), (material) => extractMaterial(material, textures)),
        layers: mapTable(core, document.layers(), layerRecord),
        views: withStates(mapTable(core, document.views(), viewRecord), viewStates.views),
        namedViews: withStates(mapTable(core, document.namedViews(), viewRecord), viewStates.namedViews),
        groups: mapTable(core, document.groups(), ({ id, name, index }) => ({ id, name, index })),
        strings: mapTable(core, document.strings(), (entry) => entry),
        settings: extractProperties(settings) as unknown as DocumentSettingsRecord,
        renderSettings: extractRenderSettingsSafe(renderSettings),
        renderEnvironment: extractRenderEnvironmentSafe(document, renderSettings),
      }
    } finally {
      safeRenderDelete(renderSettings)
    }
  })
}

function layerRecord(layer: CoreLayer): LayerRecord {
  return {
    id: layer.id,
    parentLayerId: layer.parentLayerId,
    name: layer.name,
    fullPath: layer.fullPath,
    color: layer.color,
    visible: layer.visible,
    locked: layer.locked,
    expanded: layer.expanded,
    renderMaterialIndex: layer.renderMaterialIndex,
  }
}

function viewRecord(view: CoreView): ViewRecord {
  return { ...extractProperties(view), name: view.name, viewport: viewportRecord(view.getViewport()) }
}

/** When the lists differ in length, nobody knows which state belongs to which view. */
function withStates(views: ViewRecord[], states: readonly ViewState[]): ViewRecord[] {
  return views.length === states.length ? views.map((view, at) => ({ ...view, ...states[at] })) : views
}

function viewportRecord(viewport: CoreViewport): ViewportRecord {
  const { left, right, bottom, top } = viewport.getFrustum()
  return {
    id: viewport.id,
    isPerspectiveProjection: viewport.isPerspectiveProjection,
    isParallelProjection: viewport.isParallelProjection,
    cameraLocation: viewport.cameraLocation,
    cameraDirection: viewport.cameraDirection,
    cameraUp: viewport.cameraUp,
    targetPoint: viewport.targetPoint,
    cameraAngle: viewport.cameraAngle,
    frustumSize: [right - left, top - bottom],
    screenPort: viewport.screenPort,
  }
}

/** Ids of the viewports that objects may name a display mode for: those of the views, and nil for every view. */
export function displayModeViewportIds(core: ReadingCore, { document }: OpenedDocument): string[] {
  const viewportId = (view: CoreView) => view.getViewport().id
  return [
    ...new Set([
      NIL_GUID,
      ...mapTable(core, document.views(), viewportId),
      ...mapTable(core, document.namedViews(), viewportId),
    ]),
  ]
}

export function hasTextureContent({ document }: OpenedDocument): boolean {
  return using(document.renderContent(), (contents) => {
    for (let index = 0; index < contents.count; index++) {
      if (using(contents.get(index)!, (content) => content.kind) === 'texture') return true
    }
    return false
  })
}
