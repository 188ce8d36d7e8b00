// The host app's records of recently opened files. They come from outside the page: the start page offers one with a
// single tap, so it takes only what is beyond doubt; the file menu lists them as they are.

/** A recent file that the start page may offer. */
export interface RecentFileEntry {
  readonly name: string
  /** Milliseconds since the epoch. */
  readonly lastOpenedAt: number
  /** Bytes; null when the host does not know. */
  readonly size: number | null
  readonly recentId: string
}

/** An item of the host's list as it arrives. */
export interface RecentFileItem {
  readonly id?: unknown
  readonly recentId?: unknown
  readonly name?: unknown
  readonly size?: unknown
  readonly lastOpenedAt?: unknown
  readonly source?: unknown
  readonly persistent?: unknown
}

const recentFileLimits = {
  payloadLength: 65_536,
  inspectedItems: 40,
  nameLength: 180,
  /** The phone's clock may have been set back a little. */
  futureSkewMs: 5 * 60_000,
}

/** The items of the host's answer; a bare list counts as its items. */
export function recentFileItems(answer: unknown): readonly RecentFileItem[] {
  const parsed = typeof answer === 'string' ? parsePayload(answer) : answer
  const { ok, items } = (parsed ?? {}) as { ok?: unknown; items?: unknown }
  const list = Array.isArray(parsed) ? parsed : ok !== false && items
  return Array.isArray(list) ? list.filter((item) => item !== null && typeof item === 'object') : []
}

export function pickNewestRecentFile(answer: unknown, now = Date.now()): RecentFileEntry | null {
  let newest: RecentFileEntry | null = null
  for (const item of recentFileItems(answer).slice(0, recentFileLimits.inspectedItems)) {
    const entry = validateRecentFileRecord(item, now)
    if (entry && entry.lastOpenedAt > (newest?.lastOpenedAt ?? 0)) newest = entry
  }
  return newest
}

export function validateRecentFileRecord(item: unknown, now = Date.now()): RecentFileEntry | null {
  if (!item || typeof item !== 'object' || Array.isArray(item)) return null
  const record = item as RecentFileItem
  const name = validFileName(record.name)
  const recentId = recentIdOf(record).trim()
  const { lastOpenedAt, size } = record
  const timeIsValid =
    Number.isSafeInteger(lastOpenedAt) &&
    (lastOpenedAt as number) > 0 &&
    (lastOpenedAt as number) <= now + recentFileLimits.futureSkewMs
  const sizeIsValid = Number.isSafeInteger(size) && (size as number) >= -1
  if (!name || !/^[a-z\d-]{16,80}$/i.test(recentId) || !timeIsValid || !sizeIsValid) return null
  return {
    name,
    lastOpenedAt: lastOpenedAt as number,
    size: size === -1 ? null : (size as number),
    recentId,
  }
}

/** The id by which the host opens the file again; empty without one. */
export function recentIdOf(item: RecentFileItem): string {
  return String(item.recentId || item.id || '')
}

// Control characters and characters without a shape of their own could make a name read as another one.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const invisibleCharacters = /[\u0000-\u001f\u007f\u200b-\u200f\u2028-\u202e\u2060\u2066-\u2069\ufeff]/
const pathOrAddress = /[\\/]|%2f|%5c|^(?:content|file|https?|ftp|[a-z]):/i

function validFileName(given: unknown): string {
  if (typeof given !== 'string' || given.length > recentFileLimits.nameLength) return ''
  if (invisibleCharacters.test(given) || /\p{Surrogate}/u.test(given)) return ''
  const name = given.normalize('NFC').trim()
  const isModelName = /\.3dm(?:bak)?$/i.test(name) && !pathOrAddress.test(name)
  return isModelName && name.length <= recentFileLimits.nameLength ? name : ''
}

function parsePayload(text: string): unknown {
  if (text.length > recentFileLimits.payloadLength) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const dateFormat = new Intl.DateTimeFormat('zh-CN', {
  month: 'numeric',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

/** The latest time that a date can hold. */
const lastDate = 8.64e15
const minuteMs = 60_000
const hourMs = 60 * minuteMs
const dayMs = 24 * hourMs

export function formatRecentOpenedTime(time: unknown, now = Date.now()): string {
  if (typeof time !== 'number' || !Number.isFinite(time) || time <= 0 || time > lastDate)
    return '打开时间未知'
  const age = now - time
  if (age < 0 || age >= dayMs) return dateFormat.format(time)
  if (age < minuteMs) return '刚刚'
  if (age < hourMs) return `${Math.floor(age / minuteMs)} 分钟前`
  return `${Math.floor(age / hourMs)} 小时前`
}

const sourceLabels: Readonly<Record<string, string>> = {
  picker: '系统文件',
  wechat: '微信文件',
  view: '其他应用',
  send: '其他应用',
  external: '微信 / 其他应用',
  shared: '其他应用分享',
}

export function recentSourceLabel(source: unknown): string {
  return Object.hasOwn(sourceLabels, String(source)) ? sourceLabels[String(source)]! : '本机文件'
}
