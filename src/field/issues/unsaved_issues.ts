import { isFixedOnScreen, type MarkedComponent, type MarkupRecord } from '../../base/markup/markup_record.ts'
import type { Work } from '../../shell/unsaved_work.ts'
import type { App } from '../app.ts'
import { moveWithView } from '../core/markup_shape.ts'
import type { SiteIssue } from '../records.ts'
import { componentInQuestion, selectedComponent } from '../selected_component.ts'
import { createIssueRecord } from './issue_record.ts'

/**
 * What is drawn on the screen, or noted, while a component is selected is about that one. Below the picture of the next one it would
 * blame the wrong one. So it leaves the screen when another is selected. What no issue holds is kept whole as an unsaved one, and comes
 * back when its component is selected again, or from the list.
 */
export function createUnsavedIssues(app: App) {
  const { ui, session, shell, navigation, field } = app
  const state = session.field
  const issueOf = createIssueRecord(app)

  function claimMarks() {
    claim(state.markupRecords)
  }

  function claim(markups: readonly MarkupRecord[]) {
    const inQuestion = componentInQuestion(app)
    const component = inQuestion?.id ? inQuestion : null
    for (const markup of markups) if (component && isFixedOnScreen(markup)) markup.component ??= component
    state.noteComponent = ui.issueNote.value.trim() === '' ? null : (state.noteComponent ?? component)
  }

  function followSelection() {
    const id = selectedComponent(app)?.id
    if (!id) return
    putAside(id)
    for (const issue of state.unsavedIssues.filter(({ objectId }) => objectId === id)) bringBack(issue)
  }

  /** All that is about a component leaves the screen, except about this one. */
  function putAside(keptId: string | null = null) {
    const markups = state.markupRecords.filter(({ component }) => component && component.id !== keptId)
    const { noteComponent } = state
    const leavesNote = noteComponent !== null && noteComponent.id !== keptId
    if (markups.length === 0 && !leavesNote) return
    const isSaved = markups.every((markup) => field.isMarkupStored(markup, 'issue'))
    if (!isSaved || (leavesNote && field.hasUnsavedNote())) {
      const component = markups[0]?.component ?? noteComponent
      const note = leavesNote ? ui.issueNote.value.trim() : ''
      state.unsavedIssues = [...state.unsavedIssues, issueOf({ component, markups, note })]
    }
    if (leavesNote) {
      ui.issueNote.value = ''
      state.noteComponent = null
    }
    field.removeMarkups(markups)
    field.redrawMarkupLayer()
    field.renderSiteIssueList()
    shell.showToast('上一个问题的标记已收起，可在“现场”中查看')
  }

  /**
   * Beside whatever stands on the screen, which may be about another component. `isViewBack`: the camera shows again what it
   * showed when the marks left.
   */
  function bringBack(issue: SiteIssue, { isViewBack = false } = {}) {
    forget(issue)
    const { markups, camera, note } = issue
    const { aspect } = navigation.currentCameraAsNamedView()
    if (isViewBack) field.fitMarkups(markups, camera.aspect)
    const back = isViewBack ? markups : markups.map((markup) => moveWithView(markup, camera.aspect, aspect))
    field.addMarkups(back)
    ui.issueNote.value = [ui.issueNote.value.trim(), note].filter(Boolean).join('\n')
    claim(back)
    field.redrawMarkupLayer()
  }

  /** It was meant for the component that is selected now. */
  function handOver(issue: SiteIssue) {
    forget(issue)
    bringBack({ ...issue, markups: issue.markups.map(({ component, ...markup }) => markup) })
    const name = selectedComponent(app)?.name
    shell.showToast(name ? `标记和备注现在属于“${name}”` : '标记和备注已回到画面')
  }

  /** These and the note are about a component, whatever is selected. One without an id stands for none. */
  function assign(markups: readonly MarkupRecord[], component: MarkedComponent) {
    for (const markup of markups) if (isFixedOnScreen(markup)) markup.component = component
    state.noteComponent = ui.issueNote.value.trim() === '' ? null : component
  }

  /** What would be lost when another issue took the place of what stands on the screen: the rest is put aside. */
  function looseWork(): Work[] {
    const isLoose = (markup: MarkupRecord) => !markup.component && !field.isMarkupStored(markup)
    const marks: Work[] = state.markupRecords.some(isLoose) ? ['标记和测量'] : []
    return state.noteComponent ? marks : [...marks, '问题备注']
  }

  function forget(issue: SiteIssue) {
    state.unsavedIssues = state.unsavedIssues.filter((other) => other !== issue)
    field.renderSiteIssueList()
  }

  return { claimMarks, followSelection, putAside, bringBack, assign, handOver, forget, looseWork }
}

export type UnsavedIssues = ReturnType<typeof createUnsavedIssues>
