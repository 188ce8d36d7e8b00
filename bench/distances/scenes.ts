import type { Point3 } from '../../src/base/geometry/points.ts'
import { framed, panels, platesWithHoles, solid } from './facades.ts'
import { plan } from './plans.ts'

/** A model with distances that are known. Everything is in millimetres. */
export interface Scene {
  readonly file: () => Promise<{ path: string }>
  /** The width of a panel, or of whatever people look at as one thing: it decides how close the views come. */
  readonly unit: number
  /** The fixed view that shows it: plans lie flat and are seen from the top. */
  readonly side: 'front' | 'top'
  readonly distances: readonly KnownDistance[]
}

export interface KnownDistance {
  /** Results are counted by it. */
  readonly kind: string
  /** What the two fingers aim at. */
  readonly from: Point3
  readonly to: Point3
  readonly length: number
  /** On a cut through the middle of the model, which leaves what is below it. */
  readonly isOnCut?: true
}

/**
 * To try out other things than façades, as plans, add a scene here: a file, its size, the view that shows it, and distances that are
 * known. One without distances on a cut isn't cut.
 */
export const scenes: Readonly<Record<string, Scene>> = {
  'sheets of 3 mm, joints of 10': panels(10, solid(3)),
  'panels of 60 mm, joints of 20': panels(20, solid(60)),
  'panels of 30 mm in blocks': panels(15, solid(30), 'blocks'),
  'frame and glass in blocks': panels(12, framed, 'blocks'),
  'frame and glass in groups': panels(12, framed, 'groups'),
  'frame and glass, loose': panels(12, framed),
  'plates with holes': platesWithHoles(15),
  'plan of outlines, filled': plan({ walls: 'outlines', floors: true }),
  'plan of loose lines': plan({ walls: 'loose' }),
}
