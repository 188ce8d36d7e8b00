import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const source = fileURLToPath(new URL('../src', import.meta.url))

/** These put the program together and may import from every folder. */
const COMPOSITION = ['main.ts', 'start_up.ts', 'app.ts', 'session.ts']

/** Value imports and re-exports of other files; type-only ones are free. */
const VALUE_IMPORT = /^(?:import|export)\s+(?!type\b)(?:[^'"]*?\sfrom\s+)?['"](\.{1,2}\/[^'"]+)['"]/gm

function forbiddenImports(file: string): string[] {
  const folder = relative(source, file).split('/')[0]!
  const targets = [...readFileSync(file, 'utf8').matchAll(VALUE_IMPORT)].map((match) => match[1]!)
  return targets
    .map((target) => relative(source, resolve(dirname(file), target)))
    .filter((target) => target.split('/')[0] !== folder && !target.includes('/core/'))
    .filter((target) => !target.startsWith('page/') && !/\.css(\?.*)?$/.test(target))
    .map((target) => `${relative(source, file)} → ${target}`)
}

/** Pure modules import only pure modules. */
function impureImports(file: string): string[] {
  if (!file.includes('/core/')) return []
  const targets = [...readFileSync(file, 'utf8').matchAll(VALUE_IMPORT)].map((match) => match[1]!)
  return targets
    .map((target) => relative(source, resolve(dirname(file), target)))
    .filter((target) => !target.includes('/core/'))
    .map((target) => `${relative(source, file)} → ${target}`)
}

test('a module imports from its own folder, from any core folder, and types from anywhere', () => {
  const files = readdirSync(source, { recursive: true, encoding: 'utf8' })
    .filter((file) => file.endsWith('.ts') && !/\.(d|test)\.ts$/.test(file) && !COMPOSITION.includes(file))
    .map((file) => join(source, file))
  expect(files.length).toBeGreaterThan(0)
  expect(files.flatMap((file) => [...forbiddenImports(file), ...impureImports(file)])).toEqual([])
})
