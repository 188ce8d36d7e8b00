import { versionCode as ownVersionCode, version } from '../../../package.json'
import { cleanServiceText, noticeTextMaxCharacters } from '../../base/host/host_call.ts'

/** A record whose fields are the host's; callers check each field that they read. */
export type ServiceRecord = Readonly<Record<string, unknown>>

/** The host's view of the network. */
export interface NetworkState {
  readonly state: 'online' | 'offline' | 'unknown'
  readonly message: string
}

/** The answer of a notice or version check. */
export interface NoticeResult {
  /** The check ran and succeeded. */
  readonly ok: boolean
  readonly code: string
  readonly configured: boolean
  readonly hasUpdate: boolean
  readonly latestVersion: string
  readonly title: string
  readonly message: string
  /** Milliseconds since the epoch. */
  readonly checkedAt: number
}

/** Reads a host's answer or event detail: a plain record or the JSON text of one. Anything else is an empty record. */
export function parseServiceRecord(value: unknown): ServiceRecord {
  const parsed = typeof value === 'string' ? parseJson(value) : value
  return typeof parsed === 'object' && parsed !== null && !Array.isArray(parsed)
    ? (parsed as ServiceRecord)
    : {}
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function firstText(limit: number, ...values: unknown[]): string {
  return values.map((value) => cleanServiceText(value, limit)).find((text) => text !== '') ?? ''
}

/**
 * 1 when the first dotted version is newer, -1 when it is older. A version with a part that isn't a number can't be
 * compared and counts as equal.
 */
export function compareVersionStrings(a: unknown, b: unknown): number {
  const [first, second] = [a, b].map((version) =>
    String(version ?? '')
      .split('.')
      .map((part) => Number.parseInt(part, 10)),
  ) as [number[], number[]]
  if (![...first, ...second].every((part) => part >= 0)) return 0
  const length = Math.max(first.length, second.length)
  for (let index = 0; index < length; index++) {
    const difference = (first[index] ?? 0) - (second[index] ?? 0)
    if (difference !== 0) return Math.sign(difference)
  }
  return 0
}

export function normalizeNetworkState(answer: unknown): NetworkState {
  const record = parseServiceRecord(answer)
  const link = record.connected ?? record.online ?? record.available
  const hasCapabilities = typeof record.internet === 'boolean' || typeof record.validated === 'boolean'
  const connected =
    link === true && (!hasCapabilities || (record.internet === true && record.validated === true))
  // A link without internet behind it (a sign-in page, say) is of no use either.
  const offline =
    link === false ||
    (link === true && hasCapabilities && !connected) ||
    record.code === 'offline' ||
    record.state === 'offline'
  return {
    state: connected ? 'online' : offline ? 'offline' : 'unknown',
    message: firstText(120, record.message, record.label),
  }
}

const NOT_CONFIGURED_CODES = [
  'not_configured',
  'service_not_configured',
  'unconfigured',
  'no_endpoint',
  'unavailable',
]

/**
 * Reads the answer of a check. An answer without any field says nothing about newer versions, so it is a failed check and
 * not one that found nothing new.
 */
export function normalizeNoticeResult(answer: unknown, now = Date.now()): NoticeResult {
  const outer = parseServiceRecord(answer)
  const record = { ...outer, ...parseServiceRecord(outer.notice) }
  const unreadable = Object.keys(record).length === 0
  const reported = firstText(48, record.code, record.status).toLowerCase()
  const configured =
    record.configured !== false &&
    record.serviceConfigured !== false &&
    !NOT_CONFIGURED_CODES.includes(reported)
  const offline = reported === 'offline' || reported === 'network_unavailable' || record.online === false
  const latestVersion = firstText(32, record.latestVersion, record.latestVersionName, record.version)
  const checkedAt = finiteOr(record.checkedAt ?? record.timestamp, 0)
  return {
    ok: !unreadable && record.ok !== false && configured && !offline,
    code: unreadable
      ? 'invalid_answer'
      : !configured
        ? 'not_configured'
        : offline
          ? 'offline'
          : reported || 'checked',
    configured,
    hasUpdate: reportsUpdate(record, reported, latestVersion),
    latestVersion,
    title: cleanServiceText(record.title, 90),
    message: firstText(noticeTextMaxCharacters, record.body, record.message),
    // From the future, it would put off every later check.
    checkedAt: checkedAt > 0 ? Math.min(checkedAt, now) : now,
  }
}

function reportsUpdate(record: ServiceRecord, code: string, latestVersion: string): boolean {
  if (record.hasUpdate === true || record.updateAvailable === true || code === 'update_available') return true
  const type = cleanServiceText(record.type, 32).toLowerCase()
  return (
    code === 'notice_available' &&
    type === 'update' &&
    isNewerVersion(record.latestVersionCode, latestVersion)
  )
}

/** The version code decides; the version's name only where there is no code. */
function isNewerVersion(versionCode: unknown, versionName: string): boolean {
  const code = versionCode === undefined ? Number.NaN : Number(versionCode)
  if (Number.isInteger(code)) return code > ownVersionCode
  return versionName !== '' && compareVersionStrings(versionName, version) === 1
}

function finiteOr(value: unknown, fallback: number): number {
  const number = Number(value ?? Number.NaN)
  return Number.isFinite(number) ? number : fallback
}

export interface UsageEvent {
  readonly eventId: string
  readonly outcome: string
  readonly durationBucket: string
}

const usageEventIds = [
  'app_session',
  'model_open',
  'recent_reopen',
  'view_navigation',
  'layer_tools',
  'object_selection',
  'isolation',
  'measurement',
  'annotation',
  'screenshot_share',
  'professional_edit',
] as const
export type UsageEventId = (typeof usageEventIds)[number]

const usageOutcomes = [
  'used',
  'shown',
  'dismissed',
  'launched',
  'success',
  'cancelled',
  'invalid_file',
  'resource_limit',
  'unavailable',
  'error',
] as const
export type UsageOutcome = (typeof usageOutcomes)[number]

/** Upper limits in milliseconds. */
const DURATION_BUCKETS = [
  [1_000, 'lt_1s'],
  [3_000, '1_3s'],
  [10_000, '3_10s'],
  [30_000, '10_30s'],
  [90_000, '30_90s'],
  [Number.POSITIVE_INFINITY, 'ge_90s'],
] as const

/**
 * Nothing but words of the two lists and a coarse duration ever leaves the page; none for an event that is not on them.
 */
export function usageEvent(eventId: unknown, outcome: unknown, durationMs: unknown): UsageEvent | null {
  const [id, result] = [eventId, outcome].map((word) =>
    String(word ?? '')
      .trim()
      .toLowerCase(),
  ) as [string, string]
  if (!usageEventIds.some((known) => known === id)) return null
  if (!usageOutcomes.some((known) => known === result)) return null
  return { eventId: id, outcome: result, durationBucket: usageDurationBucket(durationMs) }
}

function usageDurationBucket(durationMs: unknown): string {
  const duration = finiteOr(durationMs, -1)
  if (duration < 0) return 'na'
  return DURATION_BUCKETS.find(([limit]) => duration < limit)![1]
}
