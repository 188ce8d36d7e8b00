/*
 * Builds a façade whose panels are drawn and named in different ways, and checks that search,
 * filters and layers treat each as one panel with one name. siteFacade makes the model: single
 * meshes, blocks of two parts, and a building that nests both. The first test looks the panels up
 * through search; the second counts and hides them, partly by the share of the canvas that is
 * drawn. Names, layers and positions of the model recur as expected values in the tests, so a
 * change in one needs the other.
 */
import { expect, test } from 'vitest'
import { company } from '../support/company.ts'
import { modelFile } from '../support/fixtures.ts'
import { layerRow, openLayerActions } from '../support/layer_panel.ts'
import type { Viewer } from '../support/page_driver.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/**
 * A façade as it is really built, floor by floor. 2F: single panels, named in many ways, each beside the dot of an axis. 3F:
 * placed blocks of a frame and a glass, which lie on layers of their own; they are named by the block, by a user text, by a dot
 * and by the placement. 12F: a building in one block, of such blocks and of single panels. Before it all, notes of a drawing.
 */
function siteFacade() {
  return modelFile('site-facade', (core, document) => {
    const names = ['Default', '2F 面板', '3F 面板', '12F 面板', '铝框', '玻璃', '轴线']
    for (const name of names) document.layers().addLayer(name, { r: 120, g: 140, b: 160, a: 255 })
    // The index in the list is the index of the layer, because the layers were added in this order
    // to a new document.
    const layerOf = (name: string) => names.indexOf(name)
    const objects = document.objects()

    // Name and number are set only when given, so an object without them really has none.
    const attributes = (layer: string, { name = '', number = '' } = {}) => {
      const made = new core.ObjectAttributes()
      made.layerIndex = layerOf(layer)
      if (name) made.name = name
      if (number) made.setUserString('板号', number)
      return made
    }
    // An upright face at y = 0, 1100 wide. Placed every 1200, neighbours keep a gap of 100.
    const panel = (x: number, z: number, height = 2800) => {
      const mesh = new core.Mesh()
      for (const [dx, dz] of [
        [0, 0],
        [1100, 0],
        [1100, height],
        [0, height],
      ])
        mesh.vertices().add(x + dx!, 0, z + dz!)
      mesh.faces().addQuadFace(0, 1, 2, 3)
      return mesh
    }
    const define = (name: string, parts: unknown[], looks: unknown[]) => {
      const table = document.instanceDefinitions()
      // Adding gives an index, while a placement refers to the definition by its id, so it is
      // looked up again.
      return table.get(table.add(name, '', '', '', [0, 0, 0], parts, looks)).id
    }
    const placed = (definition: string, x: number, z: number) =>
      new core.InstanceReference(definition, core.Transform.translationXYZ(x, 0, z))
    // A frame of 200 with a glass of 2600 above it, together as high as a single panel. Both parts
    // are on layers of their own and carry no name.
    const unit = (name: string) =>
      define(name, [panel(0, 0, 200), panel(0, 200, 2600)], [attributes('铝框'), attributes('玻璃')])
    const dot = (text: string, x: number, z: number) =>
      objects.addTextDot(text, [x, -60, z], attributes('轴线'))

    // A space, a long dash, a hash and a bare number all have to work as names. The dot beside
    // each panel must not replace the name it has.
    for (const [index, name] of ['2302', 'GB 312', 'GB–314', 'GB#315', 'LB-903'].entries()) {
      objects.addMesh(panel(index * 1200, 3000), attributes('2F 面板', { name }))
      dot(`A-${index + 1}`, index * 1200 + 100, 3100)
    }
    // One definition stands behind several panels, so its name cannot tell them apart; what is
    // written on each placement has to.
    const shared = unit('单元板')
    const third = [
      [unit('GB-305'), attributes('3F 面板')],
      [shared, attributes('3F 面板', { number: 'GB-306' })],
      [unit('Block 07'), attributes('3F 面板')],
      [shared, attributes('3F 面板', { name: 'GB-308' })],
    ]
    for (const [index, [definition, own]] of third.entries()) {
      objects.addInstanceObject(placed(definition, index * 1200, 6000), own)
    }
    dot('A-1', 100, 6100)
    // Names the block that has no number itself. It starts at 2400 and ends at 3500, at heights
    // from 6000 to 8800, so this dot lies in front of it.
    dot('GB-307', 2950, 7400)

    const floor = [0, 1200, 2400]
    // The attributes belong to the parts in order: 1201 to 1203 are the placed blocks, 1204 to
    // 1206 the single panels. Search is therefore tried with 1202 and 1205, one of each kind.
    const building = define(
      '1号楼',
      [...floor.map((x) => placed(shared, x, 0)), ...floor.map((x) => panel(x, 3000))],
      [1201, 1202, 1203, 1204, 1205, 1206].map((number) => attributes('12F 面板', { name: `GB-${number}` })),
    )
    objects.addInstanceObject(placed(building, 0, 12000), attributes('Default'))
    for (let index = 0; index < 3; index++) dot('Kitchen', index * 900, 0)
  })
}

/**
 * Gives the text of each result. The list is read at once after the key, without waiting for it to
 * change.
 */
async function search({ page }: Viewer, text: string): Promise<string[]> {
  await page.fill('#boardSearch', text)
  await page.keyboard.press('Enter')
  return page.locator('#searchResults > *').allTextContents()
}

test('every panel of a façade has one name, however it was drawn', async () => {
  const viewer = await phone.openModel(siteFacade())
  const { page } = viewer
  await page.tap('#fieldButton')
  const names = [
    '2302',
    'GB 312',
    'GB–314',
    'GB#315',
    'GB-305',
    'GB-306',
    'GB-307',
    'GB-308',
    'GB-1202',
    'GB-1205',
  ]
  for (const name of names) {
    // There must be exactly one result. A block whose frame and glass were counted separately
    // would give more.
    const [found, ...others] = await search(viewer, name)
    expect([found!.startsWith(name), others]).toEqual([true, []])
    expect(await page.textContent('#selectedDetails strong')).toBe(name)
    expect(await page.textContent('#objectInfoTitle')).toBe(name)
  }
  // Typed with a long dash, found under a hyphen. The issue then takes the name from the model,
  // not the text that was typed.
  await search(viewer, 'LB—903')
  await page.tap('#saveIssue')
  expect(await page.textContent('.issue-item strong')).toBe('LB-903')
  // A dot of an axis is no panel name, so the search leads to the panel beside it. The same text
  // stands on two floors and gives a result for each.
  expect(await search(viewer, 'A-1')).toEqual([
    'A-1（附近板块）2302 · 2F 面板',
    'A-1（附近板块）GB-305 · 3F 面板',
  ])

  // These dots have no panel near them. They are reported as text of the model, whatever the case
  // of the letters.
  expect(await search(viewer, 'kitchen')).toEqual(['模型文字中有 3 处“kitchen”逐个查看'])
  await page.locator('#searchResults button').tap()
  await expect.poll(() => page.textContent('#textFindReplaceResultCount')).toBe('3 处 · 3 个对象')
  expect(viewer.problems).toEqual([])
})

test('filters and layers take placed panels whole, and what hides a panel gives way to it or says so', async () => {
  const viewer = await phone.openModel(siteFacade())
  const { page } = viewer
  await page.tap('#viewButton')
  await page.tap('#viewMenu [data-view="front"]')
  await page.tap('#fieldButton')
  // Four blocks count as four, not as their eight parts.
  for (const [floor, count] of [
    ['3F', 4],
    ['2F', 5 + company],
  ]) {
    await page.fill('#floorFilter', String(floor))
    await page.keyboard.press('Enter')
    await viewer.toastText(`筛选完成：${count} 个对象可见`)
  }
  // The filter still shows the second floor and hides this panel of the twelfth, so it has to be
  // cleared for the panel to be seen.
  await search(viewer, 'GB-1205')
  await viewer.toastText('已清除筛选，以显示该构件')
  await page.tap('#closeField')

  const chooseForLayer = async (name: string, action: string) => {
    await page.tap('#layersButton')
    await openLayerActions(viewer, name)
    await page.tap(action)
  }
  await chooseForLayer('3F 面板', '#selectLayerObjectsAction')
  await viewer.toastText('已选中“3F 面板”内 4 个物件')
  await chooseForLayer('3F 面板', '#isolateLayerAction')
  await viewer.toastText('当前只显示“3F 面板”及其子层（4 个显示物件）')
  // The share with one floor shown is the measure for all that follows.
  const alone = await viewer.settledShare()
  expect(alone).toBeGreaterThan(0.01)
  await page.tap('#layersButton')
  const bulb = layerRow(viewer, '3F 面板').locator('.layer-visible')
  // Once the layer alone is switched off, once all of them are. In both cases one tap on its bulb
  // must bring the panels back, although their frames and glass lie on other layers.
  for (const hide of [() => bulb.tap(), () => page.tap('#hideAllLayers')]) {
    await hide()
    await expect.poll(viewer.drawnShare).toBeLessThan(0.01)
    await bulb.tap()
    await expect.poll(viewer.drawnShare).toBeGreaterThan(alone / 2)
  }
  await page.tap('#closeLayers')
  await page.tap('#viewButton')
  // Saved while one floor is shown alone, so that restoring it later has something to undo.
  await page.tap('#saveViewSessionButton')
  await viewer.toastText('已保存')

  await page.tap('#fieldButton')
  await page.tap('#restoreObjects')
  // Restoring the objects does not open closed layers, which is why the layers are shown in a step
  // of their own.
  await viewer.toastText('已恢复全部对象；有图层仍关闭')
  await page.tap('#closeField')
  await page.tap('#layersButton')
  await page.tap('#showAllLayers')
  await page.tap('#closeLayers')
  // Clearly more than one floor must be visible now, or the restored view below would prove
  // nothing.
  await expect.poll(viewer.drawnShare).toBeGreaterThan(1.5 * alone)
  await page.tap('#viewButton')
  await page.tap('#restoreViewSessionButton')
  await page.tap('.view-session-actions button')
  await viewer.toastText('已恢复“')
  // The selected panels had an outline around them.
  expect(await viewer.settledShare()).toBeCloseTo(alone, 1)
  expect(viewer.problems).toEqual([])
})
