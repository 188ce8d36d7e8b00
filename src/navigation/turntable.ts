/*
 * Turns the camera of the single view, or of the active quad view, about an axis through its
 * target, and keeps the panel in step with that. Starting frames the model if needed and resets
 * the clock; each frame then turns by the time since the last one. Speed and direction are read
 * from the session at each step, so changes take effect while it turns.
 */
import { viewDirections, worldUp } from '../base/view/view_directions.ts'
import { viewTitles } from '../base/view/view_names.ts'
import { setExpanded, setPressed, setShown } from '../page/elements/element_state.ts'
import { stopOrbitMotion } from '../views/orbit_internals.ts'
import type { App, Module } from './app.ts'
import { boxToTurn, clampAutoOrbitSpeed, rotateAboutAxis, type TurnDirection } from './core/turntable_turn.ts'
import type { createMainView } from './main_view.ts'
import type { QuadCameras } from './quad_cameras.ts'

/** Turns the view slowly around the model, for showing it hands-free. Gestures go on working meanwhile. */
export function createTurntable(
  { ui, session, shell, display, navigation, notices, views }: App,
  mainView: ReturnType<typeof createMainView>,
  { updateQuadViewClipRange }: QuadCameras,
) {
  const state = session.navigation

  /** Frame time of the last step, in milliseconds; null: the next frame only starts the clock. */
  let lastStepTime: number | null = null
  // Whether the next start may skip the framing. Opening the panel clears it unless the view is
  // turning, so a pause and restart in the same open panel keep the user's zoom.
  let isFramed = false

  // Returns false just for a start without a model; stopping needs none.
  function setAutoOrbitRunning(on: boolean, { announce = false }: { announce?: boolean } = {}): boolean {
    if (on && !session.opened.currentModel) {
      shell.showToast('请先打开3DM模型，再启动旋转盘')
      return false
    }
    // Has to come before the framing, which measures from the camera's position and target.
    if (on && !session.views.quadViewActive) mainView.applyViewPreset('iso')
    if (on && !isFramed) frameForTurning()
    views.setTurning(on)
    // Without this, a pause of 60 s would reach the next step as 60 seconds of turning.
    lastStepTime = null
    const view = session.views.activeQuadView
    if (on && session.views.quadViewActive) {
      // Movement left over from a gesture would otherwise mix with the turning.
      stopOrbitMotion(session.views.quadViewControls[view])
      display.cameraMoved()
    }
    updateAutoOrbitPanel()
    if (announce) {
      const scope = session.views.quadViewActive ? `仅作用于${viewTitles[view]}` : '仍可用手势调整视角'
      shell.showToast(on ? `旋转盘已开始，${scope}` : '旋转盘已暂停')
    }
    return true
  }

  /** So that the model stays in the picture from all sides. What the user looks at during a pause is turned as it is. */
  function frameForTurning() {
    const box = display.currentVisibleBounds()
    // `isFramed` stays false here, so the next start tries again.
    if (box.isEmpty()) return
    isFramed = true
    const view = session.views.quadViewActive ? session.views.activeQuadView : null
    const axis = view ? viewDirections[view].up : worldUp
    const { position } = view ? session.views.quadViewCameras[view] : session.views.activeCamera
    const { target } = view ? session.views.quadViewControls[view] : session.views.orbitControls
    // `sub` changes its vector in place: without the clone the camera itself would move.
    const turned = boxToTurn(box, axis, position.clone().sub(target))
    if (view) navigation.fitQuadViewToBounds(view, turned)
    else navigation.frameCameraToBox(turned)
  }

  function stopAutoOrbit({ closePanel = false }: { closePanel?: boolean } = {}) {
    // Goes through the setter so that clock and panel follow, and without `announce`, so no toast
    // appears.
    if (session.views.autoOrbitRunning) setAutoOrbitRunning(false)
    if (closePanel) closeAutoOrbitPanel()
  }

  /** Another view turns from now on. */
  function restartTurntableClock() {
    lastStepTime = null
  }

  function stepAutoOrbit(time: number) {
    if (!session.views.autoOrbitRunning) return
    if (!session.opened.currentModel) {
      stopAutoOrbit()
      return
    }
    // Frames at 1000 and 1016 ms give 0.016 s, which at 25° per second is 0.4°. The first frame
    // after a reset gives 0.
    const seconds = lastStepTime === null ? 0 : (time - lastStepTime) / 1000
    lastStepTime = time
    // Written this way round so that NaN is turned away along with zero and negative times.
    if (!(seconds > 0)) return

    const quadView = session.views.quadViewActive ? session.views.activeQuadView : null
    const camera = quadView ? session.views.quadViewCameras[quadView] : session.views.activeCamera
    const { target } = quadView ? session.views.quadViewControls[quadView] : session.views.orbitControls
    const axis = quadView ? viewDirections[quadView].up : worldUp
    const { autoOrbitSpeed: speed, autoOrbitDirection: direction } = state
    camera.position.copy(rotateAboutAxis(camera.position, target, axis, seconds, speed, direction))
    // `lookAt` builds the rotation from `up`, so this must precede it.
    camera.up.copy(axis)
    camera.lookAt(target)
    camera.updateMatrixWorld()
    if (quadView) {
      // Turning changes how deep the model lies before the camera, so near and far are set anew at
      // each step.
      updateQuadViewClipRange(quadView)
      display.cameraMoved()
    }
  }

  function setAutoOrbitSpeed(speed: number) {
    state.autoOrbitSpeed = clampAutoOrbitSpeed(speed)
    updateAutoOrbitPanel()
  }

  function setAutoOrbitDirection(direction: TurnDirection) {
    state.autoOrbitDirection = direction
    updateAutoOrbitPanel()
  }

  function updateAutoOrbitPanel() {
    const { autoOrbitRunning: running } = session.views,
      { autoOrbitDirection: direction } = state
    const viewTitle = session.views.quadViewActive ? viewTitles[session.views.activeQuadView] : ''
    // Rounded for display alone; the stored speed keeps its fraction.
    const speed = Math.round(state.autoOrbitSpeed)
    ui.autoOrbitSpeed.value = String(speed)
    ui.autoOrbitSpeedValue.textContent = `${speed}°/秒`

    const directionName = direction === 'clockwise' ? '顺时针' : '逆时针'
    // In the single view the title is empty and drops out, leaving two parts: '旋转中 · 顺时针'.
    const turning = ['旋转中', viewTitle, directionName].filter(Boolean).join(' · ')
    ui.autoOrbitStatus.textContent = running ? turning : '已暂停'
    ui.autoOrbitStatus.classList.toggle('running', running)
    ui.toggleAutoOrbit.textContent = running ? '暂停旋转' : '开始旋转'
    ui.toggleAutoOrbit.classList.toggle('is-running', running)
    ui.toggleAutoOrbit.setAttribute('aria-pressed', String(running))
    setPressed(ui.orbitButton, running)
    setPressed(ui.orbitClockwise, direction === 'clockwise')
    setPressed(ui.orbitCounterclockwise, direction === 'counterclockwise')
    ui.autoOrbitHint.textContent = hint(viewTitle)
  }

  function openAutoOrbitPanel() {
    notices.tell('sheetOpened', 'turntable')
    shell.closeFloatingMenus()
    // Opened while turning, the view counts as framed; opened while at rest, the next start frames
    // it.
    isFramed = session.views.autoOrbitRunning
    setShown(ui.autoOrbitPanel, true)
    ui.viewport.classList.add('auto-orbit-open')
    setExpanded(ui.orbitButton, true)
    updateAutoOrbitPanel()
    // Waits a frame, as an element that is still hidden cannot take the focus.
    requestAnimationFrame(() => ui.toggleAutoOrbit.focus())
  }

  // Hides the panel without stopping the turning; `stopAutoOrbit` with `closePanel` does both.
  function closeAutoOrbitPanel() {
    setShown(ui.autoOrbitPanel, false)
    ui.viewport.classList.remove('auto-orbit-open')
    setExpanded(ui.orbitButton, false)
  }

  // Reduced motion changes the text here and does not block a start. A missing query counts as no
  // such wish.
  function hint(viewTitle: string): string {
    if (session.shell.reducedMotionQuery?.matches)
      return '已遵循系统减少动态效果设置：仅在您手动点击开始后旋转。'
    return viewTitle
      ? `仅旋转当前活动的${viewTitle}；其他三个视窗保持不动。`
      : '围绕当前观察中心旋转；旋转中仍可用手势调整角度。'
  }

  return {
    setAutoOrbitRunning,
    stopAutoOrbit,
    restartTurntableClock,
    stepAutoOrbit,
    setAutoOrbitSpeed,
    setAutoOrbitDirection,
    updateAutoOrbitPanel,
    openAutoOrbitPanel,
    closeAutoOrbitPanel,
  } satisfies Module
}

export type Turntable = ReturnType<typeof createTurntable>
