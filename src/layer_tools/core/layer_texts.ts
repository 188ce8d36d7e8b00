import { colorRecordToHex } from '../../base/view/colors.ts'
import {
  describeLayerLockState,
  isLayerVisible,
  isSwitchedOn,
  layerDisplayName,
  numberedLayerName,
} from '../../open_model/core/layer_tree.ts'
import type { CurrentLayer, LayerTreeNode, LayerTreeState, LayerUsability } from '../../open_model/records.ts'

/** Shown for layers without a colour of their own. */
const NO_COLOR = '#b4b9c3'

/** Follows what was done to the layers while objects are shown alone. */
export const stillIsolated = '；“隐藏其他”仍有效，请点“恢复全部”'

/** Whether a layer can take new objects, in a few words. */
export function layerAvailabilityText({ index, usable, reason, visible, locked }: LayerUsability): string {
  if (index < 0) return '暂无可用图层'
  if (usable) return '可用'
  if (reason === 'layer-isolated') return '隔离范围外，暂不可用'
  return `${[!visible && '隐藏', locked && '锁定'].filter(Boolean).join('、')}，暂不可用`
}

/** What a row of the layer panel shows and says. */
export interface LayerRowView {
  readonly label: string
  readonly depth: number
  readonly current: boolean
  readonly collapsed: boolean
  readonly hasChildren: boolean
  readonly expanderLabel: string
  readonly shown: boolean
  /** Shown itself, but an ancestor hides it. */
  readonly inheritedHidden: boolean
  readonly visibleLabel: string
  readonly lock: ReturnType<typeof describeLayerLockState>
  readonly color: string
  readonly name: string
  readonly nameTitle: string
  /** Names the layer in the labels of its controls. */
  readonly path: string
}

export function describeLayerRow(
  node: LayerTreeNode,
  state: LayerTreeState,
  {
    collapsed,
    sessionColor,
    currentLayer,
  }: { collapsed: boolean; sessionColor: string | undefined; currentLayer: CurrentLayer },
): LayerRowView {
  const { index, layer, depth, children } = node
  const path = layer.fullPath || layer.name || String(index + 1)
  const current = index === currentLayer.index
  const suffix = current ? `；本次当前图层 · ${layerAvailabilityText(currentLayer)}` : ''
  const own = isSwitchedOn(index, state)
  const shown = own && isLayerVisible(index, state.tree, state.visibility)
  const inheritedHidden = own && !shown
  const name = `${layer.name || `未命名图层 ${index + 1}`}${layer.tavikSessionOnly ? '（会话）' : ''}`
  return {
    label: `${layerDisplayName(layer, index)}${suffix}，长按或按 Shift+F10 打开图层操作`,
    depth,
    current,
    collapsed,
    hasChildren: children.some((child) => !state.deletedIndices.has(child.index)),
    expanderLabel: `${collapsed ? '展开' : '折叠'}子图层 ${path}`,
    shown,
    inheritedHidden,
    visibleLabel: `${path}：${
      shown ? '已显示；点击隐藏本层' : own ? '上级图层已隐藏，请先显示上级图层' : '已隐藏；点击显示本层'
    }`,
    lock: describeLayerLockState(index, state.tree, state.locked),
    color: sessionColor ?? colorRecordToHex(layer.color, NO_COLOR) ?? NO_COLOR,
    name,
    nameTitle: `${layer.fullPath || name}${suffix}；长按打开图层操作（仅本次查看）`,
    path,
  }
}

/** The panel's status line about the layer that takes new objects. */
export function describeCurrentLayer(node: LayerTreeNode | null, usability: LayerUsability) {
  if (!node) {
    return {
      text: '本次当前：暂无可用图层',
      title: '本次当前图层：暂无可用图层，请手动显示并解锁一个图层',
    }
  }
  const name = node.layer.name || numberedLayerName(node.index)
  const state = layerAvailabilityText(usability)
  return {
    text: `本次当前：${name}${usability.usable ? '' : `（${state}）`}`,
    title: `本次当前图层：${node.layer.fullPath || name}；${state}`,
  }
}
