/*
 * Checks which colour edge lines get from the user's choice, the file and the layer, in wireframe
 * and on shaded surfaces. Each case fixes the drawn mode and reads the colour from the uniform of
 * the material that a mesh is given.
 */
import { Mesh } from 'three'
import { expect, test } from 'vitest'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createEdgeMaterials } from './edge_materials.ts'

// Against white, #f4f4f4 has less contrast than the 1.25 that a line on surfaces needs, so it
// gives way to the general edge colour; #d0d0d0 has enough and stays.
test.each([
  ['#c81e1e', 'shaded', '#c81e1e'],
  ['#d0d0d0', 'shaded', '#d0d0d0'],
  ['#f4f4f4', 'shaded', '#000000'],
  ['#f4f4f4', 'wireframe', '#f4f4f4'],
  // Hardly another colour than the ground that the page has at first.
  ['#bebebe', 'wireframe', '#525252'],
] as const)('edges on a layer of colour %s, %s, are %s', (layerColor, displayMode, edgeColor) => {
  const { app } = createRecordingApp()
  app.opened.layerIndexOf = () => 0
  app.opened.modelLayers = () => []
  app.session.opened.layerSessionColors.set(0, layerColor)
  const { uniforms } = createEdgeMaterials(app, { drawnMode: () => displayMode }).edgeMaterialFor(new Mesh())
  expect(`#${uniforms.color.value.getHexString()}`).toBe(edgeColor)
})

const red = { r: 200, g: 30, b: 30, a: 255 }
const fileRed = { attributes: { drawColor: red, colorSource: { value: 1 } } }

test.each([
  ['the colour that the user gave it', 'wireframe', { tavikObjectColorOverride: '#c81e1e' }, '#c81e1e'],
  ['its own colour in the file', 'wireframe', fileRed, '#c81e1e'],
  ['that of its layer', 'wireframe', { attributes: { drawColor: red } }, '#0000c8'],
  // There its surface shows it, and the lines its shape.
  ['the colour that the user gave it', 'shaded', { tavikObjectColorOverride: '#c81e1e' }, '#0000c8'],
] as const)('an object that wears %s, %s: its edges', (_, displayMode, data, edgeColor) => {
  const { app } = createRecordingApp()
  app.opened.layerIndexOf = () => 0
  app.opened.modelLayers = () => [{ color: { r: 0, g: 0, b: 200 } }] as never
  const edges = createEdgeMaterials(app, { drawnMode: () => displayMode })
  const mesh = Object.assign(new Mesh(), { userData: data })
  const colorOf = () => `#${edges.edgeMaterialFor(mesh).uniforms.color.value.getHexString()}`
  expect(colorOf()).toBe(edgeColor)
  // Surfaces show the new colour of a layer over that of the file, too.
  app.session.opened.layerSessionColors.set(0, '#00c800')
  // Layer colours are kept once read; without this, rows that gave #0000c8 would give it again.
  edges.forgetColors()
  // A colour from the file yields as soon as its layer has one for the session; the user's own
  // outlasts that, but only in wireframe.
  const isChosen = 'tavikObjectColorOverride' in data && displayMode === 'wireframe'
  expect(colorOf()).toBe(isChosen ? edgeColor : '#00c800')
})
