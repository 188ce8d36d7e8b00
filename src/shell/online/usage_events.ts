import { callHost } from '../../base/host/host_call.ts'
import { type UsageEventId, type UsageOutcome, usageEvent } from '../core/service_records.ts'

/**
 * Hands an anonymous event to the host, which holds the user's consent to statistics and drops the event without it.
 * Whether the call was made.
 */
export function recordUsageEvent(
  event: UsageEventId,
  outcome: UsageOutcome = 'used',
  durationMs = -1,
): boolean {
  const known = usageEvent(event, outcome, durationMs)
  if (!known) return false
  const { eventId, outcome: result, durationBucket } = known
  return callHost('recordAnonymousUsageEvent', [eventId, result, durationBucket]).outcome === 'answered'
}
