/*
 * Runs a fixed chain of page commands on one large model and gives two times for each named one.
 * All steps share a single viewer and keep their order, since later ones work on what earlier ones
 * selected, changed or opened. Each step runs inside two nested probes, so one run yields both its
 * longest task and its script time.
 */
import { facadeFile } from '../tests/support/fixtures.ts'
import { startPhone, type Viewer } from '../tests/support/page_driver.ts'
import { ms } from './figures.ts'
import { longestTaskOf, scriptTimeOf } from './probes.ts'

/**
 * Clicks through the DOM, so the element needs neither to be visible nor within reach of a finger.
 */
const press = (selector: string) => (viewer: Viewer) =>
  viewer.page.locator(selector).evaluate((element: HTMLElement) => element.click())

const choose = (values: Record<string, string>) => (viewer: Viewer) =>
  viewer.page.evaluate((entries) => {
    for (const [id, value] of Object.entries(entries)) {
      const field = document.getElementById(id) as HTMLInputElement
      field.value = value
      // Setting `value` from script fires no events, so both are sent by hand, and they bubble to
      // listeners further up.
      for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }))
    }
  }, values)

/** Those without a name only lead to the next one. */
const steps: readonly [name: string, act: (viewer: Viewer) => Promise<unknown>][] = [
  ['selecting all', press('#selectAllObjectsTool')],
  ['analysing the edges', press('#nakedEdgeAnalysisTool')],
  ['', press('#nakedEdgeAnalysisTool')],
  ['', press('#objectPropertiesTool')],
  ['', choose({ objectPropertiesColorSource: 'object', objectPropertiesColor: '#ff0000' })],
  ['recolouring', press('#applyObjectProperties')],
  ['reversing', press('#reverseDirectionTool')],
  ['', press('#undoSessionEdit')],
  ['the smallest box', press('#minimumBoundingBoxTool')],
  ['', press('#fieldButton')],
  ['', choose({ floorFilter: '12F' })],
  ['filtering', press('#applyFilters')],
]

/**
 * What commands for all of 20,000 panels cost the page's thread, from the tap until it rests again. Each is given once, as people do:
 * code runs slower the first time.
 */
export async function measureCommands(): Promise<Record<string, string>> {
  const { path } = await facadeFile({ panels: 20_000, layers: 40 })
  const figures: Record<string, string> = {}
  const phone = await startPhone()
  try {
    const viewer = await phone.openViewer()
    await longestTaskOf(viewer.page, () => viewer.openModel(path))
    for (const [name, act] of steps) {
      // Set from within the outer probe, whose own result is only the script time.
      let longest = 0
      const script = await scriptTimeOf(viewer.page, async () => {
        longest = await longestTaskOf(viewer.page, () => act(viewer))
      })
      // Steps with an empty name are run like the others but leave no figures.
      if (name) Object.assign(figures, { [name]: ms(longest), [`${name}, all its script`]: ms(script) })
    }
  } finally {
    await phone.close()
  }
  return figures
}
