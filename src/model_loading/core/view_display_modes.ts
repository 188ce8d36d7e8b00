import {
  ARCHIVE_HEADER_LENGTH,
  type ArchiveChunk,
  type ChunkValueSize,
  chunkValueSize,
  END_OF_TABLE,
  readArchiveVersion,
  readChunk,
} from '../../base/model/archive_bytes.ts'
import { guidFromBytes, NIL_GUID } from '../../base/model/guid.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'
import type { ViewDisplayMode, ViewDisplayModeEntry, ViewDisplayModeTable } from '../records.ts'

/*
 * The reading core does not tell which display mode a saved view has. It stands in the settings table of the archive,
 * which is found by skipping from chunk to chunk: only headers and a few bytes of each view are read.
 */

const SETTINGS_TABLE = 0x10000015
const VIEW_LIST = 0x20008037
const NAMED_VIEW_LIST = 0x20008036
const VIEW_RECORD = 0x2000803b
const VIEW_LEGACY_DISPLAY_MODE = 0xa000093b
const VIEW_POSITION = 0x20008b3b
const VIEW_ATTRIBUTES = 0x20008c3b

const SMALLEST_FILE = 40
const MAXIMUM_CHUNKS = 4096
const MAXIMUM_VIEWS = 256
/** Ends the data of lists, views and attributes. */
const CRC_LENGTH = 4
const DISPLAY_MODE_OFFSET = 85
const DISPLAY_MODE_END = DISPLAY_MODE_OFFSET + 16

type ModeRow = [rhinoMode: string, displayMode: DisplayMode, inheritance: 'exact' | 'compatible']

const DISPLAY_MODES: Record<string, ModeRow> = {
  '1311adcb-d89e-4051-a3f0-f64441fb8ec6': ['Wireframe', 'wireframe', 'exact'],
  '8bc8debe-c83b-4c47-b13c-9db074510cac': ['Shaded', 'shaded', 'exact'],
  'cae60bae-2d51-4299-abf7-a339fca86f3b': ['Rendered', 'rendered', 'exact'],
  'ff608b97-81d3-4186-831c-41f7dc140881': ['Ghosted', 'transparent', 'compatible'],
  'b5c19d5d-0aec-4ff7-a10e-e052e660263a': ['X-Ray', 'transparent', 'compatible'],
  'a5545314-9d87-428d-95ae-91052eead0fa': ['Rendered Shadows', 'rendered', 'compatible'],
  '63612c72-778f-4afd-b81b-17426fdfe8a6': ['Technical', 'shaded', 'compatible'],
  'b46ab226-05a0-4568-b454-4b1ab721c675': ['Artistic', 'shaded', 'compatible'],
  'f4616fa5-a831-4620-a97e-9b807d5ec376': ['Pen', 'shaded', 'compatible'],
  'e1b5c8a2-ed43-4872-9a01-814e612d5363': ['Monochrome', 'shaded', 'compatible'],
  'c32b72c3-41bd-4adc-82a8-b7aef4456a37': ['Ambient Occlusion', 'shaded', 'compatible'],
  '69e0c7a5-1c6a-46c8-b98b-8779686cd181': ['Raytraced', 'rendered', 'compatible'],
}

/** Old archives number the modes of a view. */
const LEGACY_DISPLAY_MODES: Record<number, [rhinoMode: string, displayMode: DisplayMode]> = {
  1: ['Wireframe', 'wireframe'],
  2: ['Shaded', 'shaded'],
  3: ['Rendered', 'rendered'],
}

export function classifyViewDisplayMode(id: string | null, legacyMode: number | null): ViewDisplayMode {
  const known = DISPLAY_MODES[id ?? '']
  if (known) return { rhinoMode: known[0], displayMode: known[1], inheritance: known[2] }
  if (id && id !== NIL_GUID) return { rhinoMode: 'Custom', displayMode: null, inheritance: 'unsupported' }
  const legacy = LEGACY_DISPLAY_MODES[legacyMode ?? 0]
  if (legacy) return { rhinoMode: legacy[0], displayMode: legacy[1], inheritance: 'legacy' }
  return { rhinoMode: '', displayMode: null, inheritance: 'missing' }
}

/** Reads the display modes of a file in memory. A damaged file gives a table that is not valid, never an error. */
export function readViewDisplayModesFromBuffer(file: ArrayBuffer | ArrayBufferView): ViewDisplayModeTable {
  const { buffer, byteOffset, byteLength } = ArrayBuffer.isView(file) ? file : new Uint8Array(file)
  try {
    const reading = readTable(byteLength)
    let step = reading.next()
    while (!step.done) {
      const { start, length } = step.value
      step = reading.next(new DataView(buffer, byteOffset + start, length))
    }
    return step.value
  } catch {
    return invalidTable(null)
  }
}

/** The same for a file handle, read in small slices; rejects only when the signal aborts. */
export async function readViewDisplayModesFromBlob(
  file: Blob,
  { signal }: { signal?: AbortSignal } = {},
): Promise<ViewDisplayModeTable> {
  try {
    const reading = readTable(file.size)
    let step = reading.next()
    while (!step.done && !signal?.aborted) {
      const { start, length } = step.value
      const bytes = await file.slice(start, start + length).arrayBuffer()
      if (bytes.byteLength < length) throw new RangeError('Truncated Blob read')
      if (!signal?.aborted) step = reading.next(new DataView(bytes))
    }
    if (step.done && !signal?.aborted) return step.value
  } catch {
    if (!signal?.aborted) return invalidTable(null)
  }
  throw new DOMException('View display-mode reading was cancelled', 'AbortError')
}

/** Asks for ranges of the file's bytes, so that the same walk serves a buffer and a file handle. */
type Reading<Result> = Generator<{ start: number; length: number }, Result, DataView>

const invalidTable = (archiveVersion: number | null): ViewDisplayModeTable => ({
  valid: false,
  archiveVersion,
  views: [],
  namedViews: [],
})

function* readTable(fileLength: number): Reading<ViewDisplayModeTable> {
  if (!(fileLength >= SMALLEST_FILE)) return invalidTable(null)
  const header = yield { start: 0, length: SMALLEST_FILE }
  const archiveVersion = readArchiveVersion(bytesOf(header))
  if (archiveVersion === null) return invalidTable(null)
  const valueSize = chunkValueSize(archiveVersion)

  const tables = yield* readChunks(ARCHIVE_HEADER_LENGTH, fileLength, valueSize)
  const settings = tables?.find(({ typecode, short }) => typecode === SETTINGS_TABLE && !short)
  const lists = settings && (yield* readChunks(settings.dataStart, settings.end, valueSize))
  if (!lists) return invalidTable(archiveVersion)
  return {
    valid: true,
    archiveVersion,
    views: yield* readViewList(
      lists.find(({ typecode }) => typecode === VIEW_LIST),
      valueSize,
    ),
    namedViews: yield* readViewList(
      lists.find(({ typecode }) => typecode === NAMED_VIEW_LIST),
      valueSize,
    ),
  }
}

/** The row of chunks in a range, up to the end mark; null when one is damaged. */
function* readChunks(start: number, end: number, valueSize: ChunkValueSize): Reading<ArchiveChunk[] | null> {
  const length = 4 + valueSize
  const chunks: ArchiveChunk[] = []
  for (let position = start; position < end && chunks.length < MAXIMUM_CHUNKS; ) {
    if (position + length > end) return null
    const chunk = readChunk(yield { start: position, length }, position, end, valueSize, position)
    if (!chunk) return null
    chunks.push(chunk)
    if (chunk.typecode === END_OF_TABLE) break
    position = chunk.end
  }
  return chunks
}

/** Empty unless every view can be read, so that no entry stands in another one's place. */
function* readViewList(
  list: ArchiveChunk | undefined,
  valueSize: ChunkValueSize,
): Reading<ViewDisplayModeEntry[]> {
  if (!list || list.short || list.value < 8) return []
  const count = (yield { start: list.dataStart, length: 4 }).getInt32(0, true)
  if (count < 0 || count > MAXIMUM_VIEWS) return []
  const chunks = yield* readChunks(list.dataStart + 4, list.end - CRC_LENGTH, valueSize)
  const views = (chunks ?? []).filter(({ typecode, short }) => typecode === VIEW_RECORD && !short)
  const entries: ViewDisplayModeEntry[] = []
  for (const view of views.slice(0, count)) {
    const entry = yield* readView(view, valueSize)
    if (entry) entries.push(entry)
  }
  return entries.length === count ? entries : []
}

function* readView(view: ArchiveChunk, valueSize: ChunkValueSize): Reading<ViewDisplayModeEntry | null> {
  const chunks = yield* readChunks(view.dataStart, view.end - CRC_LENGTH, valueSize)
  if (!chunks) return null
  let displayModeId: string | null = null
  let legacyDisplayMode: number | null = null
  let maximized = false
  for (const { typecode, short, value, dataStart } of chunks) {
    if (typecode === VIEW_LEGACY_DISPLAY_MODE) {
      legacyDisplayMode = value
    } else if (typecode === VIEW_POSITION && !short && value >= 5) {
      const data = yield { start: dataStart, length: 5 }
      if (majorVersion(data) === 1) maximized = data.getInt32(1, true) !== 0
    } else if (typecode === VIEW_ATTRIBUTES && !short && value >= DISPLAY_MODE_END) {
      const data = yield { start: dataStart, length: DISPLAY_MODE_END }
      const hasId =
        majorVersion(data) === 1 && minorVersion(data) >= 2 && value >= DISPLAY_MODE_END + CRC_LENGTH
      displayModeId = hasId ? guidFromBytes(bytesOf(data), DISPLAY_MODE_OFFSET) : null
    }
  }
  const mode = classifyViewDisplayMode(displayModeId, legacyDisplayMode)
  return { displayModeId, legacyDisplayMode, maximized, ...mode }
}

/** The first byte of a record holds its version in two halves. */
const majorVersion = (data: DataView) => data.getUint8(0) >> 4
const minorVersion = (data: DataView) => data.getUint8(0) & 15

const bytesOf = ({ buffer, byteOffset, byteLength }: DataView) =>
  new Uint8Array(buffer, byteOffset, byteLength)
