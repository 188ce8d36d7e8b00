import type { App } from './app.ts'
import { sanitizeModelFileName } from './core/load_journal.ts'

/**
 * Another model takes the place of the open one. Null when nothing would be lost and the user expects it; else the user's answer.
 * `isOvertaken`: the file comes late, and what is open was asked for after it. The same file may just have been shared once more,
 * and nothing tells the two apart.
 */
export function createReplaceQuestion({ shell, session }: App) {
  return function askBeforeReplacing(fileName: string, isOvertaken: boolean): Promise<boolean> | null {
    const lost = shell.unsavedWork()
    if (!lost && !isOvertaken) return null
    const name = sanitizeModelFileName(fileName)
    const openName = session.opened.openFileInfo?.name ?? ''
    return shell.askUser({
      title: '打开另一个模型',
      hint: lost ? '当前模型中有未保存的内容' : '之前点选的最近文件现在才送达',
      text: lost
        ? `打开“${name}”后，当前模型的${lost}将丢失，不能恢复。确定打开吗？\n\n` +
          '想保留标记和备注，请先点“取消”，再点“保存现场问题”。原始3DM文件不会改变。'
        : `打开“${name}”，替换当前的“${openName}”吗？`,
      confirmLabel: '打开新模型',
      cancelName: '取消打开',
      comesUnasked: true,
    })
  }
}
