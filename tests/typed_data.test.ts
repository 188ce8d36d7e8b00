import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const source = fileURLToPath(new URL('../src', import.meta.url))

/** They give the library's untyped `userData` its types, or copy it whole. */
const owners = [
  'base/model/object_data.ts',
  'base/model/model_tables.ts',
  'base/model/clone_tree.ts',
  'base/model/light_copy.ts',
]

test('what the page keeps on objects, geometries and materials is read and written through its types', () => {
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts') && !owners.includes(file))
    // The worker has no objects of the library.
    .filter((file) => !file.startsWith('parse_worker/'))
  const reads = files.filter((file) =>
    /\.userData\b|userData \}: (?!GeometryPayload)/.test(readFileSync(join(source, file), 'utf8')),
  )
  expect(files.length).toBeGreaterThan(0)
  expect(reads).toEqual([])
})
