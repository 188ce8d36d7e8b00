import { fieldsOf } from '../../navigation/core/stored_values.ts'
import { callHost } from '../../shell/core/host_call.ts'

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
  if (call.outcome === 'failed') throw call.error
  const answer = parsedAnswer(await call.answer)
  const { ok, message } = fieldsOf(answer)
  if (answer === false || ok === false) throw new Error(String(message || '系统相册保存失败'))
  return 'album'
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
  if (call.outcome === 'failed') throw call.error
  return call.outcome === 'answered'
}

/** Waits for the web view's share sheet; false where it can't share files. */
export async function shareFile(file: File, title: string): Promise<boolean> {
  if (!('share' in navigator)) return false
  const files = [file]
  if ('canShare' in navigator && !navigator.canShare({ files })) return false
  await navigator.share({ files, title, text: title })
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
