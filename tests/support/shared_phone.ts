import { afterAll, beforeAll, onTestFinished } from 'vitest'
import { type Phone, startPhone, type ViewerOptions } from './page_driver.ts'

/**
 * The browser and the served page for all tests of a file. Every viewer is like a phone of its own, and closes with the test that opened
 * it, also when that failed: neither its second try nor the next test finds anything of it.
 */
export function sharedPhone() {
  let phone: Phone
  beforeAll(async () => {
    phone = await startPhone()
  })
  afterAll(() => phone?.close())

  async function openViewer(options?: ViewerOptions) {
    const viewer = await phone.openViewer(options)
    onTestFinished(viewer.close)
    return viewer
  }

  /** A viewer in which a model stands. */
  async function openModel(file: { path: string } | Promise<{ path: string }>, options?: ViewerOptions) {
    const { path } = await file
    const viewer = await openViewer(options)
    await viewer.openModel(path)
    return viewer
  }

  return {
    openViewer,
    openModel,
    get site() {
      return phone.site
    },
  }
}
