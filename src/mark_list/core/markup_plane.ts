import { type Ray, Vector3 } from 'three'
import { basisFromAxes } from '../../base/geometry/plane_basis.ts'
import type { Point3 } from '../../base/geometry/points.ts'
import {
  isPoint3,
  type MarkupPlane,
  type MarkupRecord,
  type PlaneFrame,
} from '../../base/markup/markup_record.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'
import type { WorkplaneRecord } from '../../display/records.ts'
import type { MarkupPlanePick } from '../records.ts'

/** The planes that texts and dots can lie in, and where in them a markup stands. */

export type WorldPlaneKind = 'world-xy' | 'world-xz' | 'world-yz'

/** Below this cosine to the normal a ray counts as running along the plane. */
const parallelTolerance = 1e-9

const toPoint = (vector: Vector3): Point3 => vector.toArray()

/** Squares the axes and turns them right-handed, with the normal on the side of the given z axis; null when it can't. */
export function normalizeMarkupPlane(plane: MarkupPlane): MarkupPlane | null {
  if (![plane.origin, plane.xAxis, plane.yAxis].every(isPoint3)) return null
  const basis = basisFromAxes(new Vector3(...plane.xAxis), new Vector3(...plane.yAxis))
  if (!basis) return null
  const { x, y, z } = basis
  if (isPoint3(plane.zAxis) && z.dot(new Vector3(...plane.zAxis)) < 0) {
    y.negate()
    z.negate()
  }
  return { ...plane, xAxis: toPoint(x), yAxis: toPoint(y), zAxis: toPoint(z) }
}

const worldPlanes: Readonly<
  Record<WorldPlaneKind, Pick<MarkupPlane, 'xAxis' | 'yAxis' | 'zAxis' | 'sourceLabel'>>
> = {
  'world-xy': { xAxis: [1, 0, 0], yAxis: [0, 1, 0], zAxis: [0, 0, 1], sourceLabel: '世界 XY' },
  'world-xz': { xAxis: [1, 0, 0], yAxis: [0, 0, 1], zAxis: [0, -1, 0], sourceLabel: '世界 XZ' },
  'world-yz': { xAxis: [0, 1, 0], yAxis: [0, 0, 1], zAxis: [1, 0, 0], sourceLabel: '世界 YZ' },
}

export function worldMarkupPlane(kind: WorldPlaneKind): MarkupPlane {
  return { origin: [0, 0, 0], ...worldPlanes[kind], source: kind, viewport: '', sourceObjectKey: '' }
}

const planesOfFixedViews = {
  top: { kind: 'world-xy', sourceLabel: '顶视图平面' },
  front: { kind: 'world-xz', sourceLabel: '前视图平面' },
  right: { kind: 'world-yz', sourceLabel: '右视图平面' },
} as const

/** The plane of a view: of a fixed one the world plane it looks at, else the one through the target that faces the camera. */
export function viewMarkupPlane(
  view: ViewKey,
  { target, direction, up }: { target: Vector3; direction: Vector3; up: Vector3 },
): MarkupPlane | null {
  if (view !== 'iso') {
    const { kind, sourceLabel } = planesOfFixedViews[view]
    return { ...worldMarkupPlane(kind), source: 'viewport', sourceLabel, viewport: view }
  }
  const xAxis = direction.clone().cross(up)
  return normalizeMarkupPlane({
    origin: toPoint(target),
    xAxis: toPoint(xAxis),
    yAxis: toPoint(xAxis.clone().cross(direction)),
    zAxis: toPoint(direction.clone().negate()),
    source: 'viewport',
    sourceLabel: '当前透视视窗平面',
    viewport: view,
    sourceObjectKey: '',
  })
}

const workplaneLabels = {
  object: '物件工作平面',
  'three-point': '三点工作平面',
  'world-xy': '当前工作平面',
} as const satisfies Record<WorkplaneRecord['source'], string>

export function workplaneMarkupPlane(workplane: WorkplaneRecord): MarkupPlane | null {
  const { origin, xAxis, yAxis, zAxis, source, sourceObjectKey = '' } = workplane
  return normalizeMarkupPlane({
    origin,
    xAxis,
    yAxis,
    zAxis,
    source: 'workplane',
    sourceLabel: workplaneLabels[source],
    viewport: '',
    sourceObjectKey,
  })
}

function planeLocalToWorld(plane: PlaneFrame, [u, v]: readonly [number, number]): Point3 {
  return toPoint(
    new Vector3(...plane.origin)
      .addScaledVector(new Vector3(...plane.xAxis), u)
      .addScaledVector(new Vector3(...plane.yAxis), v),
  )
}

function worldToPlaneLocal(plane: PlaneFrame, point: Readonly<Vector3>): [u: number, v: number] {
  const fromOrigin = point.clone().sub(new Vector3(...plane.origin))
  return [fromOrigin.dot(new Vector3(...plane.xAxis)), fromOrigin.dot(new Vector3(...plane.yAxis))]
}

export function intersectMarkupPlane(plane: PlaneFrame, { origin, direction }: Ray): MarkupPlanePick {
  const normal = new Vector3(...plane.zAxis)
  const approach = direction.dot(normal)
  if (Math.abs(approach) <= parallelTolerance) return { ok: false, reason: 'parallel' }
  const distance = new Vector3(...plane.origin).sub(origin).dot(normal) / approach
  if (!(distance >= 0 && distance < Number.POSITIVE_INFINITY)) return { ok: false, reason: 'behind_camera' }
  const local = worldToPlaneLocal(plane, origin.clone().addScaledVector(direction, distance))
  return { ok: true, point: planeLocalToWorld(plane, local), local }
}

export interface PlaneAnchor {
  readonly plane: MarkupPlane
  readonly local: readonly [number, number]
  /** In the world; the record's own `worldPoint` is not trusted. */
  readonly anchor: Point3
}

export function resolvePlaneMarkupAnchor({ plane, planeLocal }: MarkupRecord): PlaneAnchor | null {
  const normalized = plane && normalizeMarkupPlane(plane)
  const [u = Number.NaN, v = Number.NaN] = planeLocal ?? []
  if (!normalized || !Number.isFinite(u + v)) return null
  return { plane: normalized, local: [u, v], anchor: planeLocalToWorld(normalized, [u, v]) }
}

/** Every markup that is stored or restored passes here. The same record comes back when nothing changes. */
export function normalizeMarkupAnchor<Markup extends MarkupRecord>(markup: Markup): Markup {
  if (markup.type !== 'text' && markup.type !== 'dot') return markup
  const complete = markup.rotation === undefined ? { ...markup, rotation: 0 } : markup
  const centered = { offsetX: 0, offsetY: 0 }
  if (markup.anchorMode === 'plane') {
    const resolved = resolvePlaneMarkupAnchor(markup)
    if (!resolved) return complete
    const { plane, local, anchor } = resolved
    return { ...complete, plane, planeLocal: local, worldPoint: anchor, ...centered }
  }
  // Dots of an earlier version were always bound to the model and didn't say so.
  const isModelDot = markup.type === 'dot' && markup.anchorMode !== 'screen' && isPoint3(markup.worldPoint)
  return isModelDot ? { ...complete, anchorMode: 'model', ...centered } : complete
}
