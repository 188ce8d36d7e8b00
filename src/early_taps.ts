import { isAcceptanceStored } from './shell/core/privacy_acceptance.ts'

/**
 * The start page shows before the program has loaded, on slow phones a second earlier. This script comes first, so that no tap is
 * lost. Whoever wants to open a file need not even wait: it opens the system's picker at once, and the program takes over while
 * the user looks for the file. What else was tapped is answered when the program is there.
 */
const openButton = document.getElementById('emptyOpenButton')!
const input = document.getElementById('fileInput') as HTMLInputElement
let isChoosing = false
let tapped: HTMLElement | null = null

function takeTap({ target }: Event) {
  // The page doesn't show yet that a file was chosen. The same one chosen again would count as a cancelled picker.
  if (isChoosing || target === input) return
  // Who has not accepted the policy is about to be asked.
  if (!isAcceptanceStored()) return
  tapped = (target as Element).closest('button')
  if (tapped !== openButton) return
  tapped = null
  isChoosing = true
  input.click()
}

function giveUp() {
  isChoosing = false
}

document.addEventListener('click', takeTap)
input.addEventListener('cancel', giveUp)

/**
 * The program answers all taps from now on. `isChoosing`: the user looks for a file, or has found it; `tapped`: the button that
 * waits for an answer.
 */
export function endEarlyTaps(): { isChoosing: boolean; tapped: HTMLElement | null } {
  document.removeEventListener('click', takeTap)
  input.removeEventListener('cancel', giveUp)
  return { isChoosing, tapped }
}
