import { type BufferGeometry, type Camera, Matrix4, type Object3D, Vector3, type WebGLRenderer } from 'three'

/** A stretch of the index list that draws one of the merged objects, and the object's middle. */
export interface MergedPart {
  readonly start: number
  readonly count: number
  readonly center: Vector3
}

/** Draws the parts of a merged object from back to front, as see-through objects have to be. The answer leaves one out, or draws it again. */
export function keepDepthOrder(
  drawable: Object3D,
  geometry: BufferGeometry,
  parts: readonly MergedPart[],
  beforeDraw?: (renderer: WebGLRenderer, camera: Camera) => void,
): (part: number, isShown: boolean) => void {
  const index = geometry.index!
  const inOrderOfParts = index.array.slice()
  const modelView = new Matrix4()
  const lastModelView = new Matrix4().multiplyScalar(0)
  const depths = new Float64Array(parts.length)
  const order = parts.map((_, part) => part)
  const isLeftOut = new Uint8Array(parts.length)

  drawable.onBeforeRender = (renderer, _scene, camera: Camera) => {
    beforeDraw?.(renderer, camera)
    modelView.multiplyMatrices(camera.matrixWorldInverse, drawable.matrixWorld)
    if (modelView.equals(lastModelView)) return
    lastModelView.copy(modelView)
    const center = new Vector3()
    parts.forEach((part, number) => {
      depths[number] = center.copy(part.center).applyMatrix4(modelView).z
    })
    // Of equally far ones the later one in the file is on top, wherever the camera was before.
    order.sort((one, other) => depths[one]! - depths[other]! || one - other)
    let at = 0
    for (const number of order) {
      if (isLeftOut[number]) continue
      const { start, count } = parts[number]!
      // Thousands of small parts: a view of the list for each would be litter in every frame.
      for (let from = start; from < start + count; from++) index.array[at++] = inOrderOfParts[from]!
    }
    geometry.setDrawRange(0, at)
    index.needsUpdate = true
  }

  return (part, isShown) => {
    isLeftOut[part] = isShown ? 0 : 1
    // Sorted anew for the next frame.
    lastModelView.multiplyScalar(0)
  }
}
