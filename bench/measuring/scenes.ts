import type { Point3 } from '../../src/base/geometry/points.ts'
import type { ShownPoint } from './cameras.ts'
import { practiceDrawings } from './drawings.ts'
import {
  framed,
  leaningPanels,
  panels,
  panelsWithWindowBoxes,
  platesWithHoles,
  platesWithPins,
  solid,
  taperedPanels,
  wallsWithWindows,
  windowFrames,
} from './facades.ts'
import { plan, planOfSingleLines } from './plans.ts'
import { railings } from './railings.ts'
import { practiceSolids } from './solids.ts'

/** A model with sizes that are known. Everything is in millimetres. */
export interface Scene {
  readonly file: () => Promise<{ path: string }>
  /** The width of a panel, or of whatever people look at as one thing: it decides how close the views come. */
  readonly unit: number
  /** The fixed view that shows it: plans lie flat and are seen from the top. */
  readonly side: 'front' | 'top'
  readonly sizes: readonly KnownSize[]
  /** Whether people would measure it as it shows now; otherwise they come closer first. All are measured where it is missing. */
  readonly isClear?: (size: KnownSize, show: (point: Point3) => ShownPoint) => boolean
}

export type MeasuringTool = 'distance' | 'angle' | 'length' | 'radius' | 'area'

export interface KnownSize {
  readonly tool: MeasuringTool
  /** Results are counted by it. */
  readonly kind: string
  /** What the fingers aim at, one after the other. */
  readonly aims: readonly Point3[]
  /** In millimetres, degrees or square metres. */
  readonly value: number
  /** On a cut through the middle of the model, which leaves what is below it. */
  readonly isOnCut?: true
}

/**
 * To try out other things than façades, as plans, add a scene here: a file, its size, the view that shows it, and sizes that are
 * known. One without sizes on a cut isn't cut.
 */
export const scenes: Readonly<Record<string, Scene>> = {
  'sheets of 3 mm, joints of 10': panels(10, solid(3)),
  'panels of 60 mm, joints of 20': panels(20, solid(60)),
  'panels of 30 mm in blocks': panels(15, solid(30), 'blocks'),
  'panels with window boxes': panelsWithWindowBoxes(30),
  'frame and glass in blocks': panels(12, framed, 'blocks'),
  'frame and glass in groups': panels(12, framed, 'groups'),
  'frame and glass, loose': panels(12, framed),
  'plates with holes': platesWithHoles(15),
  'walls with windows': wallsWithWindows(20),
  'window frames': windowFrames(20),
  'leaning panels': leaningPanels(15),
  'tapered panels': taperedPanels(15),
  'plates with round pins': platesWithPins(300),
  'railings with round posts': railings(),
  'plan of outlines, filled': plan({ walls: 'outlines', floors: true }),
  'plan of loose lines': plan({ walls: 'loose' }),
  'plan of single lines': planOfSingleLines(),
  ...(await practiceDrawings()),
  ...(await practiceSolids()),
}
