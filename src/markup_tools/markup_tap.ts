import { Vector3 } from 'three'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { ownTool } from '../base/interaction/running_tool.ts'
import {
  isTextMarkupType,
  type MarkupPlane,
  type MarkupRecord,
  textMarkupNames,
} from '../base/markup/markup_record.ts'
import { isSeenEdgeOn, turnedToEye } from '../base/view/facing_plane.ts'
import { placeInRect, projectToView, worldUnitsPerPixelAt } from '../base/view/view_projection.ts'
import type { MarkupPlaces } from '../mark_list/markup_places.ts'
import type { MarkupPlanePick } from '../mark_list/records.ts'
import type { App, Module } from './app.ts'
import type { MarkupPlacing } from './markup_placement.ts'

/** Where around a tap a short text or dot may stand, in pixels. */
const textReach = [-60, 0, 60, 120].flatMap((x) => [-20, 20].map((y) => [x, y] as const))

/** Where the corners of a short one lie, in pixels to the right of its place and above it. */
const textCorners = [0, 120].flatMap((x) => [0, 30].map((y) => [x, y] as const))
const dotCorners = [-60, 60].flatMap((x) => [-20, 20].map((y) => [x, y] as const))

/** A text goes before what stands out from its surface by less, in pixels; a tower beside the roof may hide it. */
const highestRidgePx = 40

/** Gives a new text, dot or leader its place and asks for its text. Each one needs its tool to be started again. */
export function createMarkupTap(
  { session, shell, views, selection, navigation, measure, markupTools, markList }: App,
  places: MarkupPlaces,
) {
  function placeMarkupAtTap(tap: PointerRecord): boolean {
    const placing = ownTool<MarkupPlacing>(session.shell.runningTool, isTextMarkupType)
    if (!placing) return false
    const placeIn = { screen: screenPlace, model: modelPlace, plane: planePlace }
    const point = placeIn[placing.anchorMode](tap, placing)
    if (!point) return true
    shell.setToolMode('select')
    markupTools.openMarkupTextDialog({ point, type: placing.mode })
    return true
  }

  function screenPlace(tap: PointerRecord): Partial<MarkupRecord> | null {
    const context = views.interactionContextOf(tap)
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
    const worldBinding = markList.bindPointToObject(candidate.object, point)
    const tip = type === 'leader' ? projectToView(point, places.activeView()) : null
    return { anchorMode: 'model', worldPoint: point, worldBinding, ...(tip && { x1: tip.x, y1: tip.y }) }
  }

  function planePlace(tap: PointerRecord, placing: MarkupPlacing): Partial<MarkupRecord> | null {
    const towardsEye = new Vector3(...(markupTools.currentViewMarkupPlane() ?? placing.plane!).zAxis)
    const facing = turnedToEye(placing.plane!, towardsEye)
    if (isSeenEdgeOn(new Vector3(...facing.zAxis), towardsEye)) {
      shell.showToast('当前视线与所选平面平行，请换一个视角再放置')
      return null
    }
    const isOfWorld = facing.source !== 'viewport' && facing.source !== 'workplane'
    const plane = isOfWorld
      ? onSurface(facing, tap, placing.mode === 'dot' ? dotCorners : textCorners)
      : beforeSurfaces(facing, tap)
    const picked = isOfWorld && plane ? originOf(plane) : markupTools.pickMarkupPlanePoint(tap, plane)
    if (!picked.ok) {
      shell.showToast('无法投射到所选平面，请重新选择平面')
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

  const hitAt = (tap: PointerRecord, x = 0, y = 0) =>
    navigation.modelHitsAt({ ...tap, clientX: tap.clientX + x, clientY: tap.clientY + y }, 0)[0]

  const hitsAround = (tap: PointerRecord) => textReach.flatMap(([x, y]) => hitAt(tap, x, y)?.point ?? [])

  /** The plane of a view says only how a text is turned. It goes before all surfaces around, which would hide the text. */
  function beforeSurfaces(plane: MarkupPlane, tap: PointerRecord): MarkupPlane {
    if (plane.source !== 'viewport') return plane
    const towardsEye = new Vector3(...plane.zAxis)
    const tapped = hitAt(tap)?.point ?? selection.freePlaceAt(tap).point
    const [nearest] = [...(tapped ? [tapped] : []), ...hitsAround(tap)].sort(
      (one, other) => other.dot(towardsEye) - one.dot(towardsEye),
    )
    return nearest ? { ...plane, origin: nearest.toArray() } : plane
  }

  /**
   * A plane of the world says only how a text is turned, too. The text stands on what was tapped: flat before a wall that is turned
   * alike, out of another one as a sign does, and not within it.
   */
  function onSurface(
    plane: MarkupPlane,
    tap: PointerRecord,
    corners: readonly (readonly [x: number, y: number])[],
  ): MarkupPlane | null {
    const hit = hitAt(tap)
    const place = hit?.point ?? selection.freePlaceAt(tap).point
    if (!place) return null
    const [x, y, z] = [plane.xAxis, plane.yAxis, plane.zAxis].map((axis) => new Vector3(...axis)) as [
      Vector3,
      Vector3,
      Vector3,
    ]
    const face = hit && measure.sampleMeshFace(hit)
    const outwards = face?.ok ? new Vector3(...face.worldNormal) : z
    const towardsEye = new Vector3(...(markupTools.currentViewMarkupPlane() ?? plane).zAxis)
    if (outwards.dot(towardsEye) < 0) outwards.negate()
    const pixel = worldUnitsPerPixelAt(place.toArray(), places.activeView())
    const ridges = hitsAround(tap)
      .map((beside) => beside.sub(place).dot(outwards))
      .filter((height) => height <= highestRidgePx * pixel)
    const depths = hit
      ? corners.map(([right, up]) => -pixel * (right * x.dot(outwards) + up * y.dot(outwards)))
      : []
    const height = Math.max(0, ...ridges, ...depths)
    return { ...plane, origin: outwards.multiplyScalar(height).add(place).toArray() }
  }

  return { placeMarkupAtTap } satisfies Module
}

const originOf = ({ origin }: MarkupPlane): MarkupPlanePick => ({ ok: true, point: origin, local: [0, 0] })
