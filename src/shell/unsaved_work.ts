import type { App } from './app.ts'

/** As the user is told of it. */
export type Work =
  | '尚未完成的绘制'
  | '模型修改'
  | '标记和测量'
  | '问题备注'
  | '未能保存的现场问题'
  | '其他构件的标记和备注'
  | '命名视图'

/** Fewer are tapped again at once. */
const manyPoints = 3

/**
 * The one place that decides what counts as work. Whoever asks or warns before the open model goes, or the page with it, asks here,
 * and whoever puts something stored in the place of what the user made.
 * How the model is looked at is no work: the view, the section plane, what is hidden, locked or on a layer that is off.
 */
export function createUnsavedWork({ session, shell, loading, navigation, field, edit }: App) {
  const isUnsaved: Readonly<Record<Work, () => boolean>> = {
    尚未完成的绘制: () => (session.shell.runningTool?.points?.length ?? 0) >= manyPoints,
    模型修改: () => edit.hasEdits() || loading.hasEditedLayers() || field.hasReplacedTexts(),
    标记和测量: () => field.hasUnsavedMarks(),
    问题备注: () => field.hasUnsavedNote(),
    未能保存的现场问题: () => session.field.refusedIssues.length > 0,
    // A snapshot of the view may hold the marks, too.
    其他构件的标记和备注: () =>
      session.field.unsavedIssues.some(
        ({ note, markups }) => note !== '' || !markups.every((markup) => field.isMarkupStored(markup)),
      ),
    命名视图: () => navigation.hasUnsavedViews(),
  }

  /** Named in Chinese; empty for nothing. */
  function unsavedWork(among = Object.keys(isUnsaved) as readonly Work[]): string {
    if (!session.loading.currentModel) return ''
    return among.filter((work) => isUnsaved[work]()).join('、')
  }

  async function replaceWork(action: string, replaced: readonly Work[], replace: () => void) {
    const lost = unsavedWork(replaced)
    const question = {
      title: action,
      hint: '当前有未保存的内容',
      text: `未保存的${lost}将丢失，不能恢复。\n\n想保留请先点“取消”，保存后再${action}。`,
      confirmLabel: `仍要${action}`,
      cancelName: '取消',
    }
    if (!lost || (await shell.askUser(question))) replace()
  }

  return { unsavedWork, replaceWork }
}
