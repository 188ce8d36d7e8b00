import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))
const source = path('../src')

/** The line of the folders, from the ground up, as the guide to the code draws it. */
const floors = [
  ...readFileSync(path('../docs/finding_your_way.md'), 'utf8')
    .match(/^`page` → .*$/m)![0]
    .matchAll(/`(\w+)`/g),
].map(([, folder]) => folder!)

/** These put the program together and may import from every folder. */
const COMPOSITION = ['main.ts', 'early_choice.ts', 'start_up.ts', 'app.ts', 'session.ts']

const IMPORT = /^(?:import|export)\s+(type\b)?(?:[^'"]*?\sfrom\s+)?['"](\.{1,2}\/[^'"]+)['"]/gm

interface Import {
  readonly file: string
  readonly target: string
  /** Only types: nothing of it is left in the running program. */
  readonly isType: boolean
}

const files = readdirSync(source, { recursive: true, encoding: 'utf8' }).filter(
  (file) => file.endsWith('.ts') && !/\.(d|test)\.ts$/.test(file) && !COMPOSITION.includes(file),
)
/** Holds the version; no module, and open to all. */
const PACKAGE = '../package.json'

const imports = files
  .flatMap((file): Import[] =>
    [...readFileSync(join(source, file), 'utf8').matchAll(IMPORT)].map(([, type, target]) => ({
      file,
      target: relative(source, resolve(source, dirname(file), target!)),
      isType: type !== undefined,
    })),
  )
  .filter(({ target }) => target !== PACKAGE)
const folderOf = (file: string) => file.split('/')[0]!
const floorOf = (file: string) => floors.indexOf(folderOf(file))
const named = (found: readonly Import[]) => found.map(({ file, target }) => `${file} → ${target}`)

test('every folder has its place in the line', () => {
  expect([...new Set(files.map(folderOf))].sort()).toEqual([...floors].sort())
})

test('a module imports from its own folder and from those below it, types included', () => {
  expect(named(imports.filter(({ file, target }) => floorOf(target) > floorOf(file)))).toEqual([])
})

test('pure modules import only pure modules', () => {
  const isPure = (file: string) => /\/core\/|^(?:base|page)\//.test(file)
  expect(
    named(imports.filter(({ file, target, isType }) => isPure(file) && !isType && !isPure(target))),
  ).toEqual([])
})
