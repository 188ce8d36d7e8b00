import type { Group } from 'three'
import type { DisplayQuality } from '../../base/view/settings_record.ts'
import type { ParserChannel } from '../records.ts'
import type { DocumentReadMode } from './core_library.ts'
import { type DecodeOptions, ModelLoader } from './model_loader.ts'

/** Where each build of the reading core lies and how it takes a file. */
const CORE_BUILDS: Partial<Record<ParserChannel, [folder: string, readMode: DocumentReadMode]>> = {
  'wasm32-stream': ['./rhino3dm/compat/', 'incremental-blob'],
  wasm64: ['./rhino3dm/wasm64/', 'buffer'],
}

/** A loader for one open, of a file of `bytes` if that is known. The reading core starts at once, while the file is still being read. */
export function createParserLoader(
  channel: ParserChannel,
  quality: DisplayQuality = 'performance',
  bytes?: number,
): ModelLoader {
  const [folder, readMode] = CORE_BUILDS[channel] ?? ['./rhino3dm/', 'buffer']
  return new ModelLoader()
    .setLibraryPath(folder)
    .setDocumentReadMode(readMode)
    .setDisplayQuality(quality)
    .warmUp(bytes)
}

export function parseWithLoader(
  source: ArrayBuffer | Blob,
  quality: DisplayQuality,
  loader: ModelLoader,
  options?: DecodeOptions,
): Promise<Group> {
  return loader.setDisplayQuality(quality).decodeObjects(source, options)
}
