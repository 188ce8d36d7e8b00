/*
 * Draws an arrow for each selected object that has a direction to show and keeps them together in
 * one overlay group. The group in session.edit.directionAnalysisOverlay is also the switch: while
 * it is set, the button is pressed and the next toggle takes the arrows away. Showing always
 * clears first, so there is at most one group in the scene.
 */
import { ArrowHelper, Group, type Material, type Mesh } from 'three'
import { setPressed } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { directionSampleOf } from '../core/direction.ts'
import type { SelectedGeometry } from './selected_geometry.ts'

const arrowColor = '#ff7a1a'
/** Above everything else of the model. */
const arrowRenderOrder = 1600
const mostArrows = 160

/** Arrows that show which way the selected curves run and where the fronts of the selected surfaces are. */
export function createDirectionArrows(
  { ui, session, shell, display }: App,
  { selectedCurvesAndMeshes }: SelectedGeometry,
) {
  const state = session.edit

  /** The number of arrows. */
  function showDirectionArrows(): number {
    // Without this a former group would stay in the scene with nothing left that refers to it for
    // removal.
    clearDirectionArrows()
    const { min, max } = display.currentVisibleBounds()
    // The length follows the size of what is visible: a diagonal of 200 gives arrows of 9, with
    // heads 3.06 long and 1.8 wide. The lower limit keeps them from having no length when the
    // bounds shrink to a point.
    const length = Math.max(0.045 * min.distanceTo(max), 0.01)
    // The limit applies to the objects before sampling, so those without a direction use up places
    // too.
    const samples = selectedCurvesAndMeshes()
      .slice(0, mostArrows)
      .flatMap((object) => directionSampleOf(object) ?? [])
    if (samples.length === 0) return 0
    const overlay = new Group()
    overlay.name = '方向分析'
    for (const { origin, direction } of samples) {
      const arrow = new ArrowHelper(direction, origin, length, arrowColor, 0.34 * length, 0.2 * length)
      for (const part of [arrow.line, arrow.cone]) drawOnTop(part as unknown as Mesh)
      overlay.add(arrow)
    }
    session.shell.scene.add(overlay)
    state.directionAnalysisOverlay = overlay
    setPressed(ui.directionAnalysisTool, true)
    display.overlayChanged()
    return samples.length
  }

  function clearDirectionArrows() {
    const overlay = state.directionAnalysisOverlay
    if (!overlay) return
    // Each arrow owns materials that removal from the scene would not free.
    for (const arrow of overlay.children) (arrow as ArrowHelper).dispose()
    overlay.removeFromParent()
    state.directionAnalysisOverlay = null
    setPressed(ui.directionAnalysisTool, false)
    display.overlayChanged()
  }

  function toggleDirectionAnalysis() {
    shell.closeFloatingMenus()
    if (state.directionAnalysisOverlay) {
      clearDirectionArrows()
      shell.showToast('方向分析已关闭')
      return
    }
    const count = showDirectionArrows()
    shell.showToast(
      count > 0
        ? `已显示 ${count} 个方向箭头；橙色箭头表示曲线方向或曲面法线`
        : '请先选择曲线、曲面或网格物件',
    )
  }

  return { showDirectionArrows, clearDirectionArrows, toggleDirectionAnalysis } satisfies Module
}

export type DirectionArrows = ReturnType<typeof createDirectionArrows>

/**
 * Without the depth test the arrows show through the model; without depth writing they do not hide
 * what is drawn after them.
 */
function drawOnTop(part: Mesh) {
  part.renderOrder = arrowRenderOrder
  const material = part.material as Material
  material.depthTest = false
  material.depthWrite = false
  // Drawn with the see-through objects, after all others.
  material.transparent = true
}
