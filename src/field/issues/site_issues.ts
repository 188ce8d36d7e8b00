import { randomId } from '../../base/storage/random_id.ts'
import { formatSnapshotTime } from '../../base/storage/snapshot_texts.ts'
import { pageStorage } from '../../base/storage/storage.ts'
import { copyAsJson, textWithin } from '../../base/storage/stored_values.ts'
import type { OpenFileInfo } from '../../model_loading/records.ts'
import { button, element } from '../../page/elements/make_element.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import {
  addSiteIssues,
  readSiteIssues,
  removeSiteIssue,
  type StoredSiteIssue,
} from '../core/site_issue_store.ts'
import type { SiteIssue } from '../records.ts'
import { selectedComponent } from '../selected_component.ts'
import { createIssueRestore } from './issue_restore.ts'

const storageMessageMs = 5000

/** Notes about the open model, each with the component, the markups and the view that it is about. */
export function createSiteIssues(app: App) {
  const { ui, session, shell, navigation } = app
  const state = session.field
  const { restoreIssue } = createIssueRestore(app)

  const readIssues = (file: OpenFileInfo) => readSiteIssues(pageStorage(), file)

  function loadSiteIssues() {
    const file = session.loading.openFileInfo
    showIssues(file ? readIssues(file) : [])
  }

  function showIssues(issues: readonly StoredSiteIssue[]) {
    state.siteIssues = issues
    renderSiteIssueList()
  }

  /** The list on the page keeps a change that storage refuses: better for this viewing than not at all. */
  function saveSiteIssue() {
    const file = session.loading.openFileInfo
    if (!file) {
      shell.showToast('请先打开模型')
      return
    }
    const issues = [...state.siteIssues, currentIssue(file.name)]
    const stored = addSiteIssues(pageStorage(), file, issues)
    showIssues(stored ? readIssues(file) : issues)
    if (!stored) {
      shell.showToast('本机存储空间不足，现场问题仅保留在本次查看', storageMessageMs)
      return
    }
    ui.issueNote.value = ''
    shell.showToast('现场问题已保存在本机')
  }

  function currentIssue(fileName: string): SiteIssue {
    const { position, target, up, fov, projection, orthographicVisibleHeight, aspect } =
      navigation.currentCameraAsNamedView()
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
        view: session.navigation.singleViewPreset,
        projection,
        orthographicVisibleHeight,
        up,
        aspect,
      },
      createdAt: new Date().toISOString(),
    }
  }

  function deleteIssue(issue: StoredSiteIssue) {
    const file = session.loading.openFileInfo
    showIssues(state.siteIssues.filter((other) => other !== issue))
    if (file && removeSiteIssue(pageStorage(), file, issue)) return
    shell.showToast('本机存储不可用，删除未保存', storageMessageMs)
  }

  function renderSiteIssueList() {
    ui.issueList.replaceChildren(...state.siteIssues.map(issueRow).reverse())
  }

  function issueRow(issue: StoredSiteIssue): HTMLElement {
    const { objectName, note, createdAt } = issue
    const time = formatSnapshotTime(textWithin(createdAt, 40))
    const actions = element('div', { className: 'issue-item-actions' })
    actions.append(
      button('查看', () => restoreIssue(issue)),
      button('删除', () => deleteIssue(issue)),
    )
    const row = element('div', { className: 'issue-item' })
    row.append(
      element('strong', { textContent: textWithin(objectName, 200, '未指定构件') }),
      actions,
      element('span', { textContent: `${time} · ${textWithin(note, 500, '仅保存定位和标记')}` }),
    )
    return row
  }

  return { loadSiteIssues, saveSiteIssue, renderSiteIssueList }
}
