import { Vector3 } from 'three'
import type { ViewportRecord, ViewRecord } from '../base/model/decoded_document.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import { halfExtentAlong } from '../base/view/camera_math.ts'
import { hasViewDirection, type NamedViewRecord, normalizeNamedView } from '../base/view/named_view_record.ts'
import type { App } from './app.ts'
import { toPoint } from './core/view_math.ts'

/** The cameras that the file keeps under a name. */
export function createFileNamedViews({ session }: App) {
  const { modelBounds } = session.navigation

  /** Ids count all views of the file, also those that are left out. */
  function readFileNamedViews(): NamedViewRecord[] {
    const { namedViews = [] } = tablesOf(session.loading.currentModel)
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
      position: (isParallel ? outsideOfModel(position, target) : position).toArray(),
      target: target.toArray(),
      up: toPoint(viewport.cameraUp)?.toArray(),
      fov: angle > 0 && Number.isFinite(angle) ? (2 * angle * 180) / Math.PI : 45,
      ...(isParallel && parallelSize(viewport)),
    }
  }

  /** A parallel view of the file shows all of the model, also what lies behind its camera. */
  function outsideOfModel(position: Vector3, target: Vector3): Vector3 {
    const toCamera = position.clone().sub(target)
    const direction = toCamera.clone().normalize()
    const middle = modelBounds.getCenter(new Vector3()).sub(target).dot(direction)
    const front = middle + 1.1 * halfExtentAlong(modelBounds, direction)
    return target.clone().addScaledVector(direction, Math.max(toCamera.length(), front))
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
