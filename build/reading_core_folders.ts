import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { Plugin } from 'vite'
import { SLICE_WORKER_MARKER } from '../src/parse_worker/messages.ts'
import { bundleParseWorker } from './parse_worker_script.ts'

const packageFolder = dirname(createRequire(import.meta.url).resolve('rhino3dm/rhino3dm.js'))

/** Site path → file of the package. The glue scripts are shipped as they are: minified ones hide failure causes. */
const CORE_FILES: Record<string, string> = {
  'rhino3dm/rhino3dm.js': 'rhino3dm.js',
  'rhino3dm/rhino3dm.wasm': 'rhino3dm.wasm',
  'rhino3dm/wasm64/rhino3dm.js': 'wasm64/rhino3dm.js',
  'rhino3dm/wasm64/rhino3dm.wasm': 'wasm64/rhino3dm.wasm',
  'rhino3dm/compat/rhino3dm.wasm': 'rhino3dm.wasm',
}

/**
 * The build that reads a file in slices is the 32-bit core with the parse worker's body behind it. The page takes this
 * script for the whole worker, and knows a complete one by its last line.
 */
const SLICE_WORKER_PATH = 'rhino3dm/compat/rhino3dm.js'

async function sliceWorkerScript(workerFolder: string): Promise<string> {
  const glue = readFileSync(join(packageFolder, 'rhino3dm.js'), 'utf8')
  const { code } = await bundleParseWorker(workerFolder)
  return `${glue}\n${code}\n// ${SLICE_WORKER_MARKER}\n`
}

/** Serves the reading core's builds beside the page, and copies them into the built site. */
export function readingCoreFolders(workerFolder: string): Plugin {
  const readSiteFile = (path: string) => {
    if (path === SLICE_WORKER_PATH) return sliceWorkerScript(workerFolder)
    return path in CORE_FILES ? readFileSync(join(packageFolder, CORE_FILES[path]!)) : null
  }
  return {
    name: 'reading-core-folders',
    async generateBundle() {
      for (const fileName of [...Object.keys(CORE_FILES), SLICE_WORKER_PATH]) {
        this.emitFile({ type: 'asset', fileName, source: (await readSiteFile(fileName))! })
      }
    },
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        const path = (request.url ?? '').split('?')[0]!.replace(/^\//, '')
        const content = await readSiteFile(path)
        if (!content) return next()
        response.setHeader('Content-Type', path.endsWith('.wasm') ? 'application/wasm' : 'text/javascript')
        response.end(content)
      })
    },
  }
}
