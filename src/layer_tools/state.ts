/** This folder's slice of the session state. */
export interface LayerToolsState {
  layerEditAction: '' | 'rename' | 'create' | 'delete'
  layerDialogReturnFocus: HTMLElement | null
}

export function createLayerToolsState(): LayerToolsState {
  return {
    layerEditAction: '',
    layerDialogReturnFocus: null,
  }
}
