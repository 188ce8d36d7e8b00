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
    return { outcome: 'answered', answer: ownCopy(host[method](...args)) }
  } catch (error) {
    return { outcome: 'failed', error }
  }
}

/** A record of the app may fail at any time that one of its fields is read, so the page reads none but its own. */
function ownCopy(answer: unknown): unknown {
  const isAnswerToCome = answer instanceof Promise
  return isAnswerToCome || !(answer instanceof Object) ? answer : JSON.parse(JSON.stringify(answer))
}

/** What the host app has to say to the user, short enough for a toast; empty when that is nothing. */
export function hostMessage(message: unknown): string {
  const text = cleanServiceText(message, 120)
  return isForUsers(text) ? text : ''
}

/** Phones, browsers and the reading core explain their failures in English, and to programmers. */
export function isForUsers(message: string): boolean {
  return /\p{Script=Han}/u.test(message)
}

export const noticeTextMaxCharacters = 420

/** Without control characters (tabs and line ends stay), trimmed and cut. A record or a list is no text. */
export function cleanServiceText(value: unknown, limit = noticeTextMaxCharacters): string {
  return (
    String(typeof value === 'object' ? '' : (value ?? ''))
      // biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters to remove
      .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/g, '')
      .trim()
      .slice(0, Math.max(0, limit))
  )
}
