import { join } from 'node:path'
import { build, type Plugin } from 'vite'

const MODULE_ID = 'virtual:parse-worker-script'

interface BundledScript {
  code: string
  /** The source files it is made of. */
  files: string[]
}

/**
 * Bundles the parse worker's body into one classic script: it is joined to the reading core's glue script, which an ES
 * module could not be part of.
 */
export async function bundleParseWorker(workerFolder: string): Promise<BundledScript> {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      write: false,
      target: 'chrome111',
      lib: { entry: join(workerFolder, 'worker_main.ts'), formats: ['iife'], name: 'parseWorker' },
    },
  })
  const outputs = (Array.isArray(result) ? result : [result]) as {
    output: { type: string; code?: string; moduleIds?: string[] }[]
  }[]
  const chunk = outputs[0]!.output.find((part) => part.type === 'chunk')!
  return { code: chunk.code!, files: (chunk.moduleIds ?? []).filter((module) => !module.startsWith('\0')) }
}

/** Offers the worker's body as text to the loader, which starts workers from it. */
export function parseWorkerScript(workerFolder: string): Plugin {
  return {
    name: 'parse-worker-script',
    resolveId: (id) => (id === MODULE_ID ? `\0${MODULE_ID}` : null),
    async load(id) {
      if (id !== `\0${MODULE_ID}`) return null
      const { code, files } = await bundleParseWorker(workerFolder)
      for (const file of files) this.addWatchFile(file)
      return `export default ${JSON.stringify(code)}`
    },
  }
}
