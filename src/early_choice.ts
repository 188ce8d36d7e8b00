import { isAcceptanceStored } from './shell/core/privacy_acceptance.ts'

/**
 * The start page shows before the program has loaded, on slow phones a second earlier. Whoever wants to open a file need not wait:
 * this script comes first, opens the system's picker, and the program takes over while the user looks for the file.
 */
const button = document.getElementById('emptyOpenButton')!
const input = document.getElementById('fileInput') as HTMLInputElement
let isChoosing = false

function choose() {
  // The page doesn't show yet that a file was chosen. The same one chosen again would count as a cancelled picker.
  if (isChoosing) return
  // Who has not accepted the policy is about to be asked.
  if (!isAcceptanceStored()) return
  isChoosing = true
  input.click()
}

function giveUp() {
  isChoosing = false
}

button.addEventListener('click', choose)
input.addEventListener('cancel', giveUp)

/** The program answers the button from now on. True when the user looks for a file, or has found it. */
export function endEarlyChoice(): boolean {
  button.removeEventListener('click', choose)
  input.removeEventListener('cancel', giveUp)
  return isChoosing
}
