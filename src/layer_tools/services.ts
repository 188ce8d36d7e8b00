import type { IsolationMode } from '../open_model/records.ts'

/** What the folders above may call. */
export interface LayerToolsServices {
  /** Opens the layer panel and closes what would cover it. */
  openLayersPanel(): void

  /** Redraws the layer rows and runs the visibility pass. */
  renderLayerPanel(options?: { preserveScroll?: boolean }): void

  /** Redraws the layer rows alone. */
  showLayers(options?: { preserveScroll?: boolean }): void

  /** Ends a selection of which something is hidden altogether: the next command would change what nobody sees. */
  deselectHidden(): void

  /** Ends layer isolation and shows or hides every layer. */
  setAllLayersVisible(shown: boolean): void

  /** Fits the slider for long layer names to the list. */
  syncLayerListScrollbar(): void

  /** Closes the action sheet and its dialog. */
  closeLayerActionSheet(options?: { restoreFocus?: boolean }): void

  /** Closes the layer dialog and shows the action sheet again. */
  returnToLayerActionSheet(): void

  /** Makes the sheet's layer the current one; false when it cannot be. */
  setSessionCurrentLayer(): boolean

  /** Opens the dialog for one edit of the sheet's layer. */
  openLayerEditDialog(action: 'rename' | 'create' | 'delete'): void

  /** Writes where a new layer would go. */
  describeLayerCreatePlacement(): void

  /** Applies the edit of the layer dialog. */
  applyLayerEdit(): void

  /** Selects the visible, unlocked objects of the sheet's layer and its sublayers. */
  selectLayerObjects(): void

  /** Shows only the sheet's layer, its sublayers and its ancestors. */
  isolateLayerSubtree(): void

  /** Locks the selected objects, or unlocks them when all are locked. */
  toggleSelectionLock(): void

  /** Lifts every lock that the user set. */
  clearManualLocks(): void

  /** Starts the unlock tool, or leaves it when it runs; true when it did either. */
  startUnlockObjectTool(): boolean

  /** Shows everything, ghosts or hides what is not selected. */
  setIsolationMode(mode: IsolationMode): void

  /** Ends "hide", or says that nothing is isolated. */
  cancelIsolation(): void

  /** Hides the selected objects for this session. */
  hideCurrentComponent(): void

  /** Shows what this session, the isolation or the file hides. */
  showHiddenObjects(): void

  /** Brings back everything hidden, removed or isolated in this session. */
  restoreAllObjects(): void
}
