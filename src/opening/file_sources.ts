import { isLoadCancelledError, makeLoadCancelledError } from './core/load_errors.ts'
import { untilCancelled } from './core/load_task.ts'
import {
  checkDeclaredLength,
  describeHostFileFailure,
  readDeclaredContentLength,
  readPickedFileBuffer,
  readResponseAsBlob,
  readResponseIntoBuffer,
} from './core/source_readers.ts'
import { callNativeJson } from './host_files.ts'
import type { LoadingScreen } from './loading_screen.ts'
import type { ParserAdmission } from './parser_admission.ts'
import type { IncomingModelFile, ModelLoadTask, ModelOpenSource } from './records.ts'

/** The two places that models come from: the system's file picker and the host app. */
export function createFileSources(
  loadingScreen: LoadingScreen,
  { applyParserMemoryPolicy }: ParserAdmission,
) {
  function pickedFileSource(file: File): ModelOpenSource {
    const { name, size, type, lastModified } = file
    return {
      file: { name, size, type, lastModified },
      readBuffer: (task) =>
        readPickedFileBuffer(file, {
          onProgress: loadingScreen.showReadProgress,
          registerCancel: task.registerReadCancellation,
          createCancelledError: makeLoadCancelledError,
        }),
      readBlob: () => file,
    }
  }

  /** `discard` is called when the file is not shown after all, and the host has a copy that waits for that. */
  function incomingFileSource(incoming: IncomingModelFile, discard: () => void): ModelOpenSource {
    const { recentId, askedAt } = incoming
    return {
      ...(askedAt !== undefined && { askedAt }),
      file: { name: incoming.name || '接收模型.3dm', size: incoming.size, type: incoming.type },
      loadingTitle: '正在接收模型文件',
      invalidMessage: '收到的文件不是 .3dm 或 .3dmbak 三维模型文件',
      errorPrefix: '模型文件打开失败：',
      readBuffer: (task) => readHostFile(incoming.url, task, readResponseIntoBuffer),
      readBlob: (task) => readHostFile(freshAddress(recentId), task, readResponseAsBlob),
      ...(awaitsCommit(incoming) && {
        commit: () => callNativeJson('commitIncomingRecentFile', recentId),
        discard,
      }),
    }
  }

  /** The first address was good for one read only. */
  function freshAddress(recentId: string | undefined): string {
    const answer = callNativeJson('prepareModelParserRetryRead', recentId)
    if (answer.ok !== true || typeof answer['url'] !== 'string' || !answer['url']) {
      throw new Error(answer.message || '模型读取授权已失效，请重新选择文件')
    }
    return answer['url']
  }

  async function readHostFile<Data>(
    url: string,
    task: ModelLoadTask,
    readBody: (response: Response, options: Parameters<typeof readResponseIntoBuffer>[1]) => Promise<Data>,
  ): Promise<Data> {
    const transfer = new AbortController()
    const removeCancel = task.registerReadCancellation(() => transfer.abort())
    try {
      const response = await untilCancelled(task, fetch(url, { cache: 'no-store', signal: transfer.signal }))
      if (!response.ok) throw new Error(describeHostFileFailure(response))

      const expectedBytes = checkDeclaredLength(task.file.size, readDeclaredContentLength(response))
      // A large file may need room first; that is settled before its bytes arrive.
      await applyParserMemoryPolicy(task, expectedBytes)
      task.throwIfCancelled()
      const data = await untilCancelled(
        task,
        readBody(response, {
          expectedBytes,
          onProgress: (loaded, total) => loadingScreen.showReadProgress(loaded, total, '模型文件读取'),
          registerCancel: task.registerReadCancellation,
          createCancelledError: makeLoadCancelledError,
        }),
      )
      task.throwIfCancelled()
      return data
    } catch (error) {
      transfer.abort()
      const stopped = task.cancelled || (error as Error | null)?.name === 'AbortError'
      throw stopped && !isLoadCancelledError(error) ? makeLoadCancelledError() : error
    } finally {
      removeCancel()
    }
  }

  return { pickedFileSource, incomingFileSource }
}

export type FileSources = ReturnType<typeof createFileSources>

/** Whether the host has made a private copy of the file and waits to hear if it shall keep it. */
export function awaitsCommit({ recentId, commitRequired }: IncomingModelFile): boolean {
  return commitRequired === true && Boolean(recentId)
}
