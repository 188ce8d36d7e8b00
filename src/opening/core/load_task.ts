import { buildModelPerformanceProfile } from '../../open_model/core/size_tiers.ts'
import type { ModelLoader } from '../loader/model_loader.ts'
import type { ModelFileDescriptor, ModelLoadTask, ParserChannelDecision, ParseWaitState } from '../records.ts'
import { makeLoadCancelledError } from './load_errors.ts'

interface LoadTaskOptions {
  createLoader: (decision: ParserChannelDecision, task: ModelLoadTask) => ModelLoader
  /** The task was cancelled and is about to stop what it does. */
  onCancel?: () => void
}

/** One open in progress. Cancelling it stops reads at once and the parser only when it works. */
export function createModelLoadTask(
  file: ModelFileDescriptor,
  { createLoader, onCancel }: LoadTaskOptions,
): ModelLoadTask {
  const readCancellers = new Set<(reason: Error) => void>()
  let cancelled = false
  let rejectCancellation: (reason: Error) => void = () => {}
  const cancellationPromise = new Promise<never>((_resolve, reject) => {
    rejectCancellation = reject
  })
  // A task that nobody waits for when it is cancelled must not count as an unhandled failure.
  cancellationPromise.catch(() => {})

  const task: ModelLoadTask = {
    file,
    parserLoader: null,
    parserDecision: null,
    filePolicy: buildModelPerformanceProfile({ fileBytes: file.size }),
    parserStarted: false,
    parserRetryCount: 0,
    loadingStarted: false,
    releasedCurrentModel: false,
    cancellationPromise,

    get cancelled() {
      return cancelled
    },

    registerReadCancellation(cancel) {
      if (cancelled) {
        quietly(() => cancel(makeLoadCancelledError()))
        return () => {}
      }
      readCancellers.add(cancel)
      return () => readCancellers.delete(cancel)
    },

    configureParser(decision) {
      if (task.parserDecision) return task.parserDecision
      task.parserDecision = decision
      task.parserLoader = createLoader(decision, task)
      return decision
    },

    releaseParser() {
      task.parserLoader?.dispose()
      task.parserLoader = null
    },

    throwIfCancelled() {
      if (cancelled) throw makeLoadCancelledError()
    },

    cancel() {
      if (cancelled) return false
      cancelled = true
      const reason = makeLoadCancelledError()
      onCancel?.()
      for (const cancelRead of readCancellers) quietly(() => cancelRead(reason))
      readCancellers.clear()
      if (task.parserStarted) quietly(() => task.parserLoader?.cancelPendingTasks(reason))
      rejectCancellation(reason)
      return true
    },
  }
  return task
}

/** Waits for the work, but no longer than until the task is cancelled. */
export function untilCancelled<Result>(
  task: Pick<ModelLoadTask, 'cancellationPromise'>,
  work: Promise<Result> | Result,
): Promise<Result> {
  return Promise.race([work, task.cancellationPromise])
}

export function pause(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds))
}

/** Never comes while the page is hidden. */
export const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/**
 * Between two slices of work: what waits has its turn, as a touch or a frame that is due. A timer would wait for some milliseconds, and
 * in the background for a second.
 */
export function letPageWork(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

function quietly(run: () => unknown) {
  try {
    run()
  } catch {
    // Whatever fails to stop must not keep the rest from stopping.
  }
}

// The question whether to wait for a long parse. It is asked once for each start of the clock.

const parseWaitPromptMs = 45_000

export function createParseWaitState(file?: { name?: string; size?: number }): ParseWaitState {
  return {
    fileName: file?.name || '当前3DM模型',
    fileBytes: Math.max(0, file?.size ?? 0),
    parseStartedAt: 0,
    promptShown: false,
    cancelled: false,
  }
}

export function startParseWaitClock(state: ParseWaitState, now: number): ParseWaitState {
  return { ...state, parseStartedAt: now, promptShown: false, cancelled: false }
}

export function isParseWaitPromptDue(state: ParseWaitState, now: number): boolean {
  return (
    state.parseStartedAt > 0 &&
    !state.cancelled &&
    !state.promptShown &&
    now - state.parseStartedAt >= parseWaitPromptMs
  )
}

export function markParseWaitPromptShown(state: ParseWaitState): ParseWaitState {
  return { ...state, promptShown: true }
}

export function cancelParseWait(state: ParseWaitState): ParseWaitState {
  return { ...state, cancelled: true }
}
