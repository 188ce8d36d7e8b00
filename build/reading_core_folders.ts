import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'

const packageFolder = dirname(createRequire(import.meta.url).resolve('rhino3dm/rhino3dm.js'))

/** Site path → file of the package. The glue scripts are shipped as they are: minified ones hide failure causes. */
const CORE_FILES: Record<string, string> = {
  'rhino3dm/rhino3dm.js': 'rhino3dm.js',
  'rhino3dm/rhino3dm.wasm': 'rhino3dm.wasm',
  'rhino3dm/wasm64/rhino3dm.js': 'wasm64/rhino3dm.js',
  'rhino3dm/wasm64/rhino3dm.wasm': 'wasm64/rhino3dm.wasm',
}

/** Serves the reading core's builds beside the page, and copies them into the built site. */
export function readingCoreFolders(): Plugin {
  return {
    name: 'reading-core-folders',
    generateBundle() {
      for (const [fileName, file] of Object.entries(CORE_FILES)) {
        this.emitFile({ type: 'asset', fileName, source: readFileSync(join(packageFolder, file)) })
      }
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const file = CORE_FILES[(request.url ?? '').split('?')[0]!.replace(/^\//, '')]
        if (!file) return next()
        response.setHeader('Content-Type', file.endsWith('.wasm') ? 'application/wasm' : 'text/javascript')
        response.end(readFileSync(join(packageFolder, file)))
      })
    },
  }
}
