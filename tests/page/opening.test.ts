/*
 * Follows a model file into the viewer from the picker, from the host app and from the list of
 * recent files, and checks what the user and the host are told when it fails, comes late, is cut
 * off or is too large. Most tests start from openWithHost, which serves the files, sends the
 * host's events and lists which files were committed or discarded. The others hold back a script
 * or replace methods of Worker, and do so before a file is chosen. The same small façade stands
 * behind many names, so it is by the name that a test tells which file is open.
 */
import { beforeAll, expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { facadeFile } from '../support/fixtures.ts'
import { holderOf } from '../support/heap_holders.ts'
import { hostCalls, sendHostEvent, setHostAnswer } from '../support/host_stand_in.ts'
import { SETTLED_HOST } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
let bytes: Buffer
beforeAll(async () => {
  bytes = Buffer.from((await facadeFile({ panels: 12, layers: 3 })).bytes)
})

/**
 * The host's answers are JSON in a string. This one serves for several of its methods, and says no
 * more than that the request was accepted.
 */
const accepted = { answer: JSON.stringify({ ok: true }) }
const host = {
  ...SETTLED_HOST,
  commitIncomingRecentFile: accepted,
  discardIncomingRecentFile: accepted,
}

/** A phone whose host app serves the façade below `/incoming/`, and refuses `/incoming/expired`. */
async function openWithHost() {
  const viewer = await phone.openViewer({ host })
  const { page } = viewer
  // Set up before an event is sent, since receiving one makes the page fetch its address at once.
  await page.route('**/incoming/*', (route) =>
    route.request().url().endsWith('expired')
      ? route.fulfill({ status: 403, headers: { 'X-Tavik-File-Error': 'expired_token' } })
      : route.fulfill({ body: bytes }),
  )
  // The address can differ from the name, so one file can come again from another place, or fail
  // under the name expired. The id depends on the name alone and thus stays the same for both.
  const receive = (name: string, address = name) =>
    sendHostEvent(page, 'tavik-open-3dm', {
      url: `./incoming/${address}`,
      name,
      recentId: `recent-${name}`,
      commitRequired: true,
    })
  // The calls in their order, as method and id. Seven letters are kept of each method, which
  // leaves discard whole and cuts the other to commitI.
  const fileCalls = async () =>
    (await hostCalls(page))
      .filter(({ method }) => method.endsWith('IncomingRecentFile'))
      .map(({ method, args }) => `${method.slice(0, 7)} ${args[0]}`)
  const notice = page.locator('.model-load-recovery-notice')
  return { ...viewer, receive, fileCalls, notice }
}

test.each([true, false])(
  'a file is chosen while the program still loads; privacy policy accepted: %s',
  async (settledUser) => {
    // Counts pickers in the test, not in the page, so those opened before the program runs are
    // included.
    let earlyPickers = 0
    const { page, toastText, problems } = await phone.openViewer({
      settledUser,
      prepare: (page) => {
        page.on('filechooser', () => earlyPickers++)
        // Only the first picker is given a file. Without the accepted policy none should open, so
        // there is nothing to answer.
        if (settledUser)
          page.once('filechooser', (picker) =>
            picker.setFiles({ name: '早.3dm', mimeType: '', buffer: bytes }),
          )
        // The program's script is held back until ten taps are done, so whatever answers them is
        // already in the page itself.
        return page.route('**/assets/index-*.js', async (route) => {
          // The page looks as before, so people tap again.
          for (let taps = 0; taps < 10; taps++) await page.tap('#emptyOpenButton')
          await route.continue()
        })
      },
    })
    if (settledUser) await toastText('已打开：')
    expect(await page.textContent('#fileName')).toBe(settledUser ? '早.3dm' : '尚未打开模型')
    // Ten taps make one picker, not ten; before the policy is accepted they make none.
    expect(earlyPickers).toBe(settledUser ? 1 : 0)
    // Only the program answers the button now.
    const pickers = await page.evaluate(() => {
      let count = 0
      document.getElementById('fileInput')!.addEventListener('click', () => count++)
      document.getElementById('emptyOpenButton')!.click()
      return count
    })
    expect(pickers).toBe(1)
    expect(problems).toEqual([])
  },
)

test('the file picker opens while the phone still reads the page', async () => {
  let isOpen = false
  await phone.openViewer({
    prepare: async (page) => {
      page.on('filechooser', () => {
        isOpen = true
      })
      await page.route(phone.site.address, async (route) => {
        const response = await route.fetch()
        // A plain script at the end of the body stops the parser until it has been fetched, so the
        // page is still being read while the request is held.
        const body = (await response.text()).replace('</body>', '<script src="./rest.js"></script></body>')
        await route.fulfill({ response, body })
      })
      await page.route('**/rest.js', async (route) => {
        // The limit lets the test fail at its expectation instead of hanging when no picker ever
        // opens.
        for (let taps = 0; taps < 100 && !isOpen; taps++) await page.tap('#emptyOpenButton')
        await route.fulfill({ contentType: 'text/javascript', body: '' })
      })
    },
  })
  expect(isOpen).toBe(true)
})

test('files from other apps open one after another; the host keeps only what was shown', async () => {
  const { page, receive, fileCalls, notice } = await openWithHost()
  // The three are sent without waiting for one to open, so they have to queue. The second is of a
  // kind that is refused, and must not stop the third.
  await receive('甲.3dm')
  await receive('乙.obj')
  await receive('丙.3dm')
  // Two models have to load one after the other before this name shows, hence the longer limit.
  await expect.poll(() => page.textContent('#fileName'), { timeout: 60_000 }).toBe('丙.3dm')
  await receive('丁.3dm', 'expired')
  await notice.waitFor()
  expect(await notice.textContent()).toContain('本次文件读取链接已过期')
  expect(await page.textContent('#fileName')).toBe('丙.3dm')
  // Each file gets exactly one call, in the order of arrival: a commit when it was shown, a
  // discard when it was refused or could not be read.
  expect(await fileCalls()).toEqual([
    'commitI recent-甲.3dm',
    'discard recent-乙.obj',
    'commitI recent-丙.3dm',
    'discard recent-丁.3dm',
  ])
})

test('a file that fails while others wait is named when they are open', async () => {
  const { page, receive, toastText, notice } = await openWithHost()
  // Sent together, so that the second is already waiting when the first fails. The failure is then
  // told in the toast of the one that opened.
  await Promise.all([receive('甲.3dm', 'expired'), receive('乙.3dm')])
  expect(await toastText('已打开：')).toContain('；“甲.3dm”未能打开')
  expect(await page.textContent('#fileName')).toBe('乙.3dm')
  // Here the last one fails as well, so there is no toast of success to carry the news; the notice
  // names both.
  await Promise.all([receive('丙.obj'), receive('丁.3dm', 'expired')])
  await notice.waitFor()
  expect(await notice.textContent()).toContain('请重新打开；“丙.obj”未能打开')
})

test('a recent file that comes late asks before it replaces what was opened since; shared again it opens', async () => {
  const { page, receive, toastText, openModel } = await openWithHost()
  // Accepting the request does not bring the file. That comes later through receive, which lets a
  // test open something else in between.
  await setHostAnswer(page, 'openRecentFile', accepted)
  const item = (name: string) => ({ id: `recent-${name}`, name, size: 1, lastOpenedAt: 1 })
  const items = [item('甲.3dm'), item('丙.3dm')]
  await setHostAnswer(page, 'listRecentFilesJson', { answer: JSON.stringify({ ok: true, items }) })
  const reopen = async (name: string) => {
    await page.tap('#openButton')
    await page.locator('.recent-item', { hasText: name }).tap()
    await toastText('正在重新打开最近模型')
    // Closer taps are a double tap.
    await page.waitForTimeout(900)
  }
  const opened = (name: string) => expect.poll(() => page.textContent('#fileName')).toBe(name)

  await reopen('甲.3dm')
  await openModel({ name: '乙.3dm', bytes })
  await receive('甲.3dm')
  await page.getByText('打开“甲.3dm”，替换当前的“乙.3dm”吗？').waitFor()
  // Asking for an enabled button makes the tap wait until the question accepts an answer.
  await page.locator('.button[data-answer="no"]:enabled').tap()
  await toastText('已保留当前模型')
  // The same file comes once more without having been asked for in the list. It now counts as a
  // new wish of the user and opens without a question, although it was declined a moment ago.
  await receive('甲.3dm', 'again')
  await opened('甲.3dm')
  // The name changes before the loading screen is gone, and that screen would still cover the
  // button tapped next.
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })

  // Two that come in the order in which they were asked for.
  await reopen('甲.3dm')
  await reopen('丙.3dm')
  // Neither may raise a question: nothing was opened by other means since the two were asked for.
  // The later one ends up on the screen.
  await receive('甲.3dm', 'third')
  await receive('丙.3dm')
  await opened('丙.3dm')
})

test('a file that is picked while another one waits for an answer loads alone', async () => {
  const { page, receive, fileCalls, toastText, openModel, chooseFile } = await openWithHost()
  await setHostAnswer(page, 'openRecentFile', accepted)
  const items = [{ id: 'recent-甲.3dm', name: '甲.3dm', size: 1, lastOpenedAt: 1 }]
  await setHostAnswer(page, 'listRecentFilesJson', { answer: JSON.stringify({ ok: true, items }) })
  await page.tap('#openButton')
  await page.locator('.recent-item').tap()
  await toastText('正在重新打开最近模型')
  await openModel({ name: '乙.3dm', bytes })
  await receive('甲.3dm')
  const confirm = page.locator('.button[data-answer="yes"]:enabled')
  await confirm.waitFor()

  // The system's picker lay over the question.
  await chooseFile({ name: '丙.3dm', bytes })
  await page.locator('#loading:not(.hidden)').waitFor()
  // The loading screen now covers the question, so a tap would not get through; the click is sent
  // to the button directly.
  await confirm.evaluate((button: HTMLElement) => button.click())
  await toastText('已有模型正在读取或解析')
  await expect.poll(() => page.textContent('#fileName')).toBe('丙.3dm')
  await page.locator('#loading.hidden').waitFor({ state: 'attached' })
  // The waiting file is given back once and never committed. The picked one did not come from the
  // host, so it leaves no call.
  expect(await fileCalls()).toEqual(['discard recent-甲.3dm'])
})

test('recent files that were cleared are offered nowhere', async () => {
  const items = [{ id: 'recent-file-of-the-tower', name: '塔楼.3dm', size: 1, lastOpenedAt: 1 }]
  const { page, toastText } = await phone.openViewer({
    host: {
      ...host,
      clearRecentFiles: accepted,
      listRecentFilesJson: { answer: JSON.stringify({ ok: true, items }) },
    },
  })
  // Counts only what can be seen. The start page and the open menu may both hold an entry, which
  // is why two are expected before clearing.
  const offered = page.getByText('塔楼.3dm').filter({ visible: true })
  await page.tap('#openButton')
  await expect.poll(() => offered.count()).toBe(2)
  // The empty list has to be in place before the tap, since the page may ask for it again as soon
  // as the records are cleared.
  await setHostAnswer(page, 'listRecentFilesJson', { answer: JSON.stringify({ ok: true, items: [] }) })
  // Playwright dismisses a dialog that nobody handles, and the clearing would then be called off.
  page.on('dialog', (dialog) => dialog.accept())
  await page.tap('#clearRecentButton')
  await toastText('最近文件记录已清除')
  expect(await offered.count()).toBe(0)
})

test('an open that was cut off is told at the next start, once', async () => {
  const { page, notice, chooseFile } = await openWithHost()
  // A parser that never hears of its file works for ever.
  await page.evaluate(() => {
    Worker.prototype.postMessage = () => {}
  })
  await chooseFile({ name: '幕墙.3dm', bytes })
  // The notice names the stage that was cut off, so the reload must not come before this stage is
  // reached.
  await page.getByText('正在解析三维模型').waitFor()
  await page.reload()
  expect(await notice.textContent()).toContain('上次打开“幕墙.3dm”在解析三维模型阶段中断')
  await notice.getByText('知道了').tap()
  await page.reload()
  // Counting does not wait. Without a sign that the start page is there, zero could just mean that
  // it is too early.
  await page.locator('#emptyState').waitFor()
  expect(await notice.count()).toBe(0)
})

test('a model makes room for one too large for both only when the user says so', async () => {
  const { page, notice, openModel } = await openWithHost()
  const memory = (availableBytes: number) => ({
    answer: JSON.stringify({ totalBytes: 12 * 1024 ** 3, availableBytes, lowMemory: false }),
  })
  await setHostAnswer(page, 'getDeviceMemoryInfoJson', memory(4e9))
  await openModel({ name: '幕墙.3dm', bytes })

  // The size is only claimed; the address serves the small façade. 700,000,000 bytes divided by
  // 1024 twice gives the 667.6 MB of the message.
  const receiveLarge = () =>
    sendHostEvent(page, 'tavik-open-3dm', { url: './incoming/large', name: '园区.3dm', size: 700e6 })
  await receiveLarge()
  await page.locator('#largeModelReleaseDialog:not(.hidden)').waitFor()
  expect(await page.textContent('#largeModelReleaseMessage')).toContain('园区.3dm（667.6 MB）')
  // Declining must leave the open model alone, which the name below shows.
  await page.tap('#keepCurrentModel')
  await page.locator('#toast', { hasText: '已保留当前模型' }).waitFor()
  expect(await page.textContent('#fileName')).toBe('幕墙.3dm')

  // The answer counts at the first tap, also with a panel open, and no panel is left about a model that is gone.
  await page.tap('#layersButton')
  await page.getByText('1F 面板').first().waitFor()
  await receiveLarge()
  await page.tap('#releaseCurrentModel')
  await notice.waitFor()
  expect(await notice.textContent()).toContain('当前查看会话已释放，但这个模型较大')
  expect(await page.isVisible('#emptyOpenButton')).toBe(true)
  expect(await page.isVisible('#toolbar')).toBe(false)
  await page.locator('#layersPanel').waitFor({ state: 'hidden' })
  // An empty screen does not prove that the memory was given back, so the heap is searched for a
  // panel of the old model.
  expect(await holderOf(page, 'GB-11')).toBe(null)
})

// The first error merely says that the program aborted, with the place in its stack; the second
// names the lack of memory in its message. Both have to lead to a second attempt.
test.each([
  {
    name: 'RuntimeError',
    code: '',
    message: 'Aborted(). Build with -sASSERTIONS for more info.',
    stack: 'at __abort_js (x)\nwasm-function[5909]\nwasm-function[682]\nwasm-function[69]',
  },
  {
    name: 'RuntimeError',
    message:
      'Aborted(RangeError: WebAssembly.instantiate(): Out of memory: Cannot allocate Wasm memory for new instance)',
  },
])(
  'a parser that runs out of memory is replaced once by one that reads the file in slices: $message',
  async (exhausted) => {
    const viewer = await phone.openViewer()
    await viewer.page.evaluate((error) => {
      const send = Worker.prototype.postMessage
      Worker.prototype.postMessage = function (this: Worker, message: { type: string; id: number }) {
        // Other messages go through untouched, so the worker starts up as usual and just the
        // request to read is intercepted.
        if (message.type !== 'decode') return send.call(this, message)
        // Put back before the error is sent, so the second attempt reaches a real parser. The
        // failure thus happens once.
        Worker.prototype.postMessage = send
        // The answer carries the id of the request, by which the page can tell what has failed.
        const data = { type: 'error', id: message.id, error }
        // A real worker answers after postMessage has returned; the timeout keeps that order.
        setTimeout(() => this.dispatchEvent(new MessageEvent('message', { data })))
      }
    }, exhausted)
    await viewer.chooseFile({ name: '幕墙.3dm', bytes })
    await viewer.page.getByText('正在重新读取模型').waitFor()
    expect(await viewer.toastText('已打开：')).toContain(`${12 + company} 个网格对象`)
    expect(viewer.problems).toEqual([])
  },
)

test('three workers read a large façade together', async () => {
  const viewer = await phone.openViewer({
    // The script runs before any code of the page, so the program finds these values and wrapped
    // methods from its start.
    prepare: (page) =>
      page.addInitScript(() => {
        // The number of workers may depend on the machine, so its cores and memory are fixed to
        // get the same result everywhere. They are getters on the prototype and cannot simply be
        // assigned.
        for (const [fact, value] of [
          ['hardwareConcurrency', 8],
          ['deviceMemory', 8],
        ] as const)
          Object.defineProperty(Navigator.prototype, fact, { get: () => value })
        // A set counts a worker once, however many requests to read it is given.
        const readers = new Set<Worker>()
        const ended = new Set<Worker>()
        Object.assign(window, { readers, ended })
        // The originals are kept before they are replaced, because the wrappers have to call them.
        const { postMessage, terminate } = Worker.prototype
        Worker.prototype.postMessage = function (this: Worker, message: { type: string }, ...rest: never[]) {
          if (message.type === 'decode') readers.add(this)
          postMessage.call(this, message, ...rest)
        }
        Worker.prototype.terminate = function () {
          ended.add(this)
          terminate.call(this)
        }
      }),
  })
  const { page } = viewer
  // Workers cannot be handed over to the test, so they are counted in the page: first those that
  // read, then those of them that were ended.
  const counts = () =>
    page.evaluate(() => {
      const { readers, ended } = window as unknown as Record<'readers' | 'ended', Set<Worker>>
      return [readers.size, [...readers].filter((worker) => ended.has(worker)).length]
    })
  const { path } = await facadeFile({ panels: 8000, layers: 10 })
  await viewer.chooseFile(path)
  expect(await viewer.toastText('已打开：')).toContain(`${8000 + company} 个网格对象`)
  // Three took part, and all three were ended once the model was open. Workers that were never
  // asked to read do not count.
  expect(await counts()).toEqual([3, 3])
  expect(viewer.problems).toEqual([])
})

test('a lost view comes back by itself; when it does not, the user is told, and nothing opens into it', async () => {
  const { page, notice, receive, openModel, chooseFile, toastText, settledShare } = await openWithHost()
  // The extension is fetched while the view is intact and kept as a handle, because a lost context
  // no longer gives out extensions.
  const context = await page.evaluateHandle(() => {
    const canvas = document.getElementById('canvas') as HTMLCanvasElement
    return canvas.getContext('webgl2')!.getExtension('WEBGL_lose_context')!
  })
  await openModel({ name: '幕墙.3dm', bytes })
  const shown = await settledShare()
  await context.evaluate((view) => view.loseContext())
  // The page learns of the loss through an event that comes a little later.
  await page.waitForTimeout(200)
  // A file from another app comes just when the page is seen again.
  await receive('甲.3dm')
  await context.evaluate((view) => view.restoreContext())
  await expect.poll(() => page.textContent('#fileName')).toBe('甲.3dm')
  // The file holds the same façade, so the same share of the canvas must be drawn again.
  await expect.poll(settledShare).toBeCloseTo(shown, 2)

  // The promise keeps the slow file waiting until deliver is called, which puts the loss of the
  // view in the middle of its loading.
  let deliver = () => {}
  const isDelivered = new Promise<void>((resolve) => {
    deliver = resolve
  })
  // Playwright asks the route added last first, so this one takes the address from the general
  // one.
  await page.route('**/incoming/slow', async (route) => {
    await isDelivered
    await route.fulfill({ body: bytes })
  })
  await receive('慢.3dm', 'slow')
  // This time nothing restores the view, so the page has to give up waiting and tell the user.
  await context.evaluate((view) => view.loseContext())
  await notice.waitFor()
  deliver()
  await toastText('已打开：')
  // The file that was under way ends with a toast, but the notice must outlast it.
  expect(await notice.textContent()).toContain('请重新载入页面')
  await notice.getByText('知道了').tap()
  // Closing the notice does not bring the view back. Choosing a file has to raise it again, with
  // the button used next.
  await chooseFile({ name: '乙.3dm', bytes })
  // The start page is seen before its code runs; a file chosen that early would be lost.
  await Promise.all([page.waitForEvent('load'), notice.getByRole('button', { name: '重新载入页面' }).tap()])
  await page.locator('#emptyState').waitFor()
  await openModel({ name: '乙.3dm', bytes })
  expect(await settledShare()).toBeCloseTo(shown, 2)
})
