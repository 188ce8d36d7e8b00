import { Box3, type Mesh, type Object3D, Vector3 } from 'three'
import { dataOf, isOverlay } from '../../base/model/object_data.ts'
import { computePreciseWorldBox } from '../../base/model/precise_bounds.ts'

/** World box of one drawable object as it is drawn now, also of a text that lies in its plane, which the precise boxes leave out. */
export function drawnBox(object: Object3D): Box3 {
  return isOverlay(object) ? new Box3().setFromObject(object) : computePreciseWorldBox(object)
}

/** The same without what a text that is far away is enlarged by to be seen. */
export function modelBox(object: Object3D): Box3 {
  const { tavikLabelGrowth = 1 } = dataOf(object)
  if (tavikLabelGrowth === 1) return drawnBox(object)
  const { geometry } = object as Mesh
  if (!geometry.boundingBox) geometry.computeBoundingBox()
  object.updateWorldMatrix(true, false)
  const trueSize = new Vector3(1 / tavikLabelGrowth, 1 / tavikLabelGrowth, 1)
  return geometry.boundingBox!.clone().applyMatrix4(object.matrixWorld.clone().scale(trueSize))
}
