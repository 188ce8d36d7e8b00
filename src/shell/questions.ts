import { doubleTapMs } from '../base/interaction/pointer_samples.ts'
import type { App, Module } from './app.ts'

/** A question that the page asks before something is lost. */
export interface Question {
  readonly title: string
  /** In small letters below the title. */
  readonly hint: string
  readonly text: string
  readonly confirmLabel: string
  /** What the cancel buttons do, for those who can't see them. */
  readonly cancelName: string
  /** Another app may be the reason: a finger may be on its way to something else. */
  readonly comesUnasked?: true
}

const typedTextQuestion: Question = {
  title: '放弃输入的文字',
  hint: '文字还没有确认',
  text: '关闭后，输入的文字不会保留。',
  confirmLabel: '放弃文字',
  cancelName: '继续输入',
}

/** In milliseconds: so long a question that comes unasked takes no answer. Others wait for the second tap of a double tap. */
const surpriseMs = 600

const markup = `
  <section class="dialog" role="dialog" aria-modal="true" tabindex="-1" aria-labelledby="questionTitle" aria-describedby="questionText">
    <button class="dialog-backdrop" type="button" tabindex="-1" data-answer="no"></button>
    <article class="dialog-card">
      <header class="dialog-head">
        <div>
          <h2 id="questionTitle"></h2>
          <p></p>
        </div>
        <button class="close-button" type="button" data-answer="no">×</button>
      </header>
      <p id="questionText" class="readout lines note danger"></p>
      <footer class="button-row">
        <button class="button" type="button" data-answer="no">取消</button>
        <button class="button danger" type="button" data-answer="yes"></button>
      </footer>
    </article>
  </section>`

/** The page's own questions. One at a time: a second one answers the first with no. */
export function createQuestions({ ui, session, shell }: App) {
  function askUser(question: Question): Promise<boolean> {
    session.shell.confirmDialogCloser?.()
    return new Promise((resolve) => openDialog(question, resolve))
  }

  function openDialog(question: Question, resolve: (confirmed: boolean) => void) {
    const formerFocus = document.activeElement as HTMLElement | null
    const dialog = buildDialog(question)
    const buttons = dialog.querySelectorAll<HTMLButtonElement>('[data-answer]')
    let answersFrom = Number.POSITIVE_INFINITY

    function answer(confirmed: boolean) {
      document.removeEventListener('keydown', onKeyDown, true)
      session.shell.confirmDialogCloser = null
      dialog.remove()
      if (formerFocus?.isConnected) formerFocus.focus({ preventScroll: true })
      resolve(confirmed)
    }
    // Before anybody else: the focus may lie outside the dialog, and Escape would then end a tool behind it.
    function onKeyDown(event: KeyboardEvent) {
      shell.trapDialogFocus(event, dialog)
      if (event.key !== 'Escape') return
      event.preventDefault()
      answer(false)
    }

    document.addEventListener('keydown', onKeyDown, true)
    session.shell.confirmDialogCloser = () => answer(false)
    for (const button of buttons) {
      button.disabled = true
      button.addEventListener('click', ({ timeStamp }) => {
        // A busy page hears a tap late: one from before the question was seen is no answer.
        if (timeStamp >= answersFrom) answer(button.dataset.answer === 'yes')
      })
    }
    // Beside the toast, which gives way to the dialogs it stands with.
    ui.toast.before(dialog)
    // Enter would go on pressing what had the focus.
    dialog.focus()
    // Counted from when the question is seen.
    requestAnimationFrame(() => setTimeout(takeAnswers, question.comesUnasked ? surpriseMs : doubleTapMs))

    function takeAnswers() {
      answersFrom = performance.now()
      for (const button of buttons) button.disabled = false
      const focused = question.comesUnasked ? 'no' : 'yes'
      dialog.querySelector<HTMLElement>(`.button[data-answer="${focused}"]`)!.focus()
    }
  }

  function leaveDialog(dialog: HTMLElement, close: () => void) {
    const fields = dialog.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(
      'textarea, input[type="text"]',
    )
    const isTyped = [...fields].some(
      ({ value, defaultValue }) => value.trim() !== '' && value !== defaultValue,
    )
    if (isTyped) void askUser(typedTextQuestion).then((isDropped) => isDropped && close())
    else close()
  }

  return { askUser, leaveDialog } satisfies Module
}

/** File names and labels come from outside: they are only ever set as text. */
function buildDialog({ title, hint, text, confirmLabel, cancelName }: Question): HTMLElement {
  const template = document.createElement('template')
  template.innerHTML = markup
  const dialog = template.content.querySelector<HTMLElement>('.dialog')!
  dialog.querySelector('h2')!.textContent = title
  dialog.querySelector('header p')!.textContent = hint
  dialog.querySelector('#questionText')!.textContent = text
  dialog.querySelector('[data-answer="yes"]')!.textContent = confirmLabel
  for (const button of dialog.querySelectorAll('.dialog-backdrop, .close-button'))
    button.setAttribute('aria-label', cancelName)
  return dialog
}
