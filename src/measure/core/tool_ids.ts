import { axisAlignedViews } from '../../navigation/core/view_keys.ts'
import { toolRecords } from '../../shell/core/tool_mode_sets.ts'

/** Tools that take a tap as the place of a mark; one finger neither turns nor moves the view. */
const placingTools = new Set<string>([...toolRecords.arrow.modes, ...toolRecords.markup.modes])

/** Tools whose taps land on the markup layer. The surface tools are none of them: there even a drag picks its end point. */
const pickTools = new Set<string>(
  Object.values(toolRecords).flatMap(({ takesMarkupLayer, modes }) => (takesMarkupLayer ? modes : [])),
)

const { pointMeasurement, objectMeasurement } = toolRecords

/** Each kind of measurement is the mode of its tool. */
export const measurementKinds = [...pointMeasurement.modes, ...objectMeasurement.modes] as const

/** A press that moves further than this, in pixels, is a drag. */
const tapDragTolerancePx: Readonly<Record<string, number>> = { touch: 12, pen: 8, mouse: 6 }

/** True while taps of this tool are points, faces or places of marks. */
export function isPickTool(tool: string): boolean {
  return pickTools.has(tool)
}

/** True for the pick tools that leave one-finger drags to the view. */
export function allowsNavigationWhilePicking(tool: string): boolean {
  return pickTools.has(tool) && !placingTools.has(tool)
}

/** What one finger does in a view while the tool picks. */
export function pickToolNavigationMode(tool: string, view = 'iso'): 'pan' | 'rotate' | 'none' {
  if (!allowsNavigationWhilePicking(tool)) return 'none'
  // Turning a view that looks along an axis would lose the drawing's plane.
  return axisAlignedViews.has(view) ? 'pan' : 'rotate'
}

export function tapDragThresholdPx(pointerType = 'touch'): number {
  return tapDragTolerancePx[pointerType.toLowerCase()] ?? tapDragTolerancePx['touch']!
}

/** True for measurements that show where the next point will snap while the finger moves. */
export function previewsNextPoint(kind: string): boolean {
  return (pointMeasurement.modes as readonly string[]).includes(kind)
}
