import type { DisplaySettings } from './settings_record.ts'

/**
 * The work that a change of settings may ask for, in the order in which it runs. However many fields change at once, each
 * runs once.
 */
export const followUpOrder = [
  /** Colour and opacity of menus, panels and dialogs. */
  'panels',
  'background',
  /** The size of the drawing buffer. */
  'resolution',
  /** Every object gets a new material: seconds on a large model. */
  'materials',
  /** The same for all but surfaces, which are few on a large façade. */
  'lineMaterials',
  'lights',
  /** Size and place of the model's texts. */
  'labels',
  /** Which of the texts show from this far. */
  'labelDetail',
  /** Which edges show; those not known yet are looked for. */
  'edges',
  /** Colour and width of the edges. */
  'edgeStyle',
  /** The look of what is selected, locked or ghosted. */
  'highlights',
  /** Which objects show. */
  'visibility',
  'worldGrid',
  'axisGizmo',
  'transformGizmos',
  'rotationSnap',
  'linkedViews',
  'navigationBoxes',
  'viewTitle',
] as const

export type FollowUp = (typeof followUpOrder)[number]

/** Labels lose their size with their old materials. */
const newMaterials: readonly FollowUp[] = ['materials', 'labels']

const newLabelLayout: readonly FollowUp[] = ['labels', 'labelDetail', 'highlights']

/** What decides whether a change can be seen at all. */
type Scene = Pick<DisplaySettings, 'faceColorsEnabled'>

/** What each field changes. The record is saved, and the controls show it, after every change. */
const followUps: Readonly<
  Record<keyof DisplaySettings, readonly FollowUp[] | ((scene: Scene) => readonly FollowUp[])>
> = {
  displayMode: [...newMaterials, 'lights', 'edges', 'viewTitle'],
  // Curves, edges and texts stand out from their ground.
  backgroundColor: ['background', 'lineMaterials', 'labels'],
  // The file brings a background and a display mode.
  followFileAppearance: ['background', ...newMaterials, 'lights', 'edges', 'viewTitle'],
  backgroundPreferenceVersion: [],
  faceColorsEnabled: newMaterials,
  backFaceColor: ({ faceColorsEnabled }) => (faceColorsEnabled ? newMaterials : []),
  darkObjectEnhancement: newMaterials,
  darkObjectColor: newMaterials,
  selectedObjectColor: ['highlights'],
  lockedObjectColor: ['highlights'],
  quality: ['resolution'],
  annotationsEnabled: ['visibility'],
  annotationVisibilityVersion: [],
  textDotScale: ['labels', 'highlights'],
  textDotScaleVersion: [],
  annotationDisplayOptimizationMode: newLabelLayout,
  annotationModelSpaceScalingEnabled: newLabelLayout,
  annotationFacingMode: newLabelLayout,
  modelEdgesEnabled: ['edges'],
  meshFrameEnabled: ['edges', 'highlights'],
  modelEdgeFollowLayerColor: ['edgeStyle'],
  modelEdgeColor: ['edgeStyle'],
  modelEdgeWidth: ['edgeStyle'],
  nakedEdgeColor: ['edgeStyle'],
  axisGizmoLength: ['axisGizmo'],
  axisGizmoLineWidth: ['axisGizmo'],
  axisGizmoPosition: ['axisGizmo'],
  axisGizmoEnabled: ['axisGizmo'],
  transformGizmoSize: ['transformGizmos'],
  orthogonalRotationSnapEnabled: ['rotationSnap'],
  curveObjectsEnabled: ['visibility'],
  dynamicBoundsEnabled: ['navigationBoxes'],
  outputMarkupSliderMaximum: [],
  worldGridEnabled: ['worldGrid'],
  worldGridDensity: ['worldGrid'],
  worldGridStyle: ['worldGrid'],
  quadViewsLinked: ['linkedViews'],
  glassPanelColor: ['panels'],
  glassPanelOpacity: ['panels'],
  // Surfaces glow where the file does not light them.
  renderFileLights: [...newMaterials, 'lights'],
  fileRenderSettingsVersion: [],
  renderShadows: ['lights'],
  renderEnvironment: [...newMaterials, 'lights'],
  environmentBrightness: ['lights'],
}

/** What follows when these fields have changed, in its order. */
export function followUpsOf(fields: readonly (keyof DisplaySettings)[], scene: Scene): readonly FollowUp[] {
  const due = new Set(
    fields.flatMap((field) => {
      const followUp = followUps[field]
      return typeof followUp === 'function' ? followUp(scene) : followUp
    }),
  )
  // They come with new materials anyway.
  if (due.has('materials')) for (const part of ['lineMaterials', 'highlights'] as const) due.delete(part)
  return followUpOrder.filter((followUp) => due.has(followUp))
}
