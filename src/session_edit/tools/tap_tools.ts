import type { Ray, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { NoToolPoint, ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { createTappedPlanes } from './tapped_planes.ts'

const refusals: Readonly<Record<NoToolPoint['reason'], string>> = {
  locked: '请点在可见且未锁定的模型对象上',
  'end-on': '从这个方向看不出高度，请转动视图，或点击模型上的点',
  nowhere: '当前位置无法确定三维点，请调整视角后重试',
}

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

  /**
   * The place on the model or beside it; there on the line that the tool gives, if it does. Null where there is none, which the user is
   * told.
   */
  function pickPoint(tap: PointerRecord, line?: Ray): ToolPoint | null {
    const picked = selection.pickToolPoint(tap, line)
    if (picked.point) return picked
    shell.showToast(refusals[picked.reason])
    return null
  }

  /** `figure`: those of the points that belong together with the new one. */
  function takePoint(points: Vector3[], picked: ToolPoint, tap: PointerRecord, figure = points) {
    planes.notePoint(figure, picked, tap)
    points.push(picked.point)
    selection.dropSnapPreview()
    shell.vibrate(14)
  }

  return { ...planes, requireModel, pickPoint, takePoint }
}

export type TapTools = ReturnType<typeof createTapTools>
