import type { Object3D } from 'three'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { CurrentLayer, LayerSubtreeItems } from '../open_model/records.ts'
import type { LayerToolsServices } from './services.ts'

/** The services, and what the modules of this folder call of each other besides. */
export interface LayerToolsParts extends LayerToolsServices {
  /** The session's current layer for new objects, written to the panel's status line. */
  refreshCurrentLayerStatus(): CurrentLayer

  /** The objects of a layer and its sublayers, as selection items. Which layer counts: the object's own when not given. */
  collectLayerObjects(
    layerIndex: number,
    layerOf?: (object: Object3D) => number,
  ): LayerSubtreeItems<SelectionItem>

  /** Opens the actions of a layer. */
  openLayerActionSheet(layerIndex: number, opener?: HTMLElement | null): void

  /** Brings the deleted layers back, with all that was on them. */
  restoreDeletedLayers(): void

  /** Ends "hide" when none of the isolated objects is left: the picture would stay empty. */
  endIsolationOfNothing(): void
}
