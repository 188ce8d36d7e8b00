/*
 * Builds the label tools from one shared set of edits and sizes, so both panels and the text
 * replacement change labels by the same route. Edits and sizes come first because the panels take
 * them as arguments.
 */
import type { App, Module } from '../app.ts'
import type { EditSteps } from '../history/edit_steps.ts'
import { createLabelEdits } from './label_edits.ts'
import { createLabelSizes } from './label_sizes.ts'
import { createLabelStylePanel } from './label_style_panel.ts'
import { createTextEditPanel } from './text_edit_panel.ts'
import { createTextReplaceHost } from './text_replace_host.ts'

/** Everything that changes the texts of the model. */
export function createLabelTools(app: App, steps: EditSteps) {
  const edits = createLabelEdits(app, steps)
  const sizes = createLabelSizes(app)
  const { refreshTextEditSection, commitTextEdit } = createTextEditPanel(app, edits, sizes)
  // Its refresh is taken out before the spread below, so callers reach it through
  // refreshTextEditPanel, together with the other section.
  const { refreshLabelStyleSection, ...labelStyle } = createLabelStylePanel(app, edits, sizes)
  return {
    refreshTextEditPanel() {
      refreshLabelStyleSection()
      refreshTextEditSection()
    },
    commitTextEdit,
    ...labelStyle,
    ...createTextReplaceHost(app, edits),
  } satisfies Module
}
