import { cleanServiceText } from './service_records.ts'

/** The host app's part of the page: each of its methods may be missing. See docs/host_bridge.md. */
export type HostBridge = Readonly<Record<string, unknown>>

export type HostCallResult =
  | { readonly outcome: 'answered'; readonly answer: unknown }
  /** The page runs outside the app, or the app is older than the method. */
  | { readonly outcome: 'missing' }
  | { readonly outcome: 'failed'; readonly error: unknown }

/** The bridge that the host app put on the window. */
function hostBridge(): HostBridge | undefined {
  return (globalThis as { TavikNative?: HostBridge }).TavikNative
}

/** Calls one method of the host app; nothing that happens there is thrown into the page. */
export function callHost(method: string, args: readonly unknown[], bridge = hostBridge()): HostCallResult {
  try {
    // A method taken off an Android bridge object throws, so it is called on the object.
    const host = bridge as Record<string, (...args: readonly unknown[]) => unknown> | undefined
    if (typeof host?.[method] !== 'function') return { outcome: 'missing' }
    return { outcome: 'answered', answer: host[method](...args) }
  } catch (error) {
    return { outcome: 'failed', error }
  }
}

/** What the host app has to say to the user, short enough for a toast; empty when it is no text. */
export function hostMessage(message: unknown): string {
  return cleanServiceText(message, 120)
}
