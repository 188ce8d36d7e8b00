import { Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'

/** What the tools share that are worked by taps on the model. */
export function createTapTools({ session, shell, selection, field }: App) {
  /** Places of which only is known where they are seen, with the direction to the eye. */
  const depthless = new WeakMap<Vector3, Vector3>()

  /** Closes the menu that the tool is started from. False without a model, which the user is told. */
  function requireModel(): boolean {
    shell.closeFloatingMenus()
    if (!session.loading.currentModel) shell.showToast('请先打开3DM模型')
    return session.loading.currentModel !== null
  }

  /** The place on the model or on the workplane. Null where there is none, which the user is told. */
  function pickPoint(
    tap: PointerRecord,
    nothingHere = '当前位置无法确定三维点，请调整视角后重试',
  ): ToolPoint | null {
    const picked = selection.pickToolPoint(tap)
    if (!picked) shell.showToast(nothingHere)
    return picked
  }

  /**
   * In a view along the workplane, as in front of a façade, nobody says how deep a place beside the model lies. It comes to lie
   * as deep as the first place on the model that is tapped after it: else the way between the two would slant into the model.
   */
  function shareDepth(former: readonly Vector3[], { point, snapped }: ToolPoint) {
    if (snapped) {
      if (!former.every((place) => depthless.has(place))) return
      for (const place of former) {
        const towardsEye = depthless.get(place)!
        place.addScaledVector(towardsEye, point.clone().sub(place).dot(towardsEye))
      }
    } else {
      const { source, zAxis } = field.drawingPlane()
      if (source === 'viewport') depthless.set(point, new Vector3(...zAxis))
    }
  }

  function takePoint(points: Vector3[], picked: ToolPoint) {
    shareDepth(points, picked)
    points.push(picked.point)
    selection.dropSnapPreview()
    shell.vibrate(14)
  }

  return { requireModel, pickPoint, shareDepth, takePoint }
}

export type TapTools = ReturnType<typeof createTapTools>
