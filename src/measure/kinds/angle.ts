/*
 * Measures the angle at the second of three tapped points. Taps go to `pointTaps`, which asks
 * `refusal` about the points and calls `complete` once they are there; that stores the mark
 * together with the flat look of the last tap. Labels and arcs are worked out again from the
 * points they are given, so they follow objects that move. When the view was flat, `angleSeen`
 * adds what the angle looks like in it.
 */
import { formatAngle } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import type { App } from '../app.ts'
import { measureThreePointAngle } from '../core/three_point_angle.ts'
import { type FlatLook, flatLookLine, seenFlat } from '../flat_looks.ts'
import type { MeasurementKindRecord } from '../records.ts'
import type { MeasurementParts } from './index.ts'

const steps = [
  { role: '第一边点（第1点）', tip: '点击第一条边上的点' },
  { role: '公共角点（第2点）', tip: '点击两条边的公共角点' },
  { role: '第二边点（第3点）', tip: '点击第二条边上的点' },
]

/** In degrees. Readings of three taps that differ less are one. */
const leastTurn = 0.05

/** The angle at a corner between two points, which follows their objects. */
export function createAngle(
  { measure }: App,
  { pointTaps, flatLooks }: MeasurementParts,
): MeasurementKindRecord {
  /** How wide it looks there; empty where that reads the same. */
  function angleSeen(points: readonly Point3[], look: FlatLook, approximate = false): string {
    // Arms (1, 0, 1) and (0, 1, 1) from the corner make 60°, but 90° from above, so the 90° is
    // returned. The texts are compared, not the numbers: a difference that rounding hides is not
    // mentioned. Where no angle can be seen the text is empty too.
    const [angle, seen] = [points, seenFlat(points, look)].map((places) => {
      const { degrees } = measureThreePointAngle(places) ?? {}
      return degrees === undefined ? '' : formatAngle(degrees, approximate)
    })
    return seen === angle ? '' : seen!
  }

  // A point is only compared with the corner. The first and third may coincide, as both arms still
  // have a length.
  function refusal([first, corner, second]: readonly Point3[]): string | null {
    if (second) {
      return pointTaps.areSamePoint(corner!, second) ? '第三点与公共角点重合，请重新点击第三点' : null
    }
    return corner && pointTaps.areSamePoint(first!, corner)
      ? '公共角点不能与第一点重合，请重新点击角点'
      : null
  }

  return {
    title: '三点角度',
    figure: 'arc',
    style: { title: '三点角标记样式', sample: '92.5°', place: '内角圆弧' },
    steps,

    previewsSnap: true,
    measures: 'angle',
    takeTap(tap, group) {
      pointTaps.takePoint(tap, group, {
        steps,
        nothingHere: '请点在可见且未锁定的模型对象上',
        refusal,
        isUnsure: ({ turn = 0 }) => turn > leastTurn,
        complete(points, _, accepted, approximate) {
          // Counts on `refusal` having kept both other points off the corner.
          const { degrees } = measureThreePointAngle(points)!
          const text = formatAngle(degrees, approximate)
          // Stored for approximate readings as well, since the label needs it later; only the
          // message leaves the comparison out.
          const flatLook = flatLooks.flatLookAt(tap)
          const options = { prefix: '角度 ', text, approximate, details: { flatLook } }
          measure.addMeasurementResult(points, degrees, options)
          const seen = !approximate && flatLook && angleSeen(points, flatLook)
          return `${accepted}；三点角 ${text}${seen ? `；三点深浅不同，画面上看是 ${seen}` : ''}`
        },
      })
    },

    // Without an angle the label sits at the corner, and the points are drawn as a plain line.
    labelAnchor: (points) => measureThreePointAngle(points)?.labelAnchor ?? points[1]!,
    labelLines(points, mark) {
      const angle = measureThreePointAngle(points)
      const seen = flatLookLine(mark, (look) => angleSeen(points, look, mark.approximate))
      return [angle ? formatAngle(angle.degrees, mark.approximate) : mark.text, ...seen]
    },
    drawnPaths: (points) => measureThreePointAngle(points)?.paths ?? [[...points]],
  }
}
