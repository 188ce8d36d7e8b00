import { Box3, type Object3D } from 'three'
import { isOverlay } from '../../display/core/user_data_keys.ts'
import { computePreciseWorldBox } from '../../session_edit/core/precise_bounds.ts'

/** World box of one drawable object, also of a text that lies in its plane, which the precise boxes leave out. */
export function drawableBox(object: Object3D): Box3 {
  return isOverlay(object) ? new Box3().setFromObject(object) : computePreciseWorldBox(object)
}
