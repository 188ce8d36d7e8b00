/** Tools that take a tap as the place of a mark; one finger neither turns nor moves the view. */
const placingTools = ['arrow', 'text', 'dot', 'leader']

/** Tools that take points by tapping while one finger still navigates. */
const navigablePickTools = new Set([
  'point-coordinate',
  'distance',
  'length',
  'radius',
  'area',
  'angle',
  'face-angle',
  'move-point',
  'copy-point',
  'duplicate-edge',
  'segment-length',
  'joined-total-length',
  'add-point',
  'line-segment',
  'polyline',
  'rectangle',
  'circle',
  'arc',
  'control-curve',
  'interp-curve',
  'interp-on-surface',
  'section-plane-draw',
  'trim-curve',
  'split-curve',
  'rotate3d',
  'orient3pt',
])

const pickTools = new Set([...placingTools, ...navigablePickTools])

/** Views that look along an axis: turning them would lose the drawing's plane, so one finger moves them. */
const fixedAxisViews = new Set(['top', 'front', 'right'])

/** The kinds of a measurement, in the order of their buttons. */
export const measurementKinds = [
  'point-coordinate',
  'distance',
  'length',
  'radius',
  'area',
  'angle',
  'face-angle',
] as const

/** A press that moves further than this, in pixels, is a drag. */
const tapDragTolerancePx: Readonly<Record<string, number>> = { touch: 12, pen: 8, mouse: 6 }

/** True while taps of this tool are points, faces or places of marks. */
export function isPickTool(tool: string): boolean {
  return pickTools.has(tool)
}

/** True for the pick tools that leave one-finger drags to the view. */
export function allowsNavigationWhilePicking(tool: string): boolean {
  return navigablePickTools.has(tool)
}

/** What one finger does in a view while the tool picks. */
export function pickToolNavigationMode(tool: string, view = 'iso'): 'pan' | 'rotate' | 'none' {
  if (!navigablePickTools.has(tool)) return 'none'
  return fixedAxisViews.has(view) ? 'pan' : 'rotate'
}

export function tapDragThresholdPx(pointerType = 'touch'): number {
  return tapDragTolerancePx[pointerType.toLowerCase()] ?? tapDragTolerancePx['touch']!
}

/** True for measurements that show where the next point will snap while the finger moves. */
export function previewsNextPoint(kind: string): boolean {
  return kind === 'point-coordinate' || kind === 'distance' || kind === 'angle'
}
