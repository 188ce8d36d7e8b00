import type { App, Module } from './app.ts'
import { createPickRay } from './pick_ray.ts'
import { createPointingOut } from './pointing_out.ts'

/** What a finger points at, and how something is pointed out to the user. */
export function createPointing(app: App) {
  const ray = createPickRay(app, app.views)
  const { modelHitsAt, lookThroughModel } = ray
  return { ray, modelHitsAt, lookThroughModel, ...createPointingOut(app) } satisfies Module
}
