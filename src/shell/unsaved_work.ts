import type { App, Module } from './app.ts'

/** As the user is told of it, in this order. */
const order = [
  '尚未完成的绘制',
  '模型修改',
  '标记和测量',
  '问题备注',
  '未能保存的现场问题',
  '其他构件的标记和备注',
  '命名视图',
] as const
export type Work = (typeof order)[number]

export type WorkKinds = Partial<Readonly<Record<Work, () => boolean>>>

/** Fewer are tapped again at once. */
const manyPoints = 3

/**
 * The one place that knows what counts as work. Whoever asks or warns before the open model goes, or the page with it, asks here,
 * and whoever puts something stored in the place of what the user made. Each folder says what it keeps of it.
 * How the model is looked at is no work: the view, the section plane, what is hidden, locked or on a layer that is off.
 */
export function createUnsavedWork({ session, shell }: App) {
  const kept = new Map<Work, (() => boolean)[]>(order.map((work) => [work, []]))

  function countAsWork(kinds: WorkKinds) {
    for (const [work, isUnsaved] of Object.entries(kinds)) kept.get(work as Work)!.push(isUnsaved)
  }
  countAsWork({ 尚未完成的绘制: () => (session.shell.runningTool?.points?.length ?? 0) >= manyPoints })

  /** Named in Chinese; empty for nothing. */
  function unsavedWork(among: readonly Work[] = order): string {
    return among.filter((work) => kept.get(work)!.some((isUnsaved) => isUnsaved())).join('、')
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

  return { countAsWork, unsavedWork, replaceWork } satisfies Module
}
