import { BufferAttribute, type BufferGeometry, type Points } from 'three'
import { kindFlags } from '../base/model/object_kinds.ts'
import type { App, Module } from './app.ts'
import type { ModelPerformanceProfile } from './records.ts'

/** Keeps huge scans usable: all point clouds together draw no more points than the phone's budget. */
export function createPointBudget({ session }: App) {
  const state = session.opened
  /** Of clouds that are drawn thinned now. */
  const fullPointCounts = new WeakMap<BufferGeometry, number>()

  function applyPointCloudBudget(profile: ModelPerformanceProfile) {
    const clouds = state.renderableObjects.filter(
      (object): object is Points =>
        Boolean(kindFlags(object).isPoints) && 'position' in (object as Points).geometry.attributes,
    )
    const totalPoints = clouds.reduce((sum, { geometry }) => sum + fullPointCount(geometry), 0)
    const budget = profile.pointBudget > 0 ? profile.pointBudget : totalPoints
    const ratio = totalPoints > budget ? budget / totalPoints : 1
    for (const { geometry } of clouds) {
      const baseCount = fullPointCount(geometry)
      const drawCount = ratio < 1 ? Math.max(1, Math.floor(baseCount * ratio)) : baseCount
      if (drawCount < baseCount) geometry.setIndex(new BufferAttribute(spreadOrder(baseCount, ratio), 1))
      geometry.setDrawRange(0, drawCount)
    }
    return { totalPoints, renderedPoints: Math.min(totalPoints, Math.ceil(totalPoints * ratio)), ratio }
  }

  function fullPointCount(geometry: BufferGeometry): number {
    let count = fullPointCounts.get(geometry)
    if (count === undefined) {
      count = geometry.getAttribute('position').count
      fullPointCounts.set(geometry, count)
    }
    return count
  }

  return { applyPointCloudBudget } satisfies Module
}

/**
 * Scans are stored in spatial order: drawing only the first points would leave out a part of the site. This order
 * visits every s-th point, then the ones after them, so that any first part of it covers the whole cloud.
 */
export function spreadOrder(count: number, ratio: number): Uint32Array {
  const step = Math.max(2, Math.round(1 / ratio))
  const order = new Uint32Array(count)
  let next = 0
  for (let first = 0; first < step; first++) {
    for (let point = first; point < count; point += step) order[next++] = point
  }
  return order
}
