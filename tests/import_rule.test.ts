import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const source = fileURLToPath(new URL('../src', import.meta.url))

/** These put the program together and may import from every folder. */
const COMPOSITION = ['main.ts', 'start_up.ts', 'app.ts', 'session.ts']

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
const isOutside = ({ file, target }: Import) => folderOf(file) !== folderOf(target)
const named = (found: readonly Import[]) => found.map(({ file, target }) => `${file} → ${target}`)

test('the ground floor imports from none of the folders above it, not even types', () => {
  expect(files.filter((file) => file.startsWith('base/')).length).toBeGreaterThan(0)
  expect(named(imports.filter((found) => folderOf(found.file) === 'base' && isOutside(found)))).toEqual([])
})

test('a module imports from its own folder and from the ground floor; of a neighbour only the types beside its services', () => {
  const isShared = ({ target }: Import) => /^(?:base|page)\/|\.css(?:\?.*)?$/.test(target)
  const isOpenType = ({ target, isType }: Import) => isType && !target.includes('/core/')
  const upstairs = imports.filter(({ file }) => folderOf(file) !== 'base')
  expect(
    named(upstairs.filter((found) => isOutside(found) && !isShared(found) && !isOpenType(found))),
  ).toEqual([])
})

test('pure modules import only pure modules', () => {
  const isPure = (file: string) => file.includes('/core/') || file.startsWith('base/')
  expect(
    named(imports.filter(({ file, target, isType }) => isPure(file) && !isType && !isPure(target))),
  ).toEqual([])
})

test('what stands on the ground floor serves more than one folder', () => {
  const usersOf = (file: string, known = new Set<string>()): string[] =>
    imports.flatMap((found) => {
      if (found.target !== file || known.has(found.file)) return []
      known.add(found.file)
      return folderOf(found.file) === 'base' ? usersOf(found.file, known) : [folderOf(found.file)]
    })
  const ownFloor = files.filter((file) => file.startsWith('base/') && new Set(usersOf(file)).size < 2)
  expect(ownFloor).toEqual([])
})
