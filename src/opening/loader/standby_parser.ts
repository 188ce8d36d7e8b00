import type { DisplayQuality } from '../../base/view/settings_record.ts'
import type { ParserChannel } from '../records.ts'
import { createParserLoader } from './loaders.ts'
import type { ModelLoader } from './model_loader.ts'

/**
 * Looking for a file in the system's picker takes a moment. The reading core starts meanwhile, for the parser that most
 * files need.
 */
export function createStandbyParser() {
  const channel: ParserChannel = 'wasm32'
  let standby: ModelLoader | null = null

  function dismiss() {
    standby?.dispose()
    standby = null
  }

  return {
    prepare() {
      standby ??= createParserLoader(channel)
    },
    dismiss,
    /** The parser of one open: the one that stands by, when it fits. */
    take(wanted: ParserChannel, quality: DisplayQuality, bytes?: number): ModelLoader {
      const ready = wanted === channel && !standby?.coreFailed ? standby : null
      if (!ready) dismiss()
      standby = null
      return ready?.setDisplayQuality(quality) ?? createParserLoader(wanted, quality, bytes)
    },
  }
}

export type StandbyParser = ReturnType<typeof createStandbyParser>
