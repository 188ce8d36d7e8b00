import { inputTime, repeatedTapMs } from '../base/interaction/pointer_samples.ts'
import type { App, Module } from './app.ts'
import { createIncomingQueue } from './core/incoming_queue.ts'
import { formatByteSize } from './core/open_messages.ts'
import {
  formatRecentOpenedTime,
  type RecentFileItem,
  recentFileItems,
  recentIdOf,
  recentSourceLabel,
} from './core/recent_records.ts'
import { awaitsCommit, type FileSources } from './file_sources.ts'
import { callNativeJson } from './host_files.ts'
import type { LoadNotice } from './load_notice.ts'
import type { IncomingModelFile } from './records.ts'

const listedFiles = 20
const noFilesText = '暂无最近打开的3DM文件'
/** The app may have to fetch the file first. */
const longestDeliveryMs = 30_000

/** Files that come from the host app: handed over by another app, or opened again from its list of recent files. */
export function createRecentFiles(
  { ui, session, shell, opening, navigation }: App,
  { incomingFileSource }: FileSources,
  { showModelLoadNotice }: LoadNotice,
) {
  const queue = createIncomingQueue({
    open: (file) => opening.openModel(incomingFileSource(file, () => discardCopy(file))),
    isOpening: () => session.opening.activeModelLoad !== null,
    onDropped: (file) => {
      shell.showToast('连续接收文件过多，较早的待打开文件请重新选择', 6000)
      discardCopy(file)
    },
    onFailure: (error) => {
      console.error('An incoming file could not be opened', error)
      showModelLoadNotice('接收模型时发生异常，请重新选择文件。原3DM文件未改写。')
    },
  })

  /** Lets the host drop its private copy of a file that nobody will open; otherwise it would keep it for ever. */
  function discardCopy(file: IncomingModelFile) {
    if (awaitsCommit(file) && !queue.holdsSameCopy(file)) {
      callNativeJson('discardIncomingRecentFile', file.recentId)
    }
  }

  /** Recent files that have not come yet, by their ids, and when the user asked for them. */
  const awaited = new Map<string, number>()
  let nextReopenAt = 0
  let deliveryTimer = 0

  /** Whatever is opened now, nobody waits for the recent file any more. */
  function stopWaiting() {
    window.clearTimeout(deliveryTimer)
    deliveryTimer = 0
  }

  const isRecentFileAwaited = () => deliveryTimer !== 0

  const tellAwaited = () => shell.showToast('正在重新打开最近模型…')

  function queueIncomingModel(file: IncomingModelFile | null | undefined) {
    stopWaiting()
    if (!file) return
    // Another app hands over what the user has chosen there just now.
    const askedAt = awaited.get(file.recentId ?? '') ?? performance.now()
    awaited.delete(file.recentId ?? '')
    queue.add({ ...file, askedAt })
  }

  function chooseModelFile() {
    if (session.opening.activeModelLoad) {
      shell.showToast('已有模型正在读取或解析，请等待完成后再打开其他文件')
      return
    }
    shell.closeFloatingMenus()
    ui.fileInput.click()
  }

  function refreshRecentFileList() {
    const answer = callNativeJson('listRecentFilesJson')
    const items = recentFileItems(answer).slice(0, listedFiles)
    if (items.length > 0) ui.recentList.replaceChildren(...items.map(recentFileRow))
    else {
      const reason = answer.ok === true ? '' : answer.message
      ui.recentList.replaceChildren(textElement('p', 'recent-empty', reason || noFilesText))
    }
  }

  function clearRecentFiles() {
    if (!window.confirm('确定清除全部最近文件记录吗？\n不会删除手机中的3DM原文件。')) return
    const answer = callNativeJson('clearRecentFiles')
    if (answer.ok !== true) {
      shell.showToast(answer.message || '清除失败', 4500)
      return
    }
    refreshRecentFileList()
    opening.refreshEmptyStatePage()
    shell.showToast('最近文件记录已清除')
  }

  function reopenRecentFile(recentId: string) {
    if (!recentId || inputTime() < nextReopenAt) return
    if (session.opening.activeModelLoad) {
      shell.showToast('已有模型正在读取或解析，请等待完成后再打开最近文件')
      return
    }
    const answer = callNativeJson('openRecentFile', recentId)
    if (answer.ok === true) {
      awaited.set(recentId, performance.now())
      // The file arrives a moment after the tap; a second tap would open it twice.
      nextReopenAt = inputTime() + repeatedTapMs
      shell.recordUsageEvent('recent_reopen', 'launched')
      navigation.stopAutoOrbit({ closePanel: true })
      shell.closeFloatingMenus()
      tellAwaited()
      stopWaiting()
      deliveryTimer = window.setTimeout(() => {
        stopWaiting()
        showModelLoadNotice('最近文件一直没有送达，请再试一次或重新选择模型。原文件和最近记录不会自动删除。')
      }, longestDeliveryMs)
    } else {
      shell.closeFloatingMenus()
      const reason = answer.message || '最近文件已不可用'
      showModelLoadNotice(`${reason}。可重新选择模型，原文件和最近记录不会自动删除。`)
    }
  }

  return {
    stopWaiting,
    isRecentFileAwaited,
    tellAwaited,
    queueIncomingModel,
    drainIncomingModels: queue.drain,
    chooseModelFile,
    refreshRecentFileList,
    clearRecentFiles,
    reopenRecentFile,
  } satisfies Module
}

/** Names come from outside: they are only ever set as text. */
function recentFileRow(item: RecentFileItem): HTMLButtonElement {
  const row = document.createElement('button')
  row.type = 'button'
  row.className = 'recent-item'
  row.dataset['recentId'] = recentIdOf(item)
  const facts = [
    recentSourceLabel(item.source),
    Number(item.size) > 0 && formatByteSize(Number(item.size)),
    formatRecentOpenedTime(item.lastOpenedAt),
    item.persistent === false && '临时授权',
  ]
  row.append(
    textElement('span', 'recent-item-name', String(item.name || '未命名模型.3dm')),
    textElement('span', 'recent-item-arrow', '›'),
    textElement('span', 'recent-item-meta', facts.filter(Boolean).join(' · ')),
  )
  return row
}

function textElement(tag: 'p' | 'span', className: string, text: string): HTMLElement {
  const element = document.createElement(tag)
  element.className = className
  element.textContent = text
  return element
}
