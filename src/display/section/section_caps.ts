/*
 * Closes the openings that the section planes cut into solids and draws their outlines. A rebuild
 * gathers the meshes that are cut and compares them with the remembered cut: if nothing differs,
 * the finished caps are only shown again, otherwise they are made anew, step by step, at once as
 * far as time allows and then in idle time. The remembered cut, its caps and the meshes drawn from
 * them belong together and are dropped together. While the plane moves, rebuilds that have proved
 * slow wait until it rests.
 */
import type { Matrix4, Mesh, Object3D, Plane } from 'three'
import { type GeometryVersion, isCurrentVersion, versionOf } from '../../base/geometry/geometry_version.ts'
import { runWhenIdle } from '../../base/interaction/idle_work.ts'
import { isOverlay, isPlainMesh } from '../../base/model/object_data.ts'
import { isSeeThrough } from '../../base/view/display_modes.ts'
import type { App, Module } from '../app.ts'
import { createMatrixCopies } from '../core/matrix_copies.ts'
import { createCapDrawing } from '../core/section/cap_drawing.ts'
import { samePlaceIn } from '../core/section/kept_box.ts'
import { buildSectionCap, type SectionCap } from '../core/section/section_cap.ts'
import { sectionStatusText } from '../core/section/section_status.ts'
import { selectedEdgeStyle } from '../edge_materials.ts'
import type { SectionCapOutcome } from '../records.ts'
import type { ViewModes } from '../view_modes.ts'

/** A cut that takes longer to close than a part of a frame is closed when the plane has come to rest. */
const quickMs = 8
const restMs = 90
/** What is not closed after this time is closed in the free moments of the page. */
const atOnceMs = 40

const nothingCut = { polygonCount: 0, contourCount: 0, edgeSegmentCount: 0, reasons: [] }

/** What the caps depend on. */
interface Cut {
  /**
   * Clones, since the state's own list is edited in place: compared with itself it would never
   * show a change.
   */
  readonly planes: readonly Plane[]
  /**
   * In the order in which they were collected. The lists below run parallel to it, and the
   * comparison goes by index.
   */
  readonly meshes: readonly Mesh[]
  /** Of each mesh. */
  readonly geometries: readonly GeometryVersion[]
  readonly places: readonly Matrix4[]
}

/** Fills the cut through solids and draws its outline. */
export function createSectionCaps({ ui, session, opened, display }: App, { drawnMode }: ViewModes) {
  const state = session.display
  const group = state.sectionCapGroup
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The cut that is closed, or is being closed. */
  let cut: Cut | null = null
  // Set only while a closing goes on in idle time, which is how the other functions tell a job
  // under way from a finished one.
  let stopClosing: (() => void) | null = null
  let caps: readonly SectionCap[] = []
  let surfaces: Mesh[] = []
  let outlines: Mesh[] = []
  /** The last two: a single slow one may be the machine's fault, and hiding the fill for it would be a flicker. */
  let buildTimes = [0, 0]
  let selectedOutlines: Mesh[] = []
  const drawing = createCapDrawing({ isSeenThrough: () => isSeeThrough(drawnMode()) })

  /** Selecting, another colour, and hiding what is not cut leave the caps as they are. */
  function rebuildSectionCaps() {
    clearTimeout(timer)
    if (!isWanted()) {
      clearSectionCaps()
      return
    }
    const meshes = [...state.sectionCutObjects].filter(hasSection)
    // The world matrices are compared and remembered next, so they must be up to date, parents
    // included. Children play no part.
    for (const mesh of meshes) mesh.updateWorldMatrix(true, false)
    // If the same cut is still being closed, nothing is done here: the job shows the caps itself
    // when it ends.
    if (!cut || !isUnchanged(cut, meshes, state.sectionClippingPlanes)) closeCut(meshes)
    else if (!stopClosing) showCaps()
  }

  function isWanted(): boolean {
    const { enabled, capEnabled, edgeEnabled } = state.sectionPlaneState
    return session.opened.currentModel !== null && enabled && (capEnabled || edgeEnabled)
  }

  function closeCut(meshes: readonly Mesh[]) {
    clearSectionCaps()
    const copyOf = createMatrixCopies()
    cut = {
      planes: state.sectionClippingPlanes.map((plane) => plane.clone()),
      meshes,
      geometries: meshes.map(({ geometry }) => versionOf(geometry)),
      places: meshes.map(({ matrixWorld }) => copyOf(matrixWorld)),
    }
    const startedAt = performance.now()
    const closing = closingSteps(cut)
    let isClosed: boolean | undefined = false
    // The clock is read only between steps, so one long step can overrun the limit. With steps of
    // 15 ms, three are run, at 0, 15 and 30 ms, and the rest is left for idle time.
    while (!isClosed && performance.now() - startedAt < atOnceMs) isClosed = closing.next().done
    // For a cut that goes on in idle time only this first part is counted. That is already at
    // least 40 ms, enough to pass for slow.
    buildTimes = [performance.now() - startedAt, buildTimes[0]!]
    if (isClosed) return
    stopClosing = runWhenIdle(closing)
    setOutcome({ state: 'computing', ...nothingCut })
  }

  // Yields only while the caps are computed. Until the last plane is done the results stay in a
  // local list, so a job stopped halfway leaves nothing half drawn; from there on it runs through
  // without a break.
  function* closingSteps({ meshes, planes }: Cut): Generator<void, void> {
    const tolerance = samePlaceIn(state.modelBounds, opened.millimetersPerModelUnit())
    const made: SectionCap[] = []
    for (const plane of planes) made.push(yield* buildSectionCap(meshes, plane, tolerance))
    // The job counts as over before anything is shown. Were this left set, later rebuilds of the
    // same cut would wait for it and never show the caps again.
    stopClosing = null
    caps = made
    for (const [index, cap] of caps.entries()) {
      const [filling, edges] = [drawing.fill(cap, planes[index]!), drawing.outline(cap, planes[index]!)]
      const suffix = caps.length > 1 ? ` ${index + 1}` : ''
      if (filling) surfaces.push(Object.assign(filling, { name: `剖切实体封口面${suffix}` }))
      if (edges) outlines.push(Object.assign(edges, { name: `剖切边缘${suffix}` }))
    }
    showCaps()
  }

  function showCaps() {
    const { capEnabled, edgeEnabled } = state.sectionPlaneState
    // This detaches the meshes without disposing of them, so switching fill or edges on and off
    // needs no new closing.
    group.clear()
    outlineSelected()
    const shown = [...(capEnabled ? surfaces : []), ...(edgeEnabled ? outlines : []), ...selectedOutlines]
    if (shown.length > 0) group.add(...shown)
    state.sectionCaps = caps
    // What counts is what is shown, not what was computed: with only the edges switched on, caps
    // without any outline give the empty outcome. The cut is set whenever this runs.
    setOutcome(group.children.length > 0 ? readyOutcome(caps) : emptyOutcome(caps, cut!.meshes.length))
    group.visible = true
    display.overlayChanged()
  }

  /** From its front nothing but the cut is seen of a selected solid. */
  function outlineSelected() {
    // These are made anew at each showing, because the selection or its colour may have changed
    // while the cut has not. The former geometries would otherwise stay on the graphics card.
    for (const { geometry } of selectedOutlines) geometry.dispose()
    const { selectedMembers } = session.opened
    const style = selectedEdgeStyle(session.shell.displaySettings)
    const isSelected = (solid: Object3D) => selectedMembers.has(solid)
    selectedOutlines =
      selectedMembers.size === 0
        ? []
        : caps.flatMap((cap, at) => drawing.selectedOutline(cap, cut!.planes[at]!, isSelected, style) ?? [])
  }

  /** Texts have no inside, and what is hidden shows no cut. */
  function hasSection(object: Object3D): object is Mesh {
    return (
      isPlainMesh(object) &&
      !isOverlay(object) &&
      object.geometry.hasAttribute('position') &&
      opened.isVisibleInModel(object) &&
      !opened.isAnnotationObject(object) &&
      !opened.isSessionRemoved(object)
    )
  }

  function clearSectionCaps() {
    // Stopped and forgotten first: an idle job would otherwise fill the lists emptied below, and
    // the status set at the end would still say that it is computing.
    stopClosing?.()
    stopClosing = null
    cut = null
    caps = []
    for (const { geometry } of [...surfaces, ...outlines, ...selectedOutlines]) geometry.dispose()
    surfaces = []
    outlines = []
    selectedOutlines = []
    hideSectionCaps()
  }

  /** They are shown again if nothing about the cut has changed by then. */
  function hideSectionCaps() {
    clearTimeout(timer)
    group.clear()
    state.sectionCaps = []
    setOutcome({ state: stopClosing ? 'computing' : 'idle', ...nothingCut })
  }

  function setOutcome(outcome: SectionCapOutcome) {
    state.sectionCapStatus = outcome
    updateSectionStatusText()
  }

  function updateSectionStatusText() {
    ui.sectionClippingStatus.textContent = sectionStatusText(state.sectionPlaneState, state.sectionCapStatus)
  }

  function scheduleSectionCapRebuild() {
    // One quick build among the last two is enough to go on at once: 3 and 40 ms rebuild
    // immediately, 12 and 40 ms wait for the plane to rest. The first two builds never wait, as
    // both times start at 0. A section that is not wanted is cleared without delay.
    if (!isWanted() || Math.min(...buildTimes) < quickMs) {
      rebuildSectionCaps()
      return
    }
    clearTimeout(timer)
    // That job closes a cut which the plane has already left.
    if (stopClosing) clearSectionCaps()
    setOutcome({ ...state.sectionCapStatus, state: 'computing' })
    // What was closed before would hang in the air beside the moving plane.
    group.visible = false
    timer = setTimeout(rebuildSectionCaps, restMs)
  }

  return {
    rebuildSectionCaps,
    clearSectionCaps,
    hideSectionCaps,
    scheduleSectionCapRebuild,
    updateSectionStatusText,
  } satisfies Module
}

export type SectionCaps = ReturnType<typeof createSectionCaps>

/**
 * The lengths are compared before the entries, as the lookups by index rely on them. The same
 * meshes in another order count as a change.
 */
function isUnchanged(cut: Cut, meshes: readonly Mesh[], planes: readonly Plane[]): boolean {
  return (
    cut.planes.length === planes.length &&
    cut.planes.every((plane, index) => plane.equals(planes[index]!)) &&
    cut.meshes.length === meshes.length &&
    meshes.every(
      (mesh, index) =>
        mesh === cut.meshes[index] &&
        isCurrentVersion(cut.geometries[index]!, mesh.geometry) &&
        cut.places[index]!.equals(mesh.matrixWorld),
    )
  )
}

function readyOutcome(caps: readonly SectionCap[]): SectionCapOutcome {
  // Sums over the caps of all planes. Each outline segment takes six numbers, so outlines of 24
  // and 12 numbers give 4 + 2 = 6 segments.
  const total = (count: (cap: SectionCap) => number) => caps.reduce((sum, cap) => sum + count(cap), 0)
  return {
    state: 'ready',
    polygonCount: total((cap) => cap.polygonCount),
    contourCount: total((cap) => cap.contourCount),
    edgeSegmentCount: total((cap) => cap.outline.length / 6),
    reasons: [],
  }
}

function emptyOutcome(caps: readonly SectionCap[], targetCount: number): SectionCapOutcome {
  // With no mesh to cut, the planes' own reasons would say nothing useful. Otherwise each cap
  // contributes its reason, if it has one.
  const reasons = targetCount > 0 ? caps.map(({ reason }) => reason).filter(Boolean) : ['no-targets']
  return { state: 'empty', ...nothingCut, reasons }
}
