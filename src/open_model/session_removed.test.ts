/*
 * Builds a model with a block on layer 3 and a member inside it on layer 5, then marks and unmarks
 * them in turn to check how removal passes down.
 */
import { Group, Object3D } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createSessionRemoved } from './session_removed.ts'

test('an object is gone with its ancestors, with its layer and with the layer of its block, but never with the model', () => {
  const { app } = createRecordingApp()
  const [model, block, member] = [new Group(), new Group(), new Object3D()]
  model.add(block.add(member))
  block.userData.attributes = { layerIndex: 3 }
  member.userData.attributes = { layerIndex: 5 }
  app.session.opened.currentModel = model
  const removed = createSessionRemoved(app)

  // The walk up ends before the model, so this mark, which stays set to the end, changes nothing.
  removed.markSessionRemoved([model])
  expect(removed.isSessionRemoved(member)).toBe(false)
  removed.markSessionRemoved([block])
  expect(removed.isSessionRemoved(member)).toBe(true)
  removed.unmarkSessionRemoved([block])
  expect(removed.isSessionRemoved(member)).toBe(false)

  removed.markSessionRemoved([], [3])
  expect([block, member].map(removed.isSessionRemoved)).toEqual([true, true])
  removed.unmarkSessionRemoved([], [3])
  // Layer 5 is the member's own: marks pass down to children, never up to the block.
  removed.markSessionRemoved([], [5])
  expect([block, member].map(removed.isSessionRemoved)).toEqual([false, true])
})
