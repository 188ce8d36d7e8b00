/*
 * Builds the parts of opening a file and returns the functions that the rest of the app calls.
 * Order matters, since later parts take earlier ones as arguments: the loading screen goes into
 * admission, both go into the sources, and the sources go into the recent files. A picked file
 * becomes a source and then runs through `openModel`. The running load is shared through
 * `session.opening.activeModelLoad`, which is looked up at each call.
 */
import { pageStorage } from '../base/storage/storage.ts'
import type { App } from './app.ts'
import { createModelLoadJournal } from './core/load_journal.ts'
import { createFileSources } from './file_sources.ts'
import { hearNotices } from './heard_notices.ts'
import { createInitialDisplay } from './initial_display.ts'
import { createLoadNotice } from './load_notice.ts'
import { createStandbyParser } from './loader/standby_parser.ts'
import { createLoadingScreen } from './loading_screen.ts'
import { createOpenFlow } from './open_flow.ts'
import { createParserAdmission } from './parser_admission.ts'
import type { OpeningParts } from './parts.ts'
import { createRecentFiles } from './recent_files.ts'
import { createReplaceQuestion } from './replace_question.ts'
import { createSceneSetup } from './scene_setup.ts'
import { createStartPage } from './start_page.ts'

/** Puts the parts of opening a file together. */
export function createOpening(app: App): OpeningParts {
  const { ui, session } = app
  const loadingScreen = createLoadingScreen(app)
  const notice = createLoadNotice(app)
  const admission = createParserAdmission(app, loadingScreen)
  const sources = createFileSources(loadingScreen, admission)
  const initialDisplay = createInitialDisplay(app, loadingScreen)
  const recentFiles = createRecentFiles(app, sources, notice)
  const journal = createModelLoadJournal({
    storage: pageStorage(),
    show: notice.showModelLoadNotice,
    hide: notice.hideNoticeOfFile,
  })
  const standbyParser = createStandbyParser()
  // Comes after `recentFiles` and `journal`, because their members are read while this argument is
  // built.
  const { openModel } = createOpenFlow(app, {
    loadingScreen,
    admission,
    sceneSetup: createSceneSetup(app),
    initialDisplay,
    journal,
    notice,
    createParser: standbyParser.take,
    askBeforeReplacing: createReplaceQuestion(app),
    onEnd: recentFiles.drainIncomingModels,
  })

  async function openPickedModel(file: File | null | undefined): Promise<boolean> {
    // Leaves before anything is touched: a wait for a recent file goes on and a prepared parser
    // stays.
    if (!file) return false
    recentFiles.stopWaiting()
    const opened = await openModel(sources.pickedFileSource(file))
    // A refused file has not taken it.
    standbyParser.dismiss()
    // The same file can be picked again, also after it was refused.
    ui.fileInput.value = ''
    return opened
  }

  // Preparing comes before the open, whose flow gets its parser through `standbyParser.take`. The
  // result is dropped, so the caller does not wait for the load.
  function takeOverChoice() {
    standbyParser.prepare()
    void openPickedModel(ui.fileInput.files?.[0])
  }

  function continueModelLoad() {
    // Comparing with false also rules out undefined, which is what the lookup gives when no load
    // is active; a plain negation would let that case through.
    if (session.opening.activeModelLoad?.cancelled === false) loadingScreen.continueWaiting()
  }

  // Handed over as a function, not as a value, since the hold begins and ends long after this
  // setup.
  app.display.holdFramesWhile(initialDisplay.isInitialDisplayHeld)
  hearNotices(app)
  return {
    openModel,
    openPickedModel,
    takeOverChoice,
    prepareParser: standbyParser.prepare,
    dismissParser: standbyParser.dismiss,
    queueIncomingModel: recentFiles.queueIncomingModel,
    chooseModelFile: recentFiles.chooseModelFile,
    continueModelLoad,
    // Looks up the load when called, so it reaches the current one and does nothing when there is
    // none.
    cancelModelLoad: () => void session.opening.activeModelLoad?.cancel(),
    resolveReleaseDialog: admission.resolveReleaseDialog,
    tellViewLost: notice.tellViewLost,
    isLoadNoticeOpen: notice.isLoadNoticeOpen,
    dismissLoadNotice: notice.dismissLoadNotice,
    restoreModelLoadJournal: journal.restore,
    reopenRecentFile: recentFiles.reopenRecentFile,
    isRecentFileAwaited: recentFiles.isRecentFileAwaited,
    tellAwaited: recentFiles.tellAwaited,
    refreshRecentFileList: recentFiles.refreshRecentFileList,
    clearRecentFiles: recentFiles.clearRecentFiles,
    ...createStartPage(app),
  }
}
