import { expect } from 'vitest'
import type { Viewer } from './page_driver.ts'

export function layerRow({ page }: Viewer, name: string) {
  return page.locator('.layer-row', { has: page.getByText(name, { exact: true }) })
}

/** Holds a finger on a row of the open panel until the sheet with its layer's actions is there. */
export async function openLayerActions(viewer: Viewer, name: string) {
  const label = (await layerRow(viewer, name).locator('.layer-name').elementHandle())!
  await label.waitForElementState('stable')
  const box = (await label.boundingBox())!
  await viewer.tap({ x: box.x + box.width / 2, y: box.y + box.height / 2 }, 700)
  await viewer.page.locator('#layerActionSheet:not(.hidden)').waitFor()
  expect(await viewer.page.textContent('#layerActionTitle')).toBe(name)
}
