import { PCFShadowMap, SRGBColorSpace, WebGLRenderer } from 'three'
import { setLineView } from '../base/view/line_lift.ts'
import {
  cutBesidePlanes,
  layPicturesOnWhite,
  measureDepthWithinTriangles,
} from '../base/view/shader_patches.ts'
import type { App, Module } from './app.ts'

/** The browser gives a lost graphics context back within a few seconds, or never: it stops after several losses. */
const restoreMs = 4000

export function createRendererSetup({ ui, session: { shell }, notices }: App) {
  function createRenderer() {
    measureDepthWithinTriangles()
    layPicturesOnWhite()
    cutBesidePlanes()
    const renderer = new WebGLRenderer({
      canvas: ui.canvas,
      antialias: true,
      alpha: false,
      powerPreference: 'high-performance',
      // Screenshots and thumbnails read the canvas after its frame was shown.
      preserveDrawingBuffer: true,
      precision: 'highp',
      // Models in millimetres may lie kilometres from the origin.
      logarithmicDepthBuffer: true,
    })
    renderer.outputColorSpace = SRGBColorSpace
    renderer.shadowMap.enabled = false
    renderer.shadowMap.type = PCFShadowMap
    // Section planes cut through the materials' own clipping planes.
    renderer.localClippingEnabled = true
    shell.renderer = renderer
    shell.scene.onBeforeRender = setLineView
    watchContext(renderer)
  }

  /** The renderer uploads everything again by itself when the context comes back; it only forgets the background. */
  function watchContext(renderer: WebGLRenderer) {
    let waiting = 0
    ui.canvas.addEventListener('webglcontextlost', () => {
      waiting = window.setTimeout(() => notices.tell('viewLost', true), restoreMs)
    })
    ui.canvas.addEventListener('webglcontextrestored', () => {
      renderer.setClearColor(ui.viewport.style.backgroundColor)
      clearTimeout(waiting)
      notices.tell('viewLost', false)
    })
  }

  return { createRenderer } satisfies Module
}
