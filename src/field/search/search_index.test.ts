/*
 * Checks how the panel-number index is built, renewed and given up, and what a component search
 * finds with it and without it. The helper `searching` joins a search index and a component search
 * to one scene app, so both work on the same session. Nothing is indexed before a test calls
 * `scheduleSearchIndexBuild`: a small model then has its index at once, a large one after the
 * timers have run. Several tests replace single functions of the app to see when the index calls
 * them or to change what they answer.
 */
import { Box3, BoxGeometry, Group, Mesh, type Object3D, Vector3 } from 'three'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSceneApp } from '../../../tests/support/scene_app.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { createSearchRecord } from '../../open_model/core/search_record.ts'
import { createDisplayIndex } from '../../open_model/display_index.ts'
import { createObjectLookups } from '../../open_model/object_lookups.ts'
import { createComponentSearch } from './component_search.ts'
import { createSearchIndex } from './search_index.ts'

// Faking these two is enough for `vi.runAllTimers` to carry a deferred build to its end.
beforeEach(() => vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => vi.useRealTimers())

/**
 * A cube of 10 around `x`, so that `x` = 50 covers 45 to 55. The floor "3F" stands in the user
 * strings alone: whoever finds a panel by it got it from the index.
 */
function panel(name: string, x = 0): Mesh {
  const mesh = new Mesh(new BoxGeometry(10, 10, 10))
  mesh.position.x = x
  const attributes = { id: `id-${name}`, name, layerIndex: 0, userStrings: [['楼层', '3F']], geometry: {} }
  Object.assign(mesh.userData, { objectType: 'Mesh', attributes })
  return mesh
}

/**
 * Builds the object records by hand, as the index and the search read them from the session.
 * `isLarge` sets the policy that defers the build.
 */
function searching(objects: Object3D[], { isLarge = false } = {}) {
  const { app } = createSceneApp(...objects)
  const { opened, field } = app.session
  const { noteComponentText, objectRecordOf } = createDisplayIndex(app, createObjectLookups(app))
  Object.assign(app.opened, { layerDisplayName: () => '面板', noteComponentText, objectRecordOf })
  Object.assign(opened.modelPerformancePolicy, { deferSearchIndex: isLarge })
  // The text of each record starts with name and layer alone. A build adds what it knows of the
  // component through `noteComponentText`.
  opened.objectRecords = opened.renderableObjects.map((object) => {
    const nameOf = () => object.userData['attributes'].name as string
    const record = createSearchRecord(object, 'Mesh', new Box3().setFromObject(object), {
      nameOf,
      layerNameOf: () => '面板',
      searchTextOf: () => `${nameOf().toLowerCase()} 面板`,
    })
    // The record is also kept on the object, where a test can renew its box after a move.
    dataOf(object).tavikSearchRecord = record
    return record
  })
  app.opened.recordsWithText = (text) => opened.objectRecords.filter(({ corpus }) => corpus.includes(text))
  const index = createSearchIndex(app)
  const { searchFieldComponents } = createComponentSearch(app)
  const found = (text: string) => searchFieldComponents(text).results.map(({ name }) => name)
  return { app, field, opened, index, found }
}

test('the index of a large model is built later; until then names and layers are searched', () => {
  const { opened, index, found } = searching([panel('GB-12'), panel('gb-1')], { isLarge: true })
  index.scheduleSearchIndexBuild()
  expect(index.isIndexPending()).toBe(true)
  // The exact name comes before the longer one, although GB-12 is first in the model.
  expect(found('gb-1')).toEqual(['gb-1', 'GB-12'])
  expect(found('3f')).toEqual([])

  vi.runAllTimers()
  expect(index.isIndexPending()).toBe(false)
  expect(opened.fieldRecordByObject.get(opened.renderableObjects[0]!)?.boardNumbers).toEqual(['GB-12'])
  expect(found('3f')).toEqual(['GB-12', 'gb-1'])
})

test.each([
  ['GB310', 'GB-310'],
  ['gb 310', 'GB-310'],
  ['ＧＢ_３１', 'GB-310'],
  ['lb-302', 'LB302'],
  ['GB(310', undefined],
  ['-', 'GB-310'],
])('"%s" finds %s', (typed, name) => {
  const { index, found } = searching([panel('GB-310'), panel('LB302', 50), panel('GB.1', 90)])
  index.scheduleSearchIndexBuild()
  // Case, spaces, underscores and full-width characters make no difference, and the start of a
  // number is enough: "ＧＢ_３１" reaches GB-310. A parenthesis does make one, so "GB(310" finds
  // nothing.
  expect(found(typed)[0]).toBe(name)
})

test('of panels with the same number those that are seen come first, and the others say that they are not', () => {
  const [former, hidden, seen, longer] = [panel('GB-1'), panel('GB-1'), panel('GB-1'), panel('GB-12')]
  const { app, index } = searching([longer, former, hidden, seen])
  for (const object of [former, hidden]) object.visible = false
  index.scheduleSearchIndexBuild()
  const { results } = createComponentSearch(app).searchFieldComponents('gb-1')
  // The match counts before visibility: GB-12 is seen, yet it comes after the hidden panels whose
  // number fits exactly.
  expect(results.map(({ object }) => object)).toEqual([seen, former, hidden, longer])
  expect(results.map(({ facts }) => facts.includes('未显示'))).toEqual([false, true, true, false])
})

test('a number without its dashes finds every panel that it may mean', () => {
  const { index, found } = searching([panel('B1-112'), panel('B11-12', 50), panel('B1-113', 90)])
  index.scheduleSearchIndexBuild()
  // Without dashes B1-112 and B11-12 both read B1112, while B1-113 reads B1113 and stays out.
  expect(found('b1112')).toEqual(['B1-112', 'B11-12'])
})

test('what a filter looks for in a large model shows once the index has found it', () => {
  const { app, index } = searching([panel('GB-1')], { isLarge: true })
  const passes: boolean[] = []
  app.session.opened.filterTerms = ['3f']
  // Each pass notes whether the build was still pending. A single `false` means one pass, made
  // after the new texts were in place.
  app.display.runVisibilityPass = () => void passes.push(index.isIndexPending())
  index.scheduleSearchIndexBuild()
  vi.runAllTimers()
  expect(passes).toEqual([false])
})

test('texts in a large model make room for the number of the selected panel once the index knows it', () => {
  const { app, index } = searching([panel('GB-1')], { isLarge: true })
  const passes: boolean[] = []
  // The deferred build asks for this after its last step; a build done at once doesn't.
  app.display.scheduleAnnotationLodUpdate = () => void passes.push(index.isIndexPending())
  index.scheduleSearchIndexBuild()
  vi.runAllTimers()
  expect(passes).toEqual([false])
})

test('a number that came beside no panel names the one that it stands beside now', () => {
  const [near, far, text] = [panel('', 0), panel('', 100), new Group()]
  Object.assign(text.userData, { objectType: 'Text', annotation: { kind: 'Text', text: 'LB-7' } })
  const { app, field, opened, index } = searching([near, far, text])
  app.session.display.modelBounds.setFromObject(opened.currentModel!)
  // The label record holds this very vector, so `moveTo` moves the label by changing it. At 50 the
  // text is 45 from either cube, too far to name one.
  const position = new Vector3(50, 0, 0)
  opened.annotationLabelRecords = [{ object: text, text: 'LB-7', lower: 'lb-7', position } as never]
  index.scheduleSearchIndexBuild()
  const numbers = () => [near, far].map((object) => opened.fieldRecordByObject.get(object)?.number)
  const moveTo = (object: Object3D, x: number) => {
    object.position.x = x
    object.updateMatrixWorld()
    if (object === text) position.x = x
    else dataOf(object).tavikSearchRecord!.box = new Box3().setFromObject(object)
    index.renumberMoved([object])
  }
  // At 90 the text is 5 from the far cube, which begins at 95.
  moveTo(text, 90)
  expect(numbers()).toEqual(['', 'LB-7'])
  moveTo(text, 50)
  expect(numbers()).toEqual(['', ''])
  for (const _ of ['moved', 'moved again']) {
    // Now the near cube covers 38 to 48 and comes within 2 of the text. The text itself didn't
    // move: it is looked at again because it was loose and the panel came into reach.
    moveTo(near, 43)
    expect(numbers()).toEqual(['LB-7', ''])
    // Undone.
    moveTo(near, 0)
    expect(numbers()).toEqual(['', ''])
  }

  // A large model has thousands of dimensions, which name nothing.
  Object.assign(opened.annotationLabelRecords[0]!, { text: '2400' })
  const { fieldSearchIndex } = field
  moveTo(text, 90)
  // The same object, not just an equal one: a rebuild would have installed a new index.
  expect(field.fieldSearchIndex).toBe(fieldSearchIndex)
})

test('in a large model the panels keep their names while a move has them looked up anew', () => {
  const text = new Group()
  Object.assign(text.userData, { objectType: 'Text', annotation: { kind: 'Text', text: 'LB-7' } })
  const { opened, index, found } = searching([panel('GB-1'), text], { isLarge: true })
  opened.annotationLabelRecords = [{ object: text, text: 'LB-7', lower: 'lb-7' } as never]
  index.scheduleSearchIndexBuild()
  vi.runAllTimers()
  // The second one while the first is still looked at.
  for (const _ of ['moved', 'undone']) {
    // Unlike a scheduled build, this doesn't clear the former index first. The second call comes
    // while a build is pending, and starts it anew without asking what was moved.
    index.renumberMoved([text])
    expect(index.isIndexPending()).toBe(true)
    expect(opened.fieldRecordByObject.get(opened.renderableObjects[0]!)?.number).toBe('GB-1')
    expect(found('3f')).toEqual(['GB-1'])
  }
})

test('a build that was given up installs nothing', () => {
  const { field, index } = searching([panel('GB-1')], { isLarge: true })
  index.scheduleSearchIndexBuild()
  index.cancelSearchIndexBuild()
  vi.runAllTimers()
  // Scheduling had already cleared the index, so it stays empty instead of going back to a former
  // one.
  expect(field.fieldSearchIndex).toBeNull()
})

test('a rebuild replaces what the filters know of an object', () => {
  const [kept, exploded] = [panel('GB-1'), panel('GB-2')]
  const { opened, index } = searching([kept, exploded])
  index.scheduleSearchIndexBuild()
  const texts = () => opened.objectRecords.map(({ corpus }) => corpus)
  expect(texts()[1]).toContain('3f')
  // An exploded object counts as replaced and is left out of the index. The rebuild must then
  // empty its component text, or a filter for "3f" would go on finding it.
  exploded.userData['tavikSessionBrepExploded'] = true
  const [first] = texts()
  index.scheduleSearchIndexBuild()
  expect(texts()).toEqual([first, 'gb-2 面板'])
})

test('what was deleted when the index was built is found again once it is back', () => {
  const [gone, left] = [panel('GB-1'), panel('GB-1')]
  // One group makes both panels one component, so the search gives one result for the two.
  for (const part of [gone, left]) part.userData['attributes'].groupIds = ['group']
  const { app, index } = searching([gone, left])
  const { searchFieldComponents } = createComponentSearch(app)
  const found = () => searchFieldComponents('gb-1').results.map(({ object }) => object)
  const removed = new Set<Object3D>([gone, left])
  // Both are deleted before the build and still indexed, since the search is what leaves deleted
  // objects out. No rebuild is needed when one comes back.
  app.opened.isSessionRemoved = (object) => removed.has(object)
  index.scheduleSearchIndexBuild()
  expect(found()).toEqual([])
  removed.delete(left)
  expect(found()).toEqual([left])
  removed.delete(gone)
  // With both back, the first part stands for the component again.
  expect(found()).toEqual([gone])
})

test('without an index a text finds the object beside it, unless that was deleted', () => {
  const [near, far] = [panel('A', 0), panel('B', 100)]
  const { app, opened, found } = searching([near, far])
  // The text at 20 is 15 from the first cube and 75 from the second. It lends its own words to the
  // result as a name.
  opened.annotationLabelRecords = [{ text: 'LB-7', lower: 'lb-7', position: new Vector3(20, 0, 0) } as never]
  const { searchFieldComponents } = createComponentSearch(app)
  expect(searchFieldComponents('lb').results).toMatchObject([
    { object: near, name: 'LB-7', isNearLabel: true },
  ])
  Object.assign(app.opened, { isSessionRemoved: (object: Object3D) => object === near })
  expect(searchFieldComponents('lb').results).toMatchObject([{ object: far }])
  expect(found('  ')).toEqual([])
})
