import {
  Color,
  NoToneMapping,
  PerspectiveCamera,
  SRGBColorSpace,
  Vector4,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three'
import { updateOrthographicAspect } from '../../base/view/camera_math.ts'
import { normalizeDisplayMode } from '../../base/view/display_modes.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'
import type { ViewCamera } from '../../views/records.ts'
import type { App } from '../app.ts'
import { flipPixelRows, unpremultiplyPixels } from '../core/capture_pixels.ts'
import { type DeviceFacts, validateCaptureSize } from '../core/capture_size.ts'
import type { CaptureContext, CaptureSettings } from '../records.ts'
import { createCaptureScene } from './capture_scene.ts'
import { paintCaptureWatermark } from './picture_frame.ts'
import { encodePng } from './png_encoding.ts'

/** The axes are drawn once at this size, in CSS pixels, and then fitted to the picture. */
const axesSize = 128

/**
 * Each piece is drawn so much larger on all sides, in CSS pixels: the graphics card leaves out a point or a line when its middle
 * lies outside, and half of it would be missing beside the seam.
 */
const widestMark = 6

interface Size {
  readonly width: number
  readonly height: number
}

interface Tile extends Size {
  readonly x: number
  readonly y: number
}

/**
 * Draws a view as a picture that may be larger than the screen and than what the graphics card draws at once: piece by piece,
 * into a target of its own. The canvas on the screen and its camera are never touched.
 */
export function createTiledCapture(app: App) {
  const { ui, session, display, navigation, views } = app
  const { dressSceneForCapture } = createCaptureScene(app)

  function captureDevice(): DeviceFacts {
    const gl = session.shell.renderer.getContext()
    const limits = [gl.MAX_RENDERBUFFER_SIZE, gl.MAX_TEXTURE_SIZE, gl.MAX_VIEWPORT_DIMS].flatMap((name) => {
      const value: number | Int32Array | null = gl.getParameter(name)
      return typeof value === 'number' ? value : [...(value ?? [Number.NaN])]
    })
    return { graphicsLimits: limits, memory: (navigator as { deviceMemory?: number }).deviceMemory ?? 0 }
  }

  /** The part of the page that shows a view. */
  function viewElement(view: ViewKey, context: CaptureContext): Element {
    return (context === 'quad' && views.quadViewInputElement(view)) || ui.canvas
  }

  /** The picture as a data address. Drawn in one go; fails with a reason for the user. */
  async function renderTiledCapture(view: ViewKey, context: CaptureContext, settings: CaptureSettings) {
    const { quadViewActive, quadViewCameras, quadViewDisplayModes, activeCamera, singleViewPreset } =
      session.views
    const { renderer, displaySettings } = session.shell
    if (!session.opened.currentModel || (context === 'quad') !== quadViewActive) {
      throw new Error('当前没有可截取的活动视窗')
    }
    const size = validateCaptureSize(settings, captureDevice())
    if (!size.ok) throw new Error(size.reason)
    if (settings.transparent && renderer.toneMapping !== NoToneMapping) {
      throw new Error('当前色调映射不支持透明PNG，请关闭透明背景')
    }

    const isQuad = context === 'quad'
    const camera = cameraForPicture(isQuad ? quadViewCameras[view] : activeCamera, size)
    const mode = normalizeDisplayMode(isQuad ? quadViewDisplayModes[view] : displaySettings.displayMode)
    const picture = document.createElement('canvas')
    picture.width = size.width
    picture.height = size.height
    try {
      const pen = picture.getContext('2d')
      if (!pen) throw new Error('无法创建截图画布，请降低分辨率')
      const pixelScale = Math.max(1, size.height / viewElement(view, context).clientHeight)
      const undressScene = dressSceneForCapture(isQuad ? view : singleViewPreset, settings)
      display.updateAnnotationDisplay(pixelScale, isQuad ? view : undefined)
      try {
        display.drawForPicture(pixelScale, () =>
          drawTiles(renderer, pen, camera, {
            ...size,
            transparent: settings.transparent,
            pixelScale,
            draw: (tileCamera) => display.runQuadDisplayModePass(mode, tileCamera),
          }),
        )
      } finally {
        undressScene()
        display.updateAnnotationDisplay()
        display.requestRedraw()
      }
      if (settings.worldAxes) paintWorldAxes(pen, camera, size)
      paintCaptureWatermark(pen, size)
      const { dataUrl } = await encodePng(picture)
      return { dataUrl, width: size.width, height: size.height }
    } finally {
      // Gives its memory back at once.
      picture.width = picture.height = 1
    }
  }

  function paintWorldAxes(pen: CanvasRenderingContext2D, camera: ViewCamera, { width, height }: Size) {
    const axes = document.createElement('canvas')
    // It never stands on the page, and so has no size there.
    Object.defineProperties(axes, { clientWidth: { value: axesSize }, clientHeight: { value: axesSize } })
    if (!navigation.drawAxisGizmo(axes, camera.quaternion, { lineWidth: 2 })) {
      throw new Error('无法绘制世界坐标图标')
    }
    const side = Math.min(width, height)
    const size = Math.max(12, Math.round(0.16 * side))
    const below = Math.max(22, Math.min(64, 0.08 * side))
    pen.drawImage(axes, Math.max(2, Math.round(0.02 * side)), Math.max(0, height - size - below), size, size)
  }

  return { captureDevice, viewElement, renderTiledCapture }
}

export type TiledCapture = ReturnType<typeof createTiledCapture>

/** A copy that shows as much in height as the view does. */
function cameraForPicture(viewCamera: ViewCamera, { width, height }: Size): ViewCamera {
  const camera = viewCamera.clone()
  camera.clearViewOffset()
  if (camera instanceof PerspectiveCamera) camera.aspect = width / height
  else updateOrthographicAspect(camera, width / height)
  camera.updateProjectionMatrix()
  return camera
}

interface TileDrawing extends Size {
  readonly tileEdge: number
  readonly transparent: boolean
  /** Pixels of the picture for a CSS pixel of the view. */
  readonly pixelScale: number
  draw(camera: ViewCamera): void
}

function drawTiles(
  renderer: WebGLRenderer,
  pen: CanvasRenderingContext2D,
  camera: ViewCamera,
  { width, height, tileEdge, transparent, pixelScale, draw }: TileDrawing,
) {
  const gl = renderer.getContext()
  const viewport = renderer.getViewport(new Vector4())
  const clearColor = renderer.getClearColor(new Color())
  const clearAlpha = renderer.getClearAlpha()
  const target = new WebGLRenderTarget(1, 1, { colorSpace: SRGBColorSpace, stencilBuffer: true })
  try {
    if (transparent) renderer.setClearColor(0x000000, 0)
    const margin = Math.min(Math.ceil(widestMark * pixelScale), Math.floor(tileEdge / 4))
    for (const { x, y, ...size } of tilesOf(width, height, tileEdge - 2 * margin)) {
      const drawn = { width: size.width + 2 * margin, height: size.height + 2 * margin }
      target.setSize(drawn.width, drawn.height)
      // Lines take their width from the renderer's own viewport, the picture is drawn into that of the target.
      renderer.setViewport(0, 0, drawn.width / pixelScale, drawn.height / pixelScale)
      renderer.setRenderTarget(target)
      if (gl.checkFramebufferStatus(gl.FRAMEBUFFER) !== gl.FRAMEBUFFER_COMPLETE) {
        throw new Error('设备无法创建高清PNG分块，请降低分辨率')
      }
      draw(tileCamera(camera, width, height, { x: x - margin, y: y - margin, ...drawn }))
      const pixels = new Uint8Array(4 * size.width * size.height)
      renderer.readRenderTargetPixels(target, margin, margin, size.width, size.height, pixels)
      if (gl.isContextLost()) throw new Error('设备图形资源不足，请降低分辨率')
      const rows = flipPixelRows(pixels, size.width)
      if (transparent) unpremultiplyPixels(rows)
      pen.putImageData(new ImageData(rows, size.width), x, y)
    }
  } finally {
    renderer.setRenderTarget(null)
    renderer.setViewport(viewport)
    renderer.setClearColor(clearColor, clearAlpha)
    target.dispose()
  }
}

/** Row by row from the upper left corner; the last ones of a row or column are smaller. */
function tilesOf(width: number, height: number, edge: number): Tile[] {
  const tiles: Tile[] = []
  for (let y = 0; y < height; y += edge) {
    for (let x = 0; x < width; x += edge) {
      tiles.push({ x, y, width: Math.min(edge, width - x), height: Math.min(edge, height - y) })
    }
  }
  return tiles
}

function tileCamera(camera: ViewCamera, width: number, height: number, tile: Tile): ViewCamera {
  const part = camera.clone()
  part.setViewOffset(width, height, tile.x, tile.y, tile.width, tile.height)
  // For those who ask how large something is drawn: a part of the view is seen as if zoomed in.
  part.zoom *= height / tile.height
  return part
}
