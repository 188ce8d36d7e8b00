import { Vector3 } from 'three'
import type { ViewportRecord, ViewRecord } from '../base/model/decoded_document.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import { hasViewDirection, type NamedViewRecord, normalizeNamedView } from '../base/view/named_view_record.ts'
import type { App } from './app.ts'
import { toPoint } from './core/view_math.ts'

/** The cameras that the file keeps under a name. */
export function createFileNamedViews({ session }: App) {
  /** Ids count all views of the file, also those that are left out. */
  function readFileNamedViews(): NamedViewRecord[] {
    const { namedViews = [] } = tablesOf(session.opened.currentModel)
    return namedViews
      .map((view, index) => normalizeNamedView(recordOf(view, index), index))
      .filter(hasViewDirection)
  }

  function recordOf({ name, viewport }: ViewRecord, index: number): object {
    const { cameraAngle: angle } = viewport
    const isParallel = !viewport.isPerspectiveProjection
    const target = toPoint(viewport.targetPoint) ?? new Vector3()
    const position = toPoint(viewport.cameraLocation) ?? new Vector3()
    return {
      id: `rhino-view-${index}`,
      name: name || `Rhino命名视图 ${index + 1}`,
      source: 'rhino',
      projection: isParallel ? 'orthographic' : 'perspective',
      position: position.toArray(),
      target: target.toArray(),
      up: toPoint(viewport.cameraUp)?.toArray(),
      fov: angle > 0 && Number.isFinite(angle) ? (2 * angle * 180) / Math.PI : 45,
      ...(isParallel && parallelSize(viewport)),
    }
  }

  /**
   * The lens angle of a parallel view belongs to its near plane, wherever that was, and says nothing about what it shows. The
   * picture on that plane does.
   */
  function parallelSize({ frustumSize: [width, height] }: ViewportRecord) {
    return { orthographicVisibleHeight: height, aspect: width / height }
  }

  return readFileNamedViews
}
