import { readFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editedLayers, polysurface, text } from './support/edited_model.ts'
import { createWholeApp, stubPage } from './support/whole_app.ts'

const heardBy: string[] = []

vi.mock('../src/base/interaction/notices.ts', async (importOriginal) => {
  const { createNotices } = await importOriginal<typeof import('../src/base/interaction/notices.ts')>()
  return {
    createNotices() {
      const notices = createNotices()
      const hear: typeof notices.hear = (name, listener) => {
        const [, folder] = new Error().stack!.split('\n')[2]!.match(/src\/(\w+)\//)!
        heardBy.push(folder!)
        notices.hear(name, listener)
      }
      return { ...notices, hear }
    },
  }
})

beforeEach(() => {
  heardBy.length = 0
  stubPage()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function openPanels() {
  const { app, openModel } = createWholeApp(() => {})
  const panels = [polysurface(1), polysurface(1).translateX(3), text('B-1', 1).translateX(6)]
  openModel(editedLayers, ...panels)
  vi.runAllTimers()
  const { selection } = app
  const select = (...numbers: number[]) =>
    selection.selectItems(numbers.map((number) => selection.resolveSelectionItem(panels[number]!)))
  return { app, panels, select }
}

/** The names of the operations as they are called, each of them done as always. */
function watch(...operations: [services: object, name: string][]): string[] {
  const called: string[] = []
  for (const [services, name] of operations) {
    const operation = Reflect.get(services, name)
    Reflect.set(services, name, (...given: unknown[]) => {
      called.push(name)
      return operation(...given)
    })
  }
  return called
}

test('the folders hear what happens from the ground up, as the guide to the code draws them', () => {
  createWholeApp(() => {})
  const guide = readFileSync(new URL('../docs/finding_your_way.md', import.meta.url), 'utf8')
  const floors = [...guide.match(/^`page` → .*$/m)![0].matchAll(/`(\w+)`/g)].map(([, folder]) => folder!)
  const inOrder = heardBy.toSorted((one, other) => floors.indexOf(one) - floors.indexOf(other))
  expect(new Set(heardBy).size).toBeGreaterThan(8)
  expect(heardBy).toEqual(inOrder)
})

test('marks of another panel leave, and those of this one come back, before the gizmo may move the view', () => {
  const { app, select } = openPanels()
  const called = watch(
    [app.field, 'followSelection'],
    [app.selection, 'renderSelectionDetails'],
    [app.edit, 'attachTransformGizmo'],
  )
  select(0)
  expect(called).toEqual(['followSelection', 'renderSelectionDetails', 'attachTransformGizmo'])
})

test('a note that is typed before any model is open is no work to be lost with one', () => {
  const { app } = createWholeApp(() => {})
  app.ui.issueNote.value = '渗水'
  expect(app.shell.unsavedWork()).toBe('')
})

test('the panel of the gizmo comes back when a command that waits for objects ends the pick of a workplane', () => {
  const { app, select } = openPanels()
  const { ui, edit, planeTools, selection } = app
  edit.setTransformGizmoEnabled(true)
  select(0)
  planeTools.startWorkplanePick('three-point')
  selection.startSelectionCommand('群组', () => {}, { needs: 2 })
  expect(ui.workplanePanel.classList.contains('hidden')).toBe(true)
  expect(ui.transformPanel.classList.contains('hidden')).toBe(false)
})

test('marks are laid out anew once when the four views come, and not when a tool is taken in them', () => {
  const { app } = openPanels()
  const called = watch([app.markupTools, 'redrawMarkupLayer'])
  app.navigation.setQuadViewEnabled(true)
  expect(called).toHaveLength(1)
  app.shell.setToolMode('select')
  expect(called).toHaveLength(1)
  app.navigation.activateQuadView('top')
  expect(called).toHaveLength(2)
})

test('the guide of every tool and the turntable speak of the view that is worked in', () => {
  const { app } = openPanels()
  app.navigation.setQuadViewEnabled(true)
  app.navigation.activateQuadView('top')
  app.edit.startDrawingTool('duplicate-edge')
  expect(app.ui.drawingGuideText.textContent).toContain('单指拖动平移')
  expect(app.ui.autoOrbitHint.textContent).toContain('顶视图')
  app.navigation.activateQuadView('iso')
  expect(app.ui.drawingGuideText.textContent).toContain('单指拖动旋转')
  app.navigation.setQuadViewEnabled(false)
  expect(app.ui.autoOrbitHint.textContent).toContain('围绕当前观察中心')
})

test('the quick settings of a view close with the model that they tell of', () => {
  const { app } = openPanels()
  app.pageControls.openQuadViewModePicker('iso')
  expect(app.session.pageControls.modePickerView).toBe('iso')
  app.opened.closeModel()
  expect(app.session.pageControls.modePickerView).toBe('')
})

test('an edited text has the panels numbered anew once, and a moved one only if it numbers any', () => {
  const { app, panels } = openPanels()
  const { id } = app.edit.listTextRecords()[0]!
  const called = watch([app.field, 'scheduleSearchIndexBuild'], [app.field, 'renumberMoved'])
  app.edit.replaceTexts([{ id, beforeText: 'B-1', afterText: 'B-2' }])
  expect(called).toEqual(['scheduleSearchIndexBuild'])
  app.edit.refreshAfterTransform([panels[2]!])
  expect(called).toEqual(['scheduleSearchIndexBuild', 'renumberMoved'])
})
