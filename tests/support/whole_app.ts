import {
  type Camera,
  Group,
  type Object3D,
  type Scene,
  type Vector2,
  type Vector4,
  type WebGLRenderer,
} from 'three'
import { vi } from 'vitest'
import { createApp } from '../../src/app.ts'
import { finish } from '../../src/base/interaction/steps.ts'
import { LabelMaker } from '../../src/open_model/labels/label_sprites.ts'
import { createSceneSetup } from '../../src/opening/scene_setup.ts'
import { fakeElement } from './fake_elements.ts'
import { labelSurface } from './label_surface.ts'

const [width, height] = [400, 800]
const rect = { left: 0, top: 0, right: width, bottom: height, width, height }

/** Takes everything and shows nothing; what it is not known to have is a command that does nothing. */
function quietElement(): object {
  const element = {
    ...fakeElement('hidden'),
    value: '',
    children: [],
    clientWidth: width,
    clientHeight: height,
    isConnected: false,
    parentElement: null,
    ownerDocument: quietDocument,
    style: { setProperty() {} },
    closest: quietElement,
    querySelector: quietElement,
    getBoundingClientRect: () => rect,
  }
  return new Proxy(element, {
    get: (own, name) => (name in own || typeof name === 'symbol' ? Reflect.get(own, name) : () => null),
  })
}

const quietDocument = {
  activeElement: null,
  get documentElement() {
    return quietElement()
  },
  createElement: (name: string) => (name === 'canvas' ? labelSurface.createCanvas() : quietElement()),
  createElementNS: quietElement,
  querySelector: () => null,
  querySelectorAll: () => [],
  addEventListener() {},
  removeEventListener() {},
}

/** So much time passes with each look at the clock, in milliseconds. */
let msPerLook = 0

/** Frames and timers wait until the test runs them. */
export function stubPage() {
  vi.useFakeTimers()
  const clock = performance
  let spent = 0
  const now = () => {
    spent += msPerLook
    return clock.now() + spent
  }
  vi.stubGlobal('performance', { now })
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 16))
  vi.stubGlobal('cancelAnimationFrame', (frame: number) => clearTimeout(frame))
  vi.stubGlobal('getComputedStyle', () => ({ getPropertyValue: () => '' }))
  vi.stubGlobal('Element', class {})
  vi.stubGlobal('document', quietDocument)
  vi.stubGlobal('window', {
    devicePixelRatio: 1,
    innerWidth: width,
    innerHeight: height,
    addEventListener() {},
    setTimeout: (run: () => void, delay: number) => setTimeout(run, delay),
    clearTimeout: (timer: number) => clearTimeout(timer),
  })
}

/**
 * The whole app without a browser: everything in it is real but the page's elements and the graphics card, which hands each
 * frame to `drawFrame`. Needs `stubPage`. With a large file on a slow phone, all work that may be put off to later frames is.
 */
export function createWholeApp(
  drawFrame: (renderer: WebGLRenderer, scene: Scene, camera: Camera) => void,
  { isLarge = false } = {},
) {
  msPerLook = isLarge ? 3 : 0
  const elements: Record<string, object> = {}
  const ui = new Proxy(elements, { get: (known, id) => (known[String(id)] ??= quietElement()) })
  const app = createApp(ui as never)
  const renderer = {
    domElement: ui['canvas'],
    shadowMap: {},
    capabilities: { maxTextures: 16, maxVaryings: 16, maxFragmentUniforms: 1024 },
    getContext: () => ({ getParameter: () => 4096 }),
    getPixelRatio: () => 1,
    getSize: (target: Vector2) => target.set(width, height),
    getDrawingBufferSize: (target: Vector2) => target.set(width, height),
    // Has so many pixels that no edge lines are left out for lying too close.
    getViewport: (target: Vector4) => target.set(0, 0, 10 * width, 10 * height),
    getRenderTarget: () => null,
    setClearColor() {},
    setViewport() {},
    setScissor() {},
    setScissorTest() {},
    clear() {},
    compileAsync: async () => {},
    render: (scene: Scene, camera: Camera) => drawFrame(renderer, scene, camera),
  } as unknown as WebGLRenderer
  app.session.shell.renderer = renderer
  const maker = new LabelMaker(labelSurface)
  Object.assign(app.opened, { createLabelSprite: maker.createLabelSprite.bind(maker) })
  const toasts: string[] = []
  app.shell.showToast = (text) => void toasts.push(text)
  app.display.createSceneObjects()
  app.navigation.createMainControls()
  app.edit.createTransformGizmo()
  app.display.createViewerLights()
  app.navigation.createQuadControls()
  const { installModel } = createSceneSetup(app)

  function openModel(layers: readonly object[], ...objects: Object3D[]) {
    const model = new Group().add(...objects)
    model.userData = { layers: structuredClone(layers), decodeStats: {}, warnings: [] }
    const file = { name: 'a.3dm', size: isLarge ? 60e6 : 1 } as never
    finish(installModel(model, file, () => 0))
    return model
  }
  return { app, toasts, openModel }
}
