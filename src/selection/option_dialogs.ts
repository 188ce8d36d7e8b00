import { awaitLongPress, type LongPress } from '../base/interaction/long_press.ts'
import { swallow } from '../base/interaction/pointer_samples.ts'
import type { App, Module } from './app.ts'

/** How long a finger rests on an option to leave only that one checked. */
const exclusivePressMs = 560

/** What the dialogs with a list of checkboxes have in common: the selection filter and the object snaps. */
export function createOptionDialogs({ shell }: App) {
  function invertCheckboxes(container: HTMLElement) {
    for (const box of checkboxesOf(container)) box.checked = !box.checked
    announceChange(container)
  }

  function installExclusiveLongPress(container: HTMLElement) {
    let longPress: LongPress | null = null
    /** The finger whose long press fired; the click of its release would uncheck the option again. */
    let firedPointer: number | null = null

    function keepOnly(option: HTMLElement) {
      for (const box of checkboxesOf(container)) box.checked = option.contains(box)
      announceChange(container)
      shell.vibrate(24)
      shell.showToast(`已只保留“${option.textContent.trim()}”`)
    }

    const stop = () => longPress?.drop()
    for (const option of container.querySelectorAll<HTMLElement>('[data-long-press-exclusive]')) {
      option.addEventListener('pointerdown', ({ pointerId }) => {
        stop()
        firedPointer = null
        longPress = awaitLongPress(exclusivePressMs, () => {
          firedPointer = pointerId
          keepOnly(option)
        })
      })
      option.addEventListener('pointerup', () => longPress?.lift())
      for (const end of ['pointercancel', 'pointerleave']) option.addEventListener(end, stop)
      // The system's own menu would take the finger away in the middle of the press.
      option.addEventListener('contextmenu', (event) => event.preventDefault())
      option.addEventListener(
        'click',
        (event) => {
          if ((event as PointerEvent).pointerId === firedPointer) swallow(event)
        },
        { capture: true },
      )
    }
  }

  return { invertCheckboxes, installExclusiveLongPress } satisfies Module
}

export function checkedValues(container: HTMLElement): string[] {
  return checkboxesOf(container)
    .filter((box) => box.checked)
    .map((box) => box.value)
}

function checkboxesOf(container: HTMLElement): HTMLInputElement[] {
  return [...container.querySelectorAll<HTMLInputElement>('input[type="checkbox"]')]
}

/** One event for all changes at once: the listeners read the whole list. */
function announceChange(container: HTMLElement) {
  container.dispatchEvent(new Event('change', { bubbles: true }))
}
