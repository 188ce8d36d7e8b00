import {
  Color,
  DoubleSide,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  type Plane,
  type Vector3,
} from 'three'
import { looksAtBack } from '../../../base/view/camera_math.ts'
import { installGround } from '../../../base/view/shader_patches.ts'
import { createEdgeLineMaterial, type EdgeLineStyle } from '../edge_line_material.ts'
import { makeEdgeLineObject } from '../edge_line_table.ts'
import { sameNormals } from '../line_faces.ts'
import type { SectionCap } from './section_cap.ts'

/** Over the model and its edges, under its texts and dimensions. */
const outlineRenderOrder = 801
const outlineStyle = { color: new Color(0x20150f), opacity: 1, width: 2.35 }

/**
 * What a closed cut looks like. Its fill is a face like others: solids that stand before it hide it, or tint it where they are seen
 * through, and what is drawn on it is seen.
 */
export function createCapDrawing({ isSeenThrough }: { isSeenThrough: () => boolean }) {
  const surfaceMaterial = new MeshBasicMaterial({ color: 0xf08a32, side: DoubleSide, toneMapped: false })
  installGround(surfaceMaterial)
  // The many short lines of a cut overlap at their ends.
  const outlineMaterial = createEdgeLineMaterial({ ...outlineStyle, closesCorners: true })
  const selectedMaterial = createEdgeLineMaterial({ ...outlineStyle, closesCorners: true })

  function fill({ surface, origin }: SectionCap, plane: Plane): Mesh | null {
    return surface && dressed(new Mesh(surface, surfaceMaterial), origin, plane)
  }

  const outline = ({ outline: positions, origin }: SectionCap, plane: Plane) =>
    linesOnCut(positions, origin, plane, outlineMaterial)

  /** The way around what the cut shows of some solids. */
  function selectedOutline(
    { sides, origin }: SectionCap,
    plane: Plane,
    isSelected: (solid: Object3D) => boolean,
    style: EdgeLineStyle,
  ): Mesh | null {
    const around = sides.filter(({ solid }) => solid && isSelected(solid))
    const positions = new Float32Array(6 * around.length)
    for (const [at, { from, to }] of around.entries()) {
      from
        .clone()
        .sub(origin)
        .toArray(positions, 6 * at)
      to.clone()
        .sub(origin)
        .toArray(positions, 6 * at + 3)
    }
    const { color, rimColor, width } = selectedMaterial.uniforms
    color.value = style.color
    rimColor.value = style.rimColor ?? style.color
    width.value = style.width
    return linesOnCut(positions, origin, plane, selectedMaterial)
  }

  function linesOnCut(
    positions: Float32Array,
    origin: Vector3,
    plane: Plane,
    material: typeof outlineMaterial,
  ): Mesh | null {
    if (positions.length === 0) return null
    const lines = { positions, normals: sameNormals(plane.normal, positions.length / 3) }
    const matrixWorld = new Matrix4().setPosition(origin)
    const made = makeEdgeLineObject([{ lines, matrixWorld }], material, () => false)
    const edges = dressed(made.drawable, made.origin, plane)
    edges.renderOrder = outlineRenderOrder + Number(material === selectedMaterial)
    // Its corners are known to the graphics card alone.
    edges.raycast = () => {}
    return edges
  }

  function dressed(object: Mesh, origin: Vector3, plane: Plane): Mesh {
    const prepare = object.onBeforeRender
    object.onBeforeRender = (...given) => {
      prepare.apply(object, given)
      const isHidden = !isSeenThrough()
      // Glass hides lines that are drawn after it, and tints the fill before it.
      if (object.material !== surfaceMaterial) (object.material as Material).depthTest = isHidden
      // The solids that were cut hide it on their side. Those of a slab are open there, and closed by the other cut.
      if (isHidden && !looksAtBack(plane, given[2])) object.geometry.setDrawRange(1, -1)
    }
    object.onAfterRender = () => object.geometry.setDrawRange(0, Infinity)
    object.position.copy(origin)
    object.frustumCulled = false
    return object
  }

  return { fill, outline, selectedOutline }
}
