import { callHost, hostMessage } from '../../base/host/host_call.ts'
import { fieldsOf } from '../../base/storage/stored_values.ts'

/** The app may have lost the picture, or wait for something itself; the page must not wait for it for ever. */
const longestSaveMs = 20_000

export const stillBusy = '上一张图片还在处理，请稍候'
const notShared = '系统分享未能打开'

/** The ways in which a picture leaves the page: through the app around it, else by the web view's own means. */

/** Saves to the phone's album, or downloads where there is no app; says which. Rejects when the app could not save. */
export async function savePicture(
  dataUrl: string,
  title: string,
  fileName: string,
): Promise<'album' | 'download'> {
  const call = callHost('savePng', [dataUrl, title])
  if (call.outcome === 'missing') {
    downloadDataUrl(dataUrl, fileName)
    return 'download'
  }
  if (call.outcome === 'failed') throw refusal(call.error)
  const answer = parsedAnswer(await answerInTime(call.answer))
  if (answer === false || fieldsOf(answer)['ok'] === false) throw refusal(answer)
  return 'album'
}

/** An answer that comes later is not heard. */
async function answerInTime(answer: unknown): Promise<unknown> {
  let timer = 0
  const silence = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject({ message: '系统相册没有回应' }), longestSaveMs)
  })
  try {
    return await Promise.race([answer, silence])
  } catch (error) {
    throw refusal(error)
  } finally {
    window.clearTimeout(timer)
  }
}

function refusal(said: unknown, otherwise = '系统相册保存失败'): Error {
  return new Error(hostMessage((said as Partial<Error> | null)?.message) || otherwise)
}

/** The app answers with a value or with its JSON text. */
function parsedAnswer(answer: unknown): unknown {
  if (typeof answer !== 'string') return answer
  try {
    return JSON.parse(answer)
  } catch {
    return answer
  }
}

/** Opens the app's share sheet; false where there is no app. */
export function shareThroughHost(dataUrl: string, title: string): boolean {
  const call = callHost('sharePng', [dataUrl, title])
  if (call.outcome === 'failed') throw refusal(call.error, notShared)
  return call.outcome === 'answered'
}

/** Waits for the web view's share sheet, which the user may close again; false where it can't share files. */
export async function shareFile(file: File, title: string): Promise<boolean> {
  if (!('share' in navigator)) return false
  const files = [file]
  if ('canShare' in navigator && !navigator.canShare({ files })) return false
  try {
    await navigator.share({ files, title, text: title })
  } catch (error) {
    if ((error as Error).name !== 'AbortError') throw refusal(error, notShared)
  }
  return true
}

export function downloadDataUrl(dataUrl: string, fileName: string) {
  const link = document.createElement('a')
  link.href = dataUrl
  link.download = fileName
  document.body.append(link)
  link.click()
  link.remove()
}
