import type { CDPSession, Page } from 'playwright-core'
import type { Viewer } from '../tests/support/page_driver.ts'

/** Times in milliseconds on the page's clock. */
export interface OpenProbe {
  decodeStarted: number
  decodeEnded: number
  /** The model stands in the scene, with its index, layers and materials. */
  installed: number
  firstFrame: number
  /** How many frames showed a model. */
  modelFrames: number
  longestTask: number
}

export type ProbedWindow = Window & { probe: OpenProbe }

/** Nobody finds a file in the system's picker sooner. What the page does until then is part of its start. */
export const lookingForFileMs = 1500

/** A frame that draws this many vertices shows a model, not only grid and gizmos. */
const MODEL_FRAME_VERTICES = 2000

/**
 * Watches the page from outside: the messages to the parse worker, what each frame draws, and tasks that keep the
 * page's thread busy. Install before the page loads.
 */
export function installOpenProbe(page: Page) {
  return page.addInitScript((modelFrameVertices: number) => {
    const probe: OpenProbe = {
      decodeStarted: 0,
      decodeEnded: 0,
      installed: 0,
      firstFrame: 0,
      modelFrames: 0,
      longestTask: 0,
    }
    Object.assign(window, { probe })

    window.Worker = class extends Worker {
      constructor(script: string | URL, options?: WorkerOptions) {
        super(script, options)
        this.addEventListener('message', (event) => {
          if (event.data?.type === 'decode') probe.decodeEnded = performance.now()
        })
      }
      override postMessage(message: { type?: string }, transfer?: unknown) {
        if (message.type === 'decode') probe.decodeStarted = performance.now()
        super.postMessage(message, transfer as Transferable[])
      }
    }

    document.addEventListener('DOMContentLoaded', () => {
      const name = document.getElementById('fileName')!
      new MutationObserver(() => {
        probe.installed = performance.now()
      }).observe(name, { childList: true, characterData: true, subtree: true })
    })

    let vertices = 0
    const context = WebGL2RenderingContext.prototype
    const { drawElements, drawArrays, enable, disable } = context
    // What the page only hands to the graphics card, it draws within an empty frame.
    let isSeen = true
    context.enable = function (ability) {
      if (ability === this.SCISSOR_TEST) isSeen = false
      enable.call(this, ability)
    }
    context.disable = function (ability) {
      if (ability === this.SCISSOR_TEST) isSeen = true
      disable.call(this, ability)
    }
    // The next frame may be late, while the graphics card still works on this one.
    const noteDrawn = (count: number) => {
      if (!isSeen) return
      const drawnBefore = vertices
      vertices += count
      if (!probe.decodeEnded || drawnBefore > modelFrameVertices || vertices <= modelFrameVertices) return
      probe.firstFrame ||= performance.now()
      probe.modelFrames++
    }
    context.drawElements = function (mode, count, type, offset) {
      noteDrawn(count)
      drawElements.call(this, mode, count, type, offset)
    }
    context.drawArrays = function (mode, first, count) {
      noteDrawn(count)
      drawArrays.call(this, mode, first, count)
    }
    const beginFrame = () => {
      vertices = 0
      requestAnimationFrame(beginFrame)
    }
    requestAnimationFrame(beginFrame)

    new PerformanceObserver((list) => {
      for (const task of list.getEntries()) probe.longestTask = Math.max(probe.longestTask, task.duration)
    }).observe({ type: 'longtask', buffered: true })
  }, MODEL_FRAME_VERTICES)
}

/** The first frame may come after the word that the model is open. */
export async function readProbe(page: Page): Promise<OpenProbe> {
  await page.waitForFunction(() => (window as unknown as ProbedWindow).probe.firstFrame > 0)
  return page.evaluate(() => (window as unknown as ProbedWindow).probe)
}

/** Samples the page's heap with its array buffers until stopped; the answer is the peak in bytes. */
export async function watchHeap(page: Page) {
  const session = await page.context().newCDPSession(page)
  let peak = 0
  const sample = async () => {
    const usage = (await session.send('Runtime.getHeapUsage')) as {
      usedSize: number
      backingStorageSize?: number
    }
    peak = Math.max(peak, usage.usedSize + (usage.backingStorageSize ?? 0))
  }
  const timer = setInterval(() => void sample().catch(() => {}), 100)
  return async () => {
    clearInterval(timer)
    await sample()
    return peak
  }
}

/**
 * Frames that draw the model while a finger turns it, per second. Like a real one it moves on whether the page is ready or not: it
 * would otherwise rest while a frame is drawn.
 */
export async function turnedFramesPerSecond({ page, touch }: Viewer, milliseconds = 2000): Promise<number> {
  const frames = () => page.evaluate(() => (window as unknown as ProbedWindow).probe.modelFrames)
  await touch('touchStart', [{ x: 60, y: 500 }])
  const before = await frames()
  const started = performance.now()
  const moves: Promise<unknown>[] = []
  let time = 0
  while (time < milliseconds) {
    await page.waitForTimeout(16)
    time = performance.now() - started
    const part = time / milliseconds
    moves.push(touch('touchMove', [{ x: 60 + 300 * part, y: 500 + 60 * part }]))
  }
  await Promise.all(moves)
  const drawn = (await frames()) - before
  const seconds = (performance.now() - started) / 1000
  await touch('touchEnd', [])
  return drawn / seconds
}

/**
 * The reading core alone, in a worker of the same browser: open the file, take the geometry and the attributes of every
 * object. Nothing that reads a file can be quicker.
 */
export function timeCoreAlone(page: Page, bytes: Uint8Array): Promise<{ open: number; touch: number }> {
  return page.evaluate(async (encoded) => {
    const read = async (path: string) => fetch(new URL(path, document.baseURI))
    const glue = await (await read('rhino3dm/rhino3dm.js')).text()
    const wasmBinary = await (await read('rhino3dm/rhino3dm.wasm')).arrayBuffer()
    const body = `
      onmessage = async ({ data: { wasmBinary, file } }) => {
        const core = await rhino3dm({ wasmBinary })
        const started = performance.now()
        const document = core.File3dm.fromByteArray(new Uint8Array(file))
        const opened = performance.now()
        const objects = document.objects()
        for (let index = 0; index < objects.count; index++) {
          const object = objects.get(index)
          const geometry = object.geometry(), attributes = object.attributes()
          geometry.delete(); attributes.delete(); object.delete()
        }
        postMessage({ open: opened - started, touch: performance.now() - opened })
      }`
    const script = URL.createObjectURL(new Blob([`${glue}\n${body}`], { type: 'text/javascript' }))
    const worker = new Worker(script)
    const file = Uint8Array.from(atob(encoded), (letter) => letter.charCodeAt(0)).buffer
    const answer = new Promise<{ open: number; touch: number }>((resolve, reject) => {
      worker.onmessage = (event) => resolve(event.data)
      worker.onerror = (event) => reject(new Error(event.message))
    })
    worker.postMessage({ wasmBinary, file }, [wasmBinary, file])
    return answer.finally(() => {
      worker.terminate()
      URL.revokeObjectURL(script)
    })
  }, Buffer.from(bytes).toString('base64'))
}

interface TraceEvent {
  name: string
  tid: number
  pid: number
  /** Processor time in microseconds. */
  tdur?: number
  args: { name?: string }
}

/**
 * The longest stretch for which an action and what follows from it keep the page's thread busy, in milliseconds of processor
 * time: another program on the machine does not count. `slowness`: how many times slower the browser makes the processor.
 */
export async function longestTaskOf(
  page: Page,
  action: () => Promise<unknown>,
  slowness = 1,
): Promise<number> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['toplevel'] })
  await action()
  await untilIdle(page, slowness)
  const { traceEvents } = JSON.parse(String(await browser.stopTracing())) as { traceEvents: TraceEvent[] }
  const pageThreads = new Set(
    traceEvents
      .filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
      .map(({ pid, tid }) => `${pid} ${tid}`),
  )
  const tasks = traceEvents.filter(({ pid, tid, tdur }) => tdur && pageThreads.has(`${pid} ${tid}`))
  return Math.max(0, ...tasks.map(({ tdur }) => tdur! / 1000))
}

/** Processor time of the page's script while an action runs, in milliseconds. */
export async function scriptTimeOf(page: Page, action: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const before = await readSeconds(session, 'ScriptDuration')
  await action()
  const after = await readSeconds(session, 'ScriptDuration')
  await session.detach()
  return (after - before) * 1000
}

async function readSeconds(session: CDPSession, wanted: string): Promise<number> {
  const { metrics } = await session.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === wanted)!.value
}

/**
 * Idle work goes on for a while after an action: trees for picking, edges, the search index. The page looks at each frame whether there is
 * something to draw, so it never rests wholly.
 */
async function untilIdle(page: Page, slowness: number) {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busySeconds = () => readSeconds(session, 'TaskDuration')
  const lookEveryMs = 400
  let before = Number.NEGATIVE_INFINITY
  let now = await busySeconds()
  while ((now - before) * 1000 > (lookEveryMs / 10) * slowness) {
    await page.waitForTimeout(lookEveryMs)
    before = now
    now = await busySeconds()
  }
  await session.detach()
}
