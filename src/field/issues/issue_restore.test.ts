/*
 * Tests how an issue is restored and how marks and notes move between the screen, the waiting
 * issues and the stored ones. restoring builds a small scene with the real navigation and mark
 * list, restores one issue in it and hands back the app. marking adds an arrow to that, and
 * markingThreeViews and notingAtLocked build on marking. The parts share their state through
 * app.session, so the tests drive them by selecting, panning, claiming and saving, and then read
 * the marks and unsavedIssues from there. The last test mixes such steps in many orders.
 */
import { Box3, BoxGeometry, Group, Mesh, type Object3D } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeElement } from '../../../tests/support/fake_elements.ts'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import { createTextStore } from '../../../tests/support/text_store.ts'
import type { App } from '../../app.ts'
import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { idInModel } from '../../base/model/id_in_model.ts'
import { createSceneBounds } from '../../display/scene_bounds.ts'
import { createMarkList } from '../../mark_list/index.ts'
import { createMarkupPlaces } from '../../mark_list/markup_places.ts'
import { createMarkedViews } from '../../markup_tools/marked_views.ts'
import { createNavigation } from '../../navigation/index.ts'
import type { StoredSiteIssue } from '../core/site_issue_store.ts'
import { hearNotices } from '../heard_notices.ts'
import type { SiteIssue } from '../records.ts'
import { componentInQuestion } from '../selected_component.ts'
import { createIssueRestore } from './issue_restore.ts'
import { createSiteIssues } from './site_issues.ts'
import { createUnsavedIssues } from './unsaved_issues.ts'

// saveIssue and the mixed sessions replace localStorage and document; left in place, the
// replacements would reach the next test.
afterEach(() => vi.unstubAllGlobals())

function panel(id: string, name = ''): Mesh {
  const mesh = new Mesh(new BoxGeometry(100, 100, 100))
  mesh.userData = { objectType: 'Mesh', attributes: { id, name } }
  return mesh
}

const arrow = (id: string): MarkupRecord => ({ id, type: 'arrow', color: '#ff0000', x1: 0.2, x2: 0.4 })

/**
 * Restores the issue in a scene of four objects: one with an empty id, first, removed, and a
 * member inside a block. Later tests take them from renderableObjects in that order, so a new one
 * belongs behind them. Answers the id and the display name of what is selected afterwards; the id
 * is undefined when nothing is.
 */
function restoring(issue: StoredSiteIssue, others: readonly Group[] = []) {
  const block = new Group().add(panel('member'))
  block.userData = { isRhinoInstance: true, attributes: { id: 'block' } }
  const [nameless, first, removed] = [panel(''), panel('first'), panel('removed')]
  const scene = createSceneApp(nameless, first, removed, block, ...others)
  const { app } = scene
  const { opened } = app.session
  opened.objectRecords = opened.renderableObjects.map((object) => ({ object, box: new Box3() })) as never
  Object.assign(app.opened, { isSessionRemoved: (object: object) => object === removed })
  // 400 by 800 gives the single view an aspect of 0.5, which later expectations rely on.
  Object.assign(app.ui.viewport, { clientWidth: 400, clientHeight: 800 })
  Object.assign(app.ui.canvas, { ownerDocument: new EventTarget() })
  Object.assign(app.display, createSceneBounds(app))
  Object.assign(app.navigation, createNavigation(app))
  Object.assign(app.markList, createMarkList(app))
  hearNotices(app)
  app.session.views.orbitControls.domElement = app.ui.canvas
  Object.assign(app.ui.issueNote, { value: '' })
  app.session.field.siteIssues = [issue]
  Object.assign(app.field, createSiteIssues(app), { renderSiteIssueList() {} })
  createIssueRestore(app, createUnsavedIssues(app, createMarkedViews(app))).restoreIssue(issue)
  const id = opened.primarySelectedObject?.userData['attributes'].id
  return { ...scene, id, name: opened.selectionDisplayName }
}

// Restoring goes by the id; the name LB-1 fits none of the objects. For "block" a tap would hit
// the member, but the block around it gets selected. The nameless panel has the empty id too, yet
// findIssueObject gives up on an empty id before it compares, so nothing is selected.
test.each([
  ['first', 'first'],
  ['block', 'block'],
  ['removed', undefined],
  ['', undefined],
])('an issue about the object "%s" selects %s', (objectId, selected) => {
  expect(restoring({ objectId, objectName: 'LB-1' }).id).toBe(selected)
})

test('a panel of a building that stands twice is found in its own one', () => {
  const towers = ['west', 'east'].map((instanceKey) => {
    const tower = new Group().add(...['GB-1', 'GB-2'].map((name) => panel(name, name)))
    return Object.assign(tower, {
      userData: { isRhinoInstance: true, instanceKey, attributes: { id: instanceKey } },
    })
  })
  const meant = towers[1]!.children[1]!
  const objectId = idInModel(meant)
  // The id carries the instance key of the tower, since GB-2 alone would fit a panel in each. The
  // slash in it makes findIssueObject compare by idInModel instead of ownId.
  expect(objectId).toBe('east/GB-2')
  const { app } = restoring({ objectId, objectName: 'GB-2' }, towers)
  expect(app.session.opened.primarySelectedObject).toBe(meant)

  // Another version of the file may have numbered the panels anew.
  const { name, toasts } = restoring({ objectId, objectName: 'GB-1' }, towers)
  // The id decides which panel is selected, so GB-2 is found although the issue calls it GB-1, and
  // renamedNote reports both names.
  expect([name, toasts().at(-1)]).toEqual(['', expect.stringContaining('“GB-1”现在名为“GB-2”')])
})

test('a damaged issue brings back what can be read of it', () => {
  // The position has two numbers, so isPoint3 refuses it and restoreCamera returns before it moves
  // anything.
  const camera = { position: [1, 2], target: [0, 0, 0], view: 'top' }
  // Only the entry in the middle has the form of a mark; null and the string are dropped.
  const markups = [null, { id: 'a', type: 'arrow' }, 'x']
  const { app, toasts } = restoring({ objectId: 'first', camera, markups })
  expect(app.session.markList.markupRecords).toMatchObject([{ id: 'a', type: 'arrow' }])
  expect(app.session.views.orthographicCamera.position.toArray()).toEqual([0, -1000, 0])
  expect(toasts().at(-1)).toBe('已恢复该现场问题的定位和标记')
})

test('the marks and the note of an issue leave with its panel; once one was changed, all of it comes back', () => {
  // Its points lie in the model, as the anchor of the next mark does, so both stay when another
  // panel is selected.
  const measured = { id: 'b', type: 'measurement', points: [[0, 0, 0]] }
  const bound = { ...arrow('c'), type: 'text', anchorMode: 'model', worldPoint: [0, 0, 0] }
  const markups = [arrow('a'), measured, bound, arrow('changed')]
  const { app } = restoring({ objectId: 'first', note: '折边', markups })
  const [, first, , inBlock] = app.session.opened.renderableObjects
  const seen = () => [app.ui.issueNote.value, ...app.session.markList.markupRecords.map(({ id }) => id)]
  // The issue now differs from what was stored, so its marks and note count as unsaved work and
  // are kept together.
  app.session.markList.markupRecords.at(-1)!.x2 = 0.5
  app.selection.clearSelection()
  app.selection.selectObject(first!)
  expect(seen()).toEqual(['折边', 'a', 'b', 'c', 'changed'])
  app.selection.selectObject(inBlock!)
  expect(seen()).toEqual(['', 'b', 'c'])
  app.selection.selectObject(first!)
  expect(seen()).toEqual(['折边', 'b', 'c', 'a', 'changed'])
})

test.each(['removed', ''])(
  'an issue that selects nothing, about "%s", leaves with the next panel, too',
  (objectId) => {
    const { app } = restoring({ objectId, objectName: 'LB-1', note: '折边', markups: [arrow('a')] })
    const { markList, field, opened } = app.session
    // Nothing is selected here, so the component comes from the id and the name stored in the
    // issue, which restoreMarkups falls back on.
    expect(componentInQuestion(app)).toMatchObject({ id: objectId, name: 'LB-1' })
    app.selection.selectObject(opened.renderableObjects[1]!)
    expect([app.ui.issueNote.value, markList.markupRecords, field.unsavedIssues]).toEqual(['', [], []])
  },
)

/** An arrow that a snapshot of the view holds, but no issue. */
function marking() {
  const { app, toasts } = restoring({ objectId: 'first' })
  const [, first, , other] = app.session.opened.renderableObjects
  app.markList.addMarkups([arrow('a')])
  app.field.claimMarks()
  // The snapshot keeps the arrow from counting as unsaved, yet it still has to wait in the list
  // when its panel is left.
  app.markList.noteStoredMarkups([arrow('a')], 'snapshot')
  const { orthographicCamera, orbitControls } = app.session.views
  const pan = (way: number) => {
    for (const place of [orthographicCamera.position, orbitControls.target]) place.x += way
  }
  const marks = () => app.session.markList.markupRecords.map(({ id }) => id)
  return { app, first: first!, other: other!, pan, marks, toasts }
}

test('marks come back with their panel where they point at it, and else wait in the list with their view', () => {
  const { app, first, other, pan, marks, toasts } = marking()
  const { x } = app.session.views.orbitControls.target
  // Panned after the arrow was drawn: the waiting issue must keep the target at x, not x + 60.
  pan(60)
  app.selection.selectObject(other)
  // Back at the panel, but the view is still 60 off, where the arrow would point at something
  // else, so it stays in the list and a toast says so.
  app.selection.selectObject(first)
  expect(marks()).toEqual([])
  expect(toasts().at(-1)).toContain('该构件有未保存的标记')
  expect(app.session.field.unsavedIssues).toMatchObject([
    { objectId: 'first', camera: { target: [x, 0, 0] } },
  ])
  pan(-60)
  app.selection.selectObject(other)
  app.selection.selectObject(first)
  expect([marks(), app.session.field.unsavedIssues]).toEqual([['a'], []])
})

function saveIssue(app: App, store = createTextStore()): SiteIssue {
  vi.stubGlobal('localStorage', store)
  vi.stubGlobal('document', { createElement: () => Object.assign(fakeElement(), { append() {} }) })
  app.session.opened.openFileInfo = { name: 'LB.3dm', size: 12, lastModified: 34 }
  app.field.saveSiteIssue()
  return app.session.field.siteIssues.at(-1) as unknown as SiteIssue
}

test('an issue that a full storage refused is one, with its marks, however often it is saved and wherever one looks', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { app, other, pan } = marking()
  const store = createTextStore()
  const { setItem } = store
  store.setItem = () => {
    throw new Error('full')
  }
  app.ui.issueNote.value = '折边'
  app.field.claimNote()
  saveIssue(app, store)
  pan(60)
  saveIssue(app, store)
  const { field } = app.session
  // The waiting and the stored issues together, without the one that the scene was built with.
  const listed = () =>
    [...field.unsavedIssues, ...field.siteIssues.slice(1)].map(({ note, markups }) => [
      note,
      (markups as MarkupRecord[]).map(({ id }) => id),
    ])
  expect(listed()).toEqual([['折边', ['a']]])
  store.setItem = setItem
  saveIssue(app, store)
  app.selection.selectObject(other)
  expect(listed()).toEqual([['折边', ['a']]])
  expect(field.refusedIssues).toEqual([])
})

/** An arrow in the single view, then one in each of two cells of the four views, of which the front one is worked in. */
function markingThreeViews() {
  const marked = marking()
  const { app } = marked
  const { navigation, views } = app.session
  // With an empty snapshot noted, the first arrow counts as unsaved again.
  app.markList.noteStoredMarkups([], 'snapshot')
  // 160 by 200 gives each cell an aspect of 0.8, against 0.5 for the single view, so the expected
  // aspects show which picture a mark was drawn in.
  for (const view of ['top', 'front'] as const)
    Object.assign(navigation.quadViewStates[view], { width: 160, height: 200 })
  Object.assign(views, { quadViewActive: true, activeQuadView: 'front' })
  for (const view of ['top', 'front'] as const) {
    app.markList.addMarkups([{ ...arrow(view), screenQuadView: view }])
    app.field.claimMarks()
  }
  const waiting = () =>
    app.session.field.unsavedIssues.map(({ markups, camera }) => [
      ...markups.map(({ id }) => id),
      camera.view,
      camera.aspect,
    ])
  return { ...marked, waiting }
}

test('marks of several views wait each with its own one', () => {
  const { app, other, waiting } = markingThreeViews()
  // Selecting another panel makes one waiting issue out of each view, in the order of drawing,
  // since an issue has room for a single camera.
  app.selection.selectObject(other)
  expect(waiting()).toEqual([
    ['a', 'iso', 0.5],
    ['top', 'top', 0.8],
    ['front', 'front', 0.8],
  ])
})

// Saving picks the marks of a single view: that of the active cell, or the single view when the
// four are off. The view "right" has no marks, so those of "front" are taken instead of leaving
// the issue without any.
test.each([
  ['the view that is worked in', { activeQuadView: 'top' }, 'top'],
  ['the last view of the four, when they are left', { quadViewActive: false }, 'a'],
  ['another view on the screen, when there are none', { activeQuadView: 'right' }, 'front'],
])('an issue takes the marks of %s; the others wait', (_, change, taken) => {
  const { app, waiting } = markingThreeViews()
  Object.assign(app.session.views, change)
  const issue = saveIssue(app)
  expect(issue.markups).toMatchObject([{ id: taken }])
  expect(issue.markups[0]).not.toHaveProperty('screenQuadView')
  expect(issue.camera.view).toBe(taken === 'a' ? 'iso' : taken)
  expect(waiting().map(([id]) => id)).toEqual(['a', 'top', 'front'].filter((id) => id !== taken))
})

test('an arrow leaves with its view, and an issue that is saved meanwhile stores that view', () => {
  const { app, first, pan, toasts } = marking()
  const { markList, field, views } = app.session
  const { markupsIn } = createMarkupPlaces(app)
  const { x } = views.orbitControls.target
  const look = (way: number) => {
    pan(way)
    app.field.followView()
    return markupsIn().length
  }
  expect([look(0), look(60), toasts().at(-1)]).toEqual([1, 0, '标记随原视角收起，可在“现场”中查看'])
  // What was drawn over this view for no panel is no mark of the one that is selected now.
  app.selection.clearSelection()
  markList.markupRecords[0]!.component = undefined!
  app.selection.selectObject(first)
  // The issue has no marks to take a view from, so it stores the one on the screen, 60 further on,
  // while the arrow waits in an entry of its own.
  expect(saveIssue(app)).toMatchObject({ markups: [], camera: { target: [x + 60, 0, 0] } })
  expect(field.unsavedIssues).toMatchObject([{ objectId: '', markups: [{ id: 'a' }] }])
})

test('marks that wait for their view are no lost work when an issue is looked at, and stay in the list', () => {
  const { app, first, pan } = marking()
  const { field } = app.session
  app.session.markList.markupRecords[0]!.component = undefined!
  app.markList.noteStoredMarkups([], 'snapshot')
  const unsaved = createUnsavedIssues(app, createMarkedViews(app))
  const { restoreIssue, handOver } = createIssueRestore(app, unsaved)
  expect(unsaved.looseWork()).toContain('标记和测量')
  pan(60)
  expect(unsaved.looseWork()).not.toContain('标记和测量')

  // Before anything is selected they go on waiting for their view.
  app.selection.clearSelection()
  // handOver stops at the missing selection before it calls takeOut, so the mark stays where it
  // was.
  handOver(unsaved.unseenIssues()[0]!.takeOut)
  expect([app.session.markList.markupRecords.length, field.unsavedIssues]).toEqual([1, []])
  app.selection.selectObject(first)
  // putAsideUnseen runs first and turns the hidden mark into a waiting issue before the restored
  // marks take its place.
  restoreIssue({ objectId: 'first' })
  expect(field.unsavedIssues).toMatchObject([{ markups: [{ id: 'a' }] }])
})

test('the list says so when a mark that waits for its view is deleted', () => {
  const { app, pan } = marking()
  pan(60)
  // This call notices that the arrow has gone out of view; the spy comes after it, so that only
  // later calls count.
  app.field.followView()
  const render = vi.spyOn(app.field, 'renderSiteIssueList')
  app.field.followView()
  expect(render).not.toHaveBeenCalled()
  app.markList.removeMarkups(app.session.markList.markupRecords)
  app.field.followView()
  expect(render).toHaveBeenCalledOnce()
})

test('an issue stores the view in which its arrow was drawn, whatever is looked at when it is saved', () => {
  const { app, pan } = marking()
  const { x } = app.session.views.orbitControls.target
  // The view on the screen is no longer the one of the arrow; the issue must store the latter,
  // with x and not x + 60.
  pan(60)
  const issue = saveIssue(app)
  expect(issue).toMatchObject({ objectId: 'first', markups: [{ id: 'a' }], camera: { target: [x, 0, 0] } })
  expect(issue.markups[0]).not.toHaveProperty('drawnIn')
  expect(app.session.field.unsavedIssues).toEqual([])
})

test('a restored snapshot takes no note of another panel, shows no mark twice, and leaves one entry with its own view', () => {
  const { app, first, other, pan, marks } = marking()
  const { field } = app.session
  const { x } = app.session.views.orbitControls.target
  const restore = () => {
    app.markList.restoreMarkups(
      [{ ...arrow('a'), component: { id: 'first', name: '', layer: '' } }],
      0.5,
      'snapshot',
    )
    app.field.claimRestoredMarks()
  }
  app.selection.selectObject(other)
  app.ui.issueNote.value = '缝隙'
  app.field.claimNote()
  app.selection.clearSelection()
  restore()
  expect(app.ui.issueNote.value).toBe('')
  pan(60)
  app.selection.selectObject(first)
  app.selection.selectObject(other)
  expect(app.ui.issueNote.value).toBe('缝隙')
  expect(field.unsavedIssues).toMatchObject([{ objectId: 'first', camera: { target: [x, 0, 0] } }])
  pan(-60)
  // The arrow is waiting already when the snapshot brings it a second time; both must become one.
  restore()
  app.selection.selectObject(first)
  expect([marks(), field.unsavedIssues.map(({ note }) => note)]).toEqual([['a'], ['缝隙']])
})

test('of several panels the one that was tapped last is meant, and the marks of the others stay', () => {
  const { app, first, other, marks, toasts } = marking()
  // additiveOnly adds a panel without taking out one that is selected already, so tapping first
  // again leaves two selected and only makes it the last.
  const add = (panel: Mesh) => app.selection.selectObject(panel, '', null, { additiveOnly: true })
  for (const [panel, name] of [
    [first, 'GB-905'],
    [other, 'GB-906'],
  ] as const)
    panel.userData['attributes'].name = name
  app.ui.issueNote.value = '缝隙'
  app.field.claimNote()
  add(other as Mesh)
  app.field.claimNote()
  expect([marks(), app.session.field.noteComponent?.id]).toEqual([['a'], 'block'])
  add(first as Mesh)
  const issue = saveIssue(app)
  expect(issue).toMatchObject({ objectId: 'first', objectName: 'GB-905 等 2 个', markups: [{ id: 'a' }] })
  app.selection.clearSelection()
  createIssueRestore(app, createUnsavedIssues(app, createMarkedViews(app))).restoreIssue(issue)
  // Only first is selected again. ownNameOf cuts the stored name down to GB-905, so the toast
  // reports no new name.
  expect([componentInQuestion(app)?.name, toasts().at(-1)]).toEqual([
    'GB-905',
    '已恢复该现场问题的定位和标记',
  ])
})

test('what was noted for several panels stays with the rest when one of them is selected no longer', () => {
  const { app, first, other, marks } = marking()
  const { field } = app.session
  const [nameless] = app.session.opened.renderableObjects
  // It needs an id of its own, since an empty one stands for no component in an issue.
  nameless!.userData['attributes'].id = 'third'
  app.selection.selectObject(other, '', null, { additiveOnly: true })
  app.ui.issueNote.value = '划伤'
  app.markList.addMarkups([arrow('b')])
  app.field.claimMarks()
  app.selection.toggleInSelection(other)
  expect([marks(), app.ui.issueNote.value]).toEqual([['a', 'b'], '划伤'])
  expect(componentInQuestion(app)?.id).toBe('first')
  app.selection.selectObject(nameless!)
  expect([marks(), app.ui.issueNote.value]).toEqual([[], ''])
  expect(field.unsavedIssues).toMatchObject([{ objectId: 'first', note: '划伤' }])
  app.selection.selectObject(first)
  expect([marks(), app.ui.issueNote.value]).toEqual([['a', 'b'], '划伤'])
})

test('a note that comes back joins the one in the field', () => {
  const { app, first, other } = marking()
  const write = (note: string) => {
    app.ui.issueNote.value = note
    app.field.claimNote()
  }
  write('折边')
  app.selection.selectObject(other)
  app.selection.clearSelection()
  write('缝隙')
  app.selection.selectObject(first)
  // The note in the field comes first; the returning one follows on a new line.
  expect(app.ui.issueNote.value).toBe('缝隙\n折边')
})

test('with nothing selected a picture is about the panel that was marked, until something new is drawn', () => {
  const { app } = marking()
  app.selection.clearSelection()
  app.markList.addMarkups([arrow('b')])
  app.field.claimMarks()
  expect(app.session.markList.markupRecords.map(({ component }) => component?.id)).toEqual(['first', 'first'])
  app.markList.noteStoredMarkups([arrow('a'), arrow('b')], 'issue')
  expect(componentInQuestion(app)?.id).toBe('first')
  // The earlier marks are stored in an issue by now and this one is not claimed, so it is a fresh
  // start and the picture is about no panel.
  app.markList.addMarkups([arrow('new')])
  expect(componentInQuestion(app)).toBeNull()
})

test('what was drawn with nothing selected goes to no panel whose own marks come back', () => {
  const { app } = restoring({ objectId: 'first', markups: [arrow('a')] })
  const { markList, opened } = app.session
  const [, first, , inBlock] = opened.renderableObjects
  // Without a change the arrow would equal the stored issue and would not be kept as unsaved.
  markList.markupRecords[0]!.x2 = 0.5
  app.selection.selectObject(inBlock!)
  app.selection.clearSelection()
  // The marks of the panel have left the screen, so this arrow has none to join and gets no
  // component.
  app.markList.addMarkups([{ ...arrow('loose') }])
  app.field.claimMarks()
  app.selection.selectObject(first!)
  expect(markList.markupRecords.map(({ id, component }) => [id, component?.id])).toEqual([
    ['loose', undefined],
    ['a', 'first'],
  ])
})

test('marks of an issue about no panel are no marks of the next one', () => {
  const { app, first } = marking()
  const { markList, field } = app.session
  app.markList.removeMarkups(markList.markupRecords)
  app.selection.clearSelection()
  app.markList.addMarkups([arrow('open')])
  saveIssue(app)
  app.selection.selectObject(first)
  expect([markList.markupRecords, field.unsavedIssues]).toEqual([[], []])
})

test('a mark that a snapshot holds is no unsaved one after it came back into another shape', () => {
  const { app, other } = marking()
  const { markList } = app.session
  const [mark] = markList.markupRecords
  app.markList.removeMarkups([mark!])
  app.selection.selectObject(other)
  // Aspect 0.25 instead of 0.5 forces a refit, so x1 differs from the snapshot's value; the mark
  // must still be recognised as the stored one.
  app.field.returnMarkups([{ ...mark!, drawnIn: { ...mark!.drawnIn!, aspect: 0.25 } }])
  expect(markList.markupRecords[0]!.x1).not.toBe(mark!.x1)
  expect(app.markList.hasUnsavedMarks()).toBe(false)
})

test('what an earlier version drew in the four views waits for them, and else stays in its snapshot', () => {
  const { app, other } = marking()
  const { markList, field } = app.session
  app.markList.restoreMarkups([{ ...arrow('cell'), screenQuadView: 'top' }], 0.5, 'snapshot')
  app.field.claimRestoredMarks()
  expect(markList.markupRecords).toMatchObject([{ id: 'cell', screenQuadView: 'top' }])
  app.selection.selectObject(other)
  // The snapshot holds the mark, so leaving its panel creates no waiting entry.
  expect(field.unsavedIssues).toEqual([])
})

test('what an earlier version drew in a view that was enlarged returns to its cell', () => {
  const { app } = marking()
  const { markList } = app.session
  const enlarged = { view: 'front', aspect: 0.25 } as never
  app.markList.restoreMarkups([{ ...arrow('front'), enlarged }], 0.5, 'snapshot')
  expect(createMarkedViews(app).hiddenMarks()).toHaveLength(1)
  // Distances from the middle grow by 0.5 / 0.25 = 2: x1 0.2 gives 0.5 - 0.3 × 2 = -0.1, and x2
  // 0.4 gives 0.5 - 0.1 × 2 = 0.3. A negative value lies outside the cell.
  app.markList.returnEnlargedMarkups()
  // The cell was half as wide as the screen, and filled its height.
  expect(markList.markupRecords).toMatchObject([
    { screenQuadView: 'front', x1: expect.closeTo(-0.1), x2: expect.closeTo(0.3) },
  ])
})

test('a plan of an earlier version comes back in its size, and is no free view', () => {
  // No projection is stored. The name "top" is an axis-aligned view, so restoreCamera adds the
  // orthographic one.
  const camera = { position: [0, 0, 9], target: [0, 0, 0], view: 'top', orthographicVisibleHeight: 30 }
  const { app } = restoring({ camera })
  const { orthographicCamera, orbitControls, singleViewPreset } = app.session.views
  // Half of the height 30 is 15, and the viewport's aspect of 0.5 makes half the width 7.5.
  expect([orthographicCamera.top, orthographicCamera.right]).toEqual([15, 7.5])
  expect(orthographicCamera.position.toArray()).toEqual([0, 0, 9])
  expect(orbitControls.target.toArray()).toEqual([0, 0, 0])
  expect([singleViewPreset, orbitControls.enableRotate]).toEqual(['top', false])
})

test('a deleted mark comes back with its own panel and view when other ones are shown meanwhile, and so do its neighbours', () => {
  const { app, first, other, pan, marks } = marking()
  app.markList.addMarkups([arrow('b')])
  app.field.claimMarks()
  const { target } = app.session.views.orbitControls
  const { x } = target
  const undoDeletion = (meanwhile: () => void) => {
    const deleted = app.session.markList.markupRecords.filter(({ id }) => id === 'a')
    app.markList.removeMarkups(deleted)
    meanwhile()
    app.field.returnMarkups(deleted)
  }
  undoDeletion(() => pan(60))
  expect([marks(), target.x]).toEqual([['a', 'b'], x])

  undoDeletion(() => app.selection.selectObject(other))
  // Returning the mark selects its panel again, which also brings b out of the waiting issues.
  expect([marks(), app.session.opened.primarySelectedObject]).toEqual([['a', 'b'], first])
  expect(app.session.field.unsavedIssues).toEqual([])
})

/** Nothing is marked yet; `goToLocked` is what a search does. */
function notingAtLocked() {
  const marked = marking()
  const { app, marks } = marked
  app.markList.removeMarkups(app.session.markList.markupRecords)
  const note = (words: string) => {
    app.ui.issueNote.value = words
    app.field.claimMarks()
  }
  const goToLocked = (panel: Object3D) => {
    app.selection.clearSelection()
    app.notices.tell('lockedFound', [panel])
  }
  return { ...marked, note, goToLocked, seen: () => [app.ui.issueNote.value, ...marks()] }
}

test('what was noted at a locked panel is its own once that is free and selected', () => {
  const { app, first, other, note, goToLocked, seen } = notingAtLocked()
  goToLocked(other.parent!)
  app.markList.addMarkups([arrow('b')])
  note('划伤')
  app.selection.selectObject(other)
  app.selection.selectObject(first)
  expect([seen(), app.session.field.unsavedIssues]).toMatchObject([[''], [{ objectId: 'block' }]])
  app.selection.selectObject(other)
  expect(seen()).toEqual(['划伤', 'b'])
})

test('a mark that was deleted at a locked panel comes back with the note from there, and with no other one', () => {
  const { app, first, other, pan, note, goToLocked, seen } = notingAtLocked()
  const [third] = app.session.opened.renderableObjects
  third!.userData['attributes'].id = 'third'
  goToLocked(other.parent!)
  app.markList.addMarkups([arrow('b')])
  note('划伤')
  const deleted = [...app.session.markList.markupRecords]
  app.markList.removeMarkups(deleted)
  goToLocked(third!)
  pan(60)
  note('漏水')
  app.selection.selectObject(first)
  // The note from the block returns together with the deleted mark, while the one from the third
  // panel goes to the list instead of joining it.
  app.field.returnMarkups(deleted)
  expect([seen(), app.session.field.unsavedIssues]).toMatchObject([['划伤', 'b'], [{ note: '漏水' }]])
})

const sessions = Array.from({ length: 100 }, (_, number) => number + 1)

test.each(sessions)(
  'whatever is done in which order, no mark is lost, and none gets into another view or to another panel (%i)',
  (session) => {
    const { app, first, other, pan } = marking()
    const { field } = app.session
    vi.stubGlobal('localStorage', createTextStore())
    vi.stubGlobal('document', { createElement: () => Object.assign(fakeElement(), { append() {} }) })
    app.session.opened.openFileInfo = { name: 'LB.3dm', size: 12, lastModified: 34 }
    app.markList.removeMarkups(app.session.markList.markupRecords)
    // The issue that the scene was built with would add an entry that no step made.
    field.siteIssues = []
    const unsaved = createUnsavedIssues(app, createMarkedViews(app))
    const { restoreIssue, restoreUnsavedIssue } = createIssueRestore(app, unsaved)
    // The numbers depend on the session alone, so a failing one can be run again with the same
    // steps.
    let state = session * 7919
    const below = (count: number) => {
      state = (state * 1103515245 + 12345) % 2 ** 31
      // The low eight bits are dropped, as they repeat quickly in such a generator. For an empty
      // list the remainder is NaN, so anyOf answers undefined, which the steps that draw issues
      // check for.
      return (state >> 8) % count
    }
    const anyOf = <Item>(items: readonly Item[]) => items[below(items.length)]
    const placeNow = () => app.session.views.orbitControls.target.x
    // For each mark, the target's x at the time of drawing. A pan changes only x, so it stands for
    // the whole view.
    const drawn = new Map<string, number>()
    const [locked] = app.session.opened.renderableObjects
    // The selecting steps pick only first and other, so what is drawn at this panel must not end
    // up under a panel's name.
    locked!.userData['attributes'].id = 'locked'
    const drawnForNone = new Set<string>()
    // True after a locked panel or an issue without an id was gone to, until something is
    // selected. Clearing the selection does not set it, because marks of the last panel may still
    // be in question then.
    let isAboutNone = false
    const steps: (() => void)[] = [
      () => {
        isAboutNone = true
        app.selection.clearSelection()
        app.notices.tell('lockedFound', [locked!])
      },
      () => {
        const mark = arrow(`mark ${drawn.size}`)
        drawn.set(mark.id, placeNow())
        if (isAboutNone) drawnForNone.add(mark.id)
        app.markList.addMarkups([mark])
        app.field.claimMarks()
      },
      () => pan(anyOf([60, -60])!),
      () => app.selection.selectObject(anyOf([first, other])!),
      () => app.selection.toggleInSelection(anyOf([first, other])!),
      () => app.selection.clearSelection(),
      () => app.field.saveSiteIssue(),
      () => {
        const issue = anyOf(field.siteIssues)
        // Else the user is asked.
        if (!issue || unsaved.looseWork().includes('标记和测量')) return
        restoreIssue(issue)
        isAboutNone = issue.objectId === ''
      },
      () => {
        // With no waiting issue to draw, a mark that is out of its view is taken out of the list
        // instead; if there is none either, the step does nothing.
        const issue = anyOf(field.unsavedIssues) ?? anyOf(unsaved.unseenIssues())?.takeOut()
        if (!issue) return
        restoreUnsavedIssue(issue)
        isAboutNone = issue.objectId === ''
      },
      () => {
        const deleted = app.session.markList.markupRecords.slice(-1)
        app.markList.removeMarkups(deleted)
        app.field.returnMarkups(deleted)
      },
    ]
    for (let step = 0; step < 40; step++) {
      anyOf(steps)!()
      if (app.session.opened.selectedMembers.size > 0) isAboutNone = false
      app.field.followView()
      const issues = [...field.unsavedIssues, ...(field.siteIssues as unknown as SiteIssue[])]
      // Collects the copies of a mark on the screen, waiting and stored. In an issue the camera
      // stands in for a mark without drawnIn, as saving drops it.
      const kept = [
        ...app.session.markList.markupRecords.map(({ id, drawnIn }) => ({ id, view: drawnIn })),
        ...issues.flatMap(({ markups, camera }) =>
          markups.map(({ id, drawnIn }) => ({ id, view: drawnIn ?? camera })),
        ),
      ]
      for (const [id, place] of drawn) {
        // A mark drawn at 60 must give [id, 60]. A lost one gives only [id], and a copy in a wrong
        // view adds a second place, such as [id, 60, 0]; equal places collapse in the set.
        const places = new Set(kept.filter((mark) => mark.id === id).map(({ view }) => view?.target[0]))
        expect([id, ...places]).toEqual([id, place])
      }
      const named = issues.filter(({ objectId }) => objectId !== '').flatMap(({ markups }) => markups)
      expect(named.filter(({ id }) => drawnForNone.has(id))).toEqual([])
    }
  },
)
