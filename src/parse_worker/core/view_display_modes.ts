import type { ViewRecord } from '../../base/model/decoded_document.ts'
import { guidFromBytes, NIL_GUID } from '../../base/model/guid.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'
import { type ArchiveChunk, type ChunkValueSize, chunkValueSize, END_OF_TABLE } from './archive_bytes.ts'
import { type ArchiveIndex, type ByteSource, SETTINGS_TABLE, walkChunks } from './archive_index.ts'

/*
 * The reading core does not tell which display mode a saved view has, nor which view filled the window. Both stand in the settings
 * table of the archive, of which only headers and a few bytes of each view are read.
 */

const VIEW_LIST = 0x20008037
const NAMED_VIEW_LIST = 0x20008036
const VIEW_RECORD = 0x2000803b
const VIEW_LEGACY_DISPLAY_MODE = 0xa000093b
const VIEW_POSITION = 0x20008b3b
const VIEW_ATTRIBUTES = 0x20008c3b

const MOST_VIEWS = 256
/** Ends the data of lists, views and attributes. */
const CRC_LENGTH = 4
const DISPLAY_MODE_OFFSET = 85
const DISPLAY_MODE_END = DISPLAY_MODE_OFFSET + 16

/** By the ids of the modes that every edition of the file's program has: the mode that comes nearest. */
const DISPLAY_MODES: Record<string, DisplayMode> = {
  '1311adcb-d89e-4051-a3f0-f64441fb8ec6': 'wireframe',
  '8bc8debe-c83b-4c47-b13c-9db074510cac': 'shaded',
  'cae60bae-2d51-4299-abf7-a339fca86f3b': 'rendered',
  'ff608b97-81d3-4186-831c-41f7dc140881': 'transparent', // Ghosted
  'b5c19d5d-0aec-4ff7-a10e-e052e660263a': 'transparent', // X-Ray
  'a5545314-9d87-428d-95ae-91052eead0fa': 'rendered', // Rendered Shadows
  '63612c72-778f-4afd-b81b-17426fdfe8a6': 'shaded', // Technical
  'b46ab226-05a0-4568-b454-4b1ab721c675': 'shaded', // Artistic
  'f4616fa5-a831-4620-a97e-9b807d5ec376': 'shaded', // Pen
  'e1b5c8a2-ed43-4872-9a01-814e612d5363': 'shaded', // Monochrome
  'c32b72c3-41bd-4adc-82a8-b7aef4456a37': 'shaded', // Ambient Occlusion
  '69e0c7a5-1c6a-46c8-b98b-8779686cd181': 'rendered', // Raytraced
}

/** Old archives number the modes of a view, from 1 on. */
const LEGACY_DISPLAY_MODES: readonly (DisplayMode | undefined)[] = [
  undefined,
  'wireframe',
  'shaded',
  'rendered',
]

export type ViewState = Pick<ViewRecord, 'displayMode' | 'maximized'>

/** In file order. Empty where a list is damaged, so that no entry stands in another one's place. */
export interface ViewStates {
  readonly views: readonly ViewState[]
  readonly namedViews: readonly ViewState[]
}

export function readViewStates(source: ByteSource, { version, tables }: ArchiveIndex): ViewStates {
  const valueSize = chunkValueSize(version)
  const settings = tables.find(({ typecode }) => typecode === SETTINGS_TABLE)
  const lists = (settings && findChunks(source, settings.dataStart, settings.end, valueSize)) ?? []
  const readList = (type: number) => {
    const list = lists.find(({ typecode }) => typecode === type)
    return list ? readViewList(source, list, valueSize) : []
  }
  return { views: readList(VIEW_LIST), namedViews: readList(NAMED_VIEW_LIST) }
}

/** The chunks of a range; null when one doesn't lead to the next. */
function findChunks(
  source: ByteSource,
  start: number,
  end: number,
  valueSize: ChunkValueSize,
): ArchiveChunk[] | null {
  const chunks: ArchiveChunk[] = []
  const hasEndMark = walkChunks(source, start, end, valueSize, END_OF_TABLE, (chunk) => chunks.push(chunk))
  return hasEndMark || (chunks.at(-1)?.end ?? start) === end ? chunks : null
}

function readViewList(source: ByteSource, list: ArchiveChunk, valueSize: ChunkValueSize): ViewState[] {
  if (list.value < 2 * CRC_LENGTH) return []
  const count = readBytes(source, list.dataStart, 4).getInt32(0, true)
  if (count < 0 || count > MOST_VIEWS) return []
  const chunks = findChunks(source, list.dataStart + 4, list.end - CRC_LENGTH, valueSize) ?? []
  const views = chunks.filter(({ typecode }) => typecode === VIEW_RECORD).slice(0, count)
  const states = views.flatMap((view) => readView(source, view, valueSize) ?? [])
  return states.length === count ? states : []
}

function readView(source: ByteSource, view: ArchiveChunk, valueSize: ChunkValueSize): ViewState | null {
  const chunks = findChunks(source, view.dataStart, view.end - CRC_LENGTH, valueSize)
  if (!chunks) return null
  let id = NIL_GUID
  let legacyMode = 0
  let maximized = false
  for (const { typecode, value, dataStart } of chunks) {
    if (typecode === VIEW_LEGACY_DISPLAY_MODE) {
      legacyMode = value
    } else if (typecode === VIEW_POSITION && value >= 5) {
      const data = readBytes(source, dataStart, 5)
      if (majorVersion(data) === 1) maximized = data.getInt32(1, true) !== 0
    } else if (typecode === VIEW_ATTRIBUTES && value >= DISPLAY_MODE_END) {
      const data = readBytes(source, dataStart, DISPLAY_MODE_END)
      const hasId =
        majorVersion(data) === 1 && minorVersion(data) >= 2 && value >= DISPLAY_MODE_END + CRC_LENGTH
      id = hasId ? guidFromBytes(new Uint8Array(data.buffer), DISPLAY_MODE_OFFSET) : NIL_GUID
    }
  }
  const displayMode = id === NIL_GUID ? LEGACY_DISPLAY_MODES[legacyMode] : DISPLAY_MODES[id]
  return { maximized, ...(displayMode && { displayMode }) }
}

function readBytes(source: ByteSource, position: number, length: number): DataView<ArrayBuffer> {
  const bytes = new Uint8Array(length)
  source.copy(position, bytes)
  return new DataView(bytes.buffer)
}

/** The first byte of a record holds its version in two halves. */
const majorVersion = (data: DataView) => data.getUint8(0) >> 4
const minorVersion = (data: DataView) => data.getUint8(0) & 15
