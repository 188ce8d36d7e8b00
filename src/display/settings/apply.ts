/*
 * Carries changed display settings into the page and the scene. A change is first handed to the
 * shell to keep, then mapped to follow-ups, and each of these runs its work from one table before
 * other modules are told of it. A full application walks the fixed follow-up order instead and
 * leaves out what a model brings along when it is opened. The work itself reads the session's
 * current settings, so they have to be stored before any follow-up runs.
 */
import { Vector2 } from 'three'
import { isPlainMesh } from '../../base/model/object_data.ts'
import { hexToRgb, isLightColor } from '../../base/view/colors.ts'
import { type FollowUp, followUpOrder, followUpsOf } from '../../base/view/setting_follow_ups.ts'
import {
  clampGlassPanelOpacity,
  type DisplaySettings,
  emptyViewportBackgroundColor,
} from '../../base/view/settings_record.ts'
import type { App, Module } from '../app.ts'
import { normalizeGlassPanelRgb } from '../core/glass_color.ts'
import { renderPixelRatio } from '../core/resolution.ts'
import type { DisplayServices } from '../services.ts'

/** A new model got its materials, edges and visibility when it was opened, and the boxes are made when they are needed. */
const madeWithModel: readonly FollowUp[] = [
  'materials',
  'lineMaterials',
  'highlights',
  'edges',
  'visibility',
  'labelDetail',
  'navigationBoxes',
]

/** Changes settings and brings them into the page and the scene. What follows which change stands in `setting_follow_ups.ts`. */
export function createSettingsApplication(app: App) {
  const { ui, session, notices, display, shell, opened } = app
  const state = session.shell

  const ownWork: Partial<Record<FollowUp, () => void>> = {
    panels: applyGlassPanelStyle,
    background: applyBackground,
    resolution: fitCanvas,
    materials: () => display.runDisplayModePass(),
    // Limits the pass to what is not a plain mesh, plus annotation objects even where these are
    // plain meshes; other meshes keep their materials.
    lineMaterials() {
      const lines = session.opened.renderableObjects.filter(
        (object) => !isPlainMesh(object) || opened.isAnnotationObject(object),
      )
      display.runPassFor(lines, () => display.runDisplayModePass())
    },
    lights: () => display.applyDisplayModeLights(),
    labels: () => display.runAnnotationLabelPass(),
    labelDetail: () => display.scheduleAnnotationLodUpdate(true),
    edges: () => display.setModelEdgesEnabled(state.displaySettings.modelEdgesEnabled),
    edgeStyle: () => display.refreshEdgeMaterials(),
    highlights: () => display.runMaterialPass(),
    visibility: () => display.runVisibilityPass(),
    worldGrid: () => display.rebuildWorldGrid(),
    navigationBoxes() {
      display.navigationActivity.clear()
      display.requestRedraw()
    },
  }

  // A follow-up without an entry in the table is still announced, so listeners can do work that
  // has none here. Own work comes first, so they find it done.
  function run(followUp: FollowUp) {
    ownWork[followUp]?.()
    notices.tell('settingsTakeEffect', followUp)
  }

  const drawnSize = new Vector2()
  let maximumBufferSize = 0
  let wasToldOfFullStorage = false

  const changeSettings: DisplayServices['changeSettings'] = (changes, { forThisModel = false } = {}) => {
    shell.keepSettings(changes, { forThisModel })
    // Only the names of the given settings go on; no old value is compared here.
    const fields = Object.keys(changes) as (keyof DisplaySettings)[]
    opened.withPassCache(() => {
      for (const followUp of followUpsOf(fields, state.displaySettings)) run(followUp)
    })
    notices.tell('settingsChanged')
    const isStored = shell.saveDisplaySettings()
    // The message appears at most once for each application created here, and not for a change
    // meant for this model alone.
    if (isStored || forThisModel || wasToldOfFullStorage) return
    wasToldOfFullStorage = true
    shell.showStatusLine('本机存储空间不足，显示设置仅在本次打开期间有效')
  }

  // Unlike `changeSettings`, this tells nobody `settingsChanged` and ignores whether saving
  // succeeded.
  function applyDisplaySettings() {
    for (const followUp of followUpOrder) if (!madeWithModel.includes(followUp)) run(followUp)
    shell.saveDisplaySettings()
  }

  function applyBackground() {
    const modelOpen = session.opened.currentModel !== null
    // With no model open the chosen colour is passed over but stays in the settings. Canvas and
    // page element get the same colour, and `light-bg` follows the colour really shown.
    const color = modelOpen ? state.displaySettings.backgroundColor : emptyViewportBackgroundColor
    state.renderer.setClearColor(color, 1)
    ui.viewport.style.backgroundColor = color
    ui.viewport.classList.toggle('model-open', modelOpen)
    ui.viewport.classList.toggle('light-bg', isLightColor(color))
    display.requestRedraw()
  }

  /** All at once: each change of its size costs the graphics card a new picture, and blanks the one that is shown. */
  function fitCanvas() {
    const { renderer, displaySettings } = state
    const { clientWidth, clientHeight } = ui.viewport
    // A viewport without a size still gets a canvas of 1 by 1, while the ratio below is reckoned
    // from the window's size.
    const [width, height] = [Math.max(1, clientWidth), Math.max(1, clientHeight)]
    const context = renderer.getContext()
    // Asked of the context once: 0 means not yet known.
    maximumBufferSize ||= context.getParameter(context.MAX_RENDERBUFFER_SIZE)
    const ratio = renderPixelRatio({
      quality: displaySettings.quality,
      devicePixelRatio: window.devicePixelRatio,
      width: clientWidth || window.innerWidth,
      height: clientHeight || window.innerHeight,
      maximumBufferSize,
    })
    // Both must match: moving the window to a screen of another pixel density changes the ratio
    // but not the size.
    if (ratio === renderer.getPixelRatio() && renderer.getSize(drawnSize).equals({ x: width, y: height }))
      return
    renderer.setDrawingBufferSize(width, height, ratio)
  }

  /** Base colour and opacity of toolbar, menus, panels and dialogs; the style sheet mixes the rest. */
  function applyGlassPanelStyle() {
    const { glassPanelColor, glassPanelOpacity } = state.displaySettings
    const { r, g, b } = hexToRgb(normalizeGlassPanelRgb(glassPanelColor))
    // From percent to a share. Dialogs get 0.05 more, held between 0.9 and 1: 0.6 becomes 0.900,
    // 0.9 becomes 0.950, and 1 stays 1.000.
    const opacity = clampGlassPanelOpacity(glassPanelOpacity) / 100
    const page = document.documentElement.style
    page.setProperty('--glass-panel-rgb', `${r}, ${g}, ${b}`)
    page.setProperty('--glass-compact-opacity', opacity.toFixed(2))
    page.setProperty('--glass-menu-opacity', opacity.toFixed(2))
    // Dialogs lie over other panels, so they are never as clear as those.
    page.setProperty('--glass-modal-opacity', Math.min(1, Math.max(0.9, opacity + 0.05)).toFixed(3))
  }

  return { changeSettings, applyDisplaySettings, fitCanvas } satisfies Module
}
