import type { ScreenPoint } from '../../base/geometry/points.ts'
import {
  isFixedOnScreen,
  isMeasurement,
  isStroke,
  type MarkupRecord,
} from '../../base/markup/markup_record.ts'
import { projectToView } from '../../base/view/view_projection.ts'
import { isAnchorNearViewport } from '../../markup_tools/core/label_geometry.ts'
import type { App } from '../app.ts'
import { componentInQuestion } from '../selected_component.ts'
import type { FooterTexts } from './picture_frame.ts'

/** What stands below the picture of field work. */
export function createFooterTexts(app: App) {
  const { ui, session, measure, markList } = app
  const { markupsIn, layerView, strokeEnds, textPlace } = markList.places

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
  const markedNote = () => (marksInPicture().every(isMeasurement) ? '' : '见箭头 / 文字标记')

  const marksInPicture = () => markupsIn().filter(isInPicture)

  /** What is bound to the model may stand far beside the picture, or be deleted with its object. */
  function isInPicture(markup: MarkupRecord): boolean {
    if (isFixedOnScreen(markup)) return true
    return !markList.isMarkupOnRemovedObject(markup) && placesOf(markup).some(isInView)
  }

  function placesOf(markup: MarkupRecord): readonly (ScreenPoint | null)[] {
    if (isStroke(markup)) return strokeEnds(markup, layerView()) ?? []
    if (!isMeasurement(markup)) return [textPlace(markup, layerView())]
    const anchor = measure.measurementLabelAnchor(markup)
    return anchor ? [projectToView(anchor, layerView())] : []
  }

  const isInView = (place: ScreenPoint | null) => place !== null && isAnchorNearViewport(place, layerView())

  /** Saving an issue empties the field, and a picture of its marks, or else its component, is about that issue still. */
  function savedNote(componentId: string): string {
    const { shownIssue: issue } = session.field
    if (!issue) return ''
    const { objectId, markups, note } = issue
    // What was measured for one component stays on the screen with the next.
    if (objectId && componentId && objectId !== componentId) return ''
    const shown = marksInPicture()
    const own = markups.filter(isInPicture)
    const areShown = own.length > 0 && own.every(({ id }) => shown.some((markup) => markup.id === id))
    // From another side its component is seen without them.
    const isKnown = (markup: MarkupRecord) => isMeasurement(markup) || own.some(({ id }) => id === markup.id)
    const isNothingNew = markups.length === 0 || shown.every(isKnown)
    return areShown || (isNothingNew && objectId !== '' && objectId === componentId) ? note : ''
  }

  return { footerTexts }
}
