/*
 * Measures the straight distance between two tapped points. `pointTaps` collects them and calls
 * `complete`, which stores the length, its text and the flat look of the last tap. The label
 * measures again from the points it is given, and adds the length seen in that view when
 * `lengthSeen` finds it clearly shorter.
 */
import { formatLength } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import { distanceBetween, pointBetween } from '../../base/geometry/polyline.ts'
import type { App } from '../app.ts'
import { type FlatLook, flatLookLine, seenFlat } from '../flat_looks.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

const steps = [
  { role: '起点', tip: '点击要测量的起点' },
  { role: '终点', tip: '起点已确定，请点击终点' },
]

/**
 * Also tells in `labelLines` whether a mark has a name of its own, so both uses must stay the same
 * text.
 */
const prefix = '距离 '

/** In millimetres: a smaller difference, as of panels with folded edges, is not worth a word. */
const leastDifference = 1

/** The straight distance between two points, which follows their objects. */
export function createDistance(
  { measure, opened }: App,
  { pointTaps, flatLooks }: MeasurementParts,
): MeasurementKindRecord {
  const lengthText = (points: readonly Point3[], approximate = false) =>
    formatLength(distanceBetween(points[0]!, points[1]!), opened.millimetersPerModelUnit(), approximate)

  /** How long it looks there; empty where that is as long as it is. */
  function lengthSeen(points: readonly Point3[], look: FlatLook, approximate = false): string {
    const unit = opened.millimetersPerModelUnit()
    const [length, seen] = [points, seenFlat(points, look)].map(([start, end]) =>
      distanceBetween(start!, end!),
    )
    // A projection can't be longer than the line itself, so no absolute value is needed. In
    // millimetres, points 3 apart across the view and 4 in depth are 5 apart and look like 3: the
    // difference of 2 is reported. At 5 across and 1 in depth it is about 0.1, and the text stays
    // empty. A model without a known unit is taken as millimetres.
    return (length! - seen!) * (unit ?? 1) < leastDifference ? '' : formatLength(seen!, unit, approximate)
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
        // With one point there is no `end` yet, and nothing to refuse.
        refusal: ([start, end]) =>
          end && pointTaps.areSamePoint(start!, end) ? '终点与起点重合，请重新点击终点' : null,
        complete(points, _, accepted, approximate) {
          const text = lengthText(points, approximate)
          // In model units; only the text is converted.
          const value = distanceBetween(points[0]!, points[1]!)
          const flatLook = flatLooks.flatLookAt(tap)
          measure.addMeasurementResult(points, value, { prefix, text, approximate, details: { flatLook } })
          const seen = !approximate && flatLook && lengthSeen(points, flatLook)
          return `${accepted}；${prefix}${text}${seen ? `；两点深浅不同，画面上看是 ${seen}` : ''}`
        },
      })
    },

    labelAnchor: ([start, end]) => pointBetween(start!, end!),

    /** The sides of a box have a name of their own. */
    labelLines(points, mark) {
      const { labelPrefix, approximate } = mark
      // The default prefix would otherwise appear twice. Another one follows it: `A ` reads as `距离
      // A 670.4 mm`.
      const name = labelPrefix === prefix ? '' : labelPrefix
      const seen = flatLookLine(mark, (look) => lengthSeen(points, look, approximate))
      return [prefix + name + lengthText(points, approximate), ...seen]
    },
  }
}
