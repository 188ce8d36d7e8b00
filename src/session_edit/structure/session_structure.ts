import type { Object3D } from 'three'
import type { App } from '../app.ts'
import { brepFaces } from '../core/brep_explosion.ts'
import { curveSides } from '../core/curve_explosion.ts'
import { createExplosions } from '../core/explosion_manager.ts'
import { createSurfaceGroups } from '../core/surface_groups.ts'

/** What the user grouped, joined and took apart in the open model. The session state shows the neighbours their side of it. */
export function createSessionStructure({ session, opened, display }: App) {
  const releasePart = (part: Object3D) => {
    display.disposeSessionObjectMaterials(part)
    opened.dropObjectFlags(part)
  }
  const surfaceGroups = createSurfaceGroups()
  const faceExplosions = createExplosions(brepFaces, releasePart)
  const curveExplosions = createExplosions(curveSides, releasePart)

  session.opened.curveExplosions = curveExplosions
  session.opened.surfaceExplosions = {
    logicalGroupFrom: surfaceGroups.logicalGroupFrom,
    wholeOf: faceExplosions.wholeOf,
    restoreAll() {
      surfaceGroups.reset()
      faceExplosions.restoreAll()
    },
  }
  return { groups: session.opened.sessionGroupRegistry, surfaceGroups, faceExplosions, curveExplosions }
}

export type SessionStructure = ReturnType<typeof createSessionStructure>
