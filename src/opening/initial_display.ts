import type { Camera, Object3D, PerspectiveCamera, Quaternion, Vector3 } from 'three'
import { inSlices } from '../base/interaction/steps.ts'
import type { EdgeTaskSnapshot } from '../display/records.ts'
import type { App } from './app.ts'
import { letPageWork } from './core/load_task.ts'
import type { LoadingScreen } from './loading_screen.ts'
import type { ModelLoadTask } from './records.ts'

/** What the held first picture depends on. Any difference gives the hold up. */
interface InitialDisplayHold {
  readonly task: ModelLoadTask
  readonly model: Object3D
  readonly edges: EdgeTaskSnapshot
  readonly nonEdgeRevision: number
  readonly camera: CameraSnapshot
  /** From here on it stays until the picture can be drawn in one go, whatever changes. */
  isPreparingFrame: boolean
}

interface CameraSnapshot {
  readonly camera: Camera
  readonly position: Vector3
  readonly target: Vector3
  readonly quaternion: Quaternion
  /** Field of view, aspect and zoom, as far as the camera has them. */
  readonly lens: readonly (number | undefined)[]
}

const samePlace = 1e-12

/**
 * A large model would first appear without its edge lines and then fill them in over many frames. The loading screen stays
 * instead until the first edges are built, unless the user does something. What else takes long in the first picture is made then, with
 * pauses.
 */
export function createInitialDisplay({ session, display, views, opened }: App, loadingScreen: LoadingScreen) {
  let hold: InitialDisplayHold | null = null

  function canHoldInitialDisplay(task: ModelLoadTask): boolean {
    const { opened, opening, views: view, measure } = session
    const { tier } = opened.modelPerformancePolicy
    return (
      opened.currentModel !== null &&
      opening.activeModelLoad === task &&
      !task.cancelled &&
      opening.loadingProgress.startedAt > 0 &&
      document.visibilityState === 'visible' &&
      tier !== 'normal' &&
      opened.isolationMode === 'normal' &&
      session.shell.toolMode === 'select' &&
      opened.selectionItems.length === 0 &&
      views.isOrbitIdle() &&
      !view.autoOrbitRunning &&
      !measure.edgeAnalysisActive &&
      !view.quadViewActive &&
      !session.display.sectionPlaneState.enabled &&
      !session.display.sectionPlaneSelected &&
      session.display.displayModePassDepth === 0
    )
  }

  function isInitialDisplayHeld(camera: Camera, forced = false): boolean {
    return (
      hold !== null &&
      !forced &&
      camera === session.views.activeCamera &&
      (hold.isPreparingFrame || isUnchanged(hold))
    )
  }

  function isUnchanged(held: InitialDisplayHold): boolean {
    return (
      session.opened.currentModel === held.model &&
      session.display.nonEdgeRenderRevision === held.nonEdgeRevision &&
      isCameraUnchanged(held.camera) &&
      canHoldInitialDisplay(held.task) &&
      display.edgeTaskTracker.isCurrent(held.edges, held.model)
    )
  }

  function takeCameraSnapshot(): CameraSnapshot {
    const { activeCamera, orbitControls } = session.views
    return {
      camera: activeCamera,
      position: activeCamera.position.clone(),
      target: orbitControls.target.clone(),
      quaternion: activeCamera.quaternion.clone(),
      lens: lensOf(activeCamera),
    }
  }

  function isCameraUnchanged(before: CameraSnapshot): boolean {
    const { activeCamera, orbitControls } = session.views
    const turned = before.quaternion.toArray().some((value, index) => {
      return Math.abs(value - activeCamera.quaternion.toArray()[index]!) > samePlace
    })
    const lens = lensOf(activeCamera)
    return (
      activeCamera === before.camera &&
      activeCamera.position.distanceToSquared(before.position) <= samePlace &&
      orbitControls.target.distanceToSquared(before.target) <= samePlace &&
      !turned &&
      before.lens.every((value, index) => value === lens[index])
    )
  }

  /** Makes ready what the first picture needs. A cancel comes too late to go back, and only ends the wait for the edges. */
  async function awaitInitialDisplayPreparation(task: ModelLoadTask) {
    const model = session.opened.currentModel
    if (hold || !model) return
    const started: InitialDisplayHold = {
      task,
      model,
      edges: display.edgeTaskTracker.snapshot(),
      nonEdgeRevision: session.display.nonEdgeRenderRevision,
      camera: takeCameraSnapshot(),
      isPreparingFrame: false,
    }
    hold = started
    loadingScreen.allowWaitPromptAgain()
    const show = (detail: string, progress: number) =>
      loadingScreen.setStage(3, '正在准备模型显示', detail, progress)
    show('模型已读取，正在准备显示', 94)
    task.registerReadCancellation(() => loadingScreen.showTooLateToCancel(99))
    try {
      // What is left of the set-up took its time, too.
      await letPageWork()
      await findEdges(started)
      started.isPreparingFrame = true
      await prepareFrame()
    } finally {
      hold = null
    }
  }

  async function prepareFrame() {
    try {
      await inSlices(display.prepareFrameInSteps(), letPageWork)
    } catch (error) {
      // Mostly the memory is too small: no frame could draw the model, and each would try again.
      opened.closeModel()
      throw error
    }
  }

  /** Finds the edges that are left, unless the hold is given up. */
  async function findEdges(held: InitialDisplayHold) {
    while (session.display.edgeBatchRunning && isUnchanged(held)) {
      display.runEdgeStepNow()
      loadingScreen.setProgress(94 + 5 * session.display.edgeBatchProgress)
      await letPageWork()
    }
  }

  return { isInitialDisplayHeld, awaitInitialDisplayPreparation }
}

function lensOf(camera: Camera): (number | undefined)[] {
  const { fov, aspect, zoom } = camera as PerspectiveCamera
  return [fov, aspect, zoom]
}
