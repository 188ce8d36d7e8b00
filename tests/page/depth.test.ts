/*
 * Checks what hides what, and in which colours, by reading the pixels of the canvas. The tests
 * build small models whose parts differ in colour, open them on the shared phone and wait for
 * settledShare before they read, as a picture that is still changing would give chance numbers.
 * Most expectations are that a colour is missing, which an empty canvas would meet as well;
 * therefore they come with a check that enough was drawn. countColors knows fixed groups of
 * colours, levelsOf finds the shades of a given one.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { modelFile } from '../support/fixtures.ts'
import { layerRow } from '../support/layer_panel.ts'
import { sharedPhone } from '../support/shared_phone.ts'

const phone = sharedPhone()

/** A sheet without thickness, whose two sides are divided differently, above a line on the world's X axis. */
const sheetAndLine = () =>
  modelFile('sheet-and-line', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const mesh = new core.Mesh()
    // Takes shares from 0 to 1 to a point of the slanted sheet: (0.5, 1) becomes (1000, 1500,
    // 1000).
    const place = (u: number, v: number) => [2000 * u, 1500 * v, 300 + 700 * v] as const
    // Lays a grid of parts × parts quads over the whole sheet. Both sides lie in the same plane
    // but have 1 and 49 quads, so their depths are interpolated over different triangles and may
    // differ by rounding.
    const addSide = (parts: number, outwards: boolean) => {
      // The sides share one mesh but no vertices. The first side has 2 × 2 of them, so the indices
      // of the second start at 4.
      const first = mesh.vertices().count
      for (let i = 0; i <= parts; i++)
        for (let j = 0; j <= parts; j++) mesh.vertices().add(...place(i / parts, j / parts))
      for (let i = 0; i < parts; i++)
        for (let j = 0; j < parts; j++) {
          // Vertices run along v first: the next in v is a + 1, the next in u is a + parts + 1. On
          // the second side i = 2 and j = 3 give a = 4 + 16 + 3 = 23 and b = 31, hence the corners
          // 23, 31, 32 and 24.
          const [a, b] = [first + i * (parts + 1) + j, first + (i + 1) * (parts + 1) + j]
          // The order of the corners decides where a face looks. This one looks upwards, the other
          // the opposite way.
          if (outwards) mesh.faces().addQuadFace(a, b, b + 1, a + 1)
          else mesh.faces().addQuadFace(a, a + 1, b + 1, b)
        }
    }
    addSide(1, true)
    addSide(7, false)
    document.objects().addMesh(mesh, null)
    // It lies exactly where the grid has its red axis, so no red may be left where the two
    // coincide.
    document.objects().addLine([0, 0, 0], [2000, 0, 0])
  })

/** How many pixels of the canvas are yellow like back faces, and red like the world's X axis. */
function countColors(page: Page): Promise<{ yellow: number; red: number; drawn: number }> {
  return page.evaluate(() => {
    const canvas = document.getElementById('canvas') as HTMLCanvasElement
    const copy = Object.assign(document.createElement('canvas'), {
      width: canvas.width,
      height: canvas.height,
    })
    const pen = copy.getContext('2d')!
    pen.drawImage(canvas, 0, 0)
    const { data } = pen.getImageData(0, 0, copy.width, copy.height)
    const counts = { yellow: 0, red: 0, drawn: 0 }
    for (let at = 0; at < data.length; at += 4) {
      const [r, g, b] = [data[at]!, data[at + 1]!, data[at + 2]!]
      // The groups overlap: (255, 130, 20) counts as yellow, as red and as drawn. Plain grey such
      // as (200, 200, 200) is only drawn, while a bluish pixel such as (150, 190, 230) falls into
      // none, which keeps a light blue background out.
      if (r > b + 60 && g > b + 60) counts.yellow++
      if (r > g + 60 && r > b + 60) counts.red++
      if (b < r + 40) counts.drawn++
    }
    return counts
  })
}

test('of a sheet the side towards the viewer is seen, and the grid lies behind the drawing', async () => {
  const viewer = await phone.openModel(sheetAndLine(), {
    storage: {
      'tavik-display-settings-v5': JSON.stringify({ worldGridEnabled: true, modelEdgesEnabled: false }),
    },
  })
  await viewer.settledShare()
  const { yellow, red, drawn } = await countColors(viewer.page)
  // Comes first, because a blank canvas has no yellow and no red either.
  expect(drawn).toBeGreaterThan(5000)
  expect({ yellow, red }).toEqual({ yellow: 0, red: 0 })
  expect(viewer.problems).toEqual([])
})

test('glass seen from behind has its own colour, not the one that marks turned faces', async () => {
  const sheets = modelFile('glass-seen-from-behind', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const clear = new core.Material()
    clear.transparency = 0.5
    const bending = new core.Material()
    // The material has to become physically based before its opacity can be set in that form. The
    // two sheets thus bring their transparency in different ways, one by half and one entirely.
    bending.toPhysicallyBased()
    bending.physicallyBased().opacity = 0
    ;[clear, bending].forEach((glass, index) => {
      document.materials().add(glass)
      const attributes = new core.ObjectAttributes()
      // Fits because the materials are added in this same order to a document that has none yet.
      attributes.materialIndex = index
      // Without this the object would take the material of its layer, and the index would have no
      // effect.
      attributes.materialSource = core.ObjectMaterialSource.MaterialFromObject
      const mesh = new core.Mesh()
      const left = 1000 * index
      mesh.vertices().add(left, 0, 0)
      mesh.vertices().add(left, 1000, 0)
      mesh.vertices().add(left + 900, 1000, 0)
      mesh.vertices().add(left + 900, 0, 0)
      // The corners run along y first and then along x, so the face looks down and a view from
      // above sees its back.
      mesh.faces().addQuadFace(0, 1, 2, 3)
      document.objects().addMesh(mesh, attributes)
    })
  })
  const viewer = await phone.openModel(sheets, {
    storage: {
      'tavik-display-settings-v5': JSON.stringify({ displayMode: 'rendered', modelEdgesEnabled: false }),
    },
  })
  expect(await viewer.settledShare()).toBeGreaterThan(0.05)
  expect((await countColors(viewer.page)).yellow).toBe(0)
  expect(viewer.problems).toEqual([])
})

// The second case adds a point 1e9 mm behind the panel. A depth buffer of 24 bits spread evenly
// over that distance has steps of about 60 mm, far more than the gap of 5 mm between panel and
// rail.
test.each([
  ['', [0, 0, 0], null],
  [' in a front view, whatever was left far behind it', [0, 1e9, 0], '[data-view="front"]'],
] as const)('the rail does not shine through the thin panel before it%s', async (_where, point, button) => {
  const panelAndRail = modelFile(
    'panel-and-rail',
    (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      document.layers().addLayer('面板', { r: 200, g: 200, b: 200, a: 255 })
      document.layers().addLayer('龙骨', { r: 255, g: 0, b: 0, a: 255 })
      // The place in the list is also the index of the layer: panel first, rail second. The rail
      // begins at y = 8 behind a panel that ends at y = 3, and within the panel's width and
      // height, so seen from the front it is covered completely.
      const boxes = [
        [0, 0, 0, 3000, 3, 3000],
        [1480, 8, 200, 1520, 48, 2800],
      ]
      boxes.forEach((box, layer) => {
        const attributes = new core.ObjectAttributes()
        attributes.layerIndex = layer
        document.objects().addBrep(core.Brep.createFromBoundingBox(new core.BoundingBox(...box)), attributes)
      })
      document.objects().addPoint(point)
    },
    point,
  )
  const viewer = await phone.openModel(panelAndRail, {
    storage: {
      'tavik-display-settings-v5': JSON.stringify({ worldGridEnabled: false, modelEdgeWidth: 2 }),
    },
  })
  // The event is sent straight to the button, which therefore need not be visible.
  if (button) await viewer.page.locator(button).dispatchEvent('click')
  await viewer.settledShare()
  const { red, drawn } = await countColors(viewer.page)
  expect(drawn).toBeGreaterThan(5000)
  // A dot may remain where an edge of the rail ends.
  expect(red).toBeLessThan(5)
})

test('lines on a thin sheet are whole, and those behind it do not shine through', async () => {
  const colors = [
    [255, 0, 0],
    [0, 255, 0],
    [255, 0, 255],
  ]
  const drawing = modelFile('lines-and-thin-sheets', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const layerOf = (r: number, g: number, b: number) => {
      const attributes = new core.ObjectAttributes()
      attributes.layerIndex = document.layers().addLayer(`${r} ${g} ${b}`, { r, g, b, a: 255 })
      return attributes
    }
    // The order is that of the columns, and it has to match the colours by which the pixels are
    // summed below.
    const lineLayers = [layerOf(255, 0, 0), layerOf(0, 255, 0), layerOf(255, 0, 255)]
    const sheetLayer = layerOf(200, 200, 200)
    lineLayers.forEach((layer, column) => {
      const left = column * 1000
      // 29 lines for each column, from y = 100 to 2816. They end 50 higher at most, so all of them
      // stay inside the outline of a sheet.
      for (let y = 100; y < 2900; y += 97)
        document.objects().addLine([left + 100, y, 0], [left + 800, y + 50, 0], layer)
      // The lines lie in the upper side of the first sheet of 2 mm, and in the lower side of the second.
      const bottom = [null, -2, 0][column]
      // The first column gets no sheet. Its lines are the measure for the other two, which have
      // the same lines.
      if (typeof bottom !== 'number') return
      const box = new core.BoundingBox(left, 0, bottom, left + 900, 3000, bottom + 2)
      document.objects().addBrep(core.Brep.createFromBoundingBox(box), sheetLayer)
    })
  })
  const viewer = await phone.openModel(drawing)
  await viewer.settledShare()
  /** How much there is of the colour of each column. */
  const [free, above, below] = await viewer.page.evaluate((colors) => {
    const canvas = document.getElementById('canvas') as HTMLCanvasElement
    const { width, height } = canvas
    const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
    pen.drawImage(canvas, 0, 0)
    const { data } = pen.getImageData(0, 0, width, height)
    return colors.map((color) => {
      let sum = 0
      for (let at = 0; at < data.length; at += 4) {
        // Tells for each channel how near the pixel is to the wanted colour, 255 being a full
        // match. For red, (255, 100, 100) gives 255, 155 and 155.
        const present = color.map((level, channel) =>
          level ? data[at + channel]! : 255 - data[at + channel]!,
        )
        // The worst channel counts, and only above 127: pure red adds 128, the paler red above
        // adds 28, grey (200, 200, 200) adds nothing. Thin lines are mostly blended pixels, which
        // a plain yes or no would count badly.
        sum += Math.max(0, Math.min(...present) - 127)
      }
      return sum
    })
  }, colors)
  // Keeps the two quotients meaningful; it takes at least 79 pixels of the pure colour to get
  // there.
  expect(free).toBeGreaterThan(10_000)
  expect(above! / free!).toBeGreaterThan(0.8)
  expect(below! / free!).toBeLessThan(0.02)
  expect(viewer.problems).toEqual([])
})

test('a surface that is sketched on a slanted wall covers it', async () => {
  const wall = modelFile('wall-to-sketch-on', (core, document) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    // What is sketched takes the first layer.
    document.layers().addLayer('补板', { r: 255, g: 0, b: 0, a: 255 })
    const panels = new core.ObjectAttributes()
    panels.layerIndex = document.layers().addLayer('墙', { r: 60, g: 140, b: 200, a: 255 })
    for (let floor = 0; floor < 4; floor++)
      for (let column = 0; column < 5; column++) {
        // Panels of 1200 × 1500 with joints of 20 mm between them.
        const [x, z] = [column * 1220, floor * 1520]
        const panel = new core.BoundingBox([x, 0, z], [x + 1200, 40, z + 1500])
        document.objects().addBrep(panel.toBrep(), panels)
      }
  })
  const viewer = await phone.openModel(wall)
  const { page, tap } = viewer
  await viewer.settledShare()
  // Turns the view, so that the wall is seen at a slant. The corners tapped below belong to this
  // turned view.
  await viewer.drag([{ from: { x: 30, y: 750 }, to: { x: 200, y: 750 } }])
  await viewer.settledShare()
  await page.tap('#outputButton')
  await page.tap('#outputModelTab')
  await page.tap('[data-surface-tool="srf-pt"]')
  for (const [x, y] of [
    [140, 400],
    [270, 400],
    [270, 520],
    [140, 520],
  ])
    await tap({ x: x!, y: y! })
  await viewer.toastText('角点曲面已建立')
  // A tap beside the wall lets go of the new surface; the info about the object has to be gone
  // before red is counted.
  await tap({ x: 30, y: 780 })
  await expect.poll(() => page.isVisible('#objectInfo')).toBe(false)
  await viewer.settledShare()
  const { red } = await countColors(page)
  await page.tap('#layersButton')
  // Hides the wall, after which the whole surface is visible. If 3000 red pixels are found then,
  // more than 2700 must have been there with the wall behind it.
  await layerRow(viewer, '墙').locator('.layer-visible').tap()
  await page.tap('#closeLayers')
  await viewer.settledShare()
  const { red: alone } = await countColors(page)
  expect(alone).toBeGreaterThan(2000)
  expect(red / alone).toBeGreaterThan(0.9)
  expect(viewer.problems).toEqual([])
})

/** How bright a surface of that colour is on the canvas, from 0 to 255: each level that fills a good part of it. */
const levelsOf = (page: Page, [red, green, blue]: readonly [number, number, number]) =>
  page.evaluate(
    ([greenShare, blueShare]) => {
      const canvas = document.getElementById('canvas') as HTMLCanvasElement
      const { width, height } = canvas
      const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!
      pen.drawImage(canvas, 0, 0)
      const { data } = pen.getImageData(0, 0, width, height)
      const counts = new Map<number, number>()
      for (let at = 0; at < data.length; at += 4) {
        const [r, g, b] = [data[at]!, data[at + 1]!, data[at + 2]!]
        // For #ff8000 the share of green is 128 / 255, about 0.5: a pixel with red 200 has to have
        // green near 100 and blue near 0, each less than 40 away.
        const isShade = Math.abs(g - r * greenShare) < 40 && Math.abs(b - r * blueShare) < 40
        if (isShade) counts.set(r, (counts.get(r) ?? 0) + 1)
      }
      // A level counts when it covers more than a hundredth of the canvas, which leaves out the
      // blended pixels along edges.
      return [...counts].filter(([, count]) => count > (width * height) / 100).map(([level]) => level)
    },
    [green / red, blue / red] as const,
  )

test.each([true, false])(
  'a box without a material is bright in rendered views, white or in the colour of its layer, and its sides are told apart (sky: %s)',
  async (sky) => {
    const box = modelFile(`white-box-${sky}`, (core, document) => {
      document.settings().modelUnitSystem = core.UnitSystem.Millimeters
      document.settings().renderSettings().skylight.enabled = sky
      // The layer is black, yet the box is expected to be white at first. Only the orange given to
      // the layer later has to show on it.
      document.layers().addLayer('箱', { r: 0, g: 0, b: 0, a: 255 })
      const size = new core.BoundingBox(0, 0, 0, 1000, 1000, 1000)
      document.objects().addBrep(core.Brep.createFromBoundingBox(size), null)
    })
    const viewer = await phone.openModel(box, {
      storage: { 'tavik-display-settings-v5': JSON.stringify({ displayMode: 'rendered' }) },
    })
    await viewer.settledShare()
    const white = await levelsOf(viewer.page, [255, 255, 255])
    // If no level is found, Math.max gives -Infinity and the test fails here, as it should.
    expect(Math.max(...white)).toBeGreaterThan(240)
    expect(Math.min(...white)).toBeLessThan(240)

    await viewer.page.tap('#layersButton')
    await layerRow(viewer, '箱').locator('input[type=color]').fill('#ff8000')
    await viewer.settledShare()
    const orange = await levelsOf(viewer.page, [255, 128, 0])
    expect(Math.max(...orange)).toBeGreaterThan(200)
    // At least two sides have to differ by more than 12 levels, or the box would look like a flat
    // patch.
    expect(Math.min(...orange)).toBeLessThan(Math.max(...orange) - 12)
    expect(viewer.problems).toEqual([])
  },
)
