import type { App } from '../app.ts'
import { componentInQuestion } from '../selected_component.ts'
import type { FooterTexts } from './picture_frame.ts'

/** What stands below the picture of field work. */
export function createFooterTexts(app: App) {
  const { ui, session } = app

  function footerTexts(): FooterTexts {
    const component = componentInQuestion(app)
    return {
      file: session.loading.openFileInfo?.name ?? '',
      component: component?.name || '未指定构件',
      layer: component?.layer || '未指定',
      note: ui.issueNote.value.trim() || savedNote(component?.id ?? '') || '见箭头 / 文字标记',
      time: new Date().toLocaleString('zh-CN'),
    }
  }

  /** Saving an issue empties the field, and a picture of its marks, or else its component, is about that issue still. */
  function savedNote(componentId: string): string {
    const { shownIssue: issue, markupRecords } = session.field
    if (!issue) return ''
    const { objectId, markups, note } = issue
    // What was measured for one component stays on the screen with the next.
    if (objectId && componentId && objectId !== componentId) return ''
    const isShown =
      markups.length > 0
        ? markups.every(({ id }) => markupRecords.some((markup) => markup.id === id))
        : objectId !== '' && objectId === componentId
    return isShown ? note : ''
  }

  return { footerTexts }
}
