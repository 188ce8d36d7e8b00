import {
  Color,
  DoubleSide,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Plane,
  type Vector3,
} from 'three'
import { looksAtBack } from '../../../base/view/camera_math.ts'
import { installLift } from '../../../base/view/shader_patches.ts'
import { createEdgeLineMaterial } from '../edge_line_material.ts'
import { makeEdgeLineObject } from '../edge_line_table.ts'
import { sameNormals } from '../line_faces.ts'
import type { SectionCap } from './section_cap.ts'

/** Over the model and its edges, under its texts and dimensions. */
const capRenderOrder = 800

/**
 * What a closed cut looks like. Solids that stand before it hide it as they hide all else, unless the view shows them see-through.
 * Of a face that lies in the plane of the cut only the cut is seen.
 */
export function createCapDrawing({ isSeenThrough }: { isSeenThrough: () => boolean }) {
  const surfaceMaterial = new MeshBasicMaterial({
    color: 0xf08a32,
    side: DoubleSide,
    forceSinglePass: true,
    // Only in name: glass and edges are drawn late, and the cut comes after them.
    transparent: true,
    depthWrite: false,
    toneMapped: false,
  })
  installLift(surfaceMaterial)
  const outlineMaterial = createEdgeLineMaterial({
    color: new Color(0x20150f),
    // Its many short lines overlap at their ends.
    opacity: 1,
    width: 2.35,
    closesCorners: true,
  })

  function fill({ surface, origin }: SectionCap, plane: Plane): Mesh | null {
    return surface && dressed(new Mesh(surface, surfaceMaterial), origin, plane)
  }

  function outline({ outline: positions, origin }: SectionCap, plane: Plane): Mesh | null {
    if (positions.length === 0) return null
    const lines = { positions, normals: sameNormals(plane.normal, positions.length / 3) }
    const matrixWorld = new Matrix4().setPosition(origin)
    const made = makeEdgeLineObject([{ lines, matrixWorld }], outlineMaterial, () => false)
    const edges = dressed(made.drawable, made.origin, plane)
    edges.renderOrder += 1
    // Its corners are known to the graphics card alone.
    edges.raycast = () => {}
    return edges
  }

  function dressed(object: Mesh, origin: Vector3, plane: Plane): Mesh {
    const prepare = object.onBeforeRender
    object.onBeforeRender = (...given) => {
      prepare.apply(object, given)
      const hasDepth = !isSeenThrough()
      ;(object.material as Material).depthTest = hasDepth
      // The solids that were cut hide it on their side. Those of a slab are open there, and closed by the other cut.
      if (hasDepth && !looksAtBack(plane, given[2])) object.geometry.setDrawRange(1, -1)
    }
    object.onAfterRender = () => object.geometry.setDrawRange(0, Infinity)
    object.position.copy(origin)
    object.frustumCulled = false
    object.renderOrder = capRenderOrder
    return object
  }

  return { fill, outline }
}
