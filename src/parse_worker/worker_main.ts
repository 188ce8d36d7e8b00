import { watchMemory } from './memory_watch.ts'
import { createMessageLoop } from './message_loop.ts'
import type { LibraryConfig, WorkerScope } from './messages.ts'
import type { ReadingCore } from './reading/core_types.ts'
import { ShortTextDecoder } from './reading/short_texts.ts'

/**
 * The parse worker's program. It is bundled as a classic script and stands behind the reading core's own script, whose
 * factory it finds in the scope that both share.
 */
declare const rhino3dm: (config: LibraryConfig) => Promise<ReadingCore>

const scope = globalThis as unknown as WorkerScope

// The core would have the browser watch over each of its wrappers, which takes as long as making it. In vain: a decode deletes
// them all, and leaves the browser no turn before it is over.
Object.assign(globalThis, { FinalizationRegistry: undefined, TextDecoder: ShortTextDecoder })

const handleMessage = createMessageLoop({
  startCore: async (config) => rhino3dm(config),
  isMemoryRefused: watchMemory(),
  post: (reply, transfer = []) => scope.postMessage(reply, transfer),
  close: () => scope.close(),
})

scope.onmessage = ({ data }) => void handleMessage(data)
