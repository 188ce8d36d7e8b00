import type { Point3 } from '../base/geometry/points.ts'
import type { ObjectBinding } from '../base/markup/markup_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { MarkListServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface MarkListParts extends MarkListServices {
  /** One of the four views fills the screen: what was drawn over it goes on pointing at the same. */
  enlargeMarkups(view: ViewKey, cellAspect: number): void

  /** The four views are back, and with them what was drawn over each. */
  returnEnlargedMarkups(): void

  /** The current world place of a bound point, else the fallback. */
  bindingWorldPoint(binding: ObjectBinding | null | undefined, fallback: Point3): Point3

  /** A markup or measurement that neither holds, or the text of one that is being written. */
  hasUnsavedMarks(): boolean
}
