import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** A line `<!-- part: name -->` of the frame or of a part is replaced by the file `parts/name.html`. */
const PART_MARK = /^([ \t]*)<!-- part: ([a-z0-9_]+) -->[ \t]*$/gm

export function composePage(pageFolder: string, markup: string, inside: readonly string[] = []): string {
  return markup.replace(PART_MARK, (_line, indent: string, name: string) => {
    if (inside.includes(name)) throw new Error(`Page part ${name} contains itself`)
    const part = readFileSync(join(pageFolder, 'parts', `${name}.html`), 'utf8').trimEnd()
    return composePage(pageFolder, part, [...inside, name]).replace(/^(?=.)/gm, indent)
  })
}

/** Puts the page together from its frame and one markup file per panel, with the version where it says `%VERSION%`. */
export function pageParts(pageFolder: string, version: string): Plugin {
  return {
    name: 'page-parts',
    buildStart() {
      for (const file of readdirSync(join(pageFolder, 'parts')))
        this.addWatchFile(join(pageFolder, 'parts', file))
    },
    transformIndexHtml: {
      order: 'pre',
      handler: (markup) => composePage(pageFolder, markup).replaceAll('%VERSION%', version),
    },
  }
}
