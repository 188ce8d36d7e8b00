/*
 * Times how long the selection's snap search takes on a large wall of box meshes, run in Node.js.
 * The wall becomes the model of a test app; then, for each camera distance, a series of pointer
 * moves and a series of distance-tool taps go through the same evaluateSnap at the same places on
 * the screen. The medians of both series come back as one text per distance.
 */
import { BoxGeometry, Mesh, MeshBasicMaterial, PerspectiveCamera, Vector3 } from 'three'
import type { Point3 } from '../src/base/geometry/points.ts'
import type { PointerRecord } from '../src/base/interaction/pointer_samples.ts'
import { createBoundsTrees } from '../src/selection/picking/bounds_trees.ts'
import { createSceneApp, sceneView } from '../tests/support/scene_app.ts'
import { median } from './figures.ts'

const columns = 200
const rows = 100
const fingers = 300

/** In millimetres, from the middle of a façade of 244 × 302 m. */
const distances = { 'close by': 6000, 'with a few panels in view': 15_000, 'with all in view': 700_000 }

function makePanels(): Mesh[] {
  const material = new MeshBasicMaterial()
  return Array.from({ length: columns * rows }, (_, index) => {
    const panel = new Mesh(new BoxGeometry(1200, 40, 3000), material)
    // Gaps of 20 mm stay between the panels, whose thin side lies along y, the axis the camera
    // mostly looks along. Index 201 is column 1 of row 1: x = 1220 × −99 = −120,780 and z = 3020 ×
    // −49 = −147,980.
    panel.position.x = 1220 * ((index % columns) - columns / 2)
    panel.position.z = 3020 * (Math.floor(index / columns) - rows / 2)
    return panel
  })
}

/** How long a moving finger waits for the point below it in a model of 20,000 solid panels, and a tap that measures a distance. */
export async function measureSnapping(): Promise<Record<string, string>> {
  // The ray tests come with the bounds trees.
  createBoundsTrees().scheduleBoundsTreeBuild(new Mesh())
  const { app } = createSceneApp(...makePanels())
  const { display, opened } = app.session
  display.workingBounds.setFromObject(opened.currentModel!)
  const figures: Record<string, string> = { 'measured in': `Node.js ${process.version}, not in the browser` }
  for (const [from, distance] of Object.entries(distances)) {
    const camera = new PerspectiveCamera(45, sceneView.width / sceneView.height, distance / 100, 1e7)
    camera.position.set(0.3 * distance, -distance, 0.1 * distance)
    camera.up.set(0, 0, 1)
    camera.lookAt(0, 0, 0)
    Object.assign(app.session.views, { activeCamera: camera, orbitControls: { target: new Vector3() } })
    const timesOf = (use: (pointer: PointerRecord) => void) =>
      Array.from({ length: fingers }, (_, finger) => {
        // Spreads the fingers over 200 × 200 pixels: finger 6 is at 100 + 222 % 200 = 122 and 300
        // + 318 % 200 = 418. The places repeat after 200 fingers.
        const place = { clientX: 100 + ((finger * 37) % 200), clientY: 300 + ((finger * 53) % 200) }
        const started = performance.now()
        use({ ...place, pointerId: 1, pointerType: 'touch' })
        return performance.now() - started
      })
    const moves = timesOf((pointer) => app.selection.evaluateSnap(pointer))
    // The running tool holds this same array, so each tap changes what the next one finds. While
    // snaps succeed, it goes from 0 to 1 to 2 points, and the third tap empties it after its own
    // search.
    const points: Point3[] = []
    Object.assign(app.session.shell, { runningTool: { mode: 'distance', measures: 'distance', points } })
    const taps = timesOf((pointer) => {
      const snap = app.selection.evaluateSnap(pointer, 'commit')
      if (points.length === 2) points.length = 0
      else if (snap.ok) points.push(snap.point)
    })
    figures[from] = `${median(moves).toFixed(2)} ms, a tap ${median(taps).toFixed(2)} ms`
  }
  return figures
}
