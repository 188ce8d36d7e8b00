import { join } from 'node:path'
import { build, type Plugin } from 'vite'

const MODULE_ID = 'virtual:parse-worker-script'

/**
 * Bundles the parse worker's body into one classic script and offers it as text: the loader joins it to the reading
 * core's glue script and starts a worker from the result, which an ES module could not be part of.
 */
export function parseWorkerScript(workerFolder: string): Plugin {
  return {
    name: 'parse-worker-script',
    resolveId: (id) => (id === MODULE_ID ? `\0${MODULE_ID}` : null),
    async load(id) {
      if (id !== `\0${MODULE_ID}`) return null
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
      for (const module of chunk.moduleIds ?? []) if (!module.startsWith('\0')) this.addWatchFile(module)
      return `export default ${JSON.stringify(chunk.code)}`
    },
  }
}
