/*
 * Builds two explosion managers for the open model, one that takes breps apart into faces and one
 * that takes curves apart into sides. Both let go of a part the same way, and they are handed out
 * beside the groups that the opened model holds.
 */
import type { Object3D } from 'three'
import type { App } from '../app.ts'
import { brepFaces } from '../core/brep_explosion.ts'
import { curveSides } from '../core/curve_explosion.ts'
import { createExplosions } from '../core/explosion_manager.ts'

/** What the user grouped, joined and took apart in the open model. */
export function createSessionStructure({ opened, display }: App) {
  const releasePart = (part: Object3D) => {
    display.disposeSessionObjectMaterials(part)
    opened.dropObjectFlags(part)
  }
  const faceExplosions = createExplosions(brepFaces, releasePart)
  const curveExplosions = createExplosions(curveSides, releasePart)
  const { groups, surfaceGroups } = opened
  return { groups, surfaceGroups, faceExplosions, curveExplosions }
}

export type SessionStructure = ReturnType<typeof createSessionStructure>
