/*
 * Draws the world's axes as seen by a camera, on one canvas for the single view or one per cell of
 * the four-part view. Changes of settings or activity set visibility and size first and then force
 * a drawing, because the drawing measures its canvas. Unforced redraws compare a signature of
 * rotation, size, pixel ratio and line width with the last one drawn, kept in the session state
 * for the single canvas and in each quad canvas's own dataset. Both ways end in drawAxisGizmo.
 */
import type { Quaternion } from 'three'
import { layoutQuadViews } from '../base/view/quad_layout.ts'
import {
  clampAxisGizmoLength,
  clampAxisGizmoLineWidth,
  normalizeAxisGizmoPosition,
} from '../base/view/settings_record.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import {
  type AxisOnScreen,
  axisGizmoSignature,
  axisGizmoSizes,
  projectAxisGizmoAxes,
  quadAxisGizmoSize,
} from './core/axis_gizmo_shape.ts'

/** An axis that points this straight at the viewer, or away, is drawn short and aside. */
const shortestProjection = 0.075
/**
 * Radians between the shaft and each edge of the arrow head, so the head opens by twice that,
 * about 66 degrees.
 */
const headAngle = 0.58
const quadLineShare = 0.75

/** The small drawing that shows where X, Y and Z point; one for the single view, one in each of the four. */
export function createAxisGizmo({ ui, session, notices }: App) {
  const state = session.navigation
  const settings = () => session.shell.displaySettings
  // A setting that is undefined counts as enabled.
  const isEnabled = () => settings().axisGizmoEnabled !== false

  function setAxisGizmoActive(active: boolean) {
    state.axisGizmoActive = active
    state.lastAxisGizmoSignature = ''
    updateAxisGizmoVisibility()
    redrawAxisGizmo(true)
    notices.tell('viewsChanged')
  }

  // The single gizmo gives way while the four views are shown. Those in the cells depend on the
  // setting alone, not on axisGizmoActive.
  function updateAxisGizmoVisibility() {
    const shown = state.axisGizmoActive && isEnabled() && !session.views.quadViewActive
    setShown(ui.axisGizmo, shown)
    ui.axisGizmo.setAttribute('aria-hidden', String(!shown))
    ui.quadViewOverlay.classList.toggle('axis-gizmos-hidden', !isEnabled())
    drawQuadViewAxisGizmos(true)
  }

  /** Asked on every frame, drawn only when the view turned or the drawing has another size. */
  function redrawAxisGizmo(force = false) {
    if (!state.axisGizmoActive || !isEnabled()) return
    const { clientWidth: width, clientHeight: height } = ui.axisGizmo
    const rotation = session.views.activeCamera.quaternion
    const lineWidth = clampAxisGizmoLineWidth(settings().axisGizmoLineWidth)
    const signature = axisGizmoSignature(rotation, width, height, window.devicePixelRatio, lineWidth)
    if (!force && signature === state.lastAxisGizmoSignature) return
    // The signature is kept only after a real drawing, so a canvas that had no size yet is tried
    // again at the next call.
    if (drawAxisGizmo(ui.axisGizmo, rotation)) state.lastAxisGizmoSignature = signature
  }

  function applyAxisGizmoSettings() {
    const length = clampAxisGizmoLength(settings().axisGizmoLength)
    const position = normalizeAxisGizmoPosition(settings().axisGizmoPosition)
    Object.assign(ui.axisGizmo.style, { width: `${length}px`, height: `${length}px` })
    ui.axisGizmo.dataset['position'] = position
    ui.viewport.dataset['axisPosition'] = position
    ui.viewport.style.setProperty('--axis-gizmo-size', `${length}px`)
    state.lastAxisGizmoSignature = ''
    updateAxisGizmoVisibility()
    redrawAxisGizmo(true)
  }

  function drawQuadViewAxisGizmos(force = false) {
    if (!session.views.quadViewActive || !isEnabled()) return
    const { clientWidth, clientHeight } = ui.quadViewOverlay
    // A clamped width of 2 gives 1.5 here; a width of 1 would give 0.75 and is raised to 1.
    const lineWidth = Math.max(1, quadLineShare * clampAxisGizmoLineWidth(settings().axisGizmoLineWidth))
    for (const { view, width, height } of layoutQuadViews(clientWidth, clientHeight)) {
      const canvas = ui.quadViewOverlay.querySelector<HTMLCanvasElement>(`[data-quad-axis="${view}"]`)
      if (!canvas) continue
      const size = quadAxisGizmoSize(settings().axisGizmoLength, width, height)
      const rotation = session.views.quadViewCameras[view].quaternion
      const signature = axisGizmoSignature(rotation, size, size, window.devicePixelRatio, lineWidth)
      if (!force && signature === canvas.dataset['signature']) continue
      // Must come before the drawing, which reads the canvas's laid-out size and not this number.
      canvas.style.setProperty('--quad-axis-size', `${size}px`)
      if (drawAxisGizmo(canvas, rotation, { lineWidth, compact: true }))
        canvas.dataset['signature'] = signature
    }
  }

  // Returns false when nothing was drawn, and callers then must not store the signature.
  function drawAxisGizmo(
    canvas: HTMLCanvasElement,
    rotation: Quaternion,
    {
      lineWidth = clampAxisGizmoLineWidth(settings().axisGizmoLineWidth),
      compact = false,
    }: { lineWidth?: number; compact?: boolean } = {},
  ): boolean {
    const { clientWidth: width, clientHeight: height } = canvas
    const pen = canvas.getContext('2d')
    if (width < 2 || height < 2 || !pen) return false
    // At a ratio of 2 a canvas 88 pixels wide gets 176 device pixels; ratios above 3 are drawn as
    // 3 to limit the memory.
    const pixelRatio = Math.min(3, Math.max(1, window.devicePixelRatio || 1))
    // Setting the size also clears the canvas.
    canvas.width = Math.round(width * pixelRatio)
    canvas.height = Math.round(height * pixelRatio)
    // From here on all lengths are CSS pixels, whatever the pixel ratio.
    pen.setTransform(pixelRatio, 0, 0, pixelRatio, 0, 0)
    pen.translate(0.48 * width, 0.55 * height)

    const sizes = axisGizmoSizes(width, height, compact)
    const stroke = Math.max(1, lineWidth)
    drawCenterDot(pen, sizes.dotRadius, stroke)
    for (const axis of projectAxisGizmoAxes(rotation)) drawAxis(pen, axis, sizes, stroke)
    return true
  }

  return {
    setAxisGizmoActive,
    updateAxisGizmoVisibility,
    redrawAxisGizmo,
    applyAxisGizmoSettings,
    drawQuadViewAxisGizmos,
    drawAxisGizmo,
  } satisfies Module
}

type Pen = CanvasRenderingContext2D

function drawCenterDot(pen: Pen, radius: number, stroke: number) {
  pen.beginPath()
  pen.arc(0, 0, radius, 0, 2 * Math.PI)
  pen.fillStyle = 'rgba(245,247,251,.92)'
  pen.fill()
  pen.lineWidth = stroke
  pen.strokeStyle = 'rgba(7,9,13,.72)'
  pen.stroke()
}

/**
 * The pen is turned so that the axis runs along its own x, which keeps shaft and head free of
 * trigonometry for the direction. The letter is placed after the restore, so it stands upright and
 * has no shadow.
 */
function drawAxis(pen: Pen, axis: AxisOnScreen, sizes: ReturnType<typeof axisGizmoSizes>, stroke: number) {
  const { screen, projectedLength, standIn, label, color } = axis
  const isShort = projectedLength < shortestProjection
  const angle = isShort ? Math.atan2(standIn.y, standIn.x) : Math.atan2(screen.y, screen.x)
  const length = sizes.axisLength * (isShort ? 0.42 : 0.38 + 0.62 * projectedLength)

  pen.save()
  pen.rotate(angle)
  Object.assign(pen, {
    strokeStyle: color,
    fillStyle: color,
    lineWidth: stroke,
    lineCap: 'round',
    lineJoin: 'round',
    shadowColor: 'rgba(0,0,0,.72)',
    shadowBlur: 2,
  })
  pen.beginPath()
  pen.moveTo(0, 0)
  pen.lineTo(length, 0)
  pen.stroke()
  const back = length - sizes.headLength * Math.cos(headAngle)
  const aside = sizes.headLength * Math.sin(headAngle)
  pen.beginPath()
  pen.moveTo(length, 0)
  pen.lineTo(back, aside)
  pen.lineTo(back, -aside)
  pen.fill()
  pen.restore()

  const reach = length + sizes.letterDistance
  const [x, y] = [reach * Math.cos(angle), reach * Math.sin(angle)]
  Object.assign(pen, {
    font: `500 ${sizes.letterSize}px Arial, sans-serif`,
    textAlign: 'center',
    textBaseline: 'middle',
    lineWidth: Math.max(0.55, 0.07 * sizes.letterSize),
    strokeStyle: 'rgba(7,9,13,.66)',
    fillStyle: color,
  })
  // The outline goes first; drawn second, it would eat into the letter.
  pen.strokeText(label, x, y)
  pen.fillText(label, x, y)
}
