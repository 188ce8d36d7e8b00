import { DoubleSide, Mesh, MeshBasicMaterial, type Object3D, Vector3 } from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import { isOverlay, isPlainMesh } from '../base/model/object_data.ts'
import type { App } from './app.ts'
import { buildSectionCap, type SectionCap } from './core/section_cap/section_cap.ts'
import { sectionStatusText } from './core/section_status.ts'
import type { SectionCapOutcome } from './records.ts'

/** A cut that takes longer to close than a part of a frame is closed when the plane has come to rest. */
const quickMs = 8
const restMs = 90
/** Over the model and its edges, under its texts and dimensions. */
const capRenderOrder = 800
/** Points closer than this share of the model's size are one point. */
const toleranceShare = 1e-7

const nothingCut = { polygonCount: 0, contourCount: 0, edgeSegmentCount: 0, reasons: [] }

/** Fills the cut through solids and draws its outline, both over everything: a cut is meant to be seen from any side. */
export function createSectionCaps({ ui, session, loading, display, edit }: App) {
  const state = session.display
  const group = state.sectionCapGroup
  let timer: ReturnType<typeof setTimeout> | undefined
  /** The last two: a single slow one may be the machine's fault, and hiding the fill for it would be a flicker. */
  let buildTimes = [0, 0]
  // Transparent only in name: glass and edges are drawn late, and the cut comes after them.
  const drawnOver = { transparent: true, depthTest: false, depthWrite: false, toneMapped: false }
  const surfaceMaterial = new MeshBasicMaterial({ color: 0xf08a32, side: DoubleSide, ...drawnOver })
  const outlineMaterial = new LineMaterial({
    color: 0x20150f,
    linewidth: 2.35,
    opacity: 0.96,
    ...drawnOver,
  })

  function rebuildSectionCaps() {
    clearSectionCaps()
    const { enabled, capEnabled, edgeEnabled } = state.sectionPlaneState
    if (!session.loading.currentModel || !enabled || !(capEnabled || edgeEnabled)) return
    const startedAt = performance.now()
    const targets = [...state.sectionCutObjects].filter(hasSection)
    for (const target of targets) target.updateWorldMatrix(true, false)
    const modelSize = session.navigation.modelBounds.getSize(new Vector3()).length()
    const tolerance = Math.max(modelSize * toleranceShare, toleranceShare)
    const caps = state.sectionClippingPlanes.map((plane) => buildSectionCap(targets, plane, tolerance))
    state.sectionCaps = caps
    for (const [index, cap] of caps.entries()) showCap(cap, caps.length > 1 ? ` ${index + 1}` : '', index)
    setOutcome(group.children.length > 0 ? readyOutcome(caps) : emptyOutcome(caps, targets.length))
    group.visible = true
    buildTimes = [performance.now() - startedAt, buildTimes[0]!]
    display.overlayChanged()
  }

  /** Texts have no inside, and what is hidden shows no cut. */
  function hasSection(object: Object3D): object is Mesh {
    return (
      isPlainMesh(object) &&
      !isOverlay(object) &&
      object.geometry.hasAttribute('position') &&
      loading.isVisibleInModel(object) &&
      !loading.isAnnotationObject(object) &&
      !edit.isSessionRemoved(object)
    )
  }

  function showCap({ surface, outline, origin }: SectionCap, suffix: string, index: number) {
    if (surface && state.sectionPlaneState.capEnabled) {
      const cap = new Mesh(surface, surfaceMaterial)
      cap.name = `剖切实体封口面${suffix}`
      cap.renderOrder = capRenderOrder + index
      add(cap)
    } else {
      surface?.dispose()
    }
    if (outline.length > 0 && state.sectionPlaneState.edgeEnabled) {
      const edges = new LineSegments2(new LineSegmentsGeometry().setPositions(outline), outlineMaterial)
      edges.name = `剖切边缘${suffix}`
      edges.renderOrder = capRenderOrder + 2 + index
      add(edges)
    }
    function add(object: Mesh) {
      object.position.copy(origin)
      object.frustumCulled = false
      group.add(object)
    }
  }

  function clearSectionCaps() {
    clearTimeout(timer)
    for (const object of [...group.children] as Mesh[]) {
      object.geometry.dispose()
      group.remove(object)
    }
    state.sectionCaps = []
    setOutcome({ state: 'idle', ...nothingCut })
  }

  function setOutcome(outcome: SectionCapOutcome) {
    state.sectionCapStatus = outcome
    updateSectionStatusText()
  }

  function updateSectionStatusText() {
    ui.sectionClippingStatus.textContent = sectionStatusText(state.sectionPlaneState, state.sectionCapStatus)
  }

  function scheduleSectionCapRebuild() {
    clearTimeout(timer)
    const { enabled, capEnabled, edgeEnabled } = state.sectionPlaneState
    if (!enabled || !(capEnabled || edgeEnabled)) {
      if (group.children.length > 0) clearSectionCaps()
      return
    }
    if (Math.min(...buildTimes) < quickMs) {
      rebuildSectionCaps()
      return
    }
    setOutcome({ ...state.sectionCapStatus, state: 'computing' })
    // What was closed before would hang in the air beside the moving plane.
    group.visible = false
    timer = setTimeout(rebuildSectionCaps, restMs)
  }

  return { rebuildSectionCaps, clearSectionCaps, scheduleSectionCapRebuild, updateSectionStatusText }
}

export type SectionCaps = ReturnType<typeof createSectionCaps>

function readyOutcome(caps: readonly SectionCap[]): SectionCapOutcome {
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
  const reasons = targetCount > 0 ? caps.map(({ reason }) => reason).filter(Boolean) : ['no-targets']
  return { state: 'empty', ...nothingCut, reasons }
}
