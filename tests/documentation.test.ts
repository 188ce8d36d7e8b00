/*
 * Reads the readme and the pages in `docs`, and fails with a list of link targets that do not
 * exist on disk.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'

const project = fileURLToPath(new URL('..', import.meta.url))

test('every link of the documentation leads somewhere', () => {
  const pages = ['README.md', ...readdirSync(join(project, 'docs')).map((name) => join('docs', name))]
  const dead = pages.flatMap((page) => {
    // Targets with a colon, such as web addresses, and bare anchors do not match; `a.md#part` is
    // checked as `a.md`.
    const links = [...readFileSync(join(project, page), 'utf8').matchAll(/\]\(([^)#:]+)(?:#[^)]*)?\)/g)]
    const targets = links.map((link) => link[1]!)
    return targets.filter((target) => !existsSync(join(project, dirname(page), target)))
  })
  expect(dead).toEqual([])
})
