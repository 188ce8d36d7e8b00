import type { App } from './app.ts'

/**
 * The one place that decides what counts as work. Whoever asks or warns before the open model goes, or the page with it, asks here.
 * How the model is looked at is no work: the view, the section plane, what is hidden, locked or on a layer that is off.
 */
export function createUnsavedWork({ session, loading, navigation, field, edit }: App) {
  const kinds = [
    ['模型修改', () => edit.hasEdits() || loading.hasEditedLayers() || field.hasReplacedTexts()],
    ['标记和测量', () => field.hasUnsavedMarks()],
    ['问题备注', () => field.hasUnsavedNote()],
    ['未能保存的现场问题', () => session.field.hasRefusedIssues],
    ['命名视图', () => navigation.hasUnsavedViews()],
  ] as const

  /** What would be lost with the open model, named in Chinese; empty for nothing. */
  function unsavedWork(): string {
    if (!session.loading.currentModel) return ''
    return kinds.flatMap(([name, isThere]) => (isThere() ? name : [])).join('、')
  }

  return { unsavedWork }
}
