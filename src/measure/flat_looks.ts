import { Vector3 } from 'three'
import type { Point3 } from '../base/geometry/points.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import type { MeasurementMark } from '../base/markup/markup_record.ts'
import { axisAlignedViews, type ViewKey } from '../base/view/view_keys.ts'
import { viewTitles } from '../base/view/view_names.ts'
import type { App } from './app.ts'

/** How a model is looked at from above, the front or the side. */
export interface FlatLook {
  readonly view: ViewKey
  readonly direction: Point3
}

/**
 * From above, the front or the side one compares by eye: a joint of 5 mm between parts of different depth looks like 5 mm, and its
 * corners are farther apart. The marks of such points also say how it looks.
 */
export function createFlatLooks({ views }: App) {
  /** Null where one looks at an angle: there nothing is compared by eye. */
  function flatLookAt(tap: PointerRecord): FlatLook | null {
    const context = views.interactionContextOf(tap)
    if (!context || !axisAlignedViews.has(context.view)) return null
    return { view: context.view, direction: context.camera.getWorldDirection(new Vector3()).toArray() }
  }

  return { flatLookAt }
}

export type FlatLooks = ReturnType<typeof createFlatLooks>

/** Where the points show in a drawing of that view. */
export function seenFlat(points: readonly Point3[], { direction }: FlatLook): Point3[] {
  const [first, ...others] = points.map((point) => new Vector3(...point))
  const normal = new Vector3(...direction)
  const places = others.map((point) => point.sub(first!).projectOnPlane(normal).add(first!))
  return [first!, ...places].map((place) => place.toArray())
}

/** With the name of the view that a mark was made in. No line for marks of other views, and where it looks as it is: `textOf` is empty. */
export function flatLookLine({ details }: MeasurementMark, textOf: (look: FlatLook) => string): string[] {
  const look = details?.['flatLook'] as FlatLook | undefined
  const text = look ? textOf(look) : ''
  return text ? [`${viewTitles[look!.view]} ${text}`] : []
}
