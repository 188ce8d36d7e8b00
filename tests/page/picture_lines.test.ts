/*
 * Draws thirty level lines and thirty narrow sheets, saves the front view through the
 * high-resolution screenshot button, and measures the saved picture itself. The host's record of
 * the savePng call supplies the image as its first argument. One column of pixels through the
 * lines and one through the sheets then show how thick the strokes came out.
 */
import { expect, test } from 'vitest'
import { modelFile } from '../support/fixtures.ts'
import { hostCalls, setHostAnswer } from '../support/host_stand_in.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()
const count = 30

/** Level lines on the left, and as many narrow sheets on the right. */
const linesAndSheets = () =>
  modelFile('lines-and-sheets', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    for (let number = 0; number < 30; number++) {
      const z = number * 97.37
      document.objects().addLine([0, 0, z], [2000, 0, z])
      const sheet = new core.Mesh()
      for (const [x, up] of [
        [2500, 0],
        [4500, 0],
        [4500, 50],
        [2500, 50],
      ] as const)
        sheet.vertices().add(x, 0, z + up)
      sheet.faces().addQuadFace(0, 1, 2, 3)
      document.objects().addMesh(sheet, null)
    }
  })

test('equal lines and edges are equally thick in a high-resolution picture', async () => {
  const settings = {
    worldGridEnabled: false,
    modelEdgeWidth: 1,
    modelEdgeFollowLayerColor: false,
    modelEdgeColor: '#000000',
  }
  const viewer = await phone.openModel(linesAndSheets(), {
    storage: { 'tavik-display-settings-v5': JSON.stringify(settings) },
  })
  const { page } = viewer
  await setHostAnswer(page, 'savePng', { answer: true })
  await page.tap('#viewButton')
  await page.tap('[data-view="front"]')
  await page.tap('#outputButton')
  await page.tap('#screenshotButton')
  await page.tap('#openHighResolutionScreenshotButton')
  await page.tap('#quadCaptureSave')
  await viewer.toastText('高清PNG已保存')
  const saved = (await hostCalls(page)).find(({ method }) => method === 'savePng')!
  /** How often dark stretches of each length come, down through the lines and through the sheets. */
  const thicknesses = await page.evaluate(async (src) => {
    const image = Object.assign(new Image(), { src })
    await image.decode()
    const { width, height } = image
    const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    pen.drawImage(image, 0, 0)
    return [0.3, 0.7].map((place) => {
      const { data } = pen.getImageData(Math.round(place * width), 0, 1, height * 0.9)
      const found: Record<number, number> = {}
      let run = 0
      for (let at = 0; at < data.length; at += 4) {
        // Red and blue both under 100 count as dark. A light pixel closes the run, so a stretch
        // enters the tally once the picture turns light below it.
        if (data[at]! < 100 && data[at + 2]! < 100) run++
        else if (run > 0) {
          found[run] = (found[run] ?? 0) + 1
          run = 0
        }
      }
      return found
    })
  }, String(saved.args[0]))
  // One count per column means that a single thickness occurs. A sheet gives two strokes, its
  // lower and its upper edge, hence 30 and 60; one thicker line would give two counts, such as 29
  // and 1, and fail.
  expect(thicknesses.map((found) => Object.values(found))).toEqual([[count], [2 * count]])
  expect(viewer.problems).toEqual([])
})
