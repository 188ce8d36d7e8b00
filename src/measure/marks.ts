/*
 * Turns a finished measurement into a mark, bound to the objects it was taken on, and adds it to
 * the markup list. Points, paths and source objects are bound while the record is built; the size
 * fields follow, since they are computed from the record itself.
 */
import type { Object3D } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import { polylineMidpoint } from '../base/geometry/polyline.ts'
import {
  defaultMarkupColor,
  type MeasurementMark,
  newMarkupId,
  type ObjectBinding,
} from '../base/markup/markup_record.ts'
import { defaultSizeLevel } from '../base/markup/size_scale.ts'
import { type MarkBindings, withObject } from '../mark_list/bindings.ts'
import { bindingObjectKey } from '../mark_list/object_keys.ts'
import type { App, Module } from './app.ts'
import { drawnPath } from './core/drawn_path.ts'
import { shapeOf } from './core/growth.ts'
import type { MeasurementKind, MeasurementMarkOptions } from './records.ts'

type ObjectOrOneEach = MeasurementMarkOptions['pointObjects']

/** Makes the marks of finished measurements. They stand in the markup list among everything else that the user draws. */
export function createMarks(
  { ui, session, measure, markList }: App,
  { bindPointsToObject, bindPointToObject }: MarkBindings,
) {
  // Whether something is measured along its own path is decided by identity: the same array must
  // stand in the paths option. A copy with equal points would be stored in full instead of as one
  // midpoint.
  function createMeasurementMark(
    kind: MeasurementKind,
    measured: readonly Point3[],
    value: number | null,
    options: MeasurementMarkOptions,
  ): MeasurementMark {
    const { text, prefix = '', approximate = false, details = null } = options
    const paths = options.paths?.map(drawnPath) ?? null
    // What is measured along its own path needs a point for its label only.
    const points = options.paths?.includes(measured) ? [polylineMidpoint(measured)] : measured
    const { pointObjects, pathObjects, sourceObjects = [], normalBindings = null } = options
    // Bindings are made from the points and paths as stored here, not as passed in, so that they
    // match by index. A source object named twice is bound once.
    const mark: MeasurementMark = {
      id: newMarkupId(),
      type: 'measurement',
      kind,
      points: [...points],
      pointBindings: bindPoints(pointObjects, points),
      sourceBindings: [...new Set(sourceObjects)].map((object) => {
        // Brings the object and its parents up to date first, because shapeOf reads matrixWorld,
        // which may be stale after a move.
        object.updateWorldMatrix(true, false)
        return withObject({ objectKey: bindingObjectKey(object), shape: shapeOf(object.matrixWorld) }, object)
      }),
      paths,
      pathBindings: paths?.map((path, index) => bindPath(objectFor(pathObjects, index), path)) ?? null,
      normalBindings,
      value,
      approximate,
      labelPrefix: prefix,
      text: prefix + text,
      displayStyle: options.displayStyle ?? chosenStyle(kind),
      details,
      color: ui.markupTextColor.value || defaultMarkupColor,
      labelWorldHeight: null,
      labelWorldHeightFontSize: 0,
    }
    // Must come before the mark is added, so that the list receives it with its size fields filled
    // in.
    Object.assign(mark, measure.measurementSizeFields(mark, defaultSizeLevel))
    markList.addMarkups([mark])
    return mark
  }

  /** Coordinates in plain text are three lines with a leader, and called so. */
  function chosenStyle(kind: MeasurementKind): string {
    const style = session.measure.measurementLabelStyle || 'annotation'
    return kind === 'point-coordinate' && style === 'text' ? 'leader' : style
  }

  function bindPath(object: Object3D | null, path: readonly Point3[]): (ObjectBinding | null)[] {
    // Without an object each point still gets a null, which keeps bindings and points in step.
    return object ? bindPointsToObject(object, path) : path.map(() => null)
  }

  function bindPoints(objects: ObjectOrOneEach, points: readonly Point3[]): (ObjectBinding | null)[] {
    // An array has no isObject3D, so this tells one object for all points from a list with one for
    // each.
    if (objects && 'isObject3D' in objects) return bindPointsToObject(objects, points)
    return points.map((point, index) => {
      const object = objectFor(objects, index)
      return object && bindPointToObject(object, point)
    })
  }

  return { createMeasurementMark } satisfies Module
}

function objectFor(objects: ObjectOrOneEach, index: number): Object3D | null {
  if (!objects) return null
  // A list may be shorter than the points: with one object, index 1 gives null and that point
  // stays unbound.
  return 'isObject3D' in objects ? objects : (objects[index] ?? null)
}
