/*
 * Checks how a stored text becomes a complete settings record, by sending JSON through
 * `readDisplaySettings`. Text that holds no settings must give the defaults, a record with current
 * version numbers gets its fields checked one by one, and one with missing or older numbers also
 * goes through the migrations. The two tables of records compare just the fields they name.
 */
import { expect, test } from 'vitest'
import {
  clampEdgeWidth,
  defaultDisplaySettings,
  normalizeDisplayQuality,
} from '../../base/view/settings_record.ts'
import { readDisplaySettings } from './stored_settings.ts'

/** A record of this version, so that no migration touches the fields under test. */
const current = {
  backgroundPreferenceVersion: 3,
  annotationVisibilityVersion: 1,
  textDotScaleVersion: 2,
  fileRenderSettingsVersion: 2,
}

// Null and '' are read as '{}', the cut-off object makes `JSON.parse` throw, and the array, the
// string and the JSON null parse but count as an empty record.
test.each([null, '', '{}', '{"displayMode":', '[]', '"text"', 'null'])(
  'what holds no settings gives the defaults: %s',
  (text) => {
    expect(readDisplaySettings(text)).toEqual(defaultDisplaySettings)
  },
)

test.each([
  ['an unknown display mode', { displayMode: 'Rendered' }, { displayMode: 'shaded' }],
  [
    'the former spelling of a mode',
    { annotationDisplayOptimizationMode: 'RHINO' },
    { annotationDisplayOptimizationMode: 'rhino' },
  ],
  [
    'a text in place of a switch',
    { orthogonalRotationSnapEnabled: 'false' },
    { orthogonalRotationSnapEnabled: true },
  ],
  [
    'a text in place of a switch that is off by default',
    { quadViewsLinked: 'true' },
    { quadViewsLinked: false },
  ],
  [
    'a slider maximum above the range',
    { outputMarkupSliderMaximum: 5000 },
    { outputMarkupSliderMaximum: 2000 },
  ],
  ['a slider maximum below the range', { outputMarkupSliderMaximum: 0 }, { outputMarkupSliderMaximum: 1 }],
  [
    'a slider maximum that is no number',
    { outputMarkupSliderMaximum: 'big' },
    { outputMarkupSliderMaximum: 200 },
  ],
  ['a short colour', { nakedEdgeColor: 'ABC' }, { nakedEdgeColor: '#aabbcc' }],
  ['a colour name', { nakedEdgeColor: 'hotpink' }, { nakedEdgeColor: '#ff2aa1' }],
  ['a text dot scale of 0', { textDotScale: 0 }, { textDotScale: 1.3 }],
  ['a field of another version', { futureField: { kept: true } }, { futureField: { kept: true } }],
])('reads %s', (_case, stored, expected) => {
  // The row is spread last, so its fields win over the version numbers in `current`.
  expect(readDisplaySettings(JSON.stringify({ ...current, ...stored }))).toMatchObject(expected)
})

// Without a version number a record counts as version 0. A text dot scale of 0.8 doubles to 1.6,
// while 1.5 doubles to 3 and is cut to 2.3. The former background matches once trimmed, which also
// overrules its `followFileAppearance: false`; '#ffffff' matches no former default, so both its
// fields stay.
test.each([
  ['small text dots', { textDotScale: 0.8 }, { textDotScale: 1.6, textDotScaleVersion: 2 }],
  ['large text dots', { textDotScale: 1.5 }, { textDotScale: 2.3 }],
  [
    'hidden annotations',
    { annotationsEnabled: false },
    { annotationsEnabled: true, annotationVisibilityVersion: 1 },
  ],
  ['file lights off', { fileRenderSettingsVersion: 1, renderFileLights: false }, { renderFileLights: true }],
  ['a chosen edge colour', { modelEdgeColor: '#FF8800' }, { modelEdgeFollowLayerColor: false }],
  ['an edge colour by name', { modelEdgeColor: 'red' }, { modelEdgeFollowLayerColor: true }],
  [
    'the former background',
    { backgroundColor: ' #151922', followFileAppearance: false },
    { backgroundColor: '#8dcdf4', followFileAppearance: true },
  ],
  [
    'a chosen background',
    { backgroundColor: '#ffffff', followFileAppearance: false },
    { backgroundColor: '#ffffff', followFileAppearance: false },
  ],
])('brings an older record up to date: %s', (_case, stored, expected) => {
  expect(readDisplaySettings(JSON.stringify(stored))).toMatchObject(expected)
})

test('a field that is only checked by its readers is stored again as it was', () => {
  const stored = { ...current, modelEdgeWidth: 40, quality: 'extreme' }
  const settings = readDisplaySettings(JSON.stringify(stored))
  expect(settings).toMatchObject(stored)
  // The record still holds 40; the limit of 6 applies where the width is used.
  expect(clampEdgeWidth(settings.modelEdgeWidth)).toBe(6)
  expect(normalizeDisplayQuality(settings.quality)).toBe('balanced')
})
