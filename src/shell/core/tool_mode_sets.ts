/** Every mode the page can be in. "select" is the idle one. */
export type ToolMode =
  | 'select'
  | 'zoom-window'
  | 'zoom-selected'
  | 'unlock-object'
  | MarkupMode
  | MeasurementMode
  | CurveDrawingMode
  | 'move-point'
  | 'copy-point'
  | 'duplicate-edge'
  | 'section-plane-draw'
  | 'trim-curve'
  | 'split-curve'
  | 'rotate3d'
  | 'orient3pt'
  | SurfaceMode

export type MarkupMode = 'arrow' | 'text' | 'dot' | 'leader'

export type MeasurementMode =
  | 'point-coordinate'
  | 'distance'
  | 'length'
  | 'segment-length'
  | 'joined-total-length'
  | 'radius'
  | 'area'
  | 'angle'
  | 'face-angle'

export type CurveDrawingMode =
  | 'add-point'
  | 'line-segment'
  | 'polyline'
  | 'rectangle'
  | 'circle'
  | 'arc'
  | 'control-curve'
  | 'interp-curve'
  | 'interp-on-surface'

export type SurfaceCommandKey =
  'srf-pt' | 'plane' | 'picture' | 'extrude-crv' | 'extrude-to-point' | 'ribbon' | 'fin' | 'revolve'

export type SurfaceMode = `surface-${SurfaceCommandKey}`
