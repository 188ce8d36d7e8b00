/*
 * Puts the services of model loading together into one flat object. Each factory gets the app and
 * reaches the session and the other services through it; the few parts that depend directly on
 * another part get that as a further argument, which sets the order of creation.
 */
import type { App } from './app.ts'
import { createHiddenReason } from './hidden_reason.ts'
import { createIsolation } from './isolation.ts'
import { createLayerEdit } from './layers/layer_edit.ts'
import { createLayerObjects } from './layers/layer_objects.ts'
import { createLayerPanel } from './layers/layer_panel.ts'
import { createLayerSheet } from './layers/layer_sheet.ts'
import { createLayerState } from './layers/layer_state.ts'
import { LabelMaker } from './loader/label_sprites.ts'
import { createObjectLocks } from './locks/object_locks.ts'
import { createUnlockTool } from './locks/unlock_tool.ts'
import { createDisplayIndex } from './model_index/display_index.ts'
import { createLabelLod } from './model_index/label_lod.ts'
import { createObjectLookups } from './model_index/object_lookups.ts'
import { createPointBudget } from './model_index/point_budget.ts'
import { createVisibility } from './model_index/visibility.ts'
import { createObjectFlags } from './object_flags.ts'
import { createOpenServices } from './open_services.ts'
import type { ModelLoadingServices } from './services.ts'

export function createModelLoading(app: App): ModelLoadingServices {
  // Comes first, because the display index, the label detail, the layer state and the visibility
  // are all built on it.
  const lookups = createObjectLookups(app)
  /** For texts that the session adds or changes; those of a file come with the file. */
  const sessionLabels = new LabelMaker()
  // Kept in a constant because layer editing takes the same instance that is spread into the
  // result.
  const displayIndex = createDisplayIndex(app, lookups)
  const labelLod = createLabelLod(app, lookups)
  const layerState = createLayerState(app, lookups)
  // A name returned by two parts would silently keep the later one, so names must stay distinct
  // across them. The label method is bound because callers reach it through this object, not
  // through its LabelMaker.
  return {
    ...createOpenServices(app, labelLod, layerState),
    ...lookups,
    createLabelSprite: sessionLabels.createLabelSprite.bind(sessionLabels),
    ...displayIndex,
    ...createVisibility(app, lookups),
    ...labelLod,
    ...createPointBudget(app),
    ...layerState,
    ...createLayerPanel(app),
    ...createLayerObjects(app),
    ...createLayerSheet(app),
    ...createLayerEdit(app, displayIndex),
    ...createObjectLocks(app),
    ...createUnlockTool(app),
    ...createObjectFlags(app),
    ...createIsolation(app),
    ...createHiddenReason(app),
  }
}
