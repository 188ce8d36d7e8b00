import type { Page } from 'playwright-core'

/** What a method of the stand-in does: answer a value, throw, or answer by the first argument. */
export type HostAnswer = { answer: unknown } | { throws: string }

export type HostAnswers = Record<string, HostAnswer>

export interface HostCall {
  method: string
  args: unknown[]
}

/** The host app that has stored an accepted privacy choice and knows no recent files. */
export const QUIET_HOST: HostAnswers = {
  getNetworkStateJson: { answer: JSON.stringify({ ok: true, state: 'offline', connected: false }) },
  listRecentFilesJson: { answer: JSON.stringify({ ok: true, items: [] }) },
  getDeviceMemoryInfoJson: {
    answer: JSON.stringify({ totalBytes: 12e9, availableBytes: 6e9, lowMemory: false }),
  },
}

/** Installs a host bridge that records every call and gives the answers it was told. Call before the page loads. */
export async function installHost(page: Page, answers: HostAnswers) {
  await page.addInitScript((told: HostAnswers) => {
    const calls: HostCall[] = []
    const host: Record<string, unknown> = {}
    const install = (method: string, given: HostAnswer) => {
      host[method] = (...args: unknown[]) => {
        calls.push({ method, args })
        if ('throws' in given) throw new Error(given.throws)
        return given.answer
      }
    }
    for (const [method, given] of Object.entries(told)) install(method, given)
    Object.assign(window, { TavikNative: host, hostStandIn: { calls, install } })
  }, answers)
}

type HostWindow = { hostStandIn: { calls: HostCall[]; install(method: string, given: HostAnswer): void } }

export function hostCalls(page: Page): Promise<HostCall[]> {
  return page.evaluate(() => (window as unknown as HostWindow).hostStandIn.calls)
}

/** Gives a method another answer from now on. */
export function setHostAnswer(page: Page, method: string, given: HostAnswer): Promise<void> {
  return page.evaluate(
    ([name, answer]) => (window as unknown as HostWindow).hostStandIn.install(name, answer),
    [method, given] as const,
  )
}

/** Sends an event as the host app does. */
export function sendHostEvent(page: Page, name: string, detail: unknown): Promise<void> {
  return page.evaluate(
    ([type, value]) => {
      window.dispatchEvent(new CustomEvent(type, { detail: value }))
    },
    [name, detail] as const,
  )
}
