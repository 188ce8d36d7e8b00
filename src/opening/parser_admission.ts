/*
 * Chooses the parser channel for a file from its length and the phone's free memory, and can close
 * the open model to make room for a large one. The policy call decides, asks in a dialog,
 * releases, waits and decides again; then it throws a refusal or hands the decision to the task.
 * The dialog is answered from outside through resolveReleaseDialog, so the pending resolver is
 * state shared within the closure.
 */
import { buildModelPerformanceProfile } from '../open_model/core/size_tiers.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { makeReleaseDeclinedError, ParserPolicyError } from './core/load_errors.ts'
import { pause } from './core/load_task.ts'
import { formatByteSize } from './core/open_messages.ts'
import { decideParserChannel, describeParserRefusal, supportsMemory64 } from './core/parser_policy.ts'
import { checkDeclaredLength, toPositiveSafeInteger } from './core/source_readers.ts'
import { callNativeJson } from './host_files.ts'
import type { LoadingScreen } from './loading_screen.ts'
import type { ModelFileDescriptor, ModelLoadTask, ParserChannelDecision } from './records.ts'

/** After a release the phone needs a moment until it counts the memory as free. */
const settleAfterReleaseMs = 450
/**
 * Waited on top of the settling time, so the second look comes at least 450 + 700 = 1150 ms after
 * the release.
 */
const secondLookMs = 700

/** Decides how a file may be parsed, and makes room for a large one when the user agrees. */
export function createParserAdmission(app: App, loadingScreen: LoadingScreen) {
  const { ui, session, opened } = app
  // Resolver of the question now on the screen; null while no answer is awaited.
  let answerReleaseDialog: ((release: boolean) => void) | null = null

  /** The parser's channel for a file of this length; null while no length is known. A task keeps its first decision. */
  async function applyParserMemoryPolicy(
    task: ModelLoadTask,
    byteCount: number,
  ): Promise<ParserChannelDecision | null> {
    const fileBytes = toPositiveSafeInteger(byteCount)
    if (!fileBytes) return null
    // Stands before the early return, so a length that comes after the decision is still checked
    // against the declared one.
    task.file.size = checkDeclaredLength(task.file.size, fileBytes)
    if (task.parserDecision) return task.parserDecision

    task.filePolicy = buildModelPerformanceProfile({ fileBytes })
    let decision = decide(fileBytes)
    if (decision.retryableAfterModelRelease && session.opened.currentModel) {
      // Asked before anything is closed: a user who declines keeps the current model, and the open
      // ends with the declined error.
      if (!(await askReleaseCurrentModel(task.file, decision))) throw makeReleaseDeclinedError()
      await releaseCurrentModel(task.file)
      // Set before the next decision, because refusal reads it to tell the user that the model was
      // closed in vain.
      task.releasedCurrentModel = true
      decision = decide(fileBytes)
      // Only a shortage of memory is looked at again, since that reading can still change shortly
      // after a release.
      if (decision.reason === 'device-memory-insufficient') {
        await pause(secondLookMs)
        decision = decide(fileBytes)
      }
    }
    if (!decision.allowed) throw refusal(task, decision)
    return task.configureParser(decision)
  }

  /** The phone's memory changes by the second, so it is asked each time. */
  function decide(fileBytes: number): ParserChannelDecision {
    return decideParserChannel({
      fileBytes,
      memory64Supported: supportsMemory64(),
      deviceMemoryInfo: callNativeJson('getDeviceMemoryInfoJson'),
    })
  }

  function refusal(task: ModelLoadTask, decision: ParserChannelDecision): ParserPolicyError {
    const releasedInVain = task.releasedCurrentModel && decision.reason === 'device-memory-insufficient'
    const prefix = releasedInVain ? '当前查看会话已释放，但' : ''
    return new ParserPolicyError(decision.reason, prefix + describeParserRefusal(decision))
  }

  function askReleaseCurrentModel(
    file: ModelFileDescriptor,
    decision: ParserChannelDecision,
  ): Promise<boolean> {
    // A question still open is answered with no first; overwriting its resolver would leave that
    // caller waiting for ever.
    resolveReleaseDialog(false)
    const available = formatByteSize(decision.memory?.availableBytes ?? 0)
    const required = formatByteSize(decision.requiredAvailableBytes ?? 0)
    const currentName = session.opened.openFileInfo?.name || '当前模型'
    ui.largeModelReleaseMessage.textContent =
      `${file.name}（${formatByteSize(file.size)}）较大，当前可用运行内存 ${available}，安全打开至少需要 ${required}。` +
      `可以先关闭正在查看的“${currentName}”，释放它占用的内存再试。` +
      '如仍不足，请打开手机最近任务，关闭暂时不用的应用后再回来打开；无需删除手机里的文件。'
    setShown(ui.largeModelReleaseDialog, true)
    requestAnimationFrame(() => ui.releaseCurrentModel.focus({ preventScroll: true }))
    return new Promise((resolve) => {
      answerReleaseDialog = resolve
    })
  }

  function resolveReleaseDialog(release: boolean) {
    setShown(ui.largeModelReleaseDialog, false)
    // Does nothing when no question is open, so it may be called at any time.
    answerReleaseDialog?.(release === true)
    answerReleaseDialog = null
  }

  async function releaseCurrentModel(file: ModelFileDescriptor) {
    loadingScreen.setStage(
      1,
      '正在释放当前模型内存',
      '关闭四视窗并释放边线、操作轴、解析线程与显存资源',
      4,
      true,
    )
    opened.closeModel()
    const { renderer, scene } = session.shell
    // The render lists refer to objects of earlier frames, so they are dropped once the model is
    // closed.
    renderer.renderLists.dispose()
    renderer.info.reset()

    setShown(ui.toolbar, false)
    setShown(ui.emptyState, false)
    ui.fileName.textContent = `准备打开：${file.name}`
    // The empty scene on the screen shows that the model is gone.
    renderer.render(scene, session.views.activeCamera)
    await pause(settleAfterReleaseMs)
  }

  return { applyParserMemoryPolicy, resolveReleaseDialog } satisfies Module
}

export type ParserAdmission = ReturnType<typeof createParserAdmission>
