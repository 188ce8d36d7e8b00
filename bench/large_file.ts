/*
 * Measures how the parse worker copes with a file of more than 600 MiB, apart from the page's own
 * loading code. The file is built once and kept in a cache folder. A worker script is put together
 * in the page from fetched sources, with a memory watch in front, and decodes the file twice: from
 * a Blob with one build of the core, and from one whole buffer with another. Each run yields a
 * line with objects, time and peak memory, or the error that ended it.
 */
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { facadeFile, practiceModels } from '../tests/support/fixtures.ts'
import { repeatObjects } from '../tests/support/large_model.ts'
import { startPhone, type Viewer } from '../tests/support/page_driver.ts'
import { ms } from './figures.ts'

const wantedBytes = 600 * 1048576
const mib = (bytes: number) => `${Math.round(bytes / 1048576)} MiB`

/** A file of 600 MB with the objects of a real one, made once. */
async function largeFile(): Promise<string> {
  const folder = fileURLToPath(new URL('../.cache/fixtures', import.meta.url))
  const path = join(folder, 'large.3dm')
  // A file that is too small, such as one left by an interrupted write, is made again.
  if (existsSync(path) && statSync(path).size >= wantedBytes) return path
  const real = join(practiceModels, 'city_solids.3dm')
  const bytes = existsSync(real)
    ? new Uint8Array(readFileSync(real))
    : (await facadeFile({ panels: 20_000, layers: 40 })).bytes
  mkdirSync(folder, { recursive: true })
  // The tenth on top is a margin, as a result below wantedBytes would be rebuilt at every run. A
  // source of 50 MiB gives 660 / 50 = 13.2, so 14 repeats.
  writeFileSync(path, repeatObjects(bytes, Math.ceil((1.1 * wantedBytes) / bytes.length)))
  return path
}

interface WorkerRun {
  objects: number
  /**
   * Milliseconds from just before the init message to the end or the error, so starting the core
   * counts too.
   */
  time: number
  /** The most that the reading core held. */
  coreBytes: number
  /**
   * Empty when the decoding came to its end.
   */
  error: string
}

/** Runs the parse worker by itself, as the loader starts it, and watches the core's memory at every message. */
async function decodeInWorker(
  viewer: Viewer,
  path: string,
  folder: string,
  slices: boolean,
): Promise<WorkerRun> {
  await viewer.page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<input type="file" id="largeFile">')
  })
  // Through a file input the page gets a File from disk, without the bytes passing through
  // evaluate as an argument.
  await viewer.page.setInputFiles('#largeFile', path)
  return viewer.page.evaluate(
    async ([coreFolder, inSlices]) => {
      const read = (name: string) => fetch(new URL(`rhino3dm/${coreFolder}${name}`, document.baseURI))
      // Has to run before the core's script, which would otherwise instantiate unwatched.
      // Instantiating bytes gives an object with an instance in it, a compiled module gives the
      // instance itself, hence the fallback. Memory of WebAssembly never shrinks, so the size at a
      // message is the most held until then.
      const watch = `
        const memories = []
        const instantiate = WebAssembly.instantiate
        WebAssembly.instantiate = async (...args) => {
          const result = await instantiate.apply(WebAssembly, args)
          const { exports } = result.instance ?? result
          memories.push(...Object.values(exports).filter((item) => item instanceof WebAssembly.Memory))
          return result
        }
        const post = self.postMessage.bind(self)
        self.postMessage = (message, transfer) => {
          post({ coreBytes: memories.reduce((sum, memory) => sum + memory.buffer.byteLength, 0) })
          post(message, transfer)
        }`
      // The slice-reading build brings its worker body along; to the others the page would add it.
      const slicing = await (await fetch(new URL('rhino3dm/compat/rhino3dm.js', document.baseURI))).text()
      const glue = await (await read('rhino3dm.js')).text()
      const plain = await (await fetch(new URL('rhino3dm/rhino3dm.js', document.baseURI))).text()
      // Cuts by length alone: with 100 characters of plain script and 130 in the compat one, the
      // last 30 are the worker body. This holds only while the compat script begins with text
      // exactly as long as the plain one.
      const body = slicing.slice(plain.length)
      const address = URL.createObjectURL(new Blob([`${watch}\n`, inSlices ? slicing : `${glue}\n${body}`]))
      const worker = new Worker(address)
      const wasmBinary = await (await read('rhino3dm.wasm')).arrayBuffer()
      const file = (document.getElementById('largeFile') as HTMLInputElement).files![0]!
      const started = performance.now()
      let coreBytes = 0
      let objects = 0
      // Never rejects: a failure becomes the text of the result, so the next run still takes
      // place. The first outcome counts, later calls of resolve do nothing.
      const error = await new Promise<string>((resolve) => {
        worker.onerror = (event) => resolve(event.message)
        worker.onmessage = ({ data }) => {
          if (data.coreBytes) coreBytes = Math.max(coreBytes, data.coreBytes)
          // Overwritten, not added up, since the progress is taken as a running total.
          if (data.type === 'decode-chunk') objects = data.progress.processed
          if (data.type === 'error') resolve(data.error.message)
          if (data.type === 'decode') resolve('')
        }
        worker.postMessage({ type: 'init', libraryConfig: { wasmBinary } })
        const request = {
          type: 'decode',
          id: 1,
          displayQuality: 'performance',
          streamObjects: true,
          objectChunkSize: 2048,
        }
        // A Blob is passed on without its bytes being read here. The buffer is read whole first,
        // which counts in the time, and is then transferred, so that no second copy of it arises.
        if (inSlices) worker.postMessage({ ...request, blob: file })
        else void file.arrayBuffer().then((buffer) => worker.postMessage({ ...request, buffer }, [buffer]))
      })
      const time = performance.now() - started
      // Ends the worker along with the core memory it holds, before the next run begins.
      worker.terminate()
      URL.revokeObjectURL(address)
      return { objects, time, coreBytes, error }
    },
    [folder, slices] as const,
  )
}

/** A file too large for the 32-bit core's memory: in slices, and with 64-bit memory. */
export async function measureLargeFile(): Promise<Record<string, string>> {
  const path = await largeFile()
  const figures: Record<string, string> = { file: mib(statSync(path).size) }
  const phone = await startPhone()
  try {
    const runs = [
      ['in slices', 'compat/', true],
      ['64-bit memory', 'wasm64/', false],
    ] as const
    for (const [title, folder, slices] of runs) {
      const viewer = await phone.openViewer()
      const run = await decodeInWorker(viewer, path, folder, slices)
      // An error text takes the place of the figures.
      figures[title] =
        run.error || `${run.objects} objects in ${ms(run.time)}, core memory ${mib(run.coreBytes)}`
      await viewer.close()
    }
    return figures
  } finally {
    await phone.close()
  }
}
