/*
 * Walks the page through its first start, a manual check for notices and the tutorial search,
 * while the host answers from tables that the tests supply. The first two tests pass such a table
 * to openViewer, act through page elements, and read the visible text or the recorded host calls.
 * Order matters in the first one: the failed save must come before the answer is swapped, and the
 * new consent answer must be installed before the reload.
 */
import { expect, test } from 'vitest'
import { hostCalls, QUIET_HOST, sendHostEvent, setHostAnswer } from '../support/host_stand_in.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/**
 * Entries written after this spread in a test's own host table win over entries of the same name.
 */
const HOST = { ...QUIET_HOST, getNetworkStateJson: { answer: '{"ok":true,"connected":true}' } }
/**
 * The page has to send this exact string with the usage choice, and the accepted answers hand it
 * back.
 */
const POLICY = '2026-09-15-v5'

test('a new user reads the policy, agrees, closes the tutorial and is not asked again', async () => {
  const { page, toastText, problems } = await phone.openViewer({
    settledUser: false,
    host: {
      ...HOST,
      getPrivacyConsentStateJson: { answer: '{"ok":true,"accepted":false}' },
      setPrivacyConsent: { answer: '{"ok":false}' },
      setAnonymousUsageConsent: { answer: '' },
      checkRemoteNoticeAutomatically: { answer: '' },
    },
  })
  const choice = page.locator('#privacyChoicePanel')
  await choice.waitFor()
  await page.click('#openPrivacyPolicyFromChoice')
  expect(await page.locator('#privacyPolicyDocument').isVisible()).toBe(true)
  expect(await page.locator('#userAgreementDocument').isVisible()).toBe(false)
  await page.click('text=返回选择')

  // The host answers ok: false here, so the page must report the failure and keep the choice open.
  await page.click('#acceptPrivacyChoice')
  await toastText('隐私选择未能安全保存')
  expect(await choice.isVisible()).toBe(true)

  await setHostAnswer(page, 'setPrivacyConsent', { answer: '{"ok":true}' })
  await page.click('#acceptPrivacyChoice')
  await toastText('已同意必要联网；匿名使用统计保持关闭')
  expect(await choice.isVisible()).toBe(false)
  await page.locator('#tutorialPanel').waitFor()
  await page.click('#finishTutorial')
  expect(await page.locator('#scrim').isVisible()).toBe(false)

  // Gives back a function because expect.poll has to call it again; each call reads the host's
  // list afresh. One call without arguments shows as [[]].
  const told = (method: string) => async () =>
    (await hostCalls(page)).filter((call) => call.method === method).map(({ args }) => args)
  // A single entry also proves that the failed first attempt reported nothing.
  expect(await told('setAnonymousUsageConsent')()).toEqual([[false, POLICY]])
  await expect.poll(told('checkRemoteNoticeAutomatically')).toEqual([[]])

  // Runs before the page's own scripts at the next load. The version goes in as an argument
  // because the callback is serialised and cannot see POLICY.
  await page.addInitScript((policyVersion) => {
    const { hostStandIn } = window as unknown as {
      hostStandIn: { install(name: string, given: object): void }
    }
    hostStandIn.install('getPrivacyConsentStateJson', { answer: { ok: true, accepted: true, policyVersion } })
  }, POLICY)
  await page.reload()
  // Without this wait the two checks for absence could pass on a page that has drawn nothing yet.
  await page.locator('#emptyState').waitFor()
  expect(await choice.isVisible()).toBe(false)
  expect(await page.locator('#tutorialPanel').isVisible()).toBe(false)
  expect(problems).toEqual([])
})

test('a manual check shows the answer that the host sends later', async () => {
  const { page } = await phone.openViewer({
    host: {
      ...HOST,
      getPrivacyConsentStateJson: { answer: { ok: true, accepted: true, policyVersion: POLICY } },
      checkRemoteNotice: { answer: { status: 'queued' } },
    },
  })
  await page.click('#aboutButton')
  const result = page.locator('#updateResultText')
  await page.click('#checkUpdateButton')
  expect(await result.textContent()).toBe('正在执行本次官方通知检查…')
  expect(await page.locator('#checkUpdateButton').isDisabled()).toBe(true)

  await sendHostEvent(
    page,
    'tavik-online-notice-result',
    '{"hasUpdate":true,"latestVersion":"3.0","body":"<b>更快</b>"}',
  )
  // The tags must appear as text; had the page inserted them as markup, textContent would lack
  // them.
  expect(await result.textContent()).toBe('发现新版本 3.0：<b>更快</b>')
  expect(await page.locator('#checkUpdateButton').isDisabled()).toBe(false)
  // The host reports the same answer once more as a general notice.
  await sendHostEvent(page, 'tavik-remote-notice', { ok: true })
  expect(await result.textContent()).toContain('发现新版本 3.0')
})

test('the tutorial finds a chapter by a word and opens it from the quick list', async () => {
  const { page } = await phone.openViewer()
  await page.click('#helpButton')
  // The locator looks again at each use, so the same constant counts 12 chapters, then the
  // matches, then 12 again.
  const chapters = page.locator('#tutorialPanel details:visible')
  expect(await chapters.count()).toBe(12)
  // The full-width capitals must not keep the search from finding the chapter.
  await page.fill('#tutorialSearch', 'ＡＲＥＡ 角度')
  expect(await chapters.evaluateAll((found) => found.map(({ id }) => id))).toEqual(['tutorial-topic-measure'])
  await page.fill('#tutorialSearch', '没有这个词')
  expect(await page.locator('#tutorialSearchStatus').textContent()).toBe('没有找到“没有这个词”')
  await page.click('#resetTutorialSearch')
  expect(await chapters.count()).toBe(12)

  await page.click('[data-tutorial-target="tutorial-topic-layer"]')
  expect(await page.locator('#tutorialPanel details[open]').getAttribute('id')).toBe('tutorial-topic-layer')
})
