import { Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { ownTool } from '../../base/interaction/running_tool.ts'
import {
  isTextMarkupType,
  type MarkupPlane,
  type MarkupRecord,
  textMarkupNames,
} from '../../base/markup/markup_record.ts'
import { placeInRect, projectToView, worldUnitsPerPixelAt } from '../../base/view/view_projection.ts'
import type { App } from '../app.ts'
import type { MarkupPlacing } from './markup_placement.ts'
import type { MarkupPlaces } from './markup_places.ts'

/** Where around a tap a short text or dot may stand, in pixels. */
const textReach = [-60, 0, 60, 120].flatMap((x) => [-20, 20].map((y) => [x, y] as const))

const textLengthPx = 120

/** Gives a new text, dot or leader its place and asks for its text. Each one needs its tool to be started again. */
export function createMarkupTap({ session, shell, selection, measure, field }: App, places: MarkupPlaces) {
  function placeMarkupAtTap(tap: PointerRecord): boolean {
    const placing = ownTool<MarkupPlacing>(session.shell.runningTool, isTextMarkupType)
    if (!placing) return false
    const placeIn = { screen: screenPlace, model: modelPlace, plane: planePlace }
    const point = placeIn[placing.anchorMode](tap, placing)
    if (!point) return true
    shell.setToolMode('select')
    field.openMarkupTextDialog({ point, type: placing.mode })
    return true
  }

  function screenPlace(tap: PointerRecord): Partial<MarkupRecord> | null {
    const context = selection.interactionContextOf(tap)
    if (!context) return null
    const quadView = context.quad ? { screenQuadView: context.view } : {}
    return { anchorMode: 'screen', ...placeInRect(tap, context.rect), ...quadView }
  }

  /** Null when there is nothing to snap to; the tool then waits for another tap. */
  function modelPlace(tap: PointerRecord, { mode: type }: MarkupPlacing): Partial<MarkupRecord> | null {
    const snap = selection.evaluateSnap(tap, 'commit')
    if (!snap.ok) {
      const reason = `${textMarkupNames[type]}需要模型定位点，请点击可见且未锁定的点、线、顶点或面`
      shell.showToast(selection.describeNoSnap(reason))
      return null
    }
    if (snap.feedback) shell.vibrate(snap.feedback.hapticDurationMs)
    const { point, candidate } = snap
    const worldBinding = measure.bindPointToObject(candidate.object, point)
    const tip = type === 'leader' ? projectToView(point, places.activeView()) : null
    return { anchorMode: 'model', worldPoint: point, worldBinding, ...(tip && { x1: tip.x, y1: tip.y }) }
  }

  function planePlace(tap: PointerRecord, placing: MarkupPlacing): Partial<MarkupRecord> | null {
    const plane = placing.plane && atTap(placing.plane, tap)
    const picked = field.pickMarkupPlanePoint(tap, plane)
    if (!picked.ok) {
      const isParallel = picked.reason === 'parallel'
      shell.showToast(
        isParallel ? '当前视线与所选平面平行，请换一个视角再放置' : '无法投射到所选平面，请重新选择平面',
      )
      return null
    }
    shell.vibrate(18)
    return {
      anchorMode: 'plane',
      worldPoint: picked.point,
      planeLocal: picked.local,
      plane: plane!,
      // Taken now: while the text is typed the keyboard may make the view smaller.
      planeWorldUnitsPerPixel: worldUnitsPerPixelAt(picked.point, places.activeView()),
    }
  }

  /**
   * A plane of the world or of a view says only how a text is turned. The text lies on what was tapped, and before the surfaces around,
   * which would hide it.
   */
  function atTap(plane: MarkupPlane, tap: PointerRecord): MarkupPlane {
    if (plane.source === 'workplane') return plane
    const hitBeside = (x: number, y: number) =>
      selection.modelHitsAt({ ...tap, clientX: tap.clientX + x, clientY: tap.clientY + y }, 0)[0]?.point
    const place = hitBeside(0, 0) ?? selection.freePlaceAt(tap).point
    if (!place) return plane
    const outwards = new Vector3(...plane.zAxis)
    const towardsEye = field.currentViewMarkupPlane()?.zAxis ?? plane.zAxis
    if (outwards.dot(new Vector3(...towardsEye)) < 0) outwards.negate()
    const heightOf = (point: Vector3) => point.clone().sub(place).dot(outwards)
    // A tower beside the roof may hide a text on that.
    const highest =
      plane.source === 'viewport'
        ? Number.POSITIVE_INFINITY
        : textLengthPx * worldUnitsPerPixelAt(place.toArray(), places.activeView())
    const heights = textReach.flatMap(([x, y]) => {
      const beside = hitBeside(x, y)
      return beside ? heightOf(beside) : []
    })
    const height = Math.max(0, ...heights.filter((above) => above <= highest))
    return { ...plane, origin: outwards.multiplyScalar(height).add(place).toArray() }
  }

  return { placeMarkupAtTap }
}
