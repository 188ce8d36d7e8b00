import type { Object3D } from 'three'
import { isFixedOnScreen, type MarkedComponent, type MarkupRecord } from '../../base/markup/markup_record.ts'
import { idInModel } from '../../base/model/id_in_model.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'
import { isSameView, reshapeView } from '../../mark_list/core/issue_view.ts'
import { moveWithView } from '../../mark_list/core/markup_shape.ts'
import type { MarkedViews } from '../../markup_tools/marked_views.ts'
import type { Work } from '../../shell/unsaved_work.ts'
import type { App, Module } from '../app.ts'
import type { SiteIssue } from '../records.ts'
import { componentInQuestion, ownNameOf, selectedComponent, selectedNow } from '../selected_component.ts'
import { createIssueRecord } from './issue_record.ts'

/**
 * What is drawn on the screen, or noted, is about one component. Below the picture of the next one it would blame the wrong one. So
 * it leaves the screen when another is selected, and until an issue holds it, stands in the list as an unsaved one: marks, note and
 * the view in which they were drawn. From there it comes back by itself with its component, but only into the same view.
 */
export function createUnsavedIssues(app: App, markedViews: MarkedViews) {
  const { ui, session, shell, markupTools, field, markList } = app
  const { viewNow, viewOnScreen, noteMarkedViews, belongsTo, copyWithView } = markedViews
  const state = session.field
  const { issueOf } = createIssueRecord(app)
  /** The last one that was selected. */
  let followedId = ''
  // In the last frame.
  let { markupRecords: followedRecords } = session.markList
  let seenMarks: readonly MarkupRecord[] = []
  let seenInQuadView = false

  function claimMarks() {
    claimNote()
    noteMarkedViews()
  }

  /** What is begun now is about this one; null: about the next one that is selected. */
  function claimant(): MarkedComponent | null {
    const component = componentInQuestion(app)
    if (component?.id) return component
    return state.lockedFound ? noComponent : null
  }

  function claimNote() {
    const component = claimant()
    if (component) markList.assignMarkups(markedViews.marksOnScreen().filter(isOpen), component)
    if (ui.issueNote.value.trim() === '') state.noteComponent = null
    else if (component) state.noteComponent = component
  }

  function claimRestoredMarks() {
    // They were drawn in other views than the one that came back with them.
    takeOffScreen(session.markList.markupRecords.filter(({ drawnIn }) => drawnIn))
    const marked = session.markList.markupRecords.find(({ component }) => component)?.component
    if (marked) putAside(({ id }) => id === marked.id)
    claimMarks()
  }

  function followSelection() {
    const selected = selectedComponent(app)
    const id = selected?.id
    if (!id) return
    const isSelected = selectedNow(app)
    passOnWhatIsAboutSeveral(selected, isSelected)
    // What was locked is free by now: what was noted there can say what it is about.
    if (state.lockedFound?.some((id) => isSelected({ id }))) nameWhatIsAboutNone(selected)
    state.lockedFound = null
    putAsideOthers(isSelected)
    const isNext = id !== followedId
    followedId = id
    if (state.isIssueComingBack) return
    const isKept = state.unsavedIssues.some(({ objectId }) => objectId === id)
    if (bringBackAbout(id)) shell.showToast('该构件未保存的标记和备注已回到画面')
    else if (isKept && isNext) shell.showToast('该构件有未保存的标记，可在“现场”中查看')
  }

  function followLocked(roots: readonly Object3D[]) {
    const ids = roots.map(idInModel)
    const isFoundAgain = state.lockedFound?.some((id) => ids.includes(id)) ?? false
    putAsideOthers((component) => ids.includes(component.id) || (isFoundAgain && isNone(component)))
    state.lockedFound = ids
    claimNote()
    followedId = ''
  }

  function nameWhatIsAboutNone(component: MarkedComponent) {
    const { markupRecords } = session.markList
    markList.assignMarkups(
      markupRecords.filter((markup) => isNone(markup.component)),
      component,
    )
    if (isNone(state.noteComponent)) state.noteComponent = component
  }

  function putAsideOthers(stays: (component: MarkedComponent) => boolean) {
    if (putAside(stays)) shell.showToast('上一个问题已收起，可在“现场”中查看')
  }

  /** All that is kept for a component and points at it in this view. Answers whether there was any. */
  function bringBackAbout(id: string): boolean {
    const back = state.unsavedIssues.filter((issue) => issue.objectId === id && pointsRight(issue))
    for (const issue of back) bringBack(issue)
    return back.length > 0
  }

  /** When one of several components is selected no longer, what was noted for all of them is about the rest. */
  function passOnWhatIsAboutSeveral(
    selected: MarkedComponent,
    isSelected: (component: MarkedComponent) => boolean,
  ) {
    const { previousSelection } = session.selection
    const { selectionItems } = session.opened
    const isLeftBehind = (component?: MarkedComponent | null) =>
      !!component && ownNameOf(component.name) !== component.name && !isSelected(component)
    const markups = session.markList.markupRecords.filter(({ component }) => isLeftBehind(component))
    const isNoteLeft = isLeftBehind(state.noteComponent)
    if (markups.length === 0 && !isNoteLeft) return
    const former = new Set(previousSelection?.items.map(({ key }) => key))
    if (!selectionItems.every(({ key }) => former.has(key))) return
    markList.assignMarkups(markups, selected)
    if (isNoteLeft) state.noteComponent = selected
  }

  function followView() {
    const [former, { quadViewActive }] = [seenMarks, session.views]
    seenMarks = markedViews.marksOnScreen()
    const isSameLayout = quadViewActive === seenInQuadView
    seenInQuadView = quadViewActive
    const isSame =
      session.markList.markupRecords === followedRecords &&
      former.length === seenMarks.length &&
      former.every((markup) => seenMarks.includes(markup))
    followedRecords = session.markList.markupRecords
    if (isSameLayout && isSame) return
    markupTools.scheduleMarkupRedraw()
    field.renderSiteIssueList()
    const isLeft = (markup: MarkupRecord) =>
      session.markList.markupRecords.includes(markup) && !seenMarks.includes(markup)
    // That panel gives the view back when it closes.
    const isForPanel = ui.layersPanel.classList.contains('open')
    if (isSameLayout && !isForPanel && former.some(isLeft))
      shell.showToast('标记随原视角收起，可在“现场”中查看')
  }

  /** Marks that stay behind in their view wait in the list, as long as nobody comes back to it. */
  function unseenIssues(): { issue: SiteIssue; takeOut: () => SiteIssue }[] {
    return groupsOfOneView(markedViews.marksOutOfSight()).map((markups) => ({
      issue: issueAbout(markups, ''),
      takeOut() {
        markList.removeMarkups(markups)
        return keep(markups, '')
      },
    }))
  }

  /** All that is about a component leaves the screen, except what `stays`. Answers whether marks or an unsaved note did. */
  function putAside(stays: (component: MarkedComponent) => boolean = () => false): boolean {
    const leaves = (component?: MarkedComponent | null) => !!component && !stays(component)
    const markups = session.markList.markupRecords.filter(({ component }) => leaves(component))
    const leavesNote = leaves(state.noteComponent)
    const isMissed = markups.length > 0 || (leavesNote && field.hasUnsavedNote())
    takeOffScreen(markups, leavesNote)
    return isMissed
  }

  /** What stands in the list for its view stays there when an issue takes the place of all marks. */
  function putAsideUnseen() {
    takeOffScreen(markedViews.marksOutOfSight())
  }

  function putAsideSingleView() {
    const isDrawnOverIt = (markup: MarkupRecord) => isFixedOnScreen(markup) && !markup.screenQuadView
    takeOffScreen(session.markList.markupRecords.filter(isDrawnOverIt))
  }

  /** What no issue holds goes into the list, with the view in which the marks point right. */
  function takeOffScreen(markups: readonly MarkupRecord[], leavesNote = false) {
    if (markups.length === 0 && !leavesNote) return
    // Those of a snapshot may stand in the list from before it was restored. Without a view they would point anywhere.
    const listed = new Set(state.unsavedIssues.flatMap((issue) => issue.markups.map(({ id }) => id)))
    const isSaved = (markup: MarkupRecord) =>
      markList.isMarkupStored(markup, 'issue') ||
      ((listed.has(markup.id) || !markup.drawnIn) && markList.isMarkupStored(markup))
    const groups = groupsOfOneView(markups)
    const kept = groups.filter((group) => !group.every(isSaved))
    if (kept.length === 0 && leavesNote && field.hasUnsavedNote()) kept.push(groups.at(-1) ?? [])
    const note = leavesNote ? ui.issueNote.value.trim() : ''
    for (const group of kept) keep(group, group === kept.at(-1) ? note : '')
    if (leavesNote) clearNote()
    markList.removeMarkups(markups)
    markupTools.redrawMarkupLayer()
    field.renderSiteIssueList()
  }

  /**
   * Deleted marks come back to where they would be now, had they stayed. Answers those that belong to another view, or are about
   * another component than the selected ones: they wait in the list.
   */
  function returnMarkups(markups: readonly MarkupRecord[]): SiteIssue[] {
    const isSelecting = !!selectedComponent(app)?.id
    const isSelected = selectedNow(app)
    const isAway = (markup: MarkupRecord) =>
      (isSelecting && !!markup.component && !isSelected(markup.component)) ||
      (markup.drawnIn !== undefined &&
        !pointsRight({ objectId: '', markups: [markup], camera: markup.drawnIn }))
    const back = markups.filter((markup) => !isAway(markup))
    markList.addMarkups(back)
    markList.keepStored(() => {
      for (const markup of back) {
        if (!markup.drawnIn) continue
        const { aspect } = viewNow((markup.screenQuadView ?? '') as ViewKey | '')
        Object.assign(markup, moveWithView(markup, markup.drawnIn.aspect, aspect))
        markup.drawnIn = reshapeView(markup.drawnIn, aspect)
      }
    })
    return groupsOfOneView(markups.filter(isAway)).map((group) => keep(group, ''))
  }

  function issueAbout(markups: readonly MarkupRecord[], note: string): SiteIssue {
    const component = markups[0]?.component ?? (note ? state.noteComponent : null)
    return issueOf({ component, markups, note }, markups[0]?.drawnIn ?? viewOnScreen())
  }

  function keep(markups: readonly MarkupRecord[], note: string): SiteIssue {
    const issue = issueAbout(markups, note)
    state.unsavedIssues = [...state.unsavedIssues, issue]
    return issue
  }

  /** All that would go with the page, each mark in the view in which it points right. Nothing on the screen changes. */
  function unsavedAsIssues(): SiteIssue[] {
    const loose = session.markList.markupRecords.filter((markup) => !markList.isMarkupStored(markup))
    const groups = groupsOfOneView(loose.filter(isFixedOnScreen))
    const inModel = loose.filter((markup) => !isFixedOnScreen(markup))
    const note = [field.hasUnsavedNote() && ui.issueNote.value.trim(), markList.textBeingWritten()]
      .filter(Boolean)
      .join('\n')
    if (groups.length === 0 && (inModel.length > 0 || note !== '')) groups.push([])
    const shown = groups.map((markups) => {
      const isLast = markups === groups.at(-1)
      const component = markups[0]?.component ?? componentInQuestion(app)
      const content = {
        component,
        markups: isLast ? [...markups, ...inModel] : markups,
        note: isLast ? note : '',
      }
      return issueOf(content, markups[0]?.drawnIn ?? viewOnScreen())
    })
    return [...state.unsavedIssues, ...shown].map((issue) => ({
      ...issue,
      markups: copyWithView(issue.markups, issue.camera),
    }))
  }

  function groupsOfOneView(markups: readonly MarkupRecord[]): MarkupRecord[][] {
    const groups: MarkupRecord[][] = []
    for (const markup of markups) {
      const { drawnIn } = markup
      const group = groups.find(([first]) => (drawnIn ? belongsTo(first!, drawnIn) : !first!.drawnIn))
      if (group) group.push(markup)
      else groups.push([markup])
    }
    return groups
  }

  function clearNote() {
    ui.issueNote.value = ''
    state.noteComponent = null
  }

  /** In another view an arrow would point at a neighbour, and what was drawn over one of the four is seen in no other. */
  function pointsRight({
    objectId,
    markups,
    camera,
  }: Pick<SiteIssue, 'objectId' | 'markups' | 'camera'>): boolean {
    const [first] = markups
    // A note is right in every view of its component; one about none has nothing but its view.
    if (!first && objectId !== '') return true
    const view = (first?.screenQuadView ?? '') as ViewKey | ''
    if (Boolean(view) !== session.views.quadViewActive) return false
    const now = viewNow(view)
    return isSameView(reshapeView(camera, now.aspect), now)
  }

  /** `isViewRestored`: the camera was put there for it, and fits in what it showed; else nobody moved it. */
  function bringBack(issue: SiteIssue, { component = componentOf(issue), isViewRestored = false } = {}) {
    forget(issue)
    const { markups, camera, note } = issue
    // A snapshot may have brought them back before.
    const ids = new Set(markups.map(({ id }) => id))
    markList.removeMarkups(session.markList.markupRecords.filter(({ id }) => ids.has(id)))
    markList.addMarkups(markups)
    markList.keepStored(() => {
      if (isViewRestored) markList.fitMarkups(markups, camera.aspect)
      else {
        const { aspect } = viewNow((markups[0]?.screenQuadView ?? '') as ViewKey | '')
        for (const markup of markups) Object.assign(markup, moveWithView(markup, camera.aspect, aspect))
      }
    })
    // It is the same view, but for the shape of the screen.
    for (const markup of markups) delete markup.drawnIn
    ui.issueNote.value = [ui.issueNote.value.trim(), note].filter(Boolean).join('\n')
    assign(markups, component)
    markupTools.redrawMarkupLayer()
  }

  /** These and the note are about a component, whatever is selected. One without an id stands for none. */
  function assign(markups: readonly MarkupRecord[], component: MarkedComponent) {
    markList.assignMarkups(markups.filter(isFixedOnScreen), component)
    state.noteComponent = ui.issueNote.value.trim() === '' ? null : component
    state.lockedFound = isNone(component) ? [] : null
    noteMarkedViews()
  }

  /** An issue about no component is about none for good: its marks don't wait for the next one. */
  function closeMarks(markups: readonly MarkupRecord[]) {
    const open = markups.filter((markup) => isFixedOnScreen(markup) && isOpen(markup))
    markList.assignMarkups(open, noComponent)
  }

  /** What would be lost when another issue took the place of what stands on the screen: the rest is put aside. */
  function looseWork(): Work[] {
    const unseen = markedViews.marksOutOfSight()
    const isLoose = (markup: MarkupRecord) =>
      !markup.component && !markList.isMarkupStored(markup) && !unseen.includes(markup)
    const marks: Work[] = session.markList.markupRecords.some(isLoose) ? ['标记和测量'] : []
    return state.noteComponent ? marks : [...marks, '问题备注']
  }

  function forget(issue: SiteIssue) {
    state.unsavedIssues = state.unsavedIssues.filter((other) => other !== issue)
    field.renderSiteIssueList()
  }

  return {
    claimMarks,
    claimNote,
    claimRestoredMarks,
    followSelection,
    followLocked,
    followView,
    unseenIssues,
    putAside,
    putAsideUnseen,
    putAsideSingleView,
    takeOffScreen,
    returnMarkups,
    bringBack,
    bringBackAbout,
    assign,
    clearNote,
    closeMarks,
    forget,
    looseWork,
    unsavedAsIssues,
  } satisfies Module
}

const noComponent: MarkedComponent = { name: '', id: '', layer: '' }

const isNone = (component?: MarkedComponent | null) => component?.id === ''

const isOpen = ({ component }: MarkupRecord) => !component

const componentOf = ({ objectName: name, objectId: id, layer }: SiteIssue): MarkedComponent => ({
  name,
  id,
  layer,
})

export type UnsavedIssues = ReturnType<typeof createUnsavedIssues>
