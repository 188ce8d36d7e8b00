/*
 * Runs callOnlineService against a fake bridge placed on the global object, and checks which
 * record comes back for absent, failing, empty and malformed answers. Stubs and spies are undone
 * after each test, so the next one starts without a bridge.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { callOnlineService } from './host_bridge.ts'

function installBridge(methods: Record<string, unknown>) {
  vi.stubGlobal('TavikNative', methods)
}

afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a missing bridge and a missing method are told apart from a failing one', () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  expect(callOnlineService('checkRemoteNotice')).toMatchObject({ ok: false, code: 'not_configured' })
  installBridge({
    getNetworkStateJson: 'no function',
    checkRemoteNotice() {
      throw new Error('gone')
    },
    checkRemoteNoticeAutomatically: () => ({
      // The method itself returns normally here; reading its answer is what throws. That must
      // count as a failed call too, not escape to the caller.
      get ok() {
        throw new Error('gone')
      },
    }),
  })
  expect(callOnlineService('getNetworkStateJson')).toMatchObject({
    code: 'not_configured',
    configured: false,
  })
  // A missing bridge or method is an expected state and stays out of the log; the two failures
  // below add one entry each.
  expect(log).not.toHaveBeenCalled()
  expect(callOnlineService('checkRemoteNotice')).toMatchObject({ ok: false, code: 'service_error' })
  expect(callOnlineService('checkRemoteNoticeAutomatically')).toMatchObject({ code: 'service_error' })
  expect(log).toHaveBeenCalledTimes(2)
})

test('methods are called on the bridge, with the arguments as given', () => {
  const bridge = {
    setPrivacyConsent(...args: unknown[]) {
      // The comparison gives false if the method is called detached from its object, which would
      // turn ok to false.
      return JSON.stringify({ ok: this === bridge, args })
    },
  }
  installBridge(bridge)
  expect(callOnlineService('setPrivacyConsent', 'accepted', true)).toEqual({
    ok: true,
    args: ['accepted', true],
  })
})

// Undefined and empty text mean the request is queued, a bare true and cut-off JSON give an empty
// record, and a ready object passes through.
test.each([
  [undefined, { ok: true, code: 'queued', message: '请求已提交' }],
  ['', { ok: true, code: 'queued', message: '请求已提交' }],
  [true, {}],
  ['{"ok":tru', {}],
  [{ ok: true }, { ok: true }],
])('the answer %j is read as %j', (answer, expected) => {
  installBridge({ ask: () => answer })
  expect(callOnlineService('ask')).toEqual(expected)
})
