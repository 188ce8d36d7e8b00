import { dataOf } from '../base/model/object_data.ts'
import type { App } from './app.ts'

/** Follows the word for a component that was found and doesn't show. */
export const hiddenHint = '当前已隐藏，请在图层中打开或恢复显示'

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
