/*
 * Works out where a mark's points, paths and label anchor lie now, from its stored places and
 * their bindings. The mark's kind may supply its own paths or anchor, worked out from the resolved
 * points.
 */
import type { Point3 } from '../base/geometry/points.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import type { MarkBindings } from '../mark_list/bindings.ts'
import type { Module } from './app.ts'
import { kindOfMark, type MeasurementKinds } from './kinds/index.ts'

/** Where marks are now: their objects may have been moved, turned or scaled since. */
export function createMarkGeometry({ boundPoints }: MarkBindings, kinds: MeasurementKinds) {
  function resolveMeasurementPoints(mark: MeasurementMark): Point3[] {
    return boundPoints(mark.pointBindings, mark.points)
  }

  function measurementPaths(mark: MeasurementMark): Point3[][] {
    const drawnPaths = kindOfMark(kinds, mark)?.drawnPaths
    if (drawnPaths) return drawnPaths(resolveMeasurementPoints(mark), mark)
    if (!mark.paths) return [resolveMeasurementPoints(mark)]
    // Each path pairs with the bindings at its own index, so both lists must keep the same order.
    return mark.paths.map((path, index) => boundPoints(mark.pathBindings?.[index], path))
  }

  function measurementLabelAnchor(mark: MeasurementMark): Point3 | null {
    const points = resolveMeasurementPoints(mark)
    // Without an anchor from the kind the last point serves; null is left only for a mark without
    // points.
    return kindOfMark(kinds, mark)?.labelAnchor(points, mark) ?? points.at(-1) ?? null
  }

  return { resolveMeasurementPoints, measurementPaths, measurementLabelAnchor } satisfies Module
}
