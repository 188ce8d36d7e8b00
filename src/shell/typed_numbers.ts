/*
 * Gives callers the number read from typed text, or shows the refusal as a toast and returns null.
 */
import { readTypedNumber } from '../base/interaction/typed_number.ts'
import type { App, Module } from './app.ts'
import type { ShellServices } from './services.ts'

export function createTypedNumbers({ shell }: App) {
  const takeNumber: ShellServices['takeNumber'] = (typed, range) => {
    const read = readTypedNumber(typed, range)
    // Tested by key, so a value of 0 counts too.
    if ('value' in read) return read.value
    shell.showToast(read.refusal)
    return null
  }

  return { takeNumber } satisfies Module
}
