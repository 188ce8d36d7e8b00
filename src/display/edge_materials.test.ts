import { Mesh } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createEdgeMaterials } from './edge_materials.ts'

test.each([
  ['#c81e1e', 'shaded', '#c81e1e'],
  ['#d0d0d0', 'shaded', '#d0d0d0'],
  ['#f4f4f4', 'shaded', '#000000'],
  ['#f4f4f4', 'wireframe', '#f4f4f4'],
  // Hardly another colour than the ground that the page has at first.
  ['#bebebe', 'wireframe', '#525252'],
] as const)('edges on a layer of colour %s, %s, are %s', (layerColor, displayMode, edgeColor) => {
  const { app } = createRecordingApp()
  app.loading.layerIndexOf = () => 0
  app.loading.modelLayers = () => []
  app.session.loading.layerSessionColors.set(0, layerColor)
  const { uniforms } = createEdgeMaterials(app, { drawnMode: () => displayMode }).edgeMaterialFor(new Mesh())
  expect(`#${uniforms.color.value.getHexString()}`).toBe(edgeColor)
})
