import type { App } from './app.ts'
import { sanitizeModelFileName } from './core/load_journal.ts'

/** Another model takes the place of the open one. Null when nothing would be lost; else the user's answer. */
export function createReplaceQuestion({ shell }: App) {
  return function askBeforeReplacing(fileName: string): Promise<boolean> | null {
    const lost = shell.unsavedWork()
    if (!lost) return null
    return shell.askUser({
      title: '打开另一个模型',
      hint: '当前模型中有未保存的内容',
      text:
        `打开“${sanitizeModelFileName(fileName)}”后，当前模型的${lost}将丢失，不能恢复。确定打开吗？\n\n` +
        '想保留标记和备注，请先点“取消”，再点“保存现场问题”。原始3DM文件不会改变。',
      confirmLabel: '打开新模型',
      cancelName: '取消打开',
      comesUnasked: true,
    })
  }
}
