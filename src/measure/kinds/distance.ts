import { Vector3 } from 'three'
import { formatLength } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween, pointBetween } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { axisAlignedViews } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

const steps = [
  { role: '起点', tip: '点击要测量的起点' },
  { role: '终点', tip: '起点已确定，请点击终点' },
]

const prefix = '距离 '

/** In millimetres: a smaller difference, as of panels with folded edges, is not worth a word. */
const leastDifference = 1

/** The straight distance between two points, which follows their objects. */
export function createDistance(
  { measure, selection }: App,
  { pointTaps }: MeasurementParts,
): MeasurementKindRecord {
  const lengthText = (points: readonly Point3[], approximate = false) =>
    formatLength(distanceBetween(points[0]!, points[1]!), measure.millimetersPerModelUnit(), approximate)

  /**
   * A joint of 5 mm between parts of different depth looks like 5 mm from the front, and its corners are farther apart: who
   * means the joint reads it here. Empty where one looks at an angle: there lengths are not compared by eye.
   */
  function lengthAcrossView(tap: PointerRecord, [start, end]: readonly Point3[]): string {
    const context = selection.interactionContextOf(tap)
    if (!context || !axisAlignedViews.has(context.view)) return ''
    const way = new Vector3(...end!).sub(new Vector3(...start!))
    const across = way.clone().projectOnPlane(context.camera.getWorldDirection(new Vector3())).length()
    const unit = measure.millimetersPerModelUnit()
    if ((way.length() - across) * (unit ?? 1) < leastDifference) return ''
    return `；两点深浅不同，画面上看是 ${formatLength(across, unit)}`
  }

  return {
    title: '两点距离',
    style: { title: '距离标记样式', sample: '670.4 mm', place: '线段中点' },
    steps,

    previewsSnap: true,
    measures: 'distance',
    takeTap(tap, group) {
      pointTaps.takePoint(tap, group, {
        steps,
        nothingHere: '请点在可见且未锁定的模型对象上',
        refusal: ([start, end]) =>
          end && pointTaps.areSamePoint(start!, end) ? '终点与起点重合，请重新点击终点' : null,
        complete(points, _, accepted, approximate) {
          const text = lengthText(points, approximate)
          const value = distanceBetween(points[0]!, points[1]!)
          measure.addMeasurementResult(points, value, { prefix, text, approximate })
          return `${accepted}；${prefix}${text}${approximate ? '' : lengthAcrossView(tap, points)}`
        },
      })
    },

    labelAnchor: ([start, end]) => pointBetween(start!, end!),

    /** The sides of a box have a name of their own. */
    labelLines(points, { labelPrefix, approximate }) {
      const name = labelPrefix === prefix ? '' : labelPrefix
      return [prefix + name + lengthText(points, approximate)]
    },
  }
}
