import type { Object3D } from 'three'
import { isPoint3, soundMarkups } from '../../base/markup/markup_record.ts'
import { idInModel, ownId } from '../../base/model/id_in_model.ts'
import { computePreciseWorldBox } from '../../base/model/precise_bounds.ts'
import { copyAsJson, fieldsOf, numberOr, textWithin } from '../../base/storage/stored_values.ts'
import { normalizeNamedView } from '../../base/view/named_view_record.ts'
import { readSectionSnapshot } from '../../base/view/section_snapshot.ts'
import { axisAlignedViews } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import type { StoredSiteIssue } from '../core/site_issue_store.ts'
import type { SiteIssue } from '../records.ts'
import { ownNameOf, reveal, selectedComponent } from '../selected_component.ts'
import { isCut } from './issue_record.ts'
import type { UnsavedIssues } from './unsaved_issues.ts'

interface IssueObject {
  /** What a tap would hit. */
  readonly object: Object3D
  /** The node that carries the id: the object itself, or the block around it. */
  readonly owner: Object3D
}

/** Brings an issue back: its component, the view, the markups and the note. */
export function createIssueRestore(app: App, { putAside, putAsideUnseen, bringBack, assign }: UnsavedIssues) {
  const { ui, session, shell, display, navigation, selection, planeTools, markList, markupTools } = app

  function restoreIssue(issue: StoredSiteIssue) {
    putAsideUnseen()
    restorePlace(issue, () => restoreMarkups(issue))
  }

  function restoreUnsavedIssue(issue: SiteIssue) {
    restorePlace(issue, () => bringBack(issue, { isViewRestored: true }))
  }

  function restorePlace(issue: StoredSiteIssue, showMarks: () => void) {
    // With the view in which it was drawn.
    putAside()
    if (session.views.quadViewActive) navigation.setQuadViewEnabled(false)
    // An issue says nothing about what was selected before.
    selection.clearSelection()
    const cutNote = restoreCut(issue.section)
    const found = findIssueObject(issue.objectId)
    if (found) selectAlone(found.object)
    restoreCamera(fieldsOf(issue.camera), found?.owner ?? null)
    showMarks()
    shell.closeLayersAndFieldPanels()
    const isSelected = session.opened.selectedMembers.size > 0
    const note = isSelected
      ? reveal(app, [...session.opened.selectedMembers])
      : found
        ? '该构件已锁定或被过滤，未选中'
        : ''
    const isGone = !found && (issue.objectId || issue.objectName)
    const done = isGone ? '模型中已找不到该问题的构件，只恢复了视角和标记' : '已恢复该现场问题的定位和标记'
    // Earlier versions stored no view for them.
    const isElsewhere = session.markList.markupRecords.some(
      (markup) => markup.screenQuadView || markup.enlarged,
    )
    const restNote = isElsewhere ? '另有标记画在四视窗中，打开四视窗可见' : ''
    const nameNote = isSelected ? renamedNote(textWithin(issue.objectName, 200)) : ''
    shell.showToast([done, nameNote, note, cutNote, restNote].filter(Boolean).join('；'))
  }

  /** Panels keep their ids when they are numbered anew in another version of the file. */
  function renamedNote(storedName: string): string {
    const { name } = selectedComponent(app)!
    const formerName = ownNameOf(storedName)
    return formerName && name !== formerName ? `“${formerName}”现在名为“${name}”` : ''
  }

  /** The panel may lie inside, or where another cut takes it away. Answers what the user should know. */
  function restoreCut(section: unknown): string {
    if (section === null && isCut(session)) {
      planeTools.toggleSectionPlane()
      return '当时没有剖切，剖切面已停用'
    }
    const stored = readSectionSnapshot(section)
    if (!stored.created) return ''
    return planeTools.restoreSectionPlane(stored) || '剖切面已恢复'
  }

  /** It was meant for the component that is selected now. `listed` takes it from the marks that wait for their view, if need be. */
  function handOver(listed: () => SiteIssue) {
    const component = selectedComponent(app)
    if (!component) {
      shell.showToast('请先选择这些标记所属的构件')
      return
    }
    const issue = listed()
    putAside()
    restoreCamera(fieldsOf(issue.camera), null)
    bringBack(issue, { component, isViewRestored: true })
    shell.showToast(`标记和备注现在属于“${component.name}”`)
  }

  /** Without what else is kept for the object. */
  function selectAlone(object: Object3D) {
    session.field.isIssueComingBack = true
    try {
      selection.selectObject(object)
    } finally {
      session.field.isIssueComingBack = false
    }
  }

  function findIssueObject(id: unknown): IssueObject | null {
    if (typeof id !== 'string' || id === '') return null
    const idOf = id.includes('/') ? idInModel : ownId
    const { objectRecords, logicalAnnotations, currentModel } = session.opened
    const objects = [
      ...objectRecords.map(({ object }) => object),
      ...logicalAnnotations.map(({ root }) => root),
    ]
    for (const object of objects) {
      for (let owner: Object3D | null = object; owner && owner !== currentModel; owner = owner.parent) {
        if (idOf(owner) !== id) continue
        if (selection.isAttachedToModel(object)) return { object, owner }
      }
    }
    return null
  }

  function restoreCamera(stored: Readonly<Record<string, unknown>>, owner: Object3D | null) {
    if (!isPoint3(stored['position']) || !isPoint3(stored['target'])) return
    // Earlier versions kept no other word on a plan than the name of its view.
    const isPlan = axisAlignedViews.has(textWithin(stored['view'], 10))
    const view = normalizeNamedView({ ...stored, ...(isPlan && { projection: 'orthographic' }) })
    navigation.applyNamedView(view, { announce: false, applyMode: false })
    display.setWorkingBounds(computePreciseWorldBox(owner))
  }

  function restoreMarkups({ id, objectName, objectId, layer, markups, note, camera }: StoredSiteIssue) {
    const savedAspect = numberOr(fieldsOf(camera)['aspect'], 0)
    markList.restoreMarkups(soundMarkups(copyAsJson(markups, [])), savedAspect, 'issue')
    ui.issueNote.value = textWithin(note, 500)
    // One that is locked is not selected.
    const component = selectedComponent(app) ?? {
      name: textWithin(objectName, 200),
      id: textWithin(objectId, 200),
      layer: textWithin(layer, 500),
    }
    assign(session.markList.markupRecords, component)
    session.field.shownIssue = {
      id: textWithin(id, 100),
      objectId: component.id,
      markups: [...session.markList.markupRecords],
      note: ui.issueNote.value.trim(),
    }
    markupTools.redrawMarkupLayer()
  }

  return { restoreIssue, restoreUnsavedIssue, handOver }
}
