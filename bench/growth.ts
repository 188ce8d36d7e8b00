/*
 * Plays one fixed list of user actions on a facade model of 5,000 panels and again on one of
 * 20,000, and notes the longest task that each action causes. The actions of a run share one
 * viewer, so each starts from the selection, view and edits that those before it left behind. The
 * figures show the actions that cost most in the large model, with their times in both.
 */
import type { Page } from 'playwright-core'
import { facadeFile } from '../tests/support/fixtures.ts'
import { findArrowTip } from '../tests/support/gizmo_tip.ts'
import { type Phone, startPhone, type Viewer } from '../tests/support/page_driver.ts'
import { ms } from './figures.ts'
import { longestTaskOf } from './probes.ts'

/**
 * Ascending order matters: measureGrowth ranks the actions by the last run, which has to be that
 * of the largest model.
 */
const sizes = [5000, 20_000]
const shownActions = 5

/**
 * Also the first corner of the cut in cutModel, whose second one is then (286, 500).
 */
const onPanel = { x: 206, y: 460 }

/**
 * Clicks by script inside the page, so the element needn't be visible or uncovered as for a real
 * tap. The selector must match exactly one element, or the locator throws.
 */
const press = (selector: string) => (viewer: Viewer) =>
  viewer.page.locator(selector).evaluate((element: HTMLElement) => element.click())

const pick = (selector: string, value: string) => (viewer: Viewer) => setValue(viewer.page, selector, value)

/** What people do with an open model, in an order in which all of it can be done. */
const actions: readonly [name: string, act: (viewer: Viewer) => Promise<unknown>][] = [
  ['selecting a panel', (viewer) => viewer.tap(onPanel)],
  ['recolouring it', recolour],
  ['undoing that', press('#undoSessionEdit')],
  ['copying it', copyToItsLayer],
  ['undoing the copy', press('#undoSessionEdit')],
  ['isolating it', press('#isolateSelectionTool')],
  ['ending the isolation', press('#cancelIsolationTool')],
  ['hiding it', press('#hideSelectionTool')],
  ['showing what is hidden', press('#showHiddenObjectsTool')],
  ['switching the edges off', press('#modelEdgesEnabled')],
  ['switching the edges on', press('#modelEdgesEnabled')],
  ['rendered view', pick('#displayModeSelect', 'rendered')],
  ['wireframe view', pick('#displayModeSelect', 'wireframe')],
  ['shaded view', pick('#displayModeSelect', 'shaded')],
  ['cutting the model', cutModel],
  ['turning the cut', press('#sectionClippingFlip')],
  ['ending the cut', press('#sectionClippingDeleteButton')],
  ['selecting all', press('#selectAllObjectsTool')],
  ['dragging all', dragSelection],
  ['undoing the drag', press('#undoSessionEdit')],
  ['aligning all', press('[data-advanced-command=align-left]')],
  ['undoing the alignment', press('#undoSessionEdit')],
  ['recolouring all', recolour],
  ['undoing the colours', press('#undoSessionEdit')],
  ['reversing all', press('#reverseDirectionTool')],
  ['joining all', press('#joinSurfacesPreviewButton')],
  ['the smallest box around all', press('#minimumBoundingBoxTool')],
  ['resetting the settings', press('#resetSettings')],
  ['searching a panel', searchPanel],
]

function setValue(page: Page, selector: string, value: string) {
  return page.locator(selector).evaluate((element, text) => {
    ;(element as HTMLInputElement).value = text
    // Setting a value by script fires no events, so the page would not notice it. They bubble to
    // reach listeners on ancestors too.
    for (const type of ['input', 'change']) element.dispatchEvent(new Event(type, { bubbles: true }))
  }, value)
}

async function recolour(viewer: Viewer) {
  await press('#objectPropertiesTool')(viewer)
  await setValue(viewer.page, '#objectPropertiesColorSource', 'object')
  await setValue(viewer.page, '#objectPropertiesColor', '#ff0000')
  await press('#applyObjectProperties')(viewer)
}

async function copyToItsLayer(viewer: Viewer) {
  await press('#layersButton')(viewer)
  // Stands in for the long press or right click that asks for a context menu. The first row is
  // taken, whichever layer that is.
  await viewer.page.locator('.layer-row').first().dispatchEvent('contextmenu')
  await press('#copyObjectsToLayerAction')(viewer)
  await press('#closeLayers')(viewer)
}

async function cutModel(viewer: Viewer) {
  await press('#sectionPreviewButton')(viewer)
  await press('[data-section-plane-orientation="horizontal"]')(viewer)
  for (const corner of [onPanel, { x: onPanel.x + 80, y: onPanel.y + 40 }]) await viewer.tap(corner)
  await viewer.toastText('剖切面已建立')
  await press('#closeSectionClipping')(viewer)
}

async function searchPanel(viewer: Viewer) {
  await press('#fieldButton')(viewer)
  await setValue(viewer.page, '#boardSearch', 'GB-1234')
  await press('#searchBoard')(viewer)
  await press('#closeField')(viewer)
}

/**
 * Needs a selection, which the action before it in the list makes.
 */
async function dragSelection(viewer: Viewer) {
  const { page, drag } = viewer
  await press('#toggleTransformGizmo')(viewer)
  const tip = await findArrowTip(page, 'X')
  // Throwing here ends the whole measurement, rather than giving a small figure for a drag that
  // moved nothing.
  if (!tip) throw new Error('No gizmo in the view')
  await drag([{ from: tip, to: { x: tip.x + 60, y: tip.y + 20 } }])
}

async function longestTasks(phone: Phone, panels: number): Promise<Map<string, number>> {
  const viewer = await phone.openViewer()
  await viewer.openModel((await facadeFile({ panels, layers: 40 })).path)
  const tasks = new Map<string, number>()
  // One at a time, because the actions depend on each other's outcome. The name is the key, so two
  // actions of the same name would leave only the later figure.
  for (const [name, act] of actions) tasks.set(name, await longestTaskOf(viewer.page, () => act(viewer)))
  await viewer.close()
  return tasks
}

/** How long the page's thread is kept busy at a stretch by the dearest actions, in a small model and in a large one. */
export async function measureGrowth(): Promise<Record<string, string>> {
  const phone = await startPhone()
  try {
    const runs: Map<string, number>[] = []
    // The runs are awaited in turn, so that the two models do not compete for the processor.
    for (const panels of sizes) runs.push(await longestTasks(phone, panels))
    const last = runs.at(-1)!
    // Dearest first by the large model: 120, 300 and 80 ms give the order 300, 120, 80. Both runs
    // have the same keys, so the lookups below find a time in each.
    const names = [...last.keys()].sort((one, other) => last.get(other)! - last.get(one)!)
    const figures = {
      'longest task with panels': sizes.map((panels) => panels.toLocaleString('en')).join(', '),
    }
    // The times in a row stand in the order of the sizes in the heading row.
    for (const name of names.slice(0, shownActions))
      Object.assign(figures, { [name]: runs.map((tasks) => ms(tasks.get(name)!)).join(', ') })
    return figures
  } finally {
    await phone.close()
  }
}
