/*
 * Checks which changes count as unsaved work, and when replacing work has to ask first. Each row
 * of the table gets a freshly opened app with two selected objects, does something to it, and
 * compares the names that `unsavedWork` returns, where an empty string means that nothing would be
 * lost. Most rows go through the app's own edits, so that undoing or saving is tested along with
 * the change.
 */
import type { Object3D } from 'three'
import { expect, test, vi } from 'vitest'
import { openEditedModel, polysurface } from '../../tests/support/edited_model.ts'
import type { App } from '../app.ts'
import { createSiteIssues } from '../field/issues/site_issues.ts'
import { normalizeMarkupAnchor } from '../mark_list/core/markup_plane.ts'
import { captureTransformSnapshot } from '../session_edit/core/transform_snapshot.ts'

// Callbacks handed to it are never run, so nothing that waits for a frame happens in these tests.
vi.stubGlobal('requestAnimationFrame', () => 0)

/**
 * Rows add a spread copy, so that writing to a record, as with `x2 = 0.5`, leaves this one as it
 * was stored.
 */
const arrow = { id: 'a', type: 'arrow', color: '#ff0000', x1: 0.2, y1: 0.3, x2: 0.4, y2: 0.1 } as const

function open() {
  const [panel, mate] = [polysurface(2), polysurface(1)]
  const { app, select } = openEditedModel(panel, mate)
  select(panel, mate)
  Object.assign(app.ui.issueNote, { value: '' })
  createSiteIssues(app)
  const { unsavedWork: lost, replaceWork } = app.shell
  return { app, panel, select, lost, replaceWork }
}

function move(object: Object3D, { edit }: App) {
  // Must be taken before the position changes: it is the state that an undo goes back to.
  const before = captureTransformSnapshot([object])
  object.position.x += 5
  edit.recordTransformEdit('移动', before)
}

/**
 * Work begins at three points, so the rows with 2 and 4 lie on either side of the limit. The
 * points may share one array, since just their number is counted.
 */
function drawPoints({ session }: App, count: number) {
  session.shell.runningTool = { points: Array(count).fill([0, 0, 0]) } as never
}

function editLayer(action: 'rename' | 'create' | 'delete', { ui, session, layerTools }: App) {
  session.layerTools.layerActionSheetIndex = 2
  layerTools.openLayerEditDialog(action)
  ui.layerEditName.value = '三层'
  layerTools.applyLayerEdit()
}

/**
 * Leaves the text in no list of the open model, but in an unsaved issue, after it was noted as
 * stored in a snapshot. With an empty note nothing is lost; a note makes the issue count.
 */
function listSnapshotText({ markList, session }: App, note: string) {
  const text = { id: 'a', type: 'text', color: '', text: '缝隙' } as const
  markList.addMarkups([{ ...text }])
  markList.noteStoredMarkups([text], 'snapshot')
  markList.removeMarkups(session.markList.markupRecords)
  session.field.unsavedIssues = [{ note, markups: [normalizeMarkupAnchor(text)] } as never]
}

test.each<[string, string, (opened: ReturnType<typeof open>) => void]>([
  ['nothing', '', () => {}],
  ['a moved panel', '模型修改', ({ app, panel }) => move(panel, app)],
  [
    'a moved panel that was put back',
    '',
    ({ app, panel }) => {
      move(panel, app)
      app.edit.runHistoryStep('undo')
    },
  ],
  [
    'a moved section plane',
    '',
    ({ app }) => {
      app.session.display.sectionPlanePlaced = true
      move(app.session.display.sectionPlaneHandle, app)
    },
  ],
  ['a group', '模型修改', ({ app }) => app.edit.groupSelectionTemporarily()],
  [
    'a group that was dissolved',
    '',
    ({ app }) => {
      app.edit.groupSelectionTemporarily()
      app.edit.dissolveSelectedGroup()
    },
  ],
  [
    'a surface that is apart',
    '模型修改',
    ({ app, panel, select }) => {
      select(panel)
      app.edit.explodeSelection()
    },
  ],
  [
    'a surface that is apart, in a copy that was taken back',
    '',
    ({ app, panel, select }) => {
      select(panel)
      app.edit.assignSelectionToLayer(2, true)
      app.edit.explodeSelection()
      // A single step back must leave nothing to lose, although two edits came before it.
      app.edit.runHistoryStep('undo')
    },
  ],
  ['two points of a curve', '', ({ app }) => drawPoints(app, 2)],
  ['four points of a curve', '尚未完成的绘制', ({ app }) => drawPoints(app, 4)],
  ['a renamed layer', '模型修改', ({ app }) => editLayer('rename', app)],
  ['a new layer', '模型修改', ({ app }) => editLayer('create', app)],
  ['a deleted layer', '模型修改', ({ app }) => editLayer('delete', app)],
  ['an arrow', '标记和测量', ({ app }) => app.markList.addMarkups([{ ...arrow }])],
  [
    'an arrow that was saved, after the phone was turned',
    '',
    ({ app }) => {
      app.markList.addMarkups([{ ...arrow }])
      app.markList.noteStoredMarkups([arrow], 'issue')
      // Shifts the marks after they were saved; that they follow the view must not count as a
      // change by the user.
      app.markList.moveMarkupsWithView(0.5, 2)
    },
  ],
  [
    'an arrow that was saved and then moved',
    '标记和测量',
    ({ app }) => {
      app.markList.addMarkups([{ ...arrow }])
      app.markList.noteStoredMarkups([arrow], 'issue')
      app.session.markList.markupRecords[0]!.x2 = 0.5
    },
  ],
  ['a text for another panel, in a snapshot, too', '', ({ app }) => listSnapshotText(app, '')],
  [
    'the same with a note, which no snapshot holds',
    '其他构件的标记和备注',
    ({ app }) => listSnapshotText(app, '折边反了'),
  ],
  [
    'a note and a view',
    '问题备注、命名视图',
    ({ app }) => {
      app.shell.countAsWork({ 问题备注: () => true, 命名视图: () => true })
    },
  ],
])('%s is lost as "%s"', (_, named, work) => {
  const opened = open()
  work(opened)
  expect(opened.lost()).toBe(named)
})

test('who replaces work asks when some of it would be lost, and else does not wait', async () => {
  const { app, replaceWork } = open()
  const questions: string[] = []
  let replaced = 0
  const replace = () => void replaced++
  // `push` returns the new length, so the first question is answered with no (1 > 1) and the
  // second with yes (2 > 1).
  app.shell.askUser = async ({ text }) => questions.push(text) > 1
  app.markList.addMarkups([{ ...arrow }])
  // Deliberately not awaited: with nothing lost among the kinds named, `replace` runs before the
  // first wait, so the count is 1 at once. The unsaved arrow is of another kind and raises no
  // question.
  replaceWork('恢复快照', ['命名视图'], replace)
  expect([replaced, questions]).toEqual([1, []])
  await replaceWork('清空标记', ['标记和测量'], replace)
  expect([replaced, questions]).toEqual([1, [expect.stringContaining('未保存的标记和测量将丢失')]])
  await replaceWork('清空标记', ['标记和测量'], replace)
  expect(replaced).toBe(2)
})
