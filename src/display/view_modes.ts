import type { Camera, Mesh, Object3D } from 'three'
import type { ViewRecord } from '../base/model/decoded_document.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import { dataOf, isPlainMesh } from '../base/model/object_data.ts'
import { isBlockInstance } from '../base/model/object_kinds.ts'
import { type DisplayMode, normalizeDisplayMode } from '../base/view/display_modes.ts'
import { VIEW_KEYS } from '../base/view/view_keys.ts'
import type { App, Module } from './app.ts'
import {
  allOverridesRendered,
  effectiveDisplayMode,
  type OverrideLists,
  viewportIdOf,
} from './core/display_mode_overrides.ts'
import { readFileBackground, readFileDisplayModes } from './core/file_appearance.ts'

/** What the file says about how its views, and single objects in them, are drawn. */
export function createViewModes(app: App) {
  const { session, shell, display } = app
  const state = session.display
  const ownMode = () => normalizeDisplayMode(session.shell.displaySettings.displayMode)

  /** Of the view that is being drawn: each of the four has its own. */
  const drawnMode = () => state.drawnDisplayMode ?? ownMode()

  function fileViews(): readonly ViewRecord[] {
    return tablesOf(session.opened.currentModel).views ?? []
  }

  function takeFileAppearance() {
    const { settings, views = [] } = tablesOf(session.opened.currentModel)
    const { displayMode, quadDisplayModes } = readFileDisplayModes(views)
    const backgroundColor = readFileBackground(settings, views)
    shell.wearAppearance({ ...(displayMode && { displayMode }), ...(backgroundColor && { backgroundColor }) })
    app.views.takeQuadDisplayModes(quadDisplayModes)
    // The new modes may need edges that the old ones did without.
    display.scheduleEdgeBatch()
  }

  /** Nearly every file has none, and then nobody asks its objects. */
  const hasOverrides = () => session.opened.modelHasOwnDisplayModes

  function overridesOf(object: Object3D): OverrideLists {
    const lists = []
    const model = session.opened.currentModel
    for (let node: Object3D | null = object; node && node !== model; node = node.parent) {
      const overrides = dataOf(node).attributes?.displayModeOverrides
      if (overrides && (node === object || isBlockInstance(node))) lists.push(overrides)
    }
    return lists
  }

  /** The file's view that the single view stands for. */
  const currentViewportId = () => viewportIdOf(fileViews(), session.views.singleViewPreset)

  /** The file's view that a camera stands for; empty as long as no object has a display mode of its own. */
  function overridingViewportOf(camera: Camera): string {
    if (!hasOverrides()) return ''
    const view = VIEW_KEYS.find((key) => session.views.quadViewCameras[key] === camera)
    return view ? viewportIdOf(fileViews(), view) : currentViewportId()
  }

  /** The display mode in which an object is drawn when its view has the given one. */
  function modeOf(object: Object3D, mode = ownMode(), viewportId?: string): DisplayMode {
    if (mode !== 'shaded' || !hasOverrides()) return mode
    return effectiveDisplayMode(overridesOf(object), mode, viewportId ?? currentViewportId())
  }

  function isAlwaysRendered(object: Object3D): boolean {
    return hasOverrides() && allOverridesRendered(overridesOf(object), fileViews())
  }

  function refreshDisplayModeOverrides() {
    if (ownMode() !== 'shaded' || !hasOverrides()) return
    const changed = session.opened.renderableObjects.filter(
      (object): object is Mesh =>
        isPlainMesh(object) && modeOf(object) !== (dataOf(object).tavikRhinoDisplayMode ?? 'shaded'),
    )
    if (changed.length === 0) return
    display.clearQuadModeCaches()
    display.runPassFor(changed, () => display.runDisplayModePass())
  }

  return {
    drawnMode,
    modeOf,
    isAlwaysRendered,
    currentViewportId,
    overridingViewportOf,
    forgetObjectList() {
      state.modelMeshListCache = null
    },
    takeFileAppearance,
    refreshDisplayModeOverrides,
  } satisfies Module
}

export type ViewModes = ReturnType<typeof createViewModes>
