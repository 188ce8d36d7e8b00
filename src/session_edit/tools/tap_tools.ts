import type { Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { createTappedPlanes } from './tapped_planes.ts'

/** What the tools share that are worked by taps on the model. */
export function createTapTools(app: App) {
  const { session, shell, selection } = app
  const planes = createTappedPlanes(app)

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

  function takePoint(points: Vector3[], picked: ToolPoint, tap: PointerRecord) {
    planes.notePoint(points, picked, tap)
    points.push(picked.point)
    selection.dropSnapPreview()
    shell.vibrate(14)
  }

  return { ...planes, requireModel, pickPoint, takePoint }
}

export type TapTools = ReturnType<typeof createTapTools>
