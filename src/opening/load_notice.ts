import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

interface LoadNoticeOptions {
  onDismiss?: () => void
  /** Offers to choose another file. */
  reselect?: boolean
  /** Explains how to make room in the phone's memory. */
  memoryHelp?: boolean
  /** Offers to load the page anew, and nothing else helps. */
  reload?: boolean
}

const memorySteps = [
  '打开手机最近任务：从屏幕底部上滑并停留，或点击多任务键。',
  '保存其他应用中未完成的内容，再关闭暂时不用的应用；也可使用手机的“全部关闭”。',
  '回到Tavik，点击下方按钮重新选择模型。',
]
const memoryHint =
  '这里说的是运行内存，不是存储空间，无需删除照片或模型文件。若关闭后台后仍不足，可在电脑中把模型分层另存为较小文件。'

/** The notice that explains a failed or interrupted open. It stays until it is dismissed or the next open begins. */
export function createLoadNotice({ ui, shell }: App) {
  let notice: HTMLElement | null = null
  let dismiss = hideModelLoadNotice
  let tellsOfView = false
  let isViewLost = false

  function showModelLoadNotice(text: string, options: LoadNoticeOptions = {}) {
    const { onDismiss = hideModelLoadNotice, reselect = true, memoryHelp = false, reload = false } = options
    hideModelLoadNotice()
    dismiss = onDismiss
    setShown(ui.toast, false)

    notice = element('section', 'model-load-recovery-notice')
    notice.setAttribute('role', 'alert')
    if (memoryHelp) {
      notice.classList.add('is-memory-warning')
      notice.append(element('strong', 'model-memory-warning-title', '运行内存不足，请先关闭后台应用'))
    }
    notice.append(element('p', 'model-load-recovery-text', text))
    if (memoryHelp) {
      const steps = element('ol', 'model-memory-warning-steps')
      steps.append(...memorySteps.map((step) => element('li', '', step)))
      notice.append(steps, element('p', 'model-memory-warning-hint', memoryHint))
    }

    const actions = element('div', 'model-load-recovery-actions')
    if (reload) {
      actions.append(button('重新载入页面', 'button primary', () => location.reload()))
    } else if (reselect) {
      const label = memoryHelp ? '已关闭后台，重新选文件' : '重新选择文件'
      actions.append(button(label, 'button primary', () => ui.selectNewFileButton.click()))
    }
    actions.append(button(memoryHelp ? '稍后再试' : '知道了', 'button quiet', onDismiss))
    notice.append(actions)
    document.body.append(notice)
  }

  function hideModelLoadNotice() {
    notice?.remove()
    notice = null
    tellsOfView = false
  }

  /** The view stays lost, whatever becomes of a file that was being opened. */
  function hideNoticeOfFile() {
    if (!tellsOfView) hideModelLoadNotice()
  }

  function tellViewLost(isLost: boolean) {
    isViewLost = isLost
    if (!isLost) {
      if (tellsOfView) hideModelLoadNotice()
      return
    }
    const work = shell.unsavedWork()
    const advice = work && `当前模型的${work}会随页面丢失，请先保存现场问题。`
    showModelLoadNotice(
      `三维画面已中断，通常是手机显存不足。${advice}请重新载入页面，再打开模型。原3DM文件未改写。`,
      { reload: true },
    )
    tellsOfView = true
  }

  return {
    showModelLoadNotice,
    hideNoticeOfFile,
    tellViewLost,
    isViewLost: () => isViewLost,
    isLoadNoticeOpen: () => notice !== null,
    dismissLoadNotice: () => dismiss(),
  } satisfies Module
}

export type LoadNotice = ReturnType<typeof createLoadNotice>

/** Texts of files and of the host are only ever set as text. */
function element<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className = '', text = '') {
  const created = document.createElement(tag)
  created.className = className
  created.textContent = text
  return created
}

function button(label: string, className: string, onClick: () => void): HTMLButtonElement {
  const created = element('button', className, label)
  created.type = 'button'
  created.addEventListener('click', onClick)
  return created
}
