import type { Line, Vector3, WebGLRenderer } from 'three'
import { LineGeometry } from 'three/addons/lines/LineGeometry.js'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import type { SurfaceMaterial } from '../../base/model/material_slots.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { installLineLift } from '../../base/view/line_lift.ts'

/**
 * Lines are one pixel wide to the graphics card, too thin to be seen outdoors. This one hangs below a curve, lies over it
 * and takes its looks from it, whatever selection, layers and cuts make of them. Only the curve itself is picked and measured.
 */
export class WideLine extends LineSegments2 {
  override onBeforeRender(renderer: WebGLRenderer) {
    super.onBeforeRender(renderer)
    const look = (this.parent as Line).material as SurfaceMaterial
    if (look.color) this.material.color.copy(look.color)
    this.material.depthTest = look.depthTest
    this.material.opacity = look.opacity
    this.material.clippingPlanes = look.clippingPlanes
    // Copies of a curve share this material, and may be drawn one right after the other.
    this.material.uniformsNeedUpdate = true
  }

  override raycast() {}
}

/** The points count from the curve that the line is put on; the width is in pixels. */
export function createWideLine(points: readonly Vector3[], linewidth: number): WideLine {
  const geometry = new LineGeometry()
  geometry.setPositions(points.flatMap((point) => point.toArray()))
  const material = new LineMaterial({ linewidth, depthWrite: false, transparent: true })
  installLineLift(material)
  const line = new WideLine(geometry, material)
  line.frustumCulled = false
  dataOf(line).tavikEdgeOverlay = true
  return line
}
