/*
 * Builds a reversed geometry for each selected curve or mesh and swaps it in as an edit that can
 * be undone. Both geometries of an object are kept, so undo and redo merely exchange them and
 * compute nothing again. After each exchange the parts drawn from the object, the edges and any
 * direction arrows are brought up to date.
 */
import type { BufferGeometry, Line, Mesh } from 'three'
import { drawnRange } from '../../base/model/drawn_geometry.ts'
import type { App, Module } from '../app.ts'
import { reversedGeometryOf } from '../core/direction.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import type { StepOutcome } from '../records.ts'
import type { SessionStructure } from '../structure/session_structure.ts'
import type { DirectionArrows } from './direction_arrows.ts'
import type { SelectedGeometry } from './selected_geometry.ts'

/** More would hold the page up for seconds. */
const mostVertices = 600_000

interface Reversal {
  readonly object: Line | Mesh
  readonly before: BufferGeometry
  readonly after: BufferGeometry
}

/** Lets curves run the other way and turns surfaces inside out. */
export function createDirectionReversal(
  { session, shell, display, edit }: App,
  { selectedCurvesAndMeshes }: SelectedGeometry,
  { showDirectionArrows }: DirectionArrows,
  { faceExplosions, curveExplosions }: SessionStructure,
  { changeEach }: EditSteps,
) {
  function reverseSelectionDirection() {
    shell.closeFloatingMenus()
    const objects = selectedCurvesAndMeshes()
    if (objects.length === 0) {
      shell.showToast('请先选择曲线、曲面或网格物件')
      return
    }
    // Checked before any geometry is built, as the building is the costly part.
    if (objects.reduce((sum, object) => sum + drawnCount(object), 0) > mostVertices) {
      shell.showToast('当前选择过大；请缩小选择范围后再反转方向', 4800)
      return
    }
    // Objects without a reversed form drop out here, so the messages count only those that take
    // part.
    const reversals = objects.flatMap((object) => reversalOf(object) ?? [])
    if (reversals.length === 0) {
      shell.showToast('当前选择没有可反转的方向数据')
      return
    }
    const undo = () => takeShapes(reversals, 'before')
    const redo = () => takeShapes(reversals, 'after')
    // Up to here the objects still have their old geometry; the new one is put on by redo. A
    // truthy result ends the command without the message of success.
    if (edit.performEdit({ label: `反转 ${reversals.length} 个物件方向`, undo, redo })) return
    shell.vibrate(18)
    shell.showToast(`已反转 ${reversals.length} 个物件的曲线方向或曲面法线（仅本次查看）`)
  }

  function reversalOf(object: Line | Mesh): Reversal | null {
    const geometry = reversedGeometryOf(object)
    if (!geometry) return null
    // Remembered so that the geometry can be disposed when the model goes; until then undo and
    // redo may still need it.
    session.edit.reversedGeometries.add(geometry)
    return { object, before: object.geometry, after: geometry }
  }

  function takeShapes(reversals: readonly Reversal[], to: 'before' | 'after'): StepOutcome {
    const outcome = changeEach(reversals, ({ object, [to]: geometry }) => {
      // Has to come before the redrawing of the parts, which are handed the object and not the
      // geometry.
      object.geometry = geometry
      faceExplosions.redrawParts(object)
      curveExplosions.redrawParts(object)
      return true
    })
    // Nothing stands elsewhere.
    edit.refreshAfterTransform([])
    display.scheduleEdgeBatch()
    display.refreshEdgeOverlays({ scheduleSectionRebuild: false, restyle: false })
    // The arrows are made anew from the present selection, which on a later undo may be other
    // objects than the reversed ones.
    if (session.edit.directionAnalysisOverlay) showDirectionArrows()
    return outcome
  }

  return { reverseSelectionDirection } satisfies Module
}

/**
 * Counts what is really drawn: a range from 300 to 900 gives 600, however many vertices the
 * buffers hold.
 */
function drawnCount({ geometry }: Line | Mesh): number {
  const { start, end } = drawnRange(geometry)
  return end - start
}
