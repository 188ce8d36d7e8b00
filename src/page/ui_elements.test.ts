/*
 * Compares the typed list of ids with the composed markup, read as text without a browser, so a
 * missing id or a wrong tag fails here.
 */
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { composePage } from '../../build/page_parts.ts'
import { elementTags } from './ui_elements.ts'

test('every listed id stands exactly once in the composed page, on an element of its tag', () => {
  const folder = fileURLToPath(new URL('.', import.meta.url))
  const page = composePage(folder, readFileSync(`${folder}index.html`, 'utf8'))
  const tagsInPage = new Map<string, string[]>()
  for (const [, tag, id] of page.matchAll(/<([a-z][a-z0-9]*)(?=\s)[^>]*?\sid="([^"]+)"/g)) {
    // Tags are appended, not overwritten, so that a repeated id stays visible.
    tagsInPage.set(id!, [...(tagsInPage.get(id!) ?? []), tag!])
  }

  const found = Object.fromEntries(Object.keys(elementTags).map((id) => [id, tagsInPage.get(id) ?? []]))
  expect(found).toEqual(Object.fromEntries(Object.entries(elementTags).map(([id, tag]) => [id, [tag]])))
  // The comparison above sees listed ids only; this one also finds duplicates among the rest.
  expect([...tagsInPage].filter(([, tags]) => tags.length > 1)).toEqual([])
})
