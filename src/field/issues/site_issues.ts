import { isFixedOnScreen } from '../../base/markup/markup_record.ts'
import { randomId } from '../../base/storage/random_id.ts'
import { formatSnapshotTime } from '../../base/storage/snapshot_texts.ts'
import { pageStorage } from '../../base/storage/storage.ts'
import { copyAsJson, textWithin } from '../../base/storage/stored_values.ts'
import { button, element } from '../../page/elements/make_element.ts'
import type { Question } from '../../shell/questions.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import {
  issuesOfOtherVersion,
  mostSiteIssues,
  readSiteIssues,
  type StoredSiteIssue,
  writeSiteIssues,
} from '../core/site_issue_store.ts'
import type { SiteIssue } from '../records.ts'
import { selectedComponent } from '../selected_component.ts'
import { createIssueRestore } from './issue_restore.ts'

const storageMessageMs = 5000
const doubleTapMs = 800

/** Notes about the open model, each with the component, the markups and the view that it is about. */
export function createSiteIssues(app: App) {
  const { ui, session, shell, navigation, field } = app
  const state = session.field
  const { restoreIssue } = createIssueRestore(app)

  function loadSiteIssues() {
    const file = session.loading.openFileInfo
    const issues = file && readSiteIssues(pageStorage(), file)
    state.siteIssues = issues ?? []
    state.otherVersion = file && !issues ? issuesOfOtherVersion(pageStorage(), file) : null
    renderSiteIssueList()
  }

  /** Before a change: a second window of the app, which shows the same file, may have made others. */
  function takeInStoredIssues() {
    const file = session.loading.openFileInfo
    const issues = state.hasRefusedIssues ? null : file && readSiteIssues(pageStorage(), file)
    if (issues) state.siteIssues = issues
  }

  /**
   * The list on the page keeps a change that storage refuses: better for this viewing than not at all, and the next change that is
   * stored brings it along. Lists of an earlier version may be longer than new ones get: they lose no more than they gain.
   */
  function changeIssues(issues: readonly StoredSiteIssue[]): boolean {
    const file = session.loading.openFileInfo
    state.siteIssues = issues.slice(-Math.max(mostSiteIssues, state.siteIssues.length))
    renderSiteIssueList()
    const isStored = file !== null && writeSiteIssues(pageStorage(), file, state.siteIssues)
    if (isStored) state.hasRefusedIssues = false
    return isStored
  }

  /** False when storage refused, which the user was told. */
  function keepIssues(issues: readonly StoredSiteIssue[], done: string): boolean {
    const isFull = issues.length > mostSiteIssues
    const isStored = changeIssues(issues)
    if (!isStored) {
      state.hasRefusedIssues = true
      shell.showToast('本机存储空间不足，现场问题仅保留在本次查看', storageMessageMs)
    } else if (isFull)
      shell.showToast(`${done}；最多保留 ${mostSiteIssues} 条，最早的已移除`, storageMessageMs)
    else shell.showToast(done)
    return isStored
  }

  let savedAt = Number.NEGATIVE_INFINITY
  let refusedIssue: SiteIssue | null = null

  function saveSiteIssue() {
    const file = session.loading.openFileInfo
    if (!file) {
      shell.showToast('请先打开模型')
      return
    }
    // The first tap of a double tap has emptied the field.
    if (ui.issueNote.value === '' && performance.now() < savedAt + doubleTapMs) return
    takeInStoredIssues()
    const issue = currentIssue(file.name)
    // The note that storage refused is still in the field, and may be saved again.
    const isRepeated = refusedIssue?.note === issue.note
    const others = state.siteIssues.filter((other) => !(isRepeated && other.id === refusedIssue?.id))
    const isStored = keepIssues([...others, issue], '现场问题已保存在本机')
    refusedIssue = isStored ? null : issue
    if (!isStored) return
    ui.issueNote.value = ''
    state.shownIssue = issue
    savedAt = performance.now()
    field.noteStoredMarkups(issue.markups)
  }

  function currentIssue(fileName: string): SiteIssue {
    const { position, target, up, fov, projection, orthographicVisibleHeight, aspect } =
      navigation.currentCameraAsNamedView()
    const { quadViewActive, activeQuadView, singleViewPreset } = session.navigation
    const component = selectedComponent(app)
    return {
      schemaVersion: 2,
      id: randomId('issue'),
      fileName,
      objectName: component?.name ?? '',
      objectId: component?.id ?? '',
      layer: component?.layer ?? '',
      note: ui.issueNote.value.trim(),
      markups: copyAsJson(state.markupRecords, []).map(normalizeMarkupAnchor),
      camera: {
        position,
        target,
        fov,
        view: quadViewActive ? activeQuadView : singleViewPreset,
        projection,
        orthographicVisibleHeight,
        up,
        aspect,
      },
      createdAt: new Date().toISOString(),
    }
  }

  /** On the screen it would point at the component that is looked at now, and be told of that. */
  function leaveIssueOfOther() {
    const issue = state.shownIssue
    const component = selectedComponent(app)
    if (!issue?.objectId || !component || component.id === issue.objectId) return
    state.shownIssue = null
    if (ui.issueNote.value.trim() === issue.note) ui.issueNote.value = ''
    const ids = new Set(issue.markups.map(({ id }) => id))
    const left = state.markupRecords.filter(
      (markup) => ids.has(markup.id) && isFixedOnScreen(markup) && field.isMarkupStored(markup),
    )
    if (left.length === 0) return
    field.removeMarkups(left)
    field.redrawMarkupLayer()
    shell.showToast('上一个问题的标记已收起，可在“现场”中查看')
  }

  async function deleteIssue(issue: StoredSiteIssue) {
    if (!(await shell.askUser(deleteQuestion(issue)))) return
    if (issue.id === state.shownIssue?.id) state.shownIssue = null
    takeInStoredIssues()
    const text = JSON.stringify(issue)
    if (changeIssues(state.siteIssues.filter((other) => JSON.stringify(other) !== text))) return
    shell.showToast('本机存储不可用，删除未保存', storageMessageMs)
  }

  /** The other version keeps its own. */
  function takeOverIssues() {
    const { issues } = state.otherVersion!
    state.otherVersion = null
    keepIssues([...issues, ...state.siteIssues], `已带入 ${issues.length} 条现场问题`)
  }

  /** For a file that was opened and has no issues itself; else empty. */
  function otherVersionHint(): string {
    const count = state.otherVersion?.issues.length
    return count ? `；另一版本有 ${count} 条现场问题，可在“现场”中带入` : ''
  }

  function renderSiteIssueList() {
    const rows = state.siteIssues.map(issueRow).reverse()
    ui.issueList.replaceChildren(
      ...(state.otherVersion ? [otherVersionRow(state.otherVersion)] : []),
      ...rows,
    )
  }

  function otherVersionRow({ fileName, issues }: NonNullable<typeof state.otherVersion>): HTMLElement {
    const newest = formatSnapshotTime(textWithin(issues.at(-1)?.createdAt, 40))
    return listRow(`另一版本有 ${issues.length} 条现场问题`, `${fileName} · 最近 ${newest}`, [
      button('带入', takeOverIssues),
    ])
  }

  function viewIssue(issue: StoredSiteIssue) {
    shell.replaceWork('查看问题', ['标记和测量', '问题备注'], () => restoreIssue(issue))
  }

  function issueRow(issue: StoredSiteIssue): HTMLElement {
    const { objectName, note, createdAt } = issue
    const time = formatSnapshotTime(textWithin(createdAt, 40))
    return listRow(
      textWithin(objectName, 200, '未指定构件'),
      `${time} · ${textWithin(note, 500, '仅保存定位和标记')}`,
      [button('查看', () => viewIssue(issue)), button('删除', () => deleteIssue(issue))],
    )
  }

  function hasUnsavedNote(): boolean {
    const note = ui.issueNote.value.trim()
    // The note of an issue that was brought back stands in the field, too.
    return note !== '' && !state.siteIssues.some((issue) => issue.note === note)
  }

  return {
    loadSiteIssues,
    saveSiteIssue,
    leaveIssueOfOther,
    renderSiteIssueList,
    otherVersionHint,
    hasUnsavedNote,
  }
}

function deleteQuestion({ objectName, note }: StoredSiteIssue): Question {
  const name = textWithin(note, 40) || textWithin(objectName, 40, '未指定构件')
  return {
    title: '删除现场问题',
    hint: '删除后不能恢复',
    text: `确定删除“${name}”吗？它的标记和视角会一起删除。`,
    confirmLabel: '确认删除',
    cancelName: '取消删除现场问题',
  }
}

/** Names and notes come from outside: they are only ever set as text. */
function listRow(title: string, facts: string, buttons: readonly HTMLElement[]): HTMLElement {
  const actions = element('div', { className: 'issue-item-actions' })
  actions.append(...buttons)
  const row = element('div', { className: 'issue-item' })
  row.append(element('strong', { textContent: title }), actions, element('span', { textContent: facts }))
  return row
}
