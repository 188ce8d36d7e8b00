/*
 * Checks that a toast ties a number to its unit or counted thing.
 */
import { expect, test } from 'vitest'
import { fakeElement } from '../../tests/support/fake_elements.ts'
import type { App } from './app.ts'
import { createFeedback } from './feedback.ts'

test.each(['20 mm', '0.23 ㎡', '0.415 mm²', '3 个物件'])('a message never breaks within %s', (amount) => {
  const toast = fakeElement('hidden')
  const { showToast } = createFeedback({ ui: { toast }, session: { shell: {} } } as unknown as App)
  // `showToast` calls the timers through `window`, which a run without a browser lacks.
  globalThis.window ??= globalThis as never
  showToast(`附近还有 ${amount}`)
  expect(toast.textContent).toBe(`附近还有 ${amount.replace(' ', '\u00a0')}`)
})
