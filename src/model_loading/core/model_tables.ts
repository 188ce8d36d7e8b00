import type { Material, Object3D } from 'three'
import type { FileView } from '../../display/core/file_appearance.ts'
import type {
  DecodeStatistics,
  DocumentSettingsRecord,
  LoadWarning,
  RenderEnvironmentRecord,
  RenderSettingsRecord,
} from '../../parse_worker/records.ts'
import type { ModelLayer } from '../records.ts'

/** What the page keeps of a file beside its objects, on the root of the model. */
export interface ModelTables {
  /** Objects name their layer by its place here. New layers of the session are added at the end. */
  layers: ModelLayer[]
  views: FileView[]
  namedViews: FileView[]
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
