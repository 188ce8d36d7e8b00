/*
 * Runs the edge analysis of selected objects: it keeps the chosen roots and the mode in the
 * session, has their edges found, writes the outcome to the panel and hands the lines to the
 * display. Starting, adding and removing go through analyze, which forces a new run and tells the
 * others; a mode change calls refreshEdgeAnalysis directly, which works only when its key has
 * changed. Stopping clears the roots and the lines but keeps the mode.
 */
import type { Mesh, Object3D } from 'three'
import { boxCorners } from '../base/geometry/box_corners.ts'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import { computePreciseBoxAround } from '../base/model/precise_bounds.ts'
import { normalizeDisplayQuality } from '../base/view/settings_record.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { analyzeEdges, describeEdgeAnalysis, type EdgeAnalysis } from './core/edge_analysis.ts'
import type { EdgeMode } from './core/edge_topology.ts'

/**
 * Shows where surfaces are open, or where too many meet. The lines are kept for each analysed object, and drawn where it stands;
 * they are looked for again only when other objects, or other triangles of them, are to be analysed.
 */
export function createEdgeAnalysis({ ui, session, shell, display, navigation, selection, notices }: App) {
  const state = session.measure
  // What was analysed last. Empty matches no key, since a key holds at least the mode.
  let shownKey = ''

  const radios: Readonly<Record<EdgeMode, HTMLInputElement>> = {
    all: ui.nakedEdgeModeAll,
    naked: ui.nakedEdgeModeNaked,
    'non-manifold': ui.nakedEdgeModeNonManifold,
  }

  function selectedAnalysisRoots(): Object3D[] {
    const roots = selection.currentSelectionItems().flatMap(({ roots }) => roots)
    // Several selected items can share a root, which must be analysed and counted once.
    return [...new Set(roots)].filter(selection.isAttachedToModel)
  }

  // Roots that have left the model stay in the set and are passed over at each reading, so one
  // that returns counts again.
  const analysedRoots = () => [...state.edgeAnalysisTargets].filter(selection.isAttachedToModel)

  function startEdgeAnalysis(): boolean {
    const roots = selectedAnalysisRoots()
    if (roots.length === 0) {
      shell.showToast('请先选中需要检查的曲面、多重曲面或网格模型')
      return false
    }
    shell.closeFloatingMenus()
    // It would lie over the panel of the analysis. The model may go on turning.
    navigation.closeAutoOrbitPanel()
    state.edgeAnalysisTargets = new Set(roots)
    state.edgeAnalysisActive = true
    // Targets and the active flag must be set before this, or the refresh returns at once. It also
    // writes the status text that the toast below repeats.
    analyze()
    const box = analysedBox()
    if (!box.isEmpty()) navigation.slideIntoFreeView(boxCorners(box))
    shell.showToast(ui.nakedEdgeAnalysisStatus.textContent, 5200)
    return true
  }

  function analyze() {
    // Forces a run even for the same objects: the key holds ids and draw ranges, so it can't tell
    // when positions were edited in place.
    shownKey = ''
    refreshEdgeAnalysis()
    notices.tell('analysisChanged')
  }

  function refreshEdgeAnalysis() {
    if (!state.edgeAnalysisActive) return
    // Comes before the comparison of keys, so the panel is shown even when there is nothing new to
    // analyse.
    setShown(ui.nakedEdgeAnalysisPanel, true)
    const roots = analysedRoots()
    const key = [state.edgeAnalysisMode, ...roots.map(drawnKey)].join('|')
    if (key === shownKey) return
    shownKey = key
    const quality = normalizeDisplayQuality(session.shell.displaySettings.quality)
    const analysis = analyzeEdges(roots, state.edgeAnalysisMode, quality)
    ui.nakedEdgeAnalysisStatus.textContent = describeEdgeAnalysis(analysis)
    display.showAnalysedEdges(linesOf(analysis))
  }

  function stopEdgeAnalysis({ announce = false } = {}): boolean {
    const wasActive = state.edgeAnalysisActive
    state.edgeAnalysisActive = false
    state.edgeAnalysisTargets.clear()
    display.showAnalysedEdges(new Map())
    setShown(ui.nakedEdgeAnalysisPanel, false)
    // Lines and panel are cleared in any case, but the notice goes out only if an analysis was
    // running. The old key may stay, because a new start empties it.
    if (!wasActive) return false
    notices.tell('analysisChanged')
    if (announce) shell.showToast('已关闭边缘分析')
    return true
  }

  function setEdgeAnalysisMode(mode: string) {
    // An unknown mode falls back to naked edges. While no analysis is active the choice is only
    // stored, and the next start uses it.
    state.edgeAnalysisMode = mode in radios ? (mode as EdgeMode) : 'naked'
    radios[state.edgeAnalysisMode].checked = true
    refreshEdgeAnalysis()
  }

  function addEdgeAnalysisObjects() {
    // Sorted out before the set grows, so that the toast counts only the new ones.
    const added = selectedAnalysisRoots().filter((root) => !state.edgeAnalysisTargets.has(root))
    for (const root of added) state.edgeAnalysisTargets.add(root)
    analyze()
    shell.showToast(added.length > 0 ? `已新增 ${added.length} 个分析物件` : '所选物件已在边缘分析中')
  }

  function removeEdgeAnalysisObjects() {
    // Deleting gives true only for a root that was in the set, so one pass both removes and
    // counts. Taking out the last one leaves the analysis active with nothing to show.
    const removed = selectedAnalysisRoots().filter((root) => state.edgeAnalysisTargets.delete(root))
    analyze()
    shell.showToast(removed.length > 0 ? `已移除 ${removed.length} 个分析物件` : '所选物件不在边缘分析中')
  }

  const analysedBox = () => computePreciseBoxAround(analysedRoots())

  function zoomEdgeAnalysis() {
    const box = analysedBox()
    if (box.isEmpty()) shell.showToast('当前没有可放大的分析物件')
    else selection.zoomToBox(box)
  }

  return {
    selectedAnalysisRoots,
    startEdgeAnalysis,
    stopEdgeAnalysis,
    refreshEdgeAnalysis,
    setEdgeAnalysisMode,
    addEdgeAnalysisObjects,
    removeEdgeAnalysisObjects,
    zoomEdgeAnalysis,
  } satisfies Module
}

/** Objects of the same shape have theirs in common. */
function linesOf({ found }: EdgeAnalysis): ReadonlyMap<Object3D, EdgeLines> {
  // Keyed by the array itself, not its contents: meshes whose edges hold the same array get the
  // same EdgeLines object.
  const known = new Map<Float32Array, EdgeLines>()
  const lines = new Map<Object3D, EdgeLines>()
  for (const { mesh, edges } of found) {
    const { positions } = edges
    if (positions.length === 0) continue
    const own = known.get(positions) ?? { positions, normals: null }
    known.set(positions, own)
    lines.set(mesh, own)
  }
  return lines
}

/** Changes with what an object draws, not with where it stands. */
function drawnKey(object: Object3D): string {
  const { geometry } = object as Mesh
  // A group has no geometry and gives undefined for these parts. A mesh with id 7, geometry 12 and
  // the default range gives 7:12:0:Infinity.
  const { start, count } = geometry?.drawRange ?? {}
  return `${object.id}:${geometry?.id}:${start}:${count}`
}
