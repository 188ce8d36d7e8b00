/*
 * Builds a small model with nested layers and drives the layers panel over it: hiding, showing
 * alone, locking, renaming, creating and deleting. Before each test a fresh page is opened with
 * the panel already open, and viewer and page are shared through module variables that the small
 * helpers read. Tests that tap the model close the panel first. Results are read from the row
 * texts, from toasts and from the drawn share of the canvas.
 */
import { beforeEach, expect, test } from 'vitest'
import { modelFile } from '../support/fixtures.ts'
import { layerRow, openLayerActions } from '../support/layer_panel.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

/** Layers 楼 ─ 墙 and 楼 ─ 窗, and 场地. A wall and a window of 10 × 10 units side by side, no object on 楼 and 场地. */
function house() {
  return modelFile('house', (core, document) => {
    const layers = document.layers()
    // The id is read back from the table because the sublayers refer to their parent by id and not
    // by index.
    const parentId = layers.findIndex(layers.addLayer('楼', { r: 200, g: 80, b: 60, a: 255 })).id
    for (const name of ['墙', '窗']) {
      const layer = new core.Layer()
      layer.name = name
      layer.parentLayerId = parentId
      layers.add(layer)
    }
    layers.addLayer('场地', { r: 60, g: 120, b: 60, a: 255 })
    for (const [index, name] of ['外墙', '大窗'].entries()) {
      const mesh = new core.Mesh()
      // The wall reaches from 0 to 10 and the window from 12 to 22, which leaves a gap of 2 units.
      const left = index * 12
      for (const [x, y] of [
        [left, 0],
        [left + 10, 0],
        [left + 10, 10],
        [left, 10],
      ] as const) {
        mesh.vertices().add(x, y, 0)
      }
      mesh.faces().addQuadFace(0, 1, 2, 3)
      mesh.normals().computeNormals()
      const attributes = new core.ObjectAttributes()
      attributes.name = name
      // 楼 is added first and has index 0, so the wall goes to 1 and the window to 2. Adding a
      // layer before these would put the objects on the wrong ones.
      attributes.layerIndex = index + 1
      document.objects().addMesh(mesh, attributes)
    }
  })
}

const phone = sharedPhone()
let viewer: Viewer
let page: Viewer['page']

beforeEach(async () => {
  viewer = await phone.openModel(house())
  page = viewer.page
  await page.tap('#layersButton')
  await page.locator('#layersPanel.open').waitFor()
})

const row = (name: string) => layerRow(viewer, name)
const rowNames = () => page.locator('.layer-name').allTextContents()
const bulb = (name: string) => row(name).locator('.layer-visible')
/** Icons that the page names and doesn't have: their buttons are empty. */
const missingIcons = () =>
  page.evaluate(() => {
    const names = [...document.querySelectorAll('use')].map((use) => use.getAttribute('href')!)
    // An href such as #name is at the same time a selector for the element with that id, so it can
    // be looked up as it stands.
    return names.filter((name) => !document.querySelector(name))
  })
/**
 * Gives the attribute's text, so it is compared with 'true' or 'false' as strings.
 */
const showsLit = (name: string) => bulb(name).getAttribute('aria-pressed')

const openActions = (name: string) => openLayerActions(viewer, name)

/**
 * Without a name the field is left alone, as for a deletion; an empty string would still be filled
 * in.
 */
async function applyEdit(action: string, name?: string) {
  await page.tap(action)
  if (name !== undefined) await page.fill('#layerEditName', name)
  await page.tap('#confirmLayerEdit')
}

test('hiding a layer hides what lies below it, and its sublayers say why', async () => {
  const expander = row('楼').locator('.layer-expander')
  await expander.tap()
  expect(await rowNames()).toEqual(['楼', '场地'])
  await expander.tap()
  expect(await rowNames()).toEqual(['楼', '墙', '窗', '场地'])

  const everything = await viewer.drawnShare()
  await bulb('楼').tap()
  await expect.poll(viewer.drawnShare).toBeLessThan(everything / 4)
  expect(await showsLit('墙')).toBe('false')
  expect(await bulb('墙').getAttribute('title')).toContain('上级图层已隐藏')

  // This changes the sublayer's own setting only; it stays out of sight until the layer above is
  // shown again.
  await bulb('墙').tap()
  await viewer.toastText('本层已设为显示，上级图层“楼”仍隐藏')
  await bulb('楼').tap()
  // One decimal lets the share differ by less than 0.05.
  await expect.poll(viewer.drawnShare).toBeCloseTo(everything, 1)

  await openActions('墙')
  await page.tap('#isolateLayerAction')
  await page.tap('#layersButton')
  // Wall and window have the same size, so one alone should draw clearly less than both.
  await expect.poll(viewer.drawnShare).toBeLessThan(everything * 0.8)
  // The layer above was left out, so the tap brings it in, and hides nothing below it.
  await bulb('楼').tap()
  expect(await showsLit('楼')).toBe('true')
  // Bringing in the layer above did not bring back the window's layer, which needs its own tap.
  await bulb('窗').tap()
  await expect.poll(viewer.drawnShare).toBeCloseTo(everything, 1)

  expect(await missingIcons()).toEqual([])
  await row('楼').locator('.layer-lock').tap()
  // Locking may put other icons on the buttons, so they are looked up once more.
  expect(await missingIcons()).toEqual([])
  await row('窗').locator('.layer-lock').tap()
  await viewer.toastText('该图层受上级图层锁定')
  expect(viewer.problems).toEqual([])
})

test('after all were hidden a layer comes back with its sublayers; without the one shown alone, the others are named', async () => {
  const everything = await viewer.settledShare()
  await page.tap('#hideAllLayers')
  await expect.poll(viewer.drawnShare).toBeLessThan(everything / 4)
  // After everything was hidden, this one tap has to bring back both sublayers, unlike the tap
  // after showing one alone.
  await bulb('楼').tap()
  await expect.poll(viewer.drawnShare).toBeCloseTo(everything, 1)

  await openActions('窗')
  await page.tap('#isolateLayerAction')
  await page.tap('#layersButton')
  await openActions('窗')
  await applyEdit('#deleteLayerAction')
  // The toast is found by a part of its text and returned whole, so the rest can be checked here.
  expect(await viewer.toastText('已删除')).toContain('其他图层仍隐藏，请点“全部显示”')
  expect(viewer.problems).toEqual([])
})

test('a layer shown alone is seen, wherever the view was; what is in sight moves nothing', async () => {
  await page.tap('#closeLayers')
  await page.tap('#viewButton')
  await page.tap('#viewMenu [data-view="top"]')
  await viewer.settledShare()
  const onWindow = { x: 300, y: 484 }
  await viewer.tap(onWindow)
  await page.locator('#objectInfo', { hasText: '大窗' }).waitFor()
  // Moves the view close to the window, so that showing the wall alone afterwards has to move it
  // again.
  await viewer.doubleTap(onWindow)
  await viewer.toastText('当前视窗已对焦当前选择')

  await page.tap('#layersButton')
  await openActions('墙')
  await page.tap('#isolateLayerAction')
  await viewer.toastText('当前只显示')
  // A view left at the window would draw next to nothing of the wall.
  await expect.poll(viewer.drawnShare).toBeGreaterThan(0.05)
  const alone = await viewer.settledShare()
  await page.tap('#layersButton')
  await page.tap('#showAllLayers')
  await page.tap('#closeLayers')
  // Had the view moved when all layers came back, the share would be likely to differ from that of
  // the wall alone.
  expect(await viewer.settledShare()).toBeCloseTo(alone, 1)
  expect(viewer.problems).toEqual([])
})

test('what is selected on a layer is so no longer once the layer is hidden', async () => {
  await page.tap('#closeLayers')
  await page.tap('#viewButton')
  await page.tap('#viewMenu [data-view="top"]')
  await viewer.settledShare()
  await viewer.tap({ x: 300, y: 484 })
  const card = page.locator('#objectInfo', { hasText: '大窗' })
  await card.waitFor()
  await page.tap('#layersButton')
  await bulb('墙').tap()
  // Hiding another layer must leave the selection as it is.
  expect(await card.isVisible()).toBe(true)
  await bulb('窗').tap()
  await card.waitFor({ state: 'hidden' })
  expect(viewer.problems).toEqual([])
})

test('the model stands above the open panel, and afterwards where it was', async () => {
  /** How far down the page the model reaches, in pixels. */
  const foot = () =>
    page.evaluate(() => {
      const source = document.getElementById('canvas') as HTMLCanvasElement
      const { width, height } = source
      // The picture is copied to a 2D canvas because only such a context can hand out its pixels
      // through getImageData.
      const copy = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
      copy.drawImage(source, 0, 0)
      // Four bytes are read as one number, so a single comparison covers the colour and the
      // opacity of a pixel.
      const pixels = new Uint32Array(copy.getImageData(0, 0, width, height).data.buffer)
      // The bottom right pixel is taken as the background, so the model must not cover that
      // corner. With a width of 400, a last differing index of 200100 lies in row 500.
      const last = pixels.findLastIndex((pixel) => pixel !== pixels.at(-1))
      return source.getBoundingClientRect().top + Math.floor(last / width)
    })
  await viewer.settledShare()
  const open = await foot()
  expect(open).toBeLessThan((await page.locator('#layersPanel').boundingBox())!.y)
  await page.tap('#closeLayers')
  await viewer.settledShare()
  const closed = await foot()
  expect(closed).toBeGreaterThan(open + 40)
  await page.tap('#layersButton')
  await page.tap('#closeLayers')
  await viewer.settledShare()
  // An exact match shows that opening and closing the panel does not shift the view little by
  // little.
  expect(await foot()).toBe(closed)
})

test('a long press opens the actions: rename, create, show alone, delete', async () => {
  await openActions('墙')
  // The spaces must not get the name past the check for duplicates. The dialog stays open after
  // the refusal, so the next line fills the same field again.
  await applyEdit('#renameLayerAction', ' 窗 ')
  await viewer.toastText('同一父层下已有同名图层')
  await page.fill('#layerEditName', '外墙面')
  await page.tap('#confirmLayerEdit')
  await viewer.toastText('已将“墙”改为“外墙面”')

  await openActions('场地')
  await page.tap('#createLayerAction')
  await page.selectOption('#layerCreatePosition', 'child')
  await page.fill('#layerEditName', '围挡')
  await page.tap('#confirmLayerEdit')
  await viewer.toastText('已新建子图层“围挡”')
  expect(await rowNames()).toEqual(['楼', '外墙面', '窗', '场地', '围挡（会话）'])

  const everything = await viewer.drawnShare()
  await openActions('窗')
  await page.tap('#isolateLayerAction')
  await viewer.toastText('当前只显示“楼::窗”及其子层（1 个显示物件）')
  await expect.poll(viewer.drawnShare).toBeLessThan(everything * 0.8)

  await page.tap('#layersButton')
  await page.tap('#showAllLayers')
  await openActions('楼')
  await applyEdit('#deleteLayerAction')
  // The layer holds no object itself; the two counted here lie on its sublayers.
  await viewer.toastText('已删除“楼”及 2 个物件')
  expect(await rowNames()).toEqual(['场地', '围挡（会话）'])
  await expect.poll(viewer.drawnShare).toBeLessThan(everything / 4)
  expect(viewer.problems).toEqual([])
})
