import {
  Color,
  Group,
  Loader,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  PlaneGeometry,
  Vector3,
} from 'three'
import { dataOf } from '../base/model/object_data.ts'
import type { App } from './app.ts'
import { createEdgeLineMaterial } from './core/edge_line_material.ts'
import { makeEdgeLineObject } from './core/edge_line_table.ts'
import { mergedLabels } from './core/merged/merged_labels.ts'

const grey = { r: 128, g: 128, b: 128, a: 255 }

/** The start page is on the screen by then, in milliseconds. */
const delay = 500

/**
 * A phone takes a good part of a second to prepare what draws surfaces and edges. That happens while the start page is read
 * and the file decoded, not when the model could already be seen.
 */
export function createShaderWarmUp({ session, opened, display }: App) {
  async function prepareShaders() {
    await prepare(sampleSurface(), sampleEdges())
    // Not every model has texts, and theirs take longest.
    await prepare(...sampleTexts())
  }

  /** The samples are never disposed of: with the last material of its kind a compiled program would go too. */
  async function prepare(...objects: readonly Object3D[]) {
    const { renderer, scene } = session.shell
    const camera = session.views.activeCamera
    const samples = new Group().add(...objects)
    await renderer.compileAsync(samples, camera, scene)
    if (session.opened.currentModel) return
    // The first draw takes as long as the compiling. Behind the camera it leaves no trace.
    samples.position.copy(camera.position).addScaledVector(camera.getWorldDirection(new Vector3()), -10)
    scene.add(samples)
    renderer.render(scene, camera)
    samples.removeFromParent()
  }

  function sampleSurface(): Mesh {
    const loaded = new MeshStandardMaterial({ name: Loader.DEFAULT_MATERIAL_NAME })
    const surface = new Mesh(new PlaneGeometry(), loaded)
    Object.assign(dataOf(surface), { objectType: 'Brep', attributes: { drawColor: grey } })
    surface.frustumCulled = false
    display.applyDisplayModeMaterial(surface)
    return surface
  }

  function sampleEdges(): Mesh {
    const material = createEdgeLineMaterial({ color: new Color(), opacity: 0.5, width: 1 })
    const lines = { positions: new Float32Array([0, 0, 0, 1, 0, 0]), normals: null }
    const { drawable } = makeEdgeLineObject([{ lines, matrixWorld: new Matrix4() }], material, () => false)
    drawable.frustumCulled = false
    return drawable
  }

  /** One of those that show through the model, and one of those that stand in it. The fonts are loaded for them as well. */
  function sampleTexts(): Object3D[] {
    return [false, true].map((depthTest) => {
      const source = opened.createLabelSprite('板 0123456789', grey, { depthTest })
      const traits = mergedLabels.traitsOf(source)!
      return mergedLabels.merge([{ source, traits, matrixWorld: source.matrixWorld }]).drawable
    })
  }

  return { scheduleShaderWarmUp: () => setTimeout(prepareShaders, delay) }
}
