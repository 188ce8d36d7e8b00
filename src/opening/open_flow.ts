import type { Object3D, Texture } from 'three'
import { isForUsers } from '../base/host/host_call.ts'
import { inSlices } from '../base/interaction/steps.ts'
import { disposeModelTree } from '../base/model/disposal.ts'
import { tablesOf } from '../base/model/model_tables.ts'
import type { DisplayQuality } from '../base/view/settings_record.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import {
  isLoadCancelledError,
  isReleaseDeclinedError,
  isSourceAllocationError,
  makeLoadCancelledError,
  ParserPolicyError,
} from './core/load_errors.ts'
import { type createModelLoadJournal, sanitizeModelFileName } from './core/load_journal.ts'
import { createModelLoadTask, letPageWork, nextFrame, pause, untilCancelled } from './core/load_task.ts'
import {
  describeFailedFiles,
  describeLoadingSuffix,
  describeLoadWarnings,
  describeParseFailure,
  describeParseProgress,
  formatByteSize,
  offerHint,
  openedStatusLine,
  openedSummary,
} from './core/open_messages.ts'
import { isMemoryShortage } from './core/parser_policy.ts'
import { checkDeclaredLength, toPositiveSafeInteger } from './core/source_readers.ts'
import type { createInitialDisplay } from './initial_display.ts'
import type { LoadNotice } from './load_notice.ts'
import { parseWithLoader } from './loader/loaders.ts'
import type { StandbyParser } from './loader/standby_parser.ts'
import type { LoadingScreen } from './loading_screen.ts'
import type { ParserAdmission } from './parser_admission.ts'
import type { ModelFileDescriptor, ModelLoadTask, ModelOpenSource } from './records.ts'
import type { SceneSetup } from './scene_setup.ts'

interface OpenFlowParts {
  loadingScreen: LoadingScreen
  admission: ParserAdmission
  sceneSetup: SceneSetup
  initialDisplay: ReturnType<typeof createInitialDisplay>
  journal: ReturnType<typeof createModelLoadJournal>
  notice: LoadNotice
  createParser: StandbyParser['take']
  /** Null when the open model has nothing to lose. */
  askBeforeReplacing: (fileName: string, isOvertaken: boolean) => Promise<boolean> | null
  /** Any open has ended: a waiting one may start. */
  onEnd: () => void
}

type AskedSource = ModelOpenSource & { readonly askedAt: number }

const streamedObjectChunkSize = 2048
/** The freed memory of a failed parser needs a moment to come back. */
const retryPauseMs = 450
const completionShownMs = 320
const setupProgress = 82
/** Nobody knows how long it takes: the bar comes ever closer to this, by a share of the way each time. */
const setupDoneProgress = 94
const setupProgressShare = 0.06
/** Nobody has read why a file failed when the next one begins sooner. */
const readingMs = 3000
/** Every new figure costs the page, which builds the model meanwhile, a new layout. */
const progressPauseMs = 120

/** The one road from a file to a model on the screen. Until a file is parsed, the shown model stays as it is. */
export function createOpenFlow(app: App, parts: OpenFlowParts) {
  const { ui, session, shell, opening, display, navigation } = app
  const { loadingScreen, admission, sceneSetup, initialDisplay, journal, notice } = parts
  const state = session.opening
  /** Files whose failure nobody may have read of, for the next open has hidden it; its own end tells of them again. */
  const unreadFailures = new Set<string>()
  let lastFailureAt = 0
  /** When the user asked for the file that is shown. */
  let shownAskedAt = 0

  async function openModel(given: ModelOpenSource): Promise<boolean> {
    const source = { askedAt: performance.now(), ...given }
    const file = describeModelFile(source.file)
    if (!/\.3dm(?:bak)?$/i.test(file.name)) {
      shell.recordUsageEvent('model_open', 'invalid_file')
      shell.showToast(source.invalidMessage ?? '请选择 .3dm 或 .3dmbak 三维模型文件')
      forgetReadFailures()
      noteFailure(file)
      source.discard?.()
      return false
    }
    if (state.activeModelLoad) {
      shell.showToast('已有模型正在读取或解析，请等待完成后再打开其他文件')
      source.discard?.()
      return false
    }
    // A view that was lost a moment ago mostly comes back while the file is read.
    if (notice.isViewLost()) {
      notice.tellViewLost(true)
      source.discard?.()
      return false
    }
    const isOvertaken = session.opened.currentModel !== null && source.askedAt < shownAskedAt
    const answer = parts.askBeforeReplacing(file.name, isOvertaken)
    if (answer && !(await answer)) {
      shell.showToast('已保留当前模型，没有打开新文件')
      source.discard?.()
      return false
    }
    // Another file was picked while the question stood.
    if (state.activeModelLoad) return openModel(source)
    session.shell.runningTool?.interrupt?.()

    const startedAt = performance.now()
    const task = createModelLoadTask(file, {
      createLoader: (decision) => parts.createParser(decision.channel, parseQuality(task), task.file.size),
      onCancel: loadingScreen.showCancelling,
    })
    state.activeModelLoad = task
    forgetReadFailures()
    // What comes of the same file now is all that counts.
    unreadFailures.delete(sanitizeModelFileName(file.name))
    journal.begin(file)
    try {
      await loadAndShow(source, task, startedAt)
      return true
    } catch (error) {
      source.discard?.()
      reportFailure(error, source, task, performance.now() - startedAt)
      return false
    } finally {
      endLoad(task)
    }
  }

  async function loadAndShow(source: AskedSource, task: ModelLoadTask, startedAt: number) {
    const { file } = task
    const secondsSinceStart = () => (performance.now() - startedAt) / 1000

    const data = await readSource(source, task)
    const model = await parseModel(data, source, task)
    let progress = setupProgress
    let nextProgress = 0
    const rest = async () => {
      if (performance.now() >= nextProgress) {
        nextProgress = performance.now() + progressPauseMs
        progress += (setupDoneProgress - progress) * setupProgressShare
        loadingScreen.setProgress(progress, true)
      }
      await letPageWork()
    }
    await rest()
    if (task.cancelled) {
      disposeModelTree(model)
      throw makeLoadCancelledError()
    }
    // The set-up begins by closing the former model: who had one and cancels later gets this one, or would be left without any.
    const hadModel = task.releasedCurrentModel || session.opened.currentModel !== null
    if (hadModel) task.registerReadCancellation(() => loadingScreen.showTooLateToCancel(progress))
    const facts = await inSlices(sceneSetup.installModel(model, file, secondsSinceStart), async () => {
      await rest()
      if (!hadModel) task.throwIfCancelled()
    })
    shownAskedAt = source.askedAt
    const { displayCount, leftOut, hiddenBy } = facts
    const displayHint =
      displayCount === 0 || hiddenBy
        ? describeLoadWarnings(tablesOf(model).warnings!, displayCount, leftOut.isDamaged, hiddenBy)
        : ''

    await initialDisplay.awaitInitialDisplayPreparation(task)
    shell.showStatusLine(openedStatusLine(facts, secondsSinceStart()))

    const title = displayHint ? '模型已读取，请查看显示提示' : '模型加载完成'
    loadingScreen.setStage(4, title, `${facts.displayCount} 个显示对象`, 100)
    const isCompletionShown = pause(completionShownMs)
    // The first picture of the model comes before what only the first tap needs.
    await Promise.race([nextFrame(), isCompletionShown])
    await inSlices(navigation.lookThroughModel(), letPageWork)
    await isCompletionShown
    const summary = openedSummary(facts, takeUnreadFailures())
    const hint = offerHint(app.session.field.offeredIssues.length, app.savedViews.offeredSnapshots().length)
    shell.showToast(summary.text + hint, hint ? 9000 : summary.durationMs)
    commitSource(source)
    opening.refreshRecentFileList()
    journal.clear()
    if (displayHint) notice.showModelLoadNotice(displayHint, { reselect: !hiddenBy })
    shell.recordUsageEvent('model_open', 'success', performance.now() - startedAt)
  }

  // Reading

  async function readSource(source: ModelOpenSource, task: ModelLoadTask): Promise<ArrayBuffer | Blob> {
    const { file } = task
    const describeFile = () => {
      const size = file.size ? formatByteSize(file.size) : '大小待确认'
      return size + describeLoadingSuffix(task)
    }
    loadingScreen.show(source.loadingTitle ?? '正在读取3DM文件', describeFile(), file)
    task.loadingStarted = true
    if (file.size) {
      await admission.applyParserMemoryPolicy(task, file.size)
      loadingScreen.setDetail(describeFile())
    }

    const data = await readBytes(source, task)
    task.throwIfCancelled()
    const length = byteLengthOf(data)
    if (!length) throw new Error('文件内容为空或读取不完整')
    await admission.applyParserMemoryPolicy(task, length)
    return data as ArrayBuffer | Blob
  }

  async function readBytes(source: ModelOpenSource, task: ModelLoadTask) {
    try {
      return await untilCancelled(task, Promise.resolve(source.readBuffer?.(task)))
    } catch (error) {
      task.throwIfCancelled()
      if (task.parserDecision?.channel === 'wasm32' && isSourceAllocationError(error)) {
        return retryInSlices(source, task)
      }
      if (isMemoryShortage(error) || isForUsers(String((error as Error | null)?.message))) throw error
      throw new Error('文件读取失败，请重新选择文件', { cause: error })
    }
  }

  /** Starts again with the parser that needs the least memory; once for each open. */
  async function retryInSlices(source: ModelOpenSource, task: ModelLoadTask): Promise<Blob> {
    task.throwIfCancelled()
    if (task.parserDecision?.channel !== 'wasm32' || task.parserRetryCount !== 0 || !source.readBlob) {
      throw new Error('本次模型的兼容读取已结束，请重新选择文件')
    }
    task.releaseParser()
    task.parserRetryCount += 1
    task.parserDecision = null
    task.configureParser({ channel: 'wasm32-stream', allowed: true, reason: 'allocation-retry-stream' })
    loadingScreen.setStage(1, '正在重新读取模型', '正在改用低内存方式读取，本次只自动恢复一次', 0, true)

    await untilCancelled(task, pause(retryPauseMs))
    const blob = await untilCancelled(task, Promise.resolve(source.readBlob(task)))
    task.throwIfCancelled()
    if (!toPositiveSafeInteger(blob?.size)) throw new Error('文件内容为空或读取不完整')
    checkDeclaredLength(task.file.size, blob.size)
    return blob
  }

  // Parsing

  async function parseModel(
    firstData: ArrayBuffer | Blob,
    source: ModelOpenSource,
    task: ModelLoadTask,
  ): Promise<Object3D> {
    try {
      return await parseOnce(firstData, task)
    } catch (error) {
      // A cancelled parser fails too; the cancel is the reason then.
      task.throwIfCancelled()
      const mayRetry = task.parserDecision?.channel === 'wasm32' && task.parserRetryCount === 0
      if (!mayRetry || !isMemoryShortage(error)) throw error
    }
    return parseOnce(await retryInSlices(source, task), task)
  }

  async function parseOnce(data: ArrayBuffer | Blob, task: ModelLoadTask): Promise<Object3D> {
    const wide = task.parserDecision?.channel === 'wasm64'
    loadingScreen.setStage(
      2,
      '正在解析三维模型',
      wide
        ? '已启用独立64位分批安全解析：优先保证模型可以打开'
        : '已启用独立分批安全解析：逐批移交几何并及时释放中间内存',
      35,
      true,
    )
    task.parserStarted = true
    journal.stage('解析三维模型')

    let nextProgress = 0
    const sentTextures: Texture[] = []
    const parsing = parseWithLoader(data, parseQuality(task), task.parserLoader!, {
      streamObjects: true,
      objectChunkSize: streamedObjectChunkSize,
      onRead: () => showSetupStage(),
      lookAhead: display.findEdgesAhead,
      sendTexture(texture) {
        if (task.cancelled) return
        session.shell.renderer.initTexture(texture)
        sentTextures.push(texture)
      },
      onProgress: ({ processed, total }) => {
        if (task.cancelled || state.loadingProgress.stage !== 2 || !(total > 0)) return
        if (performance.now() < nextProgress) return
        nextProgress = performance.now() + progressPauseMs
        const done = Math.min(total, Math.max(0, processed))
        loadingScreen.setDetail(describeParseProgress(done, total, wide))
        loadingScreen.raiseParseProgress(35 + (done / total) * 40)
      },
    }).then((model) => {
      if (!task.cancelled) return model
      disposeModelTree(model)
      throw makeLoadCancelledError()
    })
    void showPageAroundModel(task)
    try {
      const model = await untilCancelled(task, parsing)
      task.throwIfCancelled()
      return model
    } catch (error) {
      // No model holds them.
      for (const texture of sentTextures) texture.dispose()
      throw error
    } finally {
      task.parserStarted = false
      task.releaseParser()
    }
  }

  /**
   * The loading screen covers it. Its first drawing keeps the graphics card busy, which has nothing else to do now; later the first
   * picture of the model would have to wait for it.
   */
  async function showPageAroundModel(task: ModelLoadTask) {
    // The worker gets the file first.
    await letPageWork()
    if (session.opened.currentModel || state.activeModelLoad !== task) return
    setShown(ui.toolbar, true)
    navigation.setAxisGizmoActive(true)
  }

  /** Large models are parsed for speed, whatever the settings say. */
  function parseQuality(task: ModelLoadTask): DisplayQuality {
    return task.filePolicy.tier === 'normal' ? session.shell.displaySettings.quality : 'performance'
  }

  /** Setting up the scene holds the page for a while: the screen says so while the last objects are built. */
  function showSetupStage() {
    journal.stage('建立显示对象与现场索引')
    loadingScreen.setStage(3, '正在建立现场索引', '计算模型范围、板号信息与图层列表', setupProgress, true)
  }

  // Ending

  function commitSource(source: ModelOpenSource) {
    const answer = source.commit?.()
    if (answer?.ok !== false) return
    source.discard?.()
    shell.showToast(answer.message || '模型已打开，但未能加入最近记录', 5200)
  }

  function reportFailure(error: unknown, source: ModelOpenSource, task: ModelLoadTask, durationMs: number) {
    if (isReleaseDeclinedError(error)) {
      journal.clear()
      shell.showToast('已保留当前模型，没有读取超大模型；3DM原文件未改变', 5200)
    } else if (isLoadCancelledError(error)) {
      journal.clear()
      shell.recordUsageEvent('model_open', 'cancelled', durationMs)
      const failed = describeFailedFiles(takeUnreadFailures())
      shell.showToast(`已取消模型加载，并已释放本次解析占用；原3DM文件未改变${failed}`, 5200)
    } else {
      const refused = error instanceof ParserPolicyError
      shell.recordUsageEvent('model_open', refused ? 'resource_limit' : 'error', durationMs)
      console.error('The model could not be opened', error)
      const reason =
        describeParseFailure(error, task.filePolicy.tier) + describeFailedFiles([...unreadFailures])
      journal.fail((source.errorPrefix ?? '模型打开失败：') + reason, {
        memoryLimited: isMemoryShortage(error) || (refused && error.reason === 'device-memory-insufficient'),
      })
      noteFailure(task.file)
    }
    if (!session.opened.currentModel) showStartPage()
  }

  function noteFailure({ name }: ModelFileDescriptor) {
    unreadFailures.add(sanitizeModelFileName(name))
    lastFailureAt = performance.now()
  }

  function forgetReadFailures() {
    if (performance.now() - lastFailureAt >= readingMs) unreadFailures.clear()
  }

  function takeUnreadFailures(): string[] {
    const names = [...unreadFailures]
    unreadFailures.clear()
    return names
  }

  function showStartPage() {
    // They would still list the model that was released.
    shell.closeLayersAndFieldPanels()
    setShown(ui.emptyState, true)
    setShown(ui.toolbar, false)
    navigation.setAxisGizmoActive(false)
    ui.fileName.textContent = '尚未打开模型'
  }

  function endLoad(task: ModelLoadTask) {
    task.releaseParser()
    if (state.activeModelLoad === task) state.activeModelLoad = null
    if (task.loadingStarted) loadingScreen.hide()
    queueMicrotask(parts.onEnd)
  }

  return { openModel } satisfies Module
}

function describeModelFile(file: Partial<ModelFileDescriptor>): ModelFileDescriptor {
  return {
    name: String(file.name || '未命名模型.3dm'),
    size: toPositiveSafeInteger(file.size),
    lastModified: Number(file.lastModified) || 0,
    type: String(file.type || 'application/octet-stream'),
  }
}

function byteLengthOf(data: unknown): number {
  if (data instanceof Blob) return data.size
  return data instanceof ArrayBuffer ? data.byteLength : 0
}
