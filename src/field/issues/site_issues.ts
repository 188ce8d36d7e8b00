import { inputTime, repeatedTapMs } from '../../base/interaction/pointer_samples.ts'
import { isMeasurement, type MarkupRecord } from '../../base/markup/markup_record.ts'
import type { FileFacts } from '../../base/storage/file_facts.ts'
import { roomQuestion, storeWithRoom } from '../../base/storage/room_question.ts'
import { formatSnapshotTime } from '../../base/storage/snapshot_texts.ts'
import { pageStorage } from '../../base/storage/storage.ts'
import { textWithin } from '../../base/storage/stored_values.ts'
import {
  countTakenOver,
  declineQuestion,
  noteAnswered,
  openOffers,
} from '../../base/storage/version_offers.ts'
import { button, element } from '../../page/elements/make_element.ts'
import type { Question } from '../../shell/questions.ts'
import type { App, Module } from '../app.ts'
import {
  byTime,
  issueId,
  issuesOfOtherVersions,
  mostSiteIssues,
  readSiteIssues,
  type StoredSiteIssue,
  writeSiteIssues,
} from '../core/site_issue_store.ts'
import type { SiteIssue } from '../records.ts'
import { componentInQuestion } from '../selected_component.ts'
import { createIssueRecord } from './issue_record.ts'
import { createIssueRestore } from './issue_restore.ts'
import { createUnsavedIssues } from './unsaved_issues.ts'

const storageMessageMs = 5000

/** Notes about the open model, each with the component, the markups and the view that it is about. */
export function createSiteIssues(app: App, markedViews = app.markupTools.markedViews) {
  const { ui, session, shell, markList, markupTools } = app
  const state = session.field
  const unsaved = createUnsavedIssues(app, markedViews)
  const { restoreIssue, restoreUnsavedIssue, handOver } = createIssueRestore(app, unsaved)
  const { issueOf } = createIssueRecord(app)

  function loadSiteIssues() {
    // Another model came while the page was hidden: what was unsaved on the former one is given up.
    takeBackKept()
    const file = session.opened.openFileInfo
    state.siteIssues = (file && readSiteIssues(pageStorage(), file)) ?? []
    const others = file ? issuesOfOtherVersions(pageStorage(), file) : []
    state.offeredIssues = openOffers(pageStorage(), others, state.siteIssues.map(issueId))
    renderSiteIssueList()
  }

  /** Before a change: a second window of the app, which shows the same file, may have made others. */
  function takeInStoredIssues() {
    const file = session.opened.openFileInfo
    const issues = file && readSiteIssues(pageStorage(), file)
    if (issues) state.siteIssues = [...issues, ...state.refusedIssues].sort(byTime)
  }

  /**
   * The list on the page keeps a change that storage refuses: better for this viewing than not at all, and the next change that is
   * stored brings it along, if there is room for both. Lists of an earlier version may be longer than new ones get: they lose no more
   * than they gain.
   */
  function changeIssues(issues: readonly StoredSiteIssue[]): boolean {
    const file = session.opened.openFileInfo
    const added = issues.filter((issue) => !state.siteIssues.includes(issue))
    state.siteIssues = issues.slice(-Math.max(mostSiteIssues, state.siteIssues.length))
    const withoutRefused = state.siteIssues.filter((issue) => !state.refusedIssues.includes(issue))
    const stored = [state.siteIssues, withoutRefused].find(
      (some) => file !== null && writeSiteIssues(pageStorage(), file, some),
    )
    state.refusedIssues = [...state.refusedIssues, ...added].filter(
      (issue) => state.siteIssues.includes(issue) && !stored?.includes(issue),
    )
    renderSiteIssueList()
    return stored !== undefined
  }

  /** False when storage refused, which the user was told. */
  function keepIssues(issues: readonly StoredSiteIssue[], done: string): boolean {
    const isStored = changeIssues(issues)
    if (isStored) shell.showToast(done)
    else shell.showToast('本机存储空间不足，现场问题仅保留在本次查看', storageMessageMs)
    return isStored
  }

  /** `leaving`: the oldest ones, for which there is no room. */
  function storeIssues(
    listIssues: () => readonly StoredSiteIssue[],
    store: (issues: readonly StoredSiteIssue[], leaving: readonly StoredSiteIssue[]) => void,
  ) {
    function planNow() {
      takeInStoredIssues()
      const issues = listIssues()
      const most = Math.max(mostSiteIssues, state.siteIssues.length)
      const leaving = issues.slice(0, Math.max(0, issues.length - most))
      return { issues, leaving, leavingIds: leaving.map(issueId) }
    }
    void storeWithRoom(
      planNow,
      ({ leaving }) => shell.askUser(roomQuestion('现场问题', `${mostSiteIssues} 条`, namesOf(leaving))),
      ({ issues, leaving }) => store(issues, leaving),
    )
  }

  let savedAt = Number.NEGATIVE_INFINITY
  let refusedIssue: SiteIssue | null = null

  function saveSiteIssue() {
    const file = session.opened.openFileInfo
    if (!file) {
      shell.showToast('请先打开模型')
      return
    }
    // The first tap has emptied the field.
    if (ui.issueNote.value === '' && inputTime() < savedAt + repeatedTapMs) return
    const issue = sameAsRefused(issueOnScreen())
    const listIssues = () => [...state.siteIssues.filter(({ id }) => id !== issue.id), issue]
    storeIssues(listIssues, (issues) => saveIssue(issue, issues))
  }

  function issueOnScreen(): SiteIssue {
    unsaved.claimMarks()
    const component = componentInQuestion(app)
    const view = markedViews.viewOfIssue(component)
    const markups = session.markList.markupRecords.filter((markup) => markedViews.belongsTo(markup, view))
    const note = ui.issueNote.value.trim()
    return issueOf({ component, markups: markedViews.copyWithView(markups, view), note }, view)
  }

  /** The note that storage refused is still in the field, and may be saved again. Its marks may have left the screen by then. */
  function sameAsRefused(issue: SiteIssue): SiteIssue {
    const refused = state.siteIssues.some(({ id }) => id === refusedIssue?.id) ? refusedIssue : null
    if (refused?.note !== issue.note || refused.objectId !== issue.objectId) return issue
    if (holdsMarksOf(issue, refused)) return { ...issue, id: refused.id }
    return holdsMarksOf(refused, issue) ? { ...refused } : issue
  }

  function saveIssue(issue: SiteIssue, issues: readonly StoredSiteIssue[]) {
    const ids = new Set(issue.markups.map(({ id }) => id))
    const markups = session.markList.markupRecords.filter(({ id }) => ids.has(id))
    const others = session.markList.markupRecords.filter(({ id }) => !ids.has(id))
    const stored = others.filter((markup) => markList.isMarkupStored(markup, 'issue'))
    // Those of an earlier version's snapshot know no view: they are to be seen in the four views, and stay in the snapshot.
    const waiting = others.filter((markup) => markup.drawnIn && !stored.includes(markup))
    const more = waiting.length > 0 ? '；其他视图中的标记未保存，已列在下方' : ''
    const isStored = keepIssues(issues, `现场问题已保存在本机${more}`)
    refusedIssue = isStored ? null : issue
    state.shownIssue = issue
    // The list holds them, also what storage refused.
    markList.noteStoredMarkups([...markups, ...stored], 'issue')
    unsaved.closeMarks(markups)
    if (!isStored) return
    unsaved.clearNote()
    savedAt = inputTime()
    unsaved.takeOffScreen(waiting)
    renderSiteIssueList()
  }

  let keptWhileHidden: { readonly file: FileFacts; readonly ids: ReadonlySet<unknown> } | null = null

  function takeBackKept() {
    if (!keptWhileHidden) return
    const { file, ids } = keptWhileHidden
    const issues = readSiteIssues(pageStorage(), file) ?? []
    const others = issues.filter(({ id }) => !ids.has(id))
    keptWhileHidden = null
    writeSiteIssues(pageStorage(), file, others)
  }

  function keepUnsavedWhileHidden(isHidden: boolean) {
    takeBackKept()
    const file = session.opened.openFileInfo
    if (!isHidden || !file) return
    if (state.refusedIssues.length > 0) {
      // There may be room by now.
      takeInStoredIssues()
      changeIssues(state.siteIssues)
    }
    const unsavedIssues = unsaved.unsavedAsIssues()
    if (unsavedIssues.length === 0) return
    const issues = [...(readSiteIssues(pageStorage(), file) ?? []), ...unsavedIssues]
    if (writeSiteIssues(pageStorage(), file, issues))
      keptWhileHidden = { file, ids: new Set(unsavedIssues.map(({ id }) => id)) }
  }

  /** Undoing shows what it changes, with all else that waits for the same component and view. */
  function returnMarkups(markups: readonly MarkupRecord[]) {
    const waiting = unsaved.returnMarkups(markups).at(-1)
    if (!waiting) return
    restoreUnsavedIssue(waiting)
    unsaved.bringBackAbout(waiting.objectId)
  }

  async function askAndDelete(issue: StoredSiteIssue, remove: () => void) {
    if (await shell.askUser(deleteQuestion(issue))) remove()
  }

  function deleteIssue(issue: StoredSiteIssue) {
    const { shownIssue } = state
    if (shownIssue && shownIssue.id === issue.id) takeDown(shownIssue)
    takeInStoredIssues()
    const text = JSON.stringify(issue)
    if (changeIssues(state.siteIssues.filter((other) => JSON.stringify(other) !== text))) return
    shell.showToast('本机存储不可用，删除未保存', storageMessageMs)
  }

  /** A deleted issue leaves the picture, too. What was measured is true all the same, and saved no longer. */
  function takeDown({ markups }: Pick<SiteIssue, 'markups'>) {
    if (!hasUnsavedNote()) unsaved.clearNote()
    state.shownIssue = null
    const ids = new Set(markups.map(({ id }) => id))
    const stored = session.markList.markupRecords.filter(
      (markup) => !ids.has(markup.id) && markList.isMarkupStored(markup, 'issue'),
    )
    markList.removeMarkups(
      session.markList.markupRecords.filter((markup) => ids.has(markup.id) && !isMeasurement(markup)),
    )
    markList.noteStoredMarkups(stored, 'issue')
    markupTools.redrawMarkupLayer()
  }

  /** The other versions keep their own. */
  function takeOverIssues() {
    const offers = state.offeredIssues
    const listIssues = () => [...offers.map(({ item }) => item), ...state.siteIssues].sort(byTime)
    storeIssues(listIssues, (issues, leaving) => {
      state.offeredIssues = []
      const done = `已带入 ${countTakenOver(offers, leaving)} 条现场问题`
      if (keepIssues(issues, done)) noteAnswered(pageStorage(), offers)
    })
  }

  async function declineIssues() {
    const offers = state.offeredIssues
    if (!(await shell.askUser(declineQuestion(`${offers.length} 条现场问题`)))) return
    noteAnswered(pageStorage(), offers)
    state.offeredIssues = []
    renderSiteIssueList()
  }

  function renderSiteIssueList() {
    ui.issueList.replaceChildren(
      ...(state.offeredIssues.length > 0 ? [offerRow()] : []),
      ...unsaved
        .unseenIssues()
        .map(({ issue, takeOut }) => unsavedIssueRow(issue, takeOut))
        .reverse(),
      ...state.unsavedIssues.map((issue) => unsavedIssueRow(issue)).reverse(),
      ...state.siteIssues.map(savedIssueRow).reverse(),
    )
  }

  function offerRow(): HTMLElement {
    const { length, [length - 1]: newest } = state.offeredIssues
    const time = formatSnapshotTime(textWithin(newest!.item.createdAt, 40))
    return listRow(`另一版本有 ${length} 条现场问题`, `${newest!.file.name} · 最近 ${time}`, [
      button('带入', takeOverIssues),
      button('不带入', declineIssues),
    ])
  }

  function savedIssueRow(issue: StoredSiteIssue): HTMLElement {
    const view = () => shell.replaceWork('查看问题', unsaved.looseWork(), () => restoreIssue(issue))
    const time = formatSnapshotTime(textWithin(issue.createdAt, 40))
    return issueRow(issue, state.refusedIssues.includes(issue) ? `未保存 · ${time}` : time, [
      button('查看', view),
      button('删除', () => askAndDelete(issue, () => deleteIssue(issue))),
    ])
  }

  /** `listed` puts it into the list first, when its marks only wait for their view. */
  function unsavedIssueRow(issue: SiteIssue, listed = () => issue): HTMLElement {
    return issueRow(issue, '未保存', [
      button('查看', () => restoreUnsavedIssue(listed())),
      button('归入所选', () => handOver(listed)),
      button('删除', () => askAndDelete(issue, () => unsaved.forget(listed()))),
    ])
  }

  function hasUnsavedNote(): boolean {
    const note = ui.issueNote.value.trim()
    // The note of an issue that was brought back stands in the field, too. Another component may have the same words.
    const { shownIssue, noteComponent } = state
    return note !== '' && (note !== shownIssue?.note || shownIssue.objectId !== (noteComponent?.id ?? ''))
  }

  shell.countAsWork({
    // What is typed while no model is open is about none.
    问题备注: () => session.opened.currentModel !== null && hasUnsavedNote(),
    未能保存的现场问题: () => state.refusedIssues.length > 0,
    // A snapshot of the view may hold the marks, too.
    其他构件的标记和备注: () =>
      state.unsavedIssues.some(
        ({ note, markups }) => note !== '' || !markups.every((markup) => markList.isMarkupStored(markup)),
      ),
  })

  return {
    loadSiteIssues,
    saveSiteIssue,
    keepUnsavedWhileHidden,
    claimMarks: unsaved.claimMarks,
    claimNote: unsaved.claimNote,
    claimRestoredMarks: unsaved.claimRestoredMarks,
    followSelection: unsaved.followSelection,
    followLocked: unsaved.followLocked,
    followView: unsaved.followView,
    returnMarkups,
    putAsideSingleView: unsaved.putAsideSingleView,
    renderSiteIssueList,
    hasUnsavedNote,
  } satisfies Module
}

const holdsMarksOf = (one: SiteIssue, other: SiteIssue) =>
  other.markups.every(({ id }) => one.markups.some((markup) => markup.id === id))

const nameOf = ({ objectName, note }: StoredSiteIssue) =>
  textWithin(note, 40) || textWithin(objectName, 40, '未指定构件')

function namesOf(leaving: readonly StoredSiteIssue[]): string {
  return `“${nameOf(leaving[0]!)}”${leaving.length > 1 ? `等 ${leaving.length} 条` : ''}`
}

function deleteQuestion(issue: StoredSiteIssue): Question {
  return {
    title: '删除现场问题',
    hint: '删除后不能恢复',
    text: `确定删除“${nameOf(issue)}”吗？它的标记和视角会一起删除。`,
    confirmLabel: '确认删除',
    cancelName: '取消删除现场问题',
  }
}

function issueRow({ objectName, note }: StoredSiteIssue, state: string, buttons: readonly HTMLElement[]) {
  const text = textWithin(note, 500, '仅保存定位和标记')
  return listRow(textWithin(objectName, 200, '未指定构件'), `${state} · ${text}`, buttons)
}

/** Names and notes come from outside: they are only ever set as text. */
function listRow(title: string, facts: string, buttons: readonly HTMLElement[]): HTMLElement {
  const actions = element('div', { className: 'issue-item-actions' })
  actions.append(...buttons)
  const row = element('div', { className: 'issue-item' })
  row.append(element('strong', { textContent: title }), actions, element('span', { textContent: facts }))
  return row
}
