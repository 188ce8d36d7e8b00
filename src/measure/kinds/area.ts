import type { Intersection, Line, Object3D, Vector3 } from 'three'
import { bendAt } from '../../base/geometry/bends.ts'
import { formatArea } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { polylineMidpoint, sumOf } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { MeasurementMark } from '../../base/markup/markup_record.ts'
import type { CutFace } from '../../display/records.ts'
import type { CutFaceHit } from '../../selection/records.ts'
import type { App } from '../app.ts'
import {
  type AreaComposition,
  type AreaTarget,
  areaNameOf,
  areaTexts,
  compositionTexts,
  sumAreas,
} from '../core/area_targets.ts'
import { placesAround, reachBeside } from '../core/finger.ts'
import { ringArea } from '../core/polygon_area.ts'
import type { ObjectAreas } from '../object_areas.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

/** Why a tapped curve has no area, where the user can do something about it. */
const outlineFailures: Readonly<Record<string, string>> = {
  open_polygon: '所点轮廓没有闭合，无法计算围合面积',
  non_planar_polygon: '所点轮廓不在同一平面，无法计算平面面积',
  self_intersecting_polygon: '所点轮廓存在自交，无法可靠计算面积',
}

/** A finger so near to a line is on it. */
const onLinePx = 12

/** In radians: from one step of a round line to the next. */
const leastTurn = 1e-3
const mostTurn = 0.27

/** Areas that differ by a smaller part are one. */
const sameArea = 1e-3

/** Below the finger, or beside it: from afar it may come down on a joint. */
interface NearSurface {
  readonly object: Object3D
  readonly point: Point3
  readonly distancePx: number
}

interface Outline extends NonNullable<ReturnType<ObjectAreas['outlineArea']>> {
  readonly curve: Line
  /** Between it and the finger. */
  readonly distancePx: number
}

/** What a flat closed curve encloses, or the surface of whole objects. */
export function createArea(
  { shell, opened, selection, measure }: App,
  { objectAreas, areaBatch, lengthPicks }: MeasurementParts,
): MeasurementKindRecord {
  const areaText = (value: number, approximate: boolean) =>
    formatArea(value, opened.millimetersPerModelUnit(), approximate)

  /** Why an area may not be the one that was meant, among those of all that the finger covers; empty when they read the same. */
  function doubtAbout(area: number, others: readonly number[]): string {
    const text = areaText(area, false)
    const other = others.find(
      (value) => Math.abs(value - area) > sameArea * area && areaText(value, false) !== text,
    )
    return other === undefined ? '' : `附近还有 ${areaText(other, false)} 的面，请放大确认`
  }

  /** The closed curves that a finger may mean, or else the one that it is on. */
  function outlinesNear(tap: PointerRecord): Outline[] {
    const found = selection.seenCurvesNear(tap).flatMap(({ object: curve, distancePx }) => {
      const measured = objectAreas.outlineArea(curve)
      return measured ? [{ ...measured, curve, distancePx }] : []
    })
    const farthest = reachBeside(found[0]?.distancePx ?? 0)
    const closed = found.filter(({ area, distancePx }) => area.ok && distancePx < farthest)
    return closed.length > 0 ? closed : found.slice(0, 1)
  }

  /**
   * True when the tap meant a curve, also when that has no area. Over a surface only a finger on a closed curve means it: what is
   * drawn on a panel, or around the next one, must not keep the panel from being measured.
   */
  function markOutline(tap: PointerRecord, surface: Intersection | null): boolean {
    const [nearest, ...others] = outlinesNear(tap)
    if (!nearest) return false
    const { curve, area, distancePx } = nearest
    if (surface && !(area.ok && distancePx <= onLinePx)) return false
    if (!area.ok) {
      shell.showToast(outlineFailures[area.reason] ?? '该曲线无法形成可确认的闭合平面轮廓', 4300)
      return true
    }
    const ofOutlines = others.flatMap((other) => (other.area.ok ? other.area.value : []))
    const ofSurface = surface && onLinePx < reachBeside(distancePx) ? valuesOf([surface.object]) : []
    const doubt = doubtAbout(area.value, [...ofOutlines, ...ofSurface])
    const approximate = nearest.approximate || doubt !== ''
    const owner = opened.instanceRootOf(curve) ?? curve
    const result = measure.addMeasurementResult([polylineMidpoint(area.outline)], area.value, {
      prefix: '轮廓面积 ',
      text: areaText(area.value, approximate),
      approximate,
      paths: [area.outline],
      pointObjects: owner,
      pathObjects: owner,
      sourceObjects: [owner],
    })
    const source = approximate ? '已按闭合显示轮廓计算近似面积' : '已计算闭合轮廓面积'
    shell.showToast(`${doubt || source}：${result}`, doubt ? 5200 : undefined)
    return true
  }

  const areaOfCut = ({ face }: CutFaceHit) => {
    const [around, ...holes] = face
      .loops()
      .map((loop) => ringArea(loop.map((place): Point3 => place.toArray())))
    return around! - sumOf(holes)
  }

  /** Through a bent surface the cut runs in the small steps of its display mesh. */
  function isBentCut({ solid, loops }: CutFace): boolean {
    const isStep = (loop: readonly Vector3[], at: number) => {
      const bend = bendAt(loop.at(at - 1)!, loop[at]!, loop[(at + 1) % loop.length]!)
      return bend > leastTurn && bend < mostTurn
    }
    const isMesh = solid !== null && opened.objectTypeOf(solid) === 'Mesh'
    return !isMesh && loops().some((loop) => loop.some((_, at) => isStep(loop, at)))
  }

  /** The filled cut of the section plane is measured by itself, and not the solid behind it. */
  function markCutFace(hit: CutFaceHit, tap: PointerRecord) {
    const { face, point } = hit
    const value = areaOfCut(hit)
    const others = placesAround(tap, reachBeside(0)).flatMap((place) => selection.cutFaceAt(place) ?? [])
    const doubt = doubtAbout(value, others.map(areaOfCut))
    const approximate = doubt !== '' || isBentCut(face)
    const pointObjects = face.solid ?? []
    const result = measure.addMeasurementResult([point.toArray()], value, {
      prefix: '面积 ',
      text: areaText(value, approximate),
      approximate,
      paths: face.loops().map((loop) => [...loop, loop[0]!].map((place): Point3 => place.toArray())),
      pointObjects,
      pathObjects: pointObjects,
    })
    shell.showToast(`${doubt || '已标注剖切面的面积'}：${result}`, doubt ? 5200 : undefined)
  }

  /** All that belongs to the tapped object in the selection counts, as one area; of a placed block the part: the glass, not its frame. */
  function targetsOf(object: Object3D): AreaTarget[] {
    const item = opened.instanceRootOf(object) ? null : selection.resolveSelectionItem(object)
    return objectAreas.surfaceAreas(item?.roots ?? [object])
  }

  const valuesOf = (objects: readonly Object3D[]) =>
    objects
      .map(targetsOf)
      .filter((targets) => targets.length > 0)
      .map((targets) => sumAreas(targets).value)

  /** A thin bar shows by its edges, a glass whose edges lie behind those of its frame by what is seen of it. */
  function surfacesAround(tap: PointerRecord, radiusPx: number): Object3D[] {
    const edges = lengthPicks.edgesNear(tap).filter(({ distancePx }) => distancePx < radiusPx)
    const hits = placesAround(tap, radiusPx).flatMap((place) => selection.meshHitAt(place) ?? [])
    return [...new Set([...edges, ...hits].map(({ object }) => object))]
  }

  function markObjects({ object, point, distancePx }: NearSurface, tap: PointerRecord) {
    const measured = targetsOf(object)
    if (measured.length === 0) {
      shell.showToast('该对象没有可计算面积的模型网格')
      return
    }
    const { value, approximate, hasSolids } = sumAreas(measured)
    const doubt = doubtAbout(value, valuesOf(surfacesAround(tap, reachBeside(distancePx))))
    const targets = doubt ? measured.map((target) => ({ ...target, approximate: true })) : measured
    const isTotal = targets.length > 1
    const anchor = { point, object }
    const result = isTotal ? areaBatch.addTotalMark(targets, anchor) : areaBatch.addMark(targets[0]!, anchor)
    const name = hasSolids ? areaNameOf(true) : '整个模型面积'
    const what = isTotal ? `${targets.length} 个物件的总面积` : name
    const source = approximate ? '（显示网格近似值）' : ''
    const message = doubt || `已标注${isTotal ? ' ' : ''}${what}${source}`
    shell.showToast(`${message}：${result}`, doubt ? 5200 : 4300)
  }

  return {
    title: '模型面积',
    style: { title: '面积标记样式', sample: '17.28 ㎡', place: '面上点击位置' },
    steps: [{ tip: '点击整个模型对象或闭合共面轮廓' }],
    measureSelection: () => areaBatch.markSelectedAreas(),

    takeTap(tap) {
      const cut = selection.cutFaceAt(tap)
      if (cut) {
        markCutFace(cut, tap)
        return
      }
      const below = selection.meshHitAt(tap)
      if (markOutline(tap, below)) return
      const surface = below
        ? { object: below.object, point: below.point.toArray(), distancePx: 0 }
        : lengthPicks.edgesNear(tap)[0]
      if (surface) markObjects(surface, tap)
      else shell.showToast('请点击整个模型对象，或点击闭合且共面的曲线轮廓')
    },

    labelAnchor: ([point]) => point!,
    labelLines(_, mark) {
      const lines = totalLines(mark)
      if (lines.length > 0) return lines
      const { value, approximate, text, details } = mark
      if (value === null) return [text]
      const largestFace = (details?.['largestFace'] ?? null) as number | null
      const [whole, ...face] = areaTexts(
        { value, approximate },
        largestFace,
        opened.millimetersPerModelUnit(),
      )
      return [`${areaNameOf(largestFace !== null)} ${whole}`, ...face]
    },

    describe(_, mark) {
      const [title] = totalLines(mark)
      const composition = mark.details?.['composition'] as AreaComposition | undefined
      if (!title || !composition?.entries) return null
      const source = mark.approximate ? ['近似值：按显示网格计算'] : []
      const line = [...compositionTexts(composition), ...source].join(' · ')
      return { title: mark.labelOverride || title, line }
    },
  }
}

/** The label of a mark for several objects; empty for that of one. */
function totalLines({ details }: MeasurementMark): string[] {
  const lines = details?.['labelLines']
  return Array.isArray(lines) ? lines.map(String) : []
}
