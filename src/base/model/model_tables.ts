import type { Material, Object3D } from 'three'
import type {
  DecodeStatistics,
  DocumentSettingsRecord,
  LayerRecord,
  LoadWarning,
  RenderEnvironmentRecord,
  RenderSettingsRecord,
  ViewRecord,
} from './decoded_document.ts'

/** A layer of the file, or one that was added in the session. */
export interface ModelLayer extends LayerRecord {
  tavikSessionOnly?: true
  /** It has another name than in the file. */
  tavikRenamed?: true
}

/** What the page keeps of a file beside its objects, on the root of the model. */
export interface ModelTables {
  /** Objects name their layer by its place here. New layers of the session are added at the end. */
  layers: ModelLayer[]
  views: ViewRecord[]
  namedViews: ViewRecord[]
  settings: DocumentSettingsRecord & { renderSettings: RenderSettingsRecord }
  renderEnvironment: RenderEnvironmentRecord | null
  decodeStats: DecodeStatistics
  /** Everything that the model's objects were loaded with. */
  materials: Material[]
  warnings: LoadWarning[]
}

export function putTables(model: Object3D, tables: ModelTables) {
  Object.assign(model.userData, tables)
}

/** Nothing while no model is open. */
export function tablesOf(model: Object3D | null | undefined): Partial<ModelTables> {
  return model?.userData ?? {}
}
