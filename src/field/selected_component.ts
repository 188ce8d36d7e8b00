import { dataOf } from '../base/model/object_data.ts'
import type { App } from './app.ts'

/**
 * What was looked for must show: filters that hide the selection give way. Answers what the user should know about it, if
 * anything.
 */
export function revealSelection({ session, loading, field }: App): string {
  const isSeen = () => [...session.selection.selectedMembers].some(loading.isVisibleInModel)
  if (isSeen()) return ''
  const hadFilters = field.clearFilters()
  if (isSeen()) return hadFilters ? '已清除筛选，以显示该构件' : ''
  return '该构件当前已隐藏，请在图层中打开或恢复显示'
}

export interface SelectedComponent {
  readonly name: string
  /** In the file; empty for what it doesn't hold. */
  readonly id: string
  readonly layer: string
}

/** What issues and pictures say about the selection; null without one. */
export function selectedComponent({ session, loading }: App): SelectedComponent | null {
  const { primarySelectedObject: object, selectedComponentRecord } = session.selection
  if (!object) return null
  return {
    name: loading.objectDisplayName(object),
    id: dataOf(object).attributes?.id ?? '',
    layer: selectedComponentRecord?.layerPaths.join(' / ') || loading.objectLayerPath(object),
  }
}
