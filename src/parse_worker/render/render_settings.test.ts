/*
 * Runs the readers of render settings on plain objects in place of the core's wrappers. That works
 * because the readers look members up by name and pass over those that aren't there, `delete`
 * among them. The cases cover the search for the reflection image, members that throw and the two
 * forms in which settings are offered.
 */
import { expect, test } from 'vitest'
import type { CoreDocument } from '../reading/core_types.ts'
import {
  extractRenderEnvironmentSafe,
  extractRenderSettingsSafe,
  getNativeRenderSettings,
} from './render_settings.ts'

const list = (...items: unknown[]) => ({ count: items.length, get: (index: number) => items[index] })
/**
 * Without a file name there is no texture child at all, which is another path than a texture whose
 * name isn't a string.
 */
const environment = (id: string, fileName?: unknown) => ({
  kind: 'environment',
  id,
  findChild: () => (fileName === undefined ? null : { fileName }),
})

function readEnvironment(contents: unknown, files: Record<string, string>) {
  const document = {
    renderContent: () => contents,
    embeddedFilePaths: () => Object.keys(files),
    getEmbeddedFileAsBase64: (name: string) => files[name],
  }
  const settings = { renderEnvironments: { reflectionId: 'sky' } }
  return extractRenderEnvironmentSafe(document as unknown as CoreDocument, settings)
}

test('the image that reflections show', () => {
  // The first entry has the right id but the wrong kind, the second the right kind but another id.
  // The third matches, and its name finds the file only once the spaces around it are trimmed.
  const contents = list(
    { kind: 'material', id: 'sky' },
    environment('studio', 'b'),
    environment('sky', ' C:\\a.hdr '),
  )
  expect(readEnvironment(contents, { 'C:\\a.hdr': 'AAAA' })).toEqual({
    type: 'renderEnvironment',
    image: 'data:image/png;base64,AAAA',
    name: 'C:\\a.hdr',
  })
})

// An empty file ends the search with null, so 'b' isn't tried. A file that isn't embedded only
// moves the search on to the next entry. Null contents count as 0 entries.
test.each([
  ['no texture', list(environment('sky')), {}],
  ['a texture without a name', list(environment('sky', 7)), {}],
  ['a file that is not embedded', list(environment('sky', 'a')), { b: 'AAAA' }],
  [
    'an empty file, though another entry has one',
    list(environment('sky', 'a'), environment('sky', 'b')),
    { a: '', b: 'AAAA' },
  ],
  ['content that cannot be read', null, {}],
])('%s gives no environment', (_, contents, files) => {
  expect(readEnvironment(contents, files as Record<string, string>)).toBeNull()
})

test('what fails to read is missing, and the rest is there', () => {
  const settings = {
    imageDpi: 72,
    // A getter that throws when read, so the members listed after it show whether reading goes on.
    get shadowMapLevel(): number {
      throw new Error('not in this build')
    },
    sun: { north: 90, vector: [1, 2, 3] },
  }
  const record = extractRenderSettingsSafe(settings)
  expect(record).toMatchObject({
    imageDpi: 72,
    sun: { north: 90, vector: { 0: 1, 1: 2, 2: 3 } },
    skylight: {},
  })
  expect(record['shadowMapLevel']).toBeUndefined()
  expect(extractRenderSettingsSafe(null)).toEqual({})
})

test('render settings are an operation in some builds of the core and a member in others', () => {
  const renderSettings = { imageDpi: 72 }
  expect(getNativeRenderSettings({ renderSettings })).toBe(renderSettings)
  expect(getNativeRenderSettings({ renderSettings: () => renderSettings })).toBe(renderSettings)
  expect(getNativeRenderSettings(null)).toBeNull()
})
