/*
 * Shows how far the opening of a file has come. The caller starts it with `show`, moves it on with
 * `setStage` and the progress methods, and ends it with `hide`; in between a tick each second
 * renews the elapsed time, the creep of the bar, the question and the cancel button. What it knows
 * lives in the session's `loadingProgress`, which the open flow reads too, so the stage there must
 * be right before anything is drawn from it.
 */
import { setShown } from '../page/elements/element_state.ts'
import type { App } from './app.ts'
import {
  cancelParseWait,
  createParseWaitState,
  isParseWaitPromptDue,
  markParseWaitPromptShown,
  startParseWaitClock,
} from './core/load_task.ts'
import { describeParseWait } from './core/open_messages.ts'
import type { LoadingProgress } from './records.ts'

/** Reading fills this part of the bar. */
const readShare = 0.3

/** While the parser says nothing, the bar creeps on from here, by so much a second, up to there. */
const creep = { start: 35, perSecond: 0.35, end: 78 }

/** Sooner, the second tap on a file in a list would meet the button and cancel what the first one opened. */
const cancelShownAfterSeconds = 3

/** Drives the loading screen: four stages, one bar, the seconds, and the question whether to go on waiting. */
export function createLoadingScreen({ ui, session, shell, display }: App) {
  const state = session.opening.loadingProgress

  function show(title: string, detail: string, file: { name: string; size: number }) {
    // `show` may come while a ticker still runs. Its handle would be overwritten below, and
    // nothing could stop it then.
    stopTicker()
    shell.showStatusLine('')
    state.startedAt = performance.now()
    state.stage = 1
    state.parseWait = createParseWaitState(file)
    setShown(ui.loading, true)
    showWaitPrompt(false)
    enablePromptButtons(true)
    write(title, detail)
    setProgress(0)
    markStages()
    // The first tick comes at once, or the seconds and the cancel button would keep the last
    // file's state for a second.
    tick()
    state.timer = setInterval(tick, 1000)
  }

  function setStage(
    stage: LoadingProgress['stage'],
    title: string,
    detail: string,
    progress: number,
    approximate = false,
  ) {
    // This compares with the former stage, so it must come before `state.stage` changes. Only
    // entering stage 2 starts the parse clock; naming stage 2 again, with a new title perhaps,
    // leaves it running.
    if (stage !== 2) showWaitPrompt(false)
    else if (state.stage !== 2) state.parseWait = startParseWaitClock(state.parseWait, performance.now())
    state.stage = stage
    write(title, detail)
    // Unlike `raiseParseProgress`, this may lower the bar, as when a file is read a second time.
    setProgress(progress, approximate)
    markStages()
    tick()
  }

  function write(title: string, detail: string) {
    ui.loadingTitle.textContent = title
    setDetail(detail)
  }

  function setDetail(detail: string) {
    ui.loadingDetail.textContent = detail
  }

  function setProgress(value: number, approximate = false) {
    // Kept within 0 and 100, so 120 becomes 100. The unrounded value is stored, or the small steps
    // of the creep would be lost.
    state.progress = Math.min(100, Math.max(0, value))
    ui.progressBar.style.width = `${state.progress}%`
    ui.loadingPercent.textContent = `${approximate ? '约' : ''}${Math.round(state.progress)}%`
  }

  /** Within a parse the bar only rises: the creep and the parser's own count take turns. */
  function raiseParseProgress(value: number) {
    setProgress(Math.max(state.progress, value), true)
  }

  function showReadProgress(loadedBytes: number, totalBytes: number, label = '文件读取') {
    // Written this way round, the test also turns away NaN, not just zero and negative totals.
    if (!(totalBytes > 0)) return
    const percent = Math.min(100, Math.max(0, (loadedBytes / totalBytes) * 100))
    // A file read to its end puts the bar at 100 × 0.3 = 30, just below the 35 from which the
    // creep starts.
    setProgress(percent * readShare)
    setDetail(`${label} ${Math.round(percent)}%`)
  }

  function markStages() {
    for (const [index, label] of [...ui.loadingStages.children].entries()) {
      // Stages count from 1 and the index from 0. At stage 2 the first label is done, the second
      // active, and the others neither.
      label.classList.toggle('active', index + 1 === state.stage)
      label.classList.toggle('done', index + 1 < state.stage)
    }
  }

  function tick() {
    // `hide` sets the start to 0; the seconds would mean nothing then.
    if (state.startedAt === 0) return
    const seconds = Math.floor((performance.now() - state.startedAt) / 1000)
    // The seconds count from `show`, not from the parse: after 20 seconds of reading the creep
    // begins at 35 + 0.35 × 20 = 42. It stops at 78, about 123 seconds after `show`.
    if (state.stage === 2) raiseParseProgress(Math.min(creep.end, creep.start + creep.perSecond * seconds))
    ui.loadingElapsed.textContent = `阶段 ${state.stage}/4 · 已等待 ${seconds} 秒`

    const preparingDisplay = isPreparingDisplay()
    if (state.stage === 2 || preparingDisplay) askWhetherToWait(preparingDisplay)
    setShown(ui.cancelModelLoad, state.stage < 4 && seconds >= cancelShownAfterSeconds)
  }

  // Stage 3 alone is no reason to ask: the question comes there only while the display holds back
  // the frame for the active camera.
  function isPreparingDisplay(): boolean {
    return state.stage === 3 && display.isFrameHeld(session.views.activeCamera)
  }

  function askWhetherToWait(preparingDisplay: boolean) {
    const now = performance.now()
    if (!isParseWaitPromptDue(state.parseWait, now)) return
    const { fileName, fileBytes, parseStartedAt } = state.parseWait
    // Marked before it is shown, so that the tick a second later doesn't ask again and take the
    // focus once more.
    state.parseWait = markParseWaitPromptShown(state.parseWait)
    ui.loadingWaitTitle.textContent = preparingDisplay ? '模型准备时间较长' : '模型解析时间较长'
    ui.loadingWaitMessage.textContent = preparingDisplay
      ? '模型已读取，正在准备显示，是否继续等待？'
      : describeParseWait({ fileName, fileBytes, elapsedMs: now - parseStartedAt })
    showWaitPrompt(true)
    ui.continueModelLoad.focus({ preventScroll: true })
  }

  /** The question may come again, without the clock starting anew. */
  function allowWaitPromptAgain() {
    state.parseWait = { ...state.parseWait, promptShown: false }
  }

  // The parse itself was never paused, so only the words change. The mark that the question was
  // shown stays.
  function continueWaiting() {
    showWaitPrompt(false)
    setDetail(
      isPreparingDisplay()
        ? '继续准备模型显示，完成后会自动打开模型'
        : '继续当前解析任务，完成后会自动打开模型',
    )
  }

  function showCancelling() {
    state.parseWait = cancelParseWait(state.parseWait)
    showWaitPrompt(false)
    write('正在取消模型加载', '正在终止解析线程并释放大模型内存')
    // They stay disabled until the next `show`. The ticker still runs and may reveal the cancel
    // button, but it takes no second press.
    enablePromptButtons(false)
  }

  function showTooLateToCancel(progress: number) {
    // The caller passes the progress it has reached, so that the bar stays where it is.
    setStage(3, '正在准备模型显示', '已来不及取消，模型马上显示', progress, true)
  }

  // Also works when no ticker runs. Stage and progress keep their last values; the next `show`
  // sets them anew.
  function hide() {
    stopTicker()
    state.startedAt = 0
    state.parseWait = createParseWaitState()
    showWaitPrompt(false)
    setShown(ui.loading, false)
  }

  function stopTicker() {
    if (state.timer !== null) clearInterval(state.timer)
    state.timer = null
  }

  function showWaitPrompt(shown: boolean) {
    setShown(ui.loadingWaitPrompt, shown)
  }

  function enablePromptButtons(enabled: boolean) {
    ui.continueModelLoad.disabled = !enabled
    ui.cancelModelLoad.disabled = !enabled
  }

  return {
    show,
    setStage,
    setDetail,
    setProgress,
    raiseParseProgress,
    showReadProgress,
    allowWaitPromptAgain,
    continueWaiting,
    showCancelling,
    showTooLateToCancel,
    hide,
  }
}

export type LoadingScreen = ReturnType<typeof createLoadingScreen>
