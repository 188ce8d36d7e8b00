/*
 * Measures the angle between two tapped faces from a point and a normal on each. `takeTap` finds
 * the face, refuses the same one twice and adds the mark at the second. The mark keeps both
 * normals and their bindings to the objects, from which `figureOf` works out the angle, the arc
 * and the place of the label anew. Where that isn't possible, the label falls back on the stored
 * value or text.
 */
import { formatAngle } from '../../base/geometry/formats.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { MeasurementMark } from '../../base/markup/markup_record.ts'
import type { App } from '../app.ts'
import { measureFaceAngle, sampleMeshFace } from '../core/face_angle.ts'
import type { AngleFigure } from '../core/three_point_angle.ts'
import type { MeasurementKindRecord, TappedFace } from '../records.ts'
import type { MeasurementParts } from './index.ts'

const steps = [
  { role: '第1个面', tip: '点击第一个面' },
  { role: '第2个面', tip: '第一面已确定，请点击第二个面' },
]

/** The angle between two tapped faces, which follows their objects. */
export function createFaceAngle(
  { shell, selection, measure }: App,
  { pointTaps, bindings }: MeasurementParts,
): MeasurementKindRecord {
  /** On the filled cut of a section plane the cut counts, and not the wall behind it. Says why there is no face. */
  function faceAt(tap: PointerRecord): TappedFace | null {
    // A cut that belongs to no solid ends in the message below: the mesh behind it is not tried,
    // as the user sees the cut and not the wall.
    const cut = selection.cutFaceAt(tap)
    if (cut?.face.solid) {
      const { face, point, normal } = cut
      // A cut has no triangle, so `faceIndex` is null, and all cut faces of one solid count as the
      // same face in `takeTap`.
      return { object: face.solid!, faceIndex: null, point: point.toArray(), normal: normal.toArray() }
    }
    const hit = cut ? null : selection.meshHitAt(tap)
    const sample = hit && sampleMeshFace(hit)
    if (sample?.ok)
      return {
        object: hit!.object,
        faceIndex: hit!.faceIndex,
        point: sample.worldPoint,
        normal: sample.worldNormal,
      }
    shell.showToast(hit || cut ? '该位置无法取得稳定面方向，请放大后重新点击' : '请点击可见且未锁定的模型面')
    return null
  }

  function addMark(faces: readonly TappedFace[]): string {
    const [first, second] = faces as [TappedFace, TappedFace]
    const { degrees } = measureFaceAngle([first, second])
    // The normals are stored in the order of the points, and `figureOf` pairs them by index. For
    // 70° the supplementary angle is 110°.
    return measure.addMeasurementResult([first.point, second.point], degrees, {
      prefix: '面夹角 ',
      text: formatAngle(degrees),
      approximate: true,
      details: { normals: [first.normal, second.normal], supplementaryAngle: 180 - degrees },
      normalBindings: faces.map(({ object, normal }) => bindings.bindNormalToObject(object, normal)),
    })
  }

  /** As the faces stand now; null for a mark that doesn't know how they stood. */
  function figureOf([one, other]: readonly Point3[], mark: MeasurementMark): AngleFigure | null {
    const stored = mark.details?.['normals'] as readonly Point3[] | undefined
    if (stored?.length !== 2) return null
    // Each stored normal goes along with its binding, which older marks may lack.
    const [first, second] = stored.map((normal, index) =>
      bindings.boundNormal(mark.normalBindings?.[index], normal),
    ) as [Point3, Point3]
    return measureFaceAngle([
      { point: one!, normal: first },
      { point: other!, normal: second },
    ])
  }

  // Null only when there is neither a figure nor a stored value.
  const degreesOf = (points: readonly Point3[], mark: MeasurementMark) =>
    figureOf(points, mark)?.degrees ?? mark.value

  return {
    title: '两面夹角',
    figure: 'face-arc',
    style: { title: '面夹角标记样式', sample: '90°', place: '两条贴面射线的角弧' },
    steps,

    takeTap(tap, group) {
      // These arrays belong to the group and grow together: the same index in each means the same
      // tap.
      const { points, pointObjects, faces } = group
      const tapped = faceAt(tap)
      // `faceAt` has already told the user why, and the group stays as it was, so the same step
      // can be tapped again.
      if (!tapped) return
      const { object, faceIndex, point } = tapped
      // The index is compared as well as the object, so two sides of one object can be measured.
      // This comes before the pushes, so that a refused tap leaves nothing behind.
      if (faces.some((face) => face.object === object && face.faceIndex === faceIndex)) {
        shell.showToast('这是同一个面，请点击另一个面')
        return
      }
      faces.push(tapped)
      points.push(point)
      pointObjects.push(object)
      // Has to follow the pushes: after the first tap there is one point, and `steps[0]` is the
      // step just done.
      const accepted = pointTaps.confirmStep(tap, steps[points.length - 1]!, '面交点')
      if (faces.length < 2) {
        shell.showToast(accepted)
        return
      }
      // Adding the mark happens while this message is put together, as `addMark` returns the text
      // shown.
      shell.showToast(`${accepted}；已显示两个点所确定的折角：${addMark(faces)}`, 4500)
    },

    labelAnchor: (points, mark) => figureOf(points, mark)?.labelAnchor ?? null,
    labelLines(points, mark) {
      const degrees = degreesOf(points, mark)
      return [degrees === null ? mark.text : formatAngle(degrees)]
    },
    describe(points, mark) {
      const degrees = degreesOf(points, mark)
      if (degrees === null) return null
      const angles = `主夹角：${formatAngle(degrees)} · 另一夹角：${formatAngle(180 - degrees)}`
      return { title: '两面夹角测量', line: `${angles} · 按两处显示面的切平面近似` }
    },
    // Without normals there is no arc to draw, but the label can still show the stored value.
    drawnPaths: (points, mark) => figureOf(points, mark)?.paths ?? [],
  }
}
