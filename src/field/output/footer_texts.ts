import { isMeasurement } from '../../base/markup/markup_record.ts'
import type { App } from '../app.ts'
import { componentInQuestion } from '../selected_component.ts'
import type { FooterTexts } from './picture_frame.ts'

/** What stands below the picture of field work. */
export function createFooterTexts(app: App) {
  const { ui, session } = app
  const { markupsIn } = app.markList.places

  function footerTexts(): FooterTexts {
    const component = componentInQuestion(app)
    return {
      file: session.opened.openFileInfo?.name ?? '',
      component: component?.name || '未指定构件',
      layer: component?.layer || '未指定',
      note: ui.issueNote.value.trim() || savedNote(component?.id ?? '') || markedNote(),
      time: new Date().toLocaleString('zh-CN'),
    }
  }

  /** The numbers of measurements speak for themselves. */
  const markedNote = () => (markupsIn().every(isMeasurement) ? '' : '见箭头 / 文字标记')

  /** Saving an issue empties the field, and a picture of its marks, or else its component, is about that issue still. */
  function savedNote(componentId: string): string {
    const { shownIssue: issue } = session.field
    if (!issue) return ''
    const { objectId, markups, note } = issue
    // What was measured for one component stays on the screen with the next.
    if (objectId && componentId && objectId !== componentId) return ''
    const shown = markupsIn()
    const areShown = markups.length > 0 && markups.every(({ id }) => shown.some((markup) => markup.id === id))
    // From another side its component is seen without them.
    const isNothingNew = markups.length === 0 || shown.every(isMeasurement)
    return areShown || (isNothingNew && objectId !== '' && objectId === componentId) ? note : ''
  }

  return { footerTexts }
}
