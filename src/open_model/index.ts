/*
 * Puts the services of the open model together into one object. Each creator gets the app, or
 * nothing if it needs none of it, and some are also handed the results of others, which fixes the
 * order of creation. The state that they share lies in the session of the app and not here.
 */
import type { App } from './app.ts'
import { createGroupRegistry } from './core/group_registry.ts'
import { createSurfaceGroups } from './core/surface_groups.ts'
import { createDisplayIndex } from './display_index.ts'
import { createHiddenReason } from './hidden_reason.ts'
import { LabelMaker } from './labels/label_sprites.ts'
import { createLayerEdits } from './layer_edits.ts'
import { createLayerState } from './layer_state.ts'
import { createModelChange } from './model_change.ts'
import { createModelUnit } from './model_unit.ts'
import { createObjectFlags } from './object_flags.ts'
import { createObjectLookups } from './object_lookups.ts'
import { createPassCache } from './pass_cache.ts'
import { createPointBudget } from './point_budget.ts'
import { createRequireModel } from './require_model.ts'
import { createSelected } from './selected.ts'
import type { OpenModelServices } from './services.ts'
import { createSessionRemoved } from './session_removed.ts'
import { createVisibility } from './visibility.ts'

/** The open model: its objects, its layers, and what is hidden, locked, isolated and deleted. */
export function createOpenModel(app: App): OpenModelServices {
  const lookups = createObjectLookups(app)
  /** For texts that the session adds or changes; those of a file come with the file. */
  const sessionLabels = new LabelMaker()
  // Layers and index both build on the lookups, and the layer edits below need all three.
  const layers = createLayerState(app, lookups)
  const index = createDisplayIndex(app, lookups)
  // Everything is spread into one flat object, so of two equal names the later one would win.
  // createLabelSprite is bound because it would lose its maker when called from here.
  return {
    groups: createGroupRegistry(),
    surfaceGroups: createSurfaceGroups(),
    ...lookups,
    ...createModelUnit(app),
    createLabelSprite: sessionLabels.createLabelSprite.bind(sessionLabels),
    ...index,
    ...createVisibility(app, lookups),
    ...createPointBudget(app),
    ...createRequireModel(app),
    ...createPassCache(app),
    ...layers,
    ...createLayerEdits(app, lookups, layers, index),
    ...createModelChange(app, layers),
    ...createSelected(app),
    ...createObjectFlags(app),
    ...createSessionRemoved(app),
    ...createHiddenReason(app),
  }
}
