/*
 * Tests the consent module against a fake localStorage and a fake host object. Each test puts a
 * record into the map or gives the host one method, then lets start() build a new session and load
 * the page's copy. The assertions compare the answer returned, the choice held in memory and the
 * stored record, because these three must not drift apart.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { App } from '../../app.ts'
import { privacyPolicyVersion as policyVersion } from '../../shell/core/privacy_acceptance.ts'
import { createPrivacyConsent } from './privacy_consent.ts'

const KEY = 'tavik-privacy-choice-v1'
const accepted = JSON.stringify({ choice: 'accepted', policyVersion, chosenAt: 1 })

let stored: Map<string, string>
let storageIsFull: boolean

beforeEach(() => {
  stored = new Map()
  storageIsFull = false
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    removeItem: (key: string) => stored.delete(key),
    setItem(key: string, text: string) {
      // Only setItem fails when the storage is full; reading and removing go on working, which the
      // withdrawal test relies on.
      if (storageIsFull) throw new DOMException('full', 'QuotaExceededError')
      stored.set(key, text)
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** A page that has read its own copy; the host answers one method. */
function start(method?: string, answer?: () => unknown) {
  // Without a method no host object exists at all. With a method but no answer, the object exists
  // and the method is undefined.
  if (method) vi.stubGlobal('TavikNative', { [method]: answer })
  const session = { pageControls: { privacyChoice: '' } } as App['session']
  const consent = createPrivacyConsent({ session })
  consent.loadPrivacyChoice()
  return consent
}

const fail = () => {
  throw new Error('no store')
}

// The half record ends inside a key: its 30 characters are {"choice":"accepted","policyVe, which
// is not valid JSON. 'null' is valid JSON but no record.
test.each([
  ['nothing', undefined, false],
  ['an acceptance', accepted, true],
  ['an acceptance of an older policy', accepted.replace(policyVersion, '2025-01-01-v1'), false],
  ['a withdrawal', accepted.replace('accepted', 'withdrawn'), false],
  ['half a record', accepted.slice(0, 30), false],
  ['null', 'null', false],
])('without a host the stored record decides: %s', (_case, text, expected) => {
  if (text) stored.set(KEY, text)
  const consent = start()
  // The first value is what loading found, the second what remains after the sync; without a host
  // the sync must change nothing.
  expect([consent.privacyAccepted(), consent.syncPrivacyChoice()]).toEqual([expected, expected])
})

// The promise would resolve to a full acceptance, yet it doesn't count, because the sync needs its
// answer at once.
test.each([
  ['says nothing yet', () => undefined],
  ['answers later', () => Promise.resolve({ ok: true, accepted: true, policyVersion })],
  ['throws', fail],
  ['answers half a record', () => '{"ok":true,"accepted":true'],
  ['reports another policy', () => ({ ok: true, accepted: true, policyVersion: 'v1' })],
  ['reports no acceptance', () => ({ ok: true, accepted: false, policyVersion })],
])(
  'an acceptance that the host does not confirm at start is asked for again: the host %s',
  (_case, answer) => {
    stored.set(KEY, accepted)
    const consent = start('getPrivacyConsentStateJson', answer)
    expect(consent.syncPrivacyChoice()).toBe(false)
    expect(stored.has(KEY)).toBe(false)
  },
)

test('an acceptance that only the host remembers is taken over', () => {
  const consent = start('getPrivacyConsentStateJson', () =>
    JSON.stringify({ ok: true, accepted: true, policyVersion }),
  )
  expect(consent.syncPrivacyChoice()).toBe(true)
  expect(JSON.parse(stored.get(KEY)!)).toMatchObject({ choice: 'accepted', restoredFromNative: true })
})

// Answers come both as JSON text and as objects, and both forms have to be understood.
test.each([
  ['has no store', undefined, true],
  ['confirms', () => '{"ok":true}', true],
  ['confirms by its code', () => ({ code: 'consent_saved' }), true],
  ['refuses', () => ({ ok: false, code: 'disk_full' }), false],
  ['says nothing', () => '', false],
  ['throws', fail, false],
])('accepting counts when the host %s: %s', (_case, answer, expected) => {
  const consent = start('setPrivacyConsent', answer)
  expect(consent.storePrivacyChoice('accepted')).toBe(expected)
  expect(consent.privacyAccepted()).toBe(expected)
  expect(stored.has(KEY)).toBe(expected)
})

test('with a full storage an acceptance counts for this session, and a withdrawal leaves none behind', () => {
  storageIsFull = true
  const consent = start()
  expect(consent.storePrivacyChoice('accepted')).toBe(true)
  expect(consent.privacyAccepted()).toBe(true)

  // Writes to the map directly, past the full setItem, to plant an acceptance from before. The
  // withdrawal can't overwrite it and has to remove it, so the second start() finds nothing.
  stored.set(KEY, accepted)
  expect(consent.storePrivacyChoice('withdrawn')).toBe(true)
  expect([consent.privacyAccepted(), start().privacyAccepted()]).toEqual([false, false])
})
