import type { Mesh, Object3D } from 'three'
import type { EdgeLines } from '../base/geometry/feature_edges.ts'
import { edgesFoundOn, findEdges } from '../base/geometry/known_edges.ts'
import { isOverlay, isPlainMesh } from '../base/model/object_data.ts'
import { normalizeDisplayMode } from '../base/view/display_modes.ts'
import type { App, Module } from './app.ts'
import { createEdgeSearch } from './edge_search.ts'

/** Longest stretch of work between two frames. Behind the loading screen few of them do. */
const stepMs = 8
const heldStepMs = 48
/** So many selected objects show theirs with the selection, the others some frames later. */
const mostSelectedAtOnce = 48

/** Finds the edge lines of the model, a few objects per frame. */
export function createEdgeLines(app: App) {
  const { session, opened, display } = app
  const { takeLines, makeInTurn, forgetSearches } = createEdgeSearch(app)
  const state = session.display
  let runStep: (() => void) | null = null
  /** Some were drawn without their lines, or with former ones: another batch or a tool may have found these since. */
  let hasUnshown = false
  const settings = () => session.shell.displaySettings

  /** Meshes of the file show their outline; surfaces, and meshes on request, all their edges. */
  function usesOutline(mesh: Mesh): boolean {
    return !settings().meshFrameEnabled && opened.objectTypeOf(mesh) === 'Mesh'
  }

  const findOwnEdges = (mesh: Mesh) => findEdges(mesh, { outline: usesOutline(mesh) })

  function findEdgesAhead(mesh: Mesh) {
    if (globalEdgesRequired()) findOwnEdges(mesh)
  }

  /** Null when the mesh has no edges, or while nobody has looked for them yet. */
  function edgeLinesOf(mesh: Mesh): EdgeLines | null {
    // The geometry may have changed since. A running batch comes to it by itself, without keeping the frame waiting.
    if (edgesFoundOn(mesh) && !state.edgeBatchRunning) findOwnEdges(mesh)
    const lines = edgesFoundOn(mesh)
    if (!lines) hasUnshown = true
    return lines && (lines.fineOutline || lines.positions.length > 0) ? lines : null
  }

  function hasEdges(object: Object3D): object is Mesh {
    return isPlainMesh(object) && !isOverlay(object) && object.geometry.hasAttribute('position')
  }

  const globalEdgesRequired = () =>
    normalizeDisplayMode(settings().displayMode) === 'wireframe' || settings().modelEdgesEnabled === true

  function modelEdgesRequired(): boolean {
    const { quadViewActive, quadViewDisplayModes } = session.views
    return (
      globalEdgesRequired() || (quadViewActive && Object.values(quadViewDisplayModes).includes('wireframe'))
    )
  }

  function setModelEdgesEnabled(enabled: boolean) {
    if (enabled || modelEdgesRequired()) scheduleEdgeBatch()
    else cancelModelEdgeBuild()
    display.refreshEdgeOverlays()
  }

  function scheduleEdgeBatch({ force = false }: { force?: boolean } = {}) {
    if (force || modelEdgesRequired()) findInTurn(session.opened.renderableObjects)
  }

  function findInTurn(targets: readonly Object3D[]) {
    const model = session.opened.currentModel
    if (!model) return
    bindModelEdgeTaskOwner(model)
    cancelModelEdgeBuild()
    const task = display.edgeTaskTracker.begin(model)
    if (!task) return
    state.edgeBatchRunning = true
    state.edgeBatchProgress = 0

    let next = 0
    let shown = 0
    const step = () => {
      state.edgeBuildFrame = 0
      if (!display.edgeTaskTracker.isCurrent(task, model)) return
      state.edgeStepRuns = true
      try {
        const held = display.isFrameHeld(session.views.activeCamera)
        const end = performance.now() + (held ? heldStepMs : stepMs)
        while (next < targets.length && performance.now() < end) {
          const object = targets[next++]!
          if (hasEdges(object) && findOwnEdges(object)) hasUnshown = true
        }
        state.edgeBatchProgress = next / Math.max(1, targets.length)
        // Showing them takes a look at the whole model: each time when twice as many objects have theirs.
        if (hasUnshown && (next >= 2 * shown || next === targets.length)) {
          display.refreshEdgeOverlays({ scheduleSectionRebuild: false })
          shown = next
          hasUnshown = false
        }
      } finally {
        state.edgeStepRuns = false
      }
      if (next < targets.length) {
        state.edgeBuildFrame = requestAnimationFrame(step)
        return
      }
      stopBatch()
    }
    runStep = step
    state.edgeBuildFrame = requestAnimationFrame(step)
  }

  /** Behind the loading screen: the next frame may be far off, while the graphics card takes over textures and merged objects. */
  function runEdgeStepNow() {
    cancelAnimationFrame(state.edgeBuildFrame)
    runStep?.()
  }

  function cancelModelEdgeBuild() {
    stopBatch()
    display.edgeTaskTracker.cancel()
  }

  function stopBatch() {
    runStep = null
    state.edgeBatchRunning = false
    cancelAnimationFrame(state.edgeBuildFrame)
    state.edgeBuildFrame = 0
  }

  function bindModelEdgeTaskOwner(root: Object3D | null) {
    if (display.edgeTaskTracker.snapshot().owner !== root) stopBatch()
    return display.edgeTaskTracker.bindOwner(root)
  }

  /** Ends all edge work; with another model, or none, it starts anew. */
  function disposeModelEdges({ preserveOwner = false }: { preserveOwner?: boolean } = {}) {
    display.modelChanged()
    forgetSearches()
    if (preserveOwner) cancelModelEdgeBuild()
    else bindModelEdgeTaskOwner(null)
  }

  /** Selected objects show their edges also where the model shows none. */
  function findSelectedEdges() {
    // The batch that runs is for them, too.
    if (state.edgeStepRuns) return
    const selected = [...session.opened.selectedMembers]
    for (const object of selected.slice(0, mostSelectedAtOnce)) if (hasEdges(object)) findOwnEdges(object)
    if (selected.length > mostSelectedAtOnce && !modelEdgesRequired()) findInTurn(selected)
  }

  return {
    edgeLinesOf,
    findEdgesAhead,
    takeLines,
    makeInTurn,
    findSelectedEdges,
    hasEdges,
    globalEdgesRequired,
    modelEdgesRequired,
    setModelEdgesEnabled,
    scheduleEdgeBatch,
    runEdgeStepNow,
    cancelModelEdgeBuild,
    bindModelEdgeTaskOwner,
    disposeModelEdges,
  } satisfies Module
}

export type EdgeLineStore = ReturnType<typeof createEdgeLines>
