import {
  type AmbientLight,
  Box3,
  Group,
  type HemisphereLight,
  type Light,
  type Material,
  Matrix4,
  Mesh,
  type Object3D,
  type Plane,
  type Texture,
} from 'three'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import type { MaterialSlot } from '../base/model/object_data.ts'
import type { DisplayMode } from '../base/view/display_modes.ts'
import { VIEW_KEYS, type ViewKey } from '../base/view/view_keys.ts'
import type { LogicalAnnotation } from '../open_model/records.ts'
import type { SectionCap } from './core/section/section_cap.ts'
import { initialSectionPlaneState } from './core/section/section_geometry.ts'
import { worldXYWorkplane } from './core/workplane_geometry.ts'
import type {
  ModelChange,
  SectionCapOutcome,
  SectionPlaneState,
  SelectionTransition,
  WorkplaneRecord,
} from './records.ts'

/** What the last full material rebuild was made from; see the render passes. */
export interface DisplayModeSwitchRecord {
  readonly model: Object3D | null
  readonly renderables: readonly Object3D[]
  readonly count: number
  readonly signature: string
  readonly mode: string
}

/** This folder's slice of the session state. */
export interface DisplayState {
  // World boxes, each one object for the whole session, changed in place. Any may be empty.

  /** The whole model, also what is hidden of it, but for a few small things that strayed far away. */
  readonly modelBounds: Box3
  /** What is being looked at; its diagonal is the scale of tolerances and helper sizes. */
  readonly workingBounds: Box3
  /** Everything visible, however far away. */
  readonly drawnBounds: Box3
  /** What every view frames: the same without a few small things that strayed far away. */
  readonly visibleBounds: Box3
  /** The visible boxes are out of date; read them through `currentVisibleBounds`. */
  visibleBoundsStale: boolean

  // What the next frame has to do: set in `redraw.ts`, and ticked off by those who draw

  /** Rises whenever the model looks different. */
  renderRevision: number
  /** The same, except when only more of its edge lines were found, or something was selected. */
  nonEdgeRenderRevision: number
  /** All that has changed in the model since its revision was `changesSince`, the oldest first. */
  readonly changes: ModelChange[]
  changesSince: number
  /** The objects that a finger drags, what moves as they do, and a number that rises with each of its steps. */
  draggedObjects: readonly Object3D[]
  readonly dragPivot: Matrix4
  dragStep: number
  /** Rises when texts were placed for the camera. */
  labelStep: number
  /** The single view must be drawn again, even if its camera has not moved. */
  pictureIsStale: boolean
  /** The quad views to draw on the next frame. */
  readonly dirtyQuadViews: Set<ViewKey>
  /** The markup overlay of the quad views must be projected again. */
  quadMarkupDirty: boolean
  /** The whole canvas was cleared and all four views were drawn once. */
  quadFrameInitialized: boolean
  /** Above 0 while draws run that leave the scene as they found it. */
  displayModePassDepth: number
  /** The edge batch is adding lines right now. */
  edgeStepRuns: boolean

  // How a frame is drawn

  /** While a view in another display mode than that of the settings is drawn: its mode. */
  drawnDisplayMode: DisplayMode | null
  /** The file's view that it stands for, where objects have display modes of their own. */
  drawnViewportId: string
  /** What the label level of detail found for the camera: texts and dimensions outside of the view, and labels that it has no room for. */
  annotationsOutOfView: ReadonlySet<LogicalAnnotation>
  annotationsLeftOut: ReadonlySet<LogicalAnnotation>
  /** The view is on the move: what is too fine to be seen then is left out. */
  viewMoving: boolean

  // What the objects wear

  displayModeSwitchRecord: DisplayModeSwitchRecord | null
  /** The selection change that runs right now. */
  selectionTransition: SelectionTransition | null
  /** What the running material pass is limited to; null: the whole model. */
  objectsOfPass: readonly Object3D[] | null
  /** State clones made by the highlight pass; disposed by `restoreBaseMaterials`. */
  ownedDisplayMaterials: Material[]
  /** The open model's meshes that take part in the views' own display modes; null after a structure change. */
  modelMeshListCache: { model: Object3D; meshes: Mesh[] } | null
  /** Every material made for the quad views. */
  readonly quadOwnedMaterials: Set<Material>

  // Edges

  /** An edge batch has begun and not completed. */
  edgeBatchRunning: boolean
  /** The share of the objects that it has looked at. */
  edgeBatchProgress: number
  /** Handle of the batch's pending animation frame, 0 when none. */
  edgeBuildFrame: number
  /** What the edge analysis found, drawn over everything. */
  edgeAnalysisLines: ReadonlyMap<Object3D, EdgeLines>

  // Lights

  /** The viewer's own lights. */
  readonly viewerLightRig: Group
  /** The open file's lamps and sun, without those that it has switched off or hidden. */
  readonly fileLights: Light[]
  fileAmbientLight: AmbientLight | null
  fileHemisphereLight: HemisphereLight | null
  fileEnvironmentMap: Texture | null
  groundShadowPlane: Mesh | null

  // The section plane and its cut

  sectionPlaneState: SectionPlaneState
  sectionPlanePlaced: boolean
  /** The section plane is the selection; the transform gizmo moves it. */
  sectionPlaneSelected: boolean
  /** One array for the whole session, edited in place: clipped materials share it. */
  readonly sectionClippingPlanes: Plane[]
  /** Clipping settings of materials before the section was applied to them. */
  readonly sectionMaterialStates: Map<
    Material,
    { clippingPlanes: Plane[] | null; clipIntersection: boolean; clipShadows: boolean }
  >
  /** What an object wore before a clone for the section, and that clone. */
  readonly sectionOriginalMaterials: Map<Object3D, { previous: MaterialSlot; replacement: MaterialSlot }>
  /** The objects that the section cuts right now. */
  readonly sectionCutObjects: Set<Object3D>
  sectionCapStatus: SectionCapOutcome
  /** A unit square: position on the plane, +Z its unflipped normal, scale the frame's size in model units. */
  readonly sectionPlaneHandle: Mesh
  /** The frame and arrows that show it. */
  readonly sectionPlaneMarker: LineSegments2
  readonly sectionCapGroup: Group
  /** What the group shows. */
  sectionCaps: readonly SectionCap[]

  // Workplane and world grid

  workplane: WorkplaneRecord
  /** Visible while a workplane is shown. */
  readonly workplaneGridGroup: Group
  /** One child group per plane, tagged `worldGridPlane` "xy", "xz" or "yz". */
  readonly worldGridGroup: Group

  // The transform gizmo

  /** Sits at the selection's centre; never a movable root itself. */
  gizmoPivot: Object3D | null
  /** What it shows in the scene. Of the four views only the active one draws it. */
  readonly gizmoHandles: Object3D[]
  /** A pointer drags a handle; the views don't navigate meanwhile. */
  gizmoIsDragged: boolean
}

export function createDisplayState(): DisplayState {
  return {
    modelBounds: new Box3(),
    workingBounds: new Box3(),
    drawnBounds: new Box3(),
    visibleBounds: new Box3(),
    visibleBoundsStale: true,

    renderRevision: 0,
    nonEdgeRenderRevision: 0,
    changes: [],
    changesSince: 0,
    draggedObjects: [],
    dragPivot: new Matrix4(),
    dragStep: 0,
    labelStep: 0,
    pictureIsStale: true,
    dirtyQuadViews: new Set(VIEW_KEYS),
    quadMarkupDirty: true,
    quadFrameInitialized: false,
    displayModePassDepth: 0,
    edgeStepRuns: false,

    drawnDisplayMode: null,
    drawnViewportId: '',
    annotationsOutOfView: new Set(),
    annotationsLeftOut: new Set(),
    viewMoving: false,

    displayModeSwitchRecord: null,
    selectionTransition: null,
    objectsOfPass: null,
    ownedDisplayMaterials: [],
    modelMeshListCache: null,
    quadOwnedMaterials: new Set(),

    edgeBatchRunning: false,
    edgeBatchProgress: 0,
    edgeBuildFrame: 0,
    edgeAnalysisLines: new Map(),

    viewerLightRig: new Group(),
    fileLights: [],
    fileAmbientLight: null,
    fileHemisphereLight: null,
    fileEnvironmentMap: null,
    groundShadowPlane: null,

    sectionPlaneState: initialSectionPlaneState(),
    sectionPlanePlaced: false,
    sectionPlaneSelected: false,
    sectionClippingPlanes: [],
    sectionMaterialStates: new Map(),
    sectionOriginalMaterials: new Map(),
    sectionCutObjects: new Set(),
    sectionCapStatus: { state: 'idle', polygonCount: 0, contourCount: 0, edgeSegmentCount: 0, reasons: [] },
    sectionPlaneHandle: new Mesh(),
    sectionPlaneMarker: new LineSegments2(),
    sectionCapGroup: new Group(),
    sectionCaps: [],

    workplane: worldXYWorkplane(),
    workplaneGridGroup: new Group(),
    worldGridGroup: new Group(),

    gizmoPivot: null,
    gizmoHandles: [],
    gizmoIsDragged: false,
  }
}
