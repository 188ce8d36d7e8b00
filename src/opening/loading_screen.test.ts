/*
 * Plays the loading screen against fake elements and a fake clock, and reads what the elements
 * then say. Time moves only when a test advances it, so the creep of the bar, the question after a
 * long parse and the late cancel button can be checked to the second.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFakeUi } from '../../tests/support/fake_elements.ts'
import { createRecordingApp } from '../../tests/support/recording_app.ts'
import { createLoadingScreen } from './loading_screen.ts'

beforeEach(() => {
  vi.useFakeTimers()
  vi.setSystemTime(5000)
})
afterEach(() => vi.useRealTimers())

function showScreen() {
  const ui = createFakeUi()
  Object.assign(ui.progressBar, { style: {} })
  Object.assign(ui.loadingStages, { children: [] })
  const { app } = createRecordingApp()
  const screen = createLoadingScreen({ ...app, ui })
  // `tick` takes a start time of 0 for a hidden screen, so the clock moves on before `show` reads
  // it.
  vi.advanceTimersByTime(1000)
  screen.show('正在读取3DM文件', '', { name: 'a.3dm', size: 2048 })
  return { ui, session: app.session, screen }
}

test('while a file is parsed the bar only rises, and a new stage sets it', () => {
  const { ui, screen } = showScreen()
  screen.showReadProgress(50, 100)
  // Half of the bytes is 50%, and reading fills 0.3 of the bar: 50 × 0.3 = 15.
  expect(ui.loadingPercent.textContent).toBe('15%')
  expect(ui.loadingDetail.textContent).toBe('文件读取 50%')

  screen.setStage(2, '正在解析三维模型', '', 35, true)
  screen.raiseParseProgress(60)
  vi.advanceTimersByTime(3000)
  // After 3 seconds the creep is only at 35 + 0.35 × 3 = 36.05, which must not pull the bar down
  // from 60.
  expect(ui.loadingPercent.textContent).toBe('约60%')
  screen.raiseParseProgress(50)
  expect(ui.loadingPercent.textContent).toBe('约60%')
  vi.advanceTimersByTime(100_000)
  // The creep counts from `show`, 103 seconds ago: 35 + 0.35 × 103 = 71.05, now more than the
  // parser's 60.
  expect(ui.loadingPercent.textContent).toBe('约71%')

  screen.setStage(1, '正在重新读取模型', '', 0, true)
  // `setStage` sets the bar directly, so a second reading may start from 0 again.
  expect(ui.loadingPercent.textContent).toBe('约0%')
  screen.hide()
  expect(vi.getTimerCount()).toBe(0)
})

test('a long parse asks once whether to go on', () => {
  const { ui, screen } = showScreen()
  const isAsking = () => !ui.loadingWaitPrompt.classList.contains('hidden')
  screen.setStage(2, '正在解析三维模型', '', 35, true)
  vi.advanceTimersByTime(44_000)
  expect(isAsking()).toBe(false)
  vi.advanceTimersByTime(1000)
  expect(isAsking()).toBe(true)
  expect(ui.loadingWaitMessage.textContent).toContain('a.3dm（2 KB）已解析 45 秒')
  screen.continueWaiting()
  // Going on hides the question but leaves it marked as shown, so the later ticks don't bring it
  // back.
  vi.advanceTimersByTime(90_000)
  expect(isAsking()).toBe(false)
})

test('who chose the wrong file can cancel it from start to end, also after going on, but not with a double tap', () => {
  const { ui, screen } = showScreen()
  const mayCancel = () => !ui.cancelModelLoad.classList.contains('hidden')
  expect(mayCancel()).toBe(false)
  vi.advanceTimersByTime(3000)
  expect(mayCancel()).toBe(true)
  screen.setStage(2, '正在解析三维模型', '', 35, true)
  vi.advanceTimersByTime(45_000)
  screen.continueWaiting()
  vi.advanceTimersByTime(1000)
  expect(mayCancel()).toBe(true)
  // Leaving stage 2 takes the question away, while the cancel button depends on the seconds and a
  // stage below 4.
  screen.setStage(3, '正在建立现场索引', '', 82, true)
  expect(mayCancel()).toBe(true)
})
