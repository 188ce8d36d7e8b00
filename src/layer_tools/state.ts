/** This folder's slice of the session state. */
export interface LayerToolsState {
  /** The layer that the action sheet or its dialog is about; -1 when both are closed. */
  layerActionSheetIndex: number
  layerEditAction: '' | 'rename' | 'create' | 'delete'
  layerDialogReturnFocus: HTMLElement | null
}

export function createLayerToolsState(): LayerToolsState {
  return {
    layerActionSheetIndex: -1,
    layerEditAction: '',
    layerDialogReturnFocus: null,
  }
}
