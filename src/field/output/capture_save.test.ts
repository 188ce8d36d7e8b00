/*
 * Runs one capture end to end with the animation frame and the host object stubbed, and checks
 * which title reaches `savePng`. The renderer stub changes the selection halfway, so the test
 * passes only when the title is built before rendering starts.
 */
import { Group } from 'three'
import { afterEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { createCaptureSave } from './capture_save.ts'

afterEach(() => vi.unstubAllGlobals())

test('a capture is named after the panel that was selected when it began', async () => {
  const titles: string[] = []
  vi.stubGlobal('window', globalThis)
  // Calls back at once, so `nextPaint` has only its timeout left to wait for.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => run())
  vi.stubGlobal('TavikNative', { savePng: (_: string, title: string) => titles.push(title) })
  const app = { ...createRecordingApp().app, ui: createFakeUi() }
  app.session.opened.currentModel = new Group()
  Object.assign(app.session.shell, { renderer: { getContext: () => ({ isContextLost: () => false }) } })
  let selected = 'GB-310'
  const renderTiledCapture = async () => {
    // A title read after the rendering would carry GB-311.
    selected = 'GB-311'
    return { dataUrl: 'data:image/png;base64,AA==', width: 1, height: 1 }
  }
  const { saveHighResolutionCapture } = createCaptureSave(
    app,
    { renderTiledCapture } as never,
    () => selected,
  )
  await saveHighResolutionCapture('top', 'single', {} as never)
  expect(titles).toEqual(['GB-310 · 顶视图高清截取'])
})
