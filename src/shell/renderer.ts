import { PCFShadowMap, SRGBColorSpace, WebGLRenderer } from 'three'
import type { App } from '../app.ts'

export function createRendererSetup({ ui, session: { shell } }: App) {
  function createRenderer() {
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
  }

  return { createRenderer }
}
