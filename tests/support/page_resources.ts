import type { Page } from 'playwright-core'

interface GraphicsCounts {
  buffers: number
  textures: number
  vertexArrays: number
}

/** Counts what the page holds on the graphics card, from outside of the program. Install before the page loads. */
export function countGraphicsObjects(page: Page) {
  return page.addInitScript(() => {
    const counts: GraphicsCounts = { buffers: 0, textures: 0, vertexArrays: 0 }
    Object.assign(window, { graphicsCounts: counts })
    const context = WebGL2RenderingContext.prototype as unknown as Record<
      string,
      (...args: unknown[]) => unknown
    >
    const watch = (kind: keyof GraphicsCounts, method: string, step: number) => {
      const original = context[method]!
      context[method] = function (this: unknown, ...args: unknown[]) {
        if (step > 0 || args[0]) counts[kind] += step
        return original.apply(this, args)
      }
    }
    watch('buffers', 'createBuffer', 1)
    watch('buffers', 'deleteBuffer', -1)
    watch('textures', 'createTexture', 1)
    watch('textures', 'deleteTexture', -1)
    watch('vertexArrays', 'createVertexArray', 1)
    watch('vertexArrays', 'deleteVertexArray', -1)
  })
}

/** What the page holds now: objects on the graphics card, workers, and bytes of heap after garbage collection. */
export async function heldResources(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('HeapProfiler.collectGarbage')
  await session.send('HeapProfiler.collectGarbage')
  const usage = (await session.send('Runtime.getHeapUsage')) as {
    usedSize: number
    backingStorageSize?: number
  }
  const graphics = await page.evaluate(() => ({
    ...(window as unknown as { graphicsCounts: GraphicsCounts }).graphicsCounts,
  }))
  await session.detach()
  return {
    ...graphics,
    workers: page.workers().length,
    heapBytes: usage.usedSize + (usage.backingStorageSize ?? 0),
  }
}
