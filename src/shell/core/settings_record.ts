import {
  type AnnotationOptimizationMode,
  normalizeAnnotationOptimizationMode,
} from '../../display/core/annotation_policy.ts'
import { type DisplayMode, normalizeDisplayMode } from '../../display/core/display_modes.ts'
import { defaultBackgroundColor, migrateBackgroundPreference } from '../../display/core/file_appearance.ts'
import {
  normalizeWorldGridDensity,
  normalizeWorldGridStyle,
  type WorldGridDensity,
  type WorldGridStyle,
} from '../../display/core/world_grid_lines.ts'
import { sliderMaximumLevel } from '../../measure/core/size_scale.ts'
import { isSixDigitColor, toHexColor } from './colors.ts'

/**
 * How the model is drawn, for the whole app and not for one file. Some fields are checked when the record is read; the
 * others may hold anything a former version stored, and are read through the accessors at the end of this file.
 * Colours are "#rrggbb".
 */
export interface DisplaySettings {
  /** Of the single view, and of the quad views that have no mode of their own. */
  displayMode: DisplayMode
  /** While a model is open; without one the viewport has a colour of its own. */
  backgroundColor: string
  /** The background and the display modes of an opened file replace the own ones. */
  followFileAppearance: boolean
  backgroundPreferenceVersion: number
  /** Back faces are drawn in `backFaceColor`. */
  faceColorsEnabled: boolean
  backFaceColor: string
  /** Black surfaces without a render material are drawn in `darkObjectColor`; curves, points and texts stay black. */
  darkObjectEnhancement: boolean
  darkObjectColor: string
  selectedObjectColor: string
  lockedObjectColor: string
  /** Caps the pixel ratio, and is what the parser gets for the next file of normal size. */
  quality: DisplayQuality
  annotationsEnabled: boolean
  annotationVisibilityVersion: number
  textDotScale: number
  textDotScaleVersion: number
  annotationDisplayOptimizationMode: AnnotationOptimizationMode
  annotationModelSpaceScalingEnabled: boolean
  /** Texts lie in the plane that the file gives them, or always face the viewer. */
  annotationFacingMode: 'plane' | 'camera'
  modelEdgesEnabled: boolean
  /** Meshes show their edges and creases; off: only their outline. */
  meshFrameEnabled: boolean
  /** Edge lines take the layer's colour; off: `modelEdgeColor`. */
  modelEdgeFollowLayerColor: boolean
  modelEdgeColor: string
  /** Screen pixels. */
  modelEdgeWidth: number
  /** Of the edge analysis. */
  nakedEdgeColor: string
  /** Side of the axis gizmo in screen pixels. */
  axisGizmoLength: number
  /** Screen pixels. */
  axisGizmoLineWidth: number
  axisGizmoPosition: AxisGizmoPosition
  axisGizmoEnabled: boolean
  /** Factor on the size of the transform gizmos. */
  transformGizmoSize: number
  /** Dragging a rotation handle snaps to steps of 90 degrees. */
  orthogonalRotationSnapEnabled: boolean
  curveObjectsEnabled: boolean
  /** Objects are drawn as boxes while the view moves. */
  dynamicBoundsEnabled: boolean
  /** Highest size level of the markup size slider. */
  outputMarkupSliderMaximum: number
  worldGridEnabled: boolean
  worldGridDensity: WorldGridDensity
  worldGridStyle: WorldGridStyle
  quadViewsLinked: boolean
  /** Base colour of menus, panels and dialogs. */
  glassPanelColor: string
  /** Percent. */
  glassPanelOpacity: number
  /** In rendered mode the file's own lights are used. */
  renderFileLights: boolean
  fileRenderSettingsVersion: number
  renderShadows: boolean
  renderEnvironment: boolean
  /** Percent, on every light of the viewer. */
  environmentBrightness: number
}

/** What a file may bring along for itself. */
export type Appearance = Pick<DisplaySettings, 'displayMode' | 'backgroundColor'>

export function appearanceOf({ displayMode, backgroundColor }: Appearance): Appearance {
  return { displayMode, backgroundColor }
}

const displayQualities = ['performance', 'balanced', 'high', 'ultra'] as const
export type DisplayQuality = (typeof displayQualities)[number]

const axisGizmoPositions = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const
export type AxisGizmoPosition = (typeof axisGizmoPositions)[number]

export const displaySettingsStorageKey = 'tavik-display-settings-v5'
export const defaultNakedEdgeColor = '#ff2aa1'

const annotationVisibilityVersion = 1
const textDotScaleVersion = 2
const fileRenderSettingsVersion = 2

export const defaultDisplaySettings: Readonly<DisplaySettings> = Object.freeze({
  displayMode: 'shaded',
  backgroundColor: defaultBackgroundColor,
  followFileAppearance: true,
  backgroundPreferenceVersion: 3,
  faceColorsEnabled: true,
  backFaceColor: '#f0ba1a',
  darkObjectEnhancement: true,
  darkObjectColor: '#ffffff',
  selectedObjectColor: '#d85b00',
  lockedObjectColor: '#555b66',
  quality: 'balanced',
  annotationsEnabled: true,
  annotationVisibilityVersion,
  textDotScale: 1.3,
  textDotScaleVersion,
  annotationDisplayOptimizationMode: 'auto',
  annotationModelSpaceScalingEnabled: true,
  annotationFacingMode: 'plane',
  modelEdgesEnabled: true,
  meshFrameEnabled: false,
  modelEdgeFollowLayerColor: true,
  modelEdgeColor: '#000000',
  modelEdgeWidth: 0.75,
  nakedEdgeColor: defaultNakedEdgeColor,
  axisGizmoLength: 88,
  axisGizmoLineWidth: 1.5,
  axisGizmoPosition: 'top-left',
  axisGizmoEnabled: true,
  transformGizmoSize: 0.82,
  orthogonalRotationSnapEnabled: true,
  curveObjectsEnabled: true,
  dynamicBoundsEnabled: false,
  outputMarkupSliderMaximum: 200,
  worldGridEnabled: true,
  worldGridDensity: 'standard',
  worldGridStyle: 'rhino',
  quadViewsLinked: false,
  glassPanelColor: '#303a48',
  glassPanelOpacity: 86,
  renderFileLights: true,
  fileRenderSettingsVersion,
  renderShadows: true,
  renderEnvironment: true,
  environmentBrightness: 100,
})

/**
 * Reads the stored record. Fields that this version doesn't know are kept and stored again, for the version that wrote
 * them. What can't be read gives the defaults.
 */
export function readDisplaySettings(text: string | null): DisplaySettings {
  try {
    return completeRecord(migrateBackgroundPreference(JSON.parse(text || '{}')))
  } catch {
    return { ...defaultDisplaySettings }
  }
}

function completeRecord(stored: Record<string, unknown>): DisplaySettings {
  const merged = { ...defaultDisplaySettings, ...stored } as DisplaySettings
  return {
    ...merged,
    ...migrateAnnotations(stored, merged),
    ...migrateRenderSettings(stored, merged),
    displayMode: normalizeDisplayMode(merged.displayMode),
    annotationDisplayOptimizationMode: normalizeAnnotationOptimizationMode(
      merged.annotationDisplayOptimizationMode,
    ),
    annotationModelSpaceScalingEnabled: merged.annotationModelSpaceScalingEnabled !== false,
    worldGridEnabled: merged.worldGridEnabled !== false,
    axisGizmoEnabled: merged.axisGizmoEnabled !== false,
    curveObjectsEnabled: merged.curveObjectsEnabled !== false,
    quadViewsLinked: merged.quadViewsLinked === true,
    dynamicBoundsEnabled: merged.dynamicBoundsEnabled === true,
    meshFrameEnabled: merged.meshFrameEnabled === true,
    worldGridDensity: normalizeWorldGridDensity(merged.worldGridDensity),
    worldGridStyle: normalizeWorldGridStyle(merged.worldGridStyle),
    orthogonalRotationSnapEnabled: booleanOrDefault(merged.orthogonalRotationSnapEnabled, true),
    // Records from before the switch keep an edge colour that somebody had chosen.
    modelEdgeFollowLayerColor: booleanOrDefault(
      stored.modelEdgeFollowLayerColor,
      !isSixDigitColor(stored.modelEdgeColor),
    ),
    nakedEdgeColor: toHexColor(merged.nakedEdgeColor, defaultNakedEdgeColor),
    outputMarkupSliderMaximum: sliderMaximumLevel(merged.outputMarkupSliderMaximum),
  }
}

function migrateAnnotations(stored: Record<string, unknown>, merged: DisplaySettings) {
  const current = versionOf(stored.annotationVisibilityVersion) >= annotationVisibilityVersion
  return {
    ...(current ? {} : { annotationsEnabled: true, annotationVisibilityVersion }),
    ...(versionOf(stored.textDotScaleVersion) >= textDotScaleVersion
      ? { textDotScale: clampTextDotScale(merged.textDotScale) }
      : { textDotScale: doubledTextDotScale(stored.textDotScale), textDotScaleVersion }),
  }
}

/** Text dots were half as large before version 2 of their scale. */
function doubledTextDotScale(former: unknown): number {
  return clampTextDotScale(2 * numberOr(former, 0.65))
}

function migrateRenderSettings(stored: Record<string, unknown>, merged: DisplaySettings) {
  return versionOf(stored.fileRenderSettingsVersion) >= fileRenderSettingsVersion
    ? { renderFileLights: merged.renderFileLights !== false }
    : { renderFileLights: true, fileRenderSettingsVersion }
}

function versionOf(value: unknown): number {
  return numberOr(value, 0)
}

function booleanOrDefault(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback
}

/** A finite number or the text of one; missing and empty values are no zeros. */
function numberOr(value: unknown, fallback: number): number {
  if (typeof value !== 'number' && (typeof value !== 'string' || value.trim() === '')) return fallback
  const number = Number(value)
  return Number.isFinite(number) ? number : fallback
}

function clampNumber(value: unknown, low: number, high: number, fallback: number): number {
  return Math.min(high, Math.max(low, numberOr(value, fallback)))
}

/** As `clampNumber`, for fields in which a stored 0 means "not set". */
function clampNonZero(value: unknown, low: number, high: number, fallback: number): number {
  return clampNumber(numberOr(value, 0) || fallback, low, high, fallback)
}

export function clampTextDotScale(value: unknown): number {
  return clampNonZero(value, 1.3, 2.3, defaultDisplaySettings.textDotScale)
}

/** Whole percent. */
export function clampGlassPanelOpacity(value: unknown): number {
  return Math.round(clampNonZero(value, 50, 100, defaultDisplaySettings.glassPanelOpacity))
}

export function clampAxisGizmoLength(value: unknown): number {
  return clampNonZero(value, 68, 126, defaultDisplaySettings.axisGizmoLength)
}

export function clampAxisGizmoLineWidth(value: unknown): number {
  return clampNonZero(value, 1, 3, defaultDisplaySettings.axisGizmoLineWidth)
}

export function normalizeAxisGizmoPosition(value: unknown): AxisGizmoPosition {
  return axisGizmoPositions.find((position) => position === value) ?? 'top-left'
}

/** Another version may know qualities that this one doesn't. */
export function normalizeDisplayQuality(value: unknown): DisplayQuality {
  return displayQualities.find((quality) => quality === value) ?? defaultDisplaySettings.quality
}

export function clampTransformGizmoSize(value: unknown): number {
  return clampNumber(value, 0.01, 1.35, defaultDisplaySettings.transformGizmoSize)
}

export function clampEnvironmentBrightness(value: unknown): number {
  return clampNonZero(value, 50, 400, defaultDisplaySettings.environmentBrightness)
}

/** Colour of the edge lines that don't follow their layer. */
export function effectiveEdgeColor(settings: Pick<DisplaySettings, 'modelEdgeColor'>): string {
  return isSixDigitColor(settings.modelEdgeColor)
    ? settings.modelEdgeColor
    : defaultDisplaySettings.modelEdgeColor
}

/** Screen pixels. */
export function effectiveEdgeWidth(settings: Pick<DisplaySettings, 'modelEdgeWidth'>): number {
  return clampNumber(settings.modelEdgeWidth, 0.5, 6, defaultDisplaySettings.modelEdgeWidth)
}
