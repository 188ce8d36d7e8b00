/*
 * Puts a yes-or-no question in a modal dialog and hands the answer back as a promise. The dialog
 * is built anew for each question and stays in the page only until it is answered. Buttons,
 * backdrop and Escape all end in the same inner function, which takes back what opening did and
 * then settles the promise. The closer in session.shell is shared state: it is set while a
 * question is open and null once it is answered.
 */
import type { App } from '../app.ts'

const markup = `
  <section class="dialog" role="dialog" aria-modal="true" aria-labelledby="deleteConfirmationTitle" aria-describedby="deleteConfirmationText">
    <button class="dialog-backdrop" type="button" tabindex="-1" data-answer="no" aria-label="取消删除物件"></button>
    <article class="dialog-card">
      <header class="dialog-head">
        <div>
          <h2 id="deleteConfirmationTitle"></h2>
          <p>仅本次查看 · 可随时恢复</p>
        </div>
        <button class="close-button" type="button" data-answer="no" aria-label="取消删除物件">×</button>
      </header>
      <p id="deleteConfirmationText" class="readout lines note danger"></p>
      <footer class="button-row">
        <button class="button" type="button" data-answer="no">取消</button>
        <button class="button danger" type="button" data-answer="yes">确认删除</button>
      </footer>
    </article>
  </section>`

/** Asks before objects are deleted. One question at a time: a second one answers the first with no. */
export function createDeleteConfirmation({ ui, session, shell }: App) {
  function confirmSessionDelete(count: number): Promise<boolean> {
    // Must run before the new dialog opens: answering the former question sets the shared closer
    // to null, which would otherwise wipe out the closer of the new one.
    session.shell.confirmDialogCloser?.()
    return new Promise((resolve) => openDialog(count, resolve))
  }

  function openDialog(count: number, resolve: (confirmed: boolean) => void) {
    const formerFocus = document.activeElement as HTMLElement | null
    const dialog = buildDialog(count)

    function answer(confirmed: boolean) {
      document.removeEventListener('keydown', onKeyDown, true)
      session.shell.confirmDialogCloser = null
      dialog.remove()
      // The element that had the focus may have left the page in the meantime; then the focus is
      // not given back.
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
    for (const button of dialog.querySelectorAll<HTMLElement>('[data-answer]')) {
      button.addEventListener('click', () => answer(button.dataset.answer === 'yes'))
    }
    // Beside the toast, which gives way to the dialogs it stands with.
    ui.toast.before(dialog)
    requestAnimationFrame(() => dialog.querySelector<HTMLElement>('[data-answer="yes"]')?.focus())
  }

  return { confirmSessionDelete }
}

function buildDialog(count: number): HTMLElement {
  const template = document.createElement('template')
  // The markup is constant; the count goes in afterwards as text content.
  template.innerHTML = markup
  const dialog = template.content.querySelector<HTMLElement>('.dialog')!
  dialog.querySelector('h2')!.textContent = `删除所选 ${count} 个物件`
  dialog.querySelector('#deleteConfirmationText')!.textContent =
    `确定从当前查看中删除所选 ${count} 个物件吗？\n\n` +
    '只影响本次打开，不会修改原始3DM文件；之后可在“选物 → 恢复删除”中恢复。'
  return dialog
}
