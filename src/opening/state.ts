import { createParseWaitState } from './core/load_task.ts'
import type { LoadingProgress, ModelLoadTask } from './records.ts'

/** This folder's slice of the session state. */
export interface OpeningState {
  /** The load in progress. */
  activeModelLoad: ModelLoadTask | null
  loadingProgress: LoadingProgress
}

export function createOpeningState(): OpeningState {
  return {
    activeModelLoad: null,
    loadingProgress: {
      startedAt: 0,
      stage: 1,
      progress: 0,
      timer: null,
      parseWait: createParseWaitState(),
    },
  }
}
