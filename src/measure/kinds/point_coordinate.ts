/*
 * Marks the world coordinates of a point, either tapped or taken from the selected point objects.
 * A tap leaves the steps and the snapping to `pointTaps`, which calls back with the accepted
 * point; a selection reads the single vertex of each point object. Both end in `addMark`, while
 * the label and the description format the coordinates again from the point they are handed.
 */
import type { Object3D, Points } from 'three'
import { formatPointCoordinates } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { isAnnotationLabel } from '../../base/markup/markup_record.ts'
import { worldVertex } from '../../base/model/drawn_geometry.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import type { App } from '../app.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

const steps = [{ role: '坐标点', tip: '轻点点物件、顶点、端点、边或面' }]

/** Where a point lies in the world. It follows its object. */
export function createPointCoordinate(
  { opened, measure }: App,
  { pointTaps, selectionMarking }: MeasurementParts,
): MeasurementKindRecord {
  const coordinatesOf = (point: Point3, approximate = false) =>
    formatPointCoordinates(point, opened.millimetersPerModelUnit(), approximate)

  // A coordinate isn't one number, so the value is null and the text carries the result. Only the
  // selection passes `object`; for a tap the key is left out altogether.
  function addMark(point: Point3, snapType: string, approximate: boolean, object?: Object3D): string {
    const { lines, values, unit, converted } = coordinatesOf(point, approximate)
    return measure.addMeasurementResult([point], null, {
      text: lines.join('\n'),
      approximate,
      details: { worldPoint: point, displayedValues: values, unit, converted, snapType },
      ...(object && { pointObjects: object }),
    })
  }

  /** What draws a point object; null for everything else, clouds among it. */
  function pointTarget(root: Object3D): Points | null {
    // The type alone isn't enough: annotation objects are turned away even when their type is
    // `Point`.
    if (opened.objectTypeOf(root) !== 'Point' || opened.isAnnotationObject(root)) return null
    const drawn = opened.collectDrawableObjects(root).filter(opened.isVisibleInModel)
    const points = drawn.filter((object): object is Points => kindFlags(object).isPoints === true)
    // Exactly one vertex is required because `mark` reads vertex 0 and nothing else. A drawable
    // with 500 vertices is passed over, and null is returned if no other fits.
    return points.find(({ geometry }) => geometry.getAttribute('position').count === 1) ?? null
  }

  return {
    title: '点坐标',
    doneWord: '已标记',
    style: 'coordinates',
    steps,

    measureSelection: () =>
      selectionMarking.markSelection({
        noun: '点坐标',
        missing: '坐标',
        targetOf: pointTarget,
        // The position comes straight from the object's vertex, without a finger or a snap, so it
        // is never marked as approximate.
        mark(points) {
          return addMark(worldVertex(points, 0).toArray(), 'rhino-point-object', false, points)
        },
        done: (marked, skipped) => `已逐个标注 ${marked.length} 个 Point 对象${skipped}；可继续点击模型`,
      }),

    previewsSnap: true,
    // As the first end of a distance: where corners lie close together, the finger may mean another one.
    measures: 'distance',
    takeTap(tap, group) {
      pointTaps.takePoint(tap, group, {
        steps,
        nothingHere: '请轻点可见且未锁定的模型点、边或面',
        complete([point], { type }, accepted, isUnsure) {
          addMark(point!, type, isUnsure)
          return `${accepted}；坐标已标记`
        },
      })
    },

    labelAnchor: ([point]) => point!,

    // `lines` and `compactText` come from the same formatting call, so both forms of the label
    // show the same point and the same approximation.
    labelLines([point], mark) {
      const { lines, compactText } = coordinatesOf(point!, mark.approximate)
      return isAnnotationLabel(mark) ? [compactText] : lines
    },

    // A label that the user has overridden gets no description here; otherwise the coordinate
    // lines are joined into one.
    describe: ([point], { labelOverride, approximate }) =>
      labelOverride ? null : { line: coordinatesOf(point!, approximate).lines.join(' ') },
  }
}
