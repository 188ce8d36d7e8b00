import type { IncomingModelFile } from '../records.ts'

const maximumWaitingFiles = 8

interface IncomingQueueOptions {
  /** Opens one file and ends when it is shown or has failed. */
  open: (file: IncomingModelFile) => Promise<unknown>
  /** True while any open runs, whatever its source. */
  isOpening: () => boolean
  /** The oldest waiting file had to make room for a new one. */
  onDropped: (file: IncomingModelFile) => void
  onFailure: (error: unknown) => void
}

/** Files that the host app hands over wait here and open one after another. */
export function createIncomingQueue({ open, isOpening, onDropped, onFailure }: IncomingQueueOptions) {
  const waiting: IncomingModelFile[] = []
  let current: IncomingModelFile | null = null

  function add(file: IncomingModelFile | null | undefined) {
    if (!file?.url || file.url === current?.url || waiting.some(({ url }) => url === file.url)) return
    waiting.push(file)
    if (waiting.length > maximumWaitingFiles) onDropped(waiting.shift()!)
    void drain()
  }

  async function drain() {
    if (current) return
    while (waiting.length > 0 && !isOpening()) {
      current = waiting.shift()!
      try {
        await open(current)
      } catch (error) {
        onFailure(error)
      }
      current = null
    }
  }

  /** Another file, waiting or being opened, stands for the same copy in the host app: the user shared it twice. */
  function holdsSameCopy(file: IncomingModelFile): boolean {
    return [current, ...waiting].some((other) => other !== file && other?.recentId === file.recentId)
  }

  return { add, drain, holdsSameCopy }
}
