/** A failure of an open that later steps tell apart by its code. The message is what the user reads. */
class LoadError extends Error {
  readonly code: string

  constructor(name: string, code: string, message: string) {
    super(message)
    this.name = name
    this.code = code
  }
}

const cancelledName = 'ModelLoadCancelledError'
const cancelledCode = 'model_load_cancelled'

export function makeLoadCancelledError(message = '用户已取消模型加载'): LoadError {
  return new LoadError(cancelledName, cancelledCode, message)
}

export function isLoadCancelledError(error: unknown): boolean {
  return hasCode(error, cancelledCode) || (error as Error | null)?.name === cancelledName
}

/** Two lengths that were given for one file differ, or one of them is no length. */
export function makeSourceLengthError(message: string): LoadError {
  return new LoadError('ModelSourceLengthError', 'model_source_length_mismatch', message)
}

const allocationName = 'ModelSourceAllocationError'
const allocationCode = 'model_source_buffer_allocation_failed'

/** The phone had no room for the file as one piece. Reading it in slices may still work. */
export function makeSourceAllocationError(message: string): LoadError {
  return new LoadError(allocationName, allocationCode, message)
}

export function isSourceAllocationError(error: unknown): boolean {
  return hasCode(error, allocationCode) && (error as Error).name === allocationName
}

/** The user kept the open model instead of making room for a larger one. */
export function makeReleaseDeclinedError(): LoadError {
  return new LoadError(
    'ModelReleaseDeclinedError',
    'model_release_declined',
    '已保留当前模型，未开始读取超大模型',
  )
}

export function isReleaseDeclinedError(error: unknown): boolean {
  return hasCode(error, 'model_release_declined')
}

/** The device cannot parse a file of this size safely. */
export class ParserPolicyError extends LoadError {
  readonly reason: string

  constructor(reason: string, message: string) {
    super('ModelParserPolicyError', 'model_parser_policy_blocked', message)
    this.reason = reason
  }
}

function hasCode(error: unknown, code: string): boolean {
  return (error as { code?: unknown } | null | undefined)?.code === code
}
