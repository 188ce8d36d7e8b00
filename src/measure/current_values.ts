import type { Object3D } from 'three'
import { formatArea } from '../base/geometry/formats.ts'
import { isMeasurement, type MarkupRecord, type MeasurementMark } from '../base/markup/markup_record.ts'
import type { MarkBindings } from '../mark_list/bindings.ts'
import type { App } from './app.ts'
import { sumAreas, totalAreaLine } from './core/area_targets.ts'
import { areaGrowth, evenGrowth, lengthGrowth, shapeOf } from './core/growth.ts'
import type { ObjectAreas } from './object_areas.ts'

/**
 * Lengths, areas and radii are kept in their marks. When an object was scaled since, they grow with it; the radius of what is no circle
 * any more is none, and its mark goes until the circle comes back.
 */
export function createCurrentValues(
  { opened }: App,
  { boundObjects, boundPoints }: MarkBindings,
  { areasOf, largestFaceOf }: ObjectAreas,
) {
  /** The mark with its value as it is now; null when there is none. */
  function currentMark(mark: MeasurementMark): MeasurementMark | null {
    const { kind, value, paths, pathBindings } = mark
    if (value === null) return mark
    if (kind === 'radius') return radiusNow(mark, value)
    if (kind !== 'length' && kind !== 'area') return mark
    if (!paths) return kind === 'area' ? surfaceNow(mark) : mark
    const now = paths.map((path, index) => boundPoints(pathBindings?.[index], path))
    if (kind === 'area') return { ...mark, value: value * areaGrowth(paths, now) }
    const { factor, isEven } = lengthGrowth(paths, now)
    return { ...mark, value: value * factor, approximate: mark.approximate || !isEven }
  }

  function radiusNow(mark: MeasurementMark, value: number): MeasurementMark | null {
    const [growth = 1] = growthsOf(mark)
    return growth === null ? null : { ...mark, value: value * growth }
  }

  /** Of each measured object; null for one that was stretched. Empty where the mark doesn't know how large they were. */
  function growthsOf(mark: MeasurementMark): (number | null)[] {
    boundObjects(mark)
    return (mark.sourceBindings ?? []).flatMap(({ shape, runtimeObject: object }) => {
      if (!shape || !object) return []
      object.updateWorldMatrix(true, false)
      return [evenGrowth(shape, shapeOf(object.matrixWorld))]
    })
  }

  /** Measuring takes long, and marks are drawn in every frame. */
  const measured = new WeakMap<MeasurementMark, { readonly shapes: string; readonly mark: MeasurementMark }>()

  function surfaceNow(mark: MeasurementMark): MeasurementMark {
    if (growthsOf(mark).every((growth) => growth === 1)) return mark
    const objects = mark.sourceBindings.flatMap(({ runtimeObject }) => runtimeObject ?? [])
    const shapes = String(objects.map(({ matrixWorld }) => shapeOf(matrixWorld)))
    const known = measured.get(mark)
    if (known?.shapes === shapes) return known.mark
    const now = measureAgain(mark, objects)
    measured.set(mark, { shapes, mark: now })
    return now
  }

  function measureAgain(mark: MeasurementMark, objects: readonly Object3D[]): MeasurementMark {
    const targets = areasOf(objects)
    if (targets.length === 0) return mark
    const { value, ...sum } = sumAreas(targets)
    const approximate = mark.approximate || sum.approximate
    const details = { ...mark.details }
    if (details['largestFace']) details['largestFace'] = largestFaceOf(objects[0]!)
    if (details['labelLines']) {
      const area = formatArea(value, opened.millimetersPerModelUnit(), approximate)
      details['labelLines'] = [totalAreaLine(targets, area)]
    }
    return { ...mark, value, approximate, details }
  }

  return {
    currentMark,
    hasNoValue: (markup: MarkupRecord) => isMeasurement(markup) && currentMark(markup) === null,
  }
}

export type CurrentValues = ReturnType<typeof createCurrentValues>
