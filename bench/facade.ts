/*
 * Times the way of a large façade from the chosen file to its first frame, and then how smoothly
 * it turns. The core alone is timed first in a viewer of its own, as the base for the ratios. A
 * second viewer, with the probe installed, opens the same file through the button and the file
 * chooser, and the probe's time stamps become the figures.
 */
import { facadeFile } from '../tests/support/fixtures.ts'
import { startPhone } from '../tests/support/page_driver.ts'
import { ms } from './figures.ts'
import {
  installOpenProbe,
  lookingForFileMs,
  type ProbedWindow,
  readProbe,
  timeCoreAlone,
  turnedFramesPerSecond,
  watchHeap,
} from './probes.ts'

/**
 * 1500 ms against 1000 ms reads "1.50 × the core alone".
 */
const ratio = (time: number, base: number) => `${(time / base).toFixed(2)} × the core alone`

/** Tasks of the start count elsewhere. */
function forgetStart() {
  ;(window as unknown as ProbedWindow).probe.longestTask = 0
  // The page's own clock, since the time of the first frame there is compared with it.
  return performance.now()
}

/** A façade of 20,000 panels from the chosen file to a model that turns under the finger. */
export async function measureFacade(): Promise<Record<string, string>> {
  const { path, bytes } = await facadeFile({ panels: 20_000, layers: 40 })
  const phone = await startPhone()
  try {
    const core = await timeCoreAlone((await phone.openViewer()).page, bytes)
    const coreAlone = core.open + core.touch

    const viewer = await phone.openViewer({ prepare: installOpenProbe })
    const heapPeak = await watchHeap(viewer.page)
    // Awaited from before the tap, or the event could be missed.
    const picker = viewer.page.waitForEvent('filechooser')
    await viewer.page.tap('#emptyOpenButton')
    await viewer.page.waitForTimeout(lookingForFileMs)
    const chosen = await viewer.page.evaluate(forgetStart)
    await (await picker).setFiles(path)
    await viewer.toastText('已打开：')
    // Read before the model is turned, so that the longest task is one of the opening.
    const { decodeStarted, decodeEnded, installed, firstFrame, longestTask } = await readProbe(viewer.page)
    const turning = await turnedFramesPerSecond(viewer)
    const decode = decodeEnded - decodeStarted
    return {
      'core alone': `${ms(coreAlone)} (open ${ms(core.open)}, objects ${ms(core.touch)})`,
      'our decode': `${ms(decode)}, ${ratio(decode, coreAlone)}`,
      'decoded to indexed scene': `${ms(installed - decodeEnded)}, ${((installed - decodeEnded) / decode).toFixed(2)} × our decode`,
      'file chosen to first frame': `${ms(firstFrame - chosen)}, ${ratio(firstFrame - chosen, coreAlone)}`,
      'longest task on the page': ms(longestTask),
      turning: `${turning.toFixed(1)} frames per second`,
      'peak heap': `${((await heapPeak()) / 1048576).toFixed(0)} MiB for a file of ${(bytes.length / 1048576).toFixed(0)} MiB`,
    }
  } finally {
    await phone.close()
  }
}
