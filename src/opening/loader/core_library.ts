import { FileLoader } from 'three'
import type { SLICE_WORKER_MARKER } from '../../parse_worker/messages.ts'

/** "buffer": the whole file as one buffer; "incremental-blob": a file handle that the worker reads in slices. */
export type DocumentReadMode = 'buffer' | 'incremental-blob'

/** A build of the reading core, ready to start workers from. */
export interface CoreLibrary {
  wasmBinary: ArrayBuffer
  /** The complete program of a parse worker. */
  workerScript: Blob
}

const SLICE_MARKER: typeof SLICE_WORKER_MARKER = 'TAVIK_INCREMENTAL_BLOB_WORKER_V1'

/** The worker's own program is loaded with the first file, not with the page. */
async function readWorkerBody(): Promise<string> {
  return (await import('virtual:parse-worker-script')).default
}

/** Fetches the build of the core that lies in the folder. */
export async function loadCoreLibrary(folder: string, mode: DocumentReadMode): Promise<CoreLibrary> {
  const [glueScript, wasmBinary, workerBody] = await Promise.all([
    new FileLoader().loadAsync(`${folder}rhino3dm.js`),
    new FileLoader().setResponseType('arraybuffer').loadAsync(`${folder}rhino3dm.wasm`),
    mode === 'buffer' ? readWorkerBody() : '',
  ])
  return {
    wasmBinary: wasmBinary as ArrayBuffer,
    workerScript: composeWorkerScript(String(glueScript), mode, workerBody),
  }
}

/** The slice-reading build brings its own worker program; the others are joined with ours. */
export function composeWorkerScript(glueScript: string, mode: DocumentReadMode, workerBody: string): Blob {
  if (mode === 'incremental-blob' && !glueScript.includes(SLICE_MARKER)) {
    throw new Error('Incremental 3DM library does not contain the complete Blob worker')
  }
  const parts = mode === 'buffer' ? [glueScript, '\n', workerBody] : [glueScript]
  return new Blob(parts, { type: 'text/javascript' })
}
