import { MathUtils } from 'three'
import { writtenNumberOr } from '../storage/stored_values.ts'
import { isSixDigitColor } from './colors.ts'
import type { DisplayMode } from './display_modes.ts'

/** Until the user chooses another one. */
export const defaultBackgroundColor = '#8dcdf4'

/** The viewport's colour while no model is open. */
export const emptyViewportBackgroundColor = '#151922'

/**
 * How the model is drawn, for the whole app and not for one file. Switches and some other fields are checked when the
 * record is read; the rest may hold anything a former version stored, and is read through the accessors at the end of this
 * file. Colours are "#rrggbb".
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
  annotationFacingMode: AnnotationFacing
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
  /** Of the open model alone: the next drawing would open empty. */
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

const displayQualities = ['performance', 'balanced', 'high', 'ultra'] as const
export type DisplayQuality = (typeof displayQualities)[number]

export type AnnotationFacing = 'plane' | 'camera'

const axisGizmoPositions = ['top-left', 'top-right', 'bottom-left', 'bottom-right'] as const
export type AxisGizmoPosition = (typeof axisGizmoPositions)[number]

export const defaultNakedEdgeColor = '#ff2aa1'

export const annotationVisibilityVersion = 1
export const textDotScaleVersion = 2
export const fileRenderSettingsVersion = 2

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

function clampNumber(value: unknown, low: number, high: number, fallback: number): number {
  return MathUtils.clamp(writtenNumberOr(value, fallback), low, high)
}

/** As `clampNumber`, for fields in which a stored 0 means "not set". */
function clampNonZero(value: unknown, low: number, high: number, fallback: number): number {
  return clampNumber(writtenNumberOr(value, 0) || fallback, low, high, fallback)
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

export function normalizeAnnotationFacing(value: unknown): AnnotationFacing {
  return value === 'camera' ? 'camera' : 'plane'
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

export function clampEdgeWidth(value: unknown): number {
  return clampNumber(value, 0.5, 6, defaultDisplaySettings.modelEdgeWidth)
}

export type AnnotationOptimizationMode = 'auto' | 'rhino'

export function normalizeAnnotationOptimizationMode(value: unknown): AnnotationOptimizationMode {
  return String(value).toLowerCase() === 'rhino' ? 'rhino' : 'auto'
}

export type WorldGridDensity = 'coarse' | 'standard' | 'fine'

export type WorldGridStyle = 'rhino' | 'subtle' | 'contrast'

export function normalizeWorldGridDensity(value: unknown): WorldGridDensity {
  return value === 'coarse' || value === 'fine' ? value : 'standard'
}

export function normalizeWorldGridStyle(value: unknown): WorldGridStyle {
  return value === 'subtle' || value === 'contrast' ? value : 'rhino'
}
