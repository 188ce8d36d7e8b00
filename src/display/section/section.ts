/*
 * Builds the parts of the section in the order in which they need each other: the clipping takes
 * functions of the caps and the scene, the plane takes those of the caps and the clipping, and
 * everything is returned as one flat module.
 */
import type { App, Module } from '../app.ts'
import type { ViewModes } from '../view_modes.ts'
import { createSectionCaps } from './section_caps.ts'
import { createSectionClipping } from './section_clipping.ts'
import { createSectionPlane } from './section_plane.ts'
import { createSectionScene } from './section_scene.ts'

/** The section plane: what stands in the scene, the cut, and its closed surfaces. */
export function createSection(app: App, viewModes: ViewModes) {
  const scene = createSectionScene(app)
  const caps = createSectionCaps(app, viewModes)
  const clipping = createSectionClipping(app, caps, scene)
  return {
    ...scene,
    ...caps,
    ...clipping,
    ...createSectionPlane(app, caps, clipping),
    sectionScene: scene,
    sectionCaps: caps,
  } satisfies Module
}
