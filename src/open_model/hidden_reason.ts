import type { Object3D } from 'three'
import type { App, Module } from './app.ts'

/** Whoever looks for something that is not shown is told which switch hides it, and where it is. */
export function createHiddenReason({ session, opened }: App) {
  const state = session.opened

  /** Of objects that are all hidden; the answer is the end of a sentence. */
  function whyHidden(objects: readonly Object3D[]): string {
    if (opened.isHideIsolationActive()) return '其他物件正在隔离显示，点“取消隔离”后可看到'
    const notHiddenAlone = objects.filter((object) => !state.hiddenObjects.has(object))
    const isSwitchedOn = (object: Object3D) =>
      opened.isFileVisible(object) && opened.layerIndicesOf(object).every(opened.isLayerVisible)
    const { annotationsEnabled, curveObjectsEnabled } = session.shell.displaySettings
    const switchedOn = notHiddenAlone.filter(isSwitchedOn)
    if (switchedOn.length > 0 && state.isolatedLayerIndices)
      return '当前只显示其他图层，在图层中点“全部显示”后可看到'
    if (!curveObjectsEnabled && switchedOn.some(opened.isCurveObject))
      return '“曲线物件”已关闭，长按视图标题可打开'
    if (!annotationsEnabled && switchedOn.some(opened.isAnnotationObject))
      return '“文字与注解”已关闭，长按视图标题可打开'
    // That of the panel as a whole comes before those inside its block.
    const layers = notHiddenAlone.flatMap(opened.layerIndicesOf).toReversed()
    const layer = layers.find((index) => !opened.isLayerVisible(index))
    return layer === undefined
      ? '已单独隐藏，点“选物”中的“显示物件”后可看到'
      : `图层“${opened.layerDisplayName(switchedOff(layer))}”已关闭，打开后可看到`
  }

  function describeEmptyView(): string {
    const present = state.renderableObjects.filter((object) => !opened.isSessionRemoved(object))
    if (present.length === 0 || present.some(opened.isVisibleInModel)) return ''
    return `当前没有可见物件：${whyHidden(present)}`
  }

  /** The layer itself, or the one above that hides it: a tap on the switch of one that is on would hide it, too. */
  function switchedOff(index: number): number {
    const above = opened.layerNodeAt(index)?.parentIndex ?? null
    const isOff = state.layerVisibilityOverrides.get(index) === false
    return isOff || above === null ? index : switchedOff(above)
  }

  return { whyHidden, describeEmptyView } satisfies Module
}
