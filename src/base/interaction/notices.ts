import type { Camera, Object3D } from 'three'
import type { QuadViewCell } from '../view/quad_layout.ts'
import type { FollowUp } from '../view/setting_follow_ups.ts'
import type { ViewKey } from '../view/view_keys.ts'
import type { RunningTool } from './running_tool.ts'

/** The switch from one tool to another, or to none. */
export interface ToolChange {
  readonly left: RunningTool | null
  readonly leftMode: string
  readonly tool: RunningTool | null
  readonly mode: string
}

export interface ShownChange {
  /** When nothing else changed than these. */
  readonly changed: readonly Object3D[] | undefined
  readonly hasChanged: boolean
  /** What was hidden before. */
  readonly appeared: readonly Object3D[]
}

/**
 * What a folder tells those above it: what happened, never who shall do what. Each name has what is told with it.
 */
export interface NoticeTable {
  // The running tool and the fingers

  /** Another tool runs, or none; told before its guide is shown. */
  toolChanged: [change: ToolChange]

  /** The running tool took a step, or gave one back. */
  toolProgressed: []

  /** What a finger was doing in the view is over before it is lifted. */
  pressDropped: []

  /** Nobody waits for the release of any finger any more. */
  gesturesEnded: []

  // The page

  /** A menu or a panel takes its place on the screen, and shows what holds now. */
  panelOpened: [panel: 'file' | 'view' | 'select' | 'output']

  /** The panels of layers and site work are closed, and with "all" whatever else covered the view. */
  panelsClosed: [which: 'all' | 'layersAndField']

  /** A sheet over the view opened, where there is room for one. */
  sheetOpened: [sheet: 'plane' | 'turntable' | 'views']

  /** Settings were changed, and this is what it changes; told for one after the other, in their order. */
  settingsTakeEffect: [followUp: FollowUp]

  /** Settings were changed, and what follows from it is done. */
  settingsChanged: []

  /** The graphics card gives nothing any more until the page is loaded anew, or does again. */
  viewLost: [isLost: boolean]

  // The open model

  /** The open model is about to leave, and works as always: whoever does something with it ends that. */
  modelLeaves: []

  /** Its objects are about to be freed: whoever changed their look or structure puts that back, and frees what is not theirs. */
  modelIsTakenApart: []

  /** There is none. */
  modelGone: []

  /** What shows of the model was found anew. */
  shownChanged: [change: ShownChange]

  /** The words that limited what is shown do so no more. */
  filtersCleared: []

  /** Layers came, went, or have other names or switches. */
  layersChanged: []

  // Edits of the model

  /** Objects, their names, groups or texts came, went or are others: what is searched for, isolated and listed. */
  componentsChanged: []

  /** The user moved, turned or scaled objects, and the index knows where they are. */
  objectsMoved: [roots: readonly Object3D[]]

  /** Objects were deleted, or came back. */
  objectsDeleted: []

  /** The selection, or a copy of it, lies on the chosen layer. */
  layerAssigned: []

  // The views

  /** Fingers or the turntable moved the single view, or it goes on moving by itself. */
  viewMoved: []

  /** Another view is shown or worked in, the four come or go, or one is drawn in another way. */
  viewsChanged: []

  /** Fingers act in another view from now on. */
  activeViewChanged: [camera: Camera, element: HTMLElement]

  /** A view has another shape, and shows the same along its shorter side; none for the single view. */
  viewReshaped: [formerAspect: number, aspect: number, view: ViewKey | undefined]

  /** The four views take the place of the single one. */
  fourViewsEntered: []

  /** The single view is about to go on where one of the four was. */
  viewReplaced: []

  /** It does now. */
  viewEnlarged: [view: ViewKey, aspect: number]

  /** The four views are laid out: one of them is about to be drawn with so many pixels. */
  quadViewSized: [view: ViewKey, width: number, height: number]

  /** All of the four views are drawn and stand still. */
  quadViewsSettled: [views: readonly { readonly camera: Camera; readonly cell: QuadViewCell }[]]

  /** A picture for others is about to be drawn, without what is for the eye on the screen. */
  pictureBegins: []

  // The selection

  /** Something else is about to be selected, or nothing. */
  selectionChanges: []

  /** Something else is selected, or nothing, and it looks like that: what belongs to the former selection leaves. */
  selectionChanged: []

  /** After that, the page tells of the selection: what stands on it finds its place. */
  selectionSettled: []

  /** What the page says about the selection is written anew: it changed, or what is selected did. */
  selectionDescribed: []

  /** The view goes to objects that can't be selected, and leaves what was worked on. */
  lockedFound: [roots: readonly Object3D[]]

  /** A command begins or ends to wait for its selection. */
  waitingCommandChanged: []

  /** The section plane is selected now, or no more. */
  sectionPlaneSelected: []

  /** A tap selected the section plane, or brought it back as what is worked on. */
  sectionPlanePicked: []

  // Marks and measurements

  /** What is drawn over the model holds no more: the marks, which are selected, or what a tool shows. */
  marksChanged: []

  /** The user drew, moved or wrote marks, or is about to delete some. */
  marksTouched: []

  /** A snapshot of the view brought its marks back. */
  marksRestored: []

  /** The marks are drawn; the buttons beside the selected ones are placed next. */
  marksDrawn: []

  /** Edges are analysed, or no more. */
  analysisChanged: []
}

type Listener<Name extends keyof NoticeTable> = (...told: NoticeTable[Name]) => void

export interface Notices {
  /**
   * To be called while the folders are put together: that is done from the ground up, and in this order they hear of what happens.
   * Whoever is above finds what is below in order.
   */
  hear<Name extends keyof NoticeTable>(name: Name, listener: Listener<Name>): void
  tell<Name extends keyof NoticeTable>(name: Name, ...told: NoticeTable[Name]): void
}

export function createNotices(): Notices {
  const listeners: { [Name in keyof NoticeTable]?: Listener<Name>[] } = {}
  return {
    hear(name, listener) {
      const known: (typeof listener)[] = listeners[name] ?? []
      listeners[name] = [...known, listener] as (typeof listeners)[typeof name]
    },
    tell(name, ...told) {
      for (const listener of listeners[name] ?? []) listener(...told)
    },
  }
}
