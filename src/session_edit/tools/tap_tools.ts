import type { Ray, Vector3 } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { NoToolPoint, ToolPoint } from '../../selection/records.ts'
import type { App } from '../app.ts'
import { isSamePoint } from '../core/point_transforms.ts'
import { createTappedPlanes } from './tapped_planes.ts'

const refusals: Readonly<Record<NoToolPoint['reason'], string>> = {
  locked: '请点在可见且未锁定的模型对象上',
  'end-on': '从这个方向看不出高度，请转动视图',
  nowhere: '当前位置无法确定三维点，请调整视角后重试',
}

/** Nobody sees that two points are two which show closer together. */
const leastApartPx = 2

/** What the tools share that are worked by taps on the model. */
export function createTapTools(app: App) {
  const { session, shell, selection, views } = app
  const planes = createTappedPlanes(app)

  /** Closes the menu that the tool is started from. False without a model, which the user is told. */
  function requireModel(): boolean {
    shell.closeFloatingMenus()
    if (!session.opened.currentModel) shell.showToast('请先打开3DM模型')
    return session.opened.currentModel !== null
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

  /** In a plan two taps beside each other may snap to the two sides of one thin wall. */
  function isSeenApart(one: Vector3, other: Vector3, leastPx = leastApartPx): boolean {
    if (isSamePoint(one, other)) return false
    const [from, to] = [one, other].map(views.projectToLayerPixels)
    return !from || !to || Math.hypot(to.x - from.x, to.y - from.y) >= leastPx
  }

  /** As `pickPoint`, and null, too, where nobody would see what lies between the place and the last one. */
  function pickNextPoint(last: Vector3 | undefined, tap: PointerRecord, line?: Ray): ToolPoint | null {
    const picked = pickPoint(tap, line)
    if (!picked || !last || isSeenApart(last, picked.point)) return picked
    shell.showToast('与上一点重合，请放大视图或重新指定')
    return null
  }

  /** `figure`: those of the points that belong together with the new one. */
  function takePoint(points: Vector3[], picked: ToolPoint, tap: PointerRecord, figure = points) {
    planes.notePoint(figure, picked, tap)
    points.push(picked.point)
    selection.dropSnapPreview()
    shell.vibrate(14)
  }

  return { ...planes, requireModel, pickPoint, pickNextPoint, isSeenApart, takePoint }
}

export type TapTools = ReturnType<typeof createTapTools>
