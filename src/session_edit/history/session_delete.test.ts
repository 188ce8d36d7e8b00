/*
 * Checks that selecting one part of a block plans the deletion of the whole block, and that one
 * locked part is enough to refuse it.
 */
import { expect, test } from 'vitest'
import { blockOf, openEditedModel, polysurface } from '../../../tests/support/edited_model.ts'
import { planSessionDelete } from '../core/delete_plan.ts'

test('a block is one object to delete, and a locked part of it forbids it', () => {
  const [locked, free] = [polysurface(1), polysurface(1)]
  const block = blockOf(locked, free)
  const { app, model, select } = openEditedModel(block)
  select(free)
  const items = app.selection.currentSelectionItems()
  const plan = planSessionDelete(
    [...items, { roots: [model], members: [] }],
    model,
    (part) => part === locked,
  )
  // The model itself was offered as a root as well, but it appears neither among the roots nor
  // among the targets.
  expect(plan).toEqual({ roots: [block], targets: [block, locked, free], lockedCount: 1 })
  expect(app.edit.canDeleteSelection()).toBe(true)
  app.session.opened.objectLockOverrides.set(locked, true)
  expect(app.edit.canDeleteSelection()).toBe(false)
})
