/*
 * Checks which pieces static batches draw in place of a model's own objects, and that a reported
 * change leaves what it does not touch alone. openModel sets up a small scene, and its drawn()
 * collects the meshes that are visible while drawWithBatches runs. Changes are reported through
 * createRedraw on the same app, and the next drawn() shows what became of them. Getters that count
 * reads of visible reveal whether other objects were looked at. The last test compares the outcome
 * of random changes with that of new batches.
 */
import {
  Box3,
  BoxGeometry,
  Group,
  Matrix4,
  Mesh,
  MeshStandardMaterial,
  type Object3D,
  Scene,
  Sprite,
  SpriteMaterial,
  Texture,
  Vector3,
} from 'three'
import { expect, test, vi } from 'vitest'
import { createRecordingApp } from '../../../tests/support/recording_app.ts'
import { finish } from '../../base/interaction/steps.ts'
import { dataOf } from '../../base/model/object_data.ts'
import type { EdgeOverlays } from '../edge_overlays.ts'
import { createRedraw } from '../redraw.ts'
import { createStaticBatches } from './static_batches.ts'

/**
 * No mesh has edges here, so the pieces counted below are those of faces and texts alone.
 */
const noEdges = { hasEdges: () => false, mergedEdges: {}, analysedEdges: {} } as unknown as EdgeOverlays

/**
 * Each text has a material of its own, but all share this texture, and thousands of them still
 * become one piece.
 */
const page = new Texture()

function makeText() {
  const text = new Sprite(new SpriteMaterial({ map: page, sizeAttenuation: false }))
  Object.assign(dataOf(text), { objectType: 'TextDot', tavikBaseVisible: true })
  return text
}

/** A model with two panels, a block with a panel and a label in it, and a dimension that nothing can be merged with. */
function openModel() {
  const { app } = createRecordingApp()
  const paint = new MeshStandardMaterial()
  const panel = () => new Mesh(new BoxGeometry(), paint)
  const [first, second, inBlock, dimension] = [panel(), panel(), panel(), panel()]
  const label = makeText()
  // The dimension has the shape and paint of a panel. Only its type and the culling that is
  // switched off set it apart.
  dimension.userData = { objectType: 'DimLinear' }
  dimension.frustumCulled = false
  const block = new Group().add(inBlock, label)
  const model = new Group().add(first, second, block, dimension)
  const scene = new Scene().add(model)
  Object.assign(app.session.shell, { scene })
  // Nothing is cut away until a test puts another function here.
  app.display.isKeptBySection = () => true
  app.session.opened.currentModel = model
  const batches = createStaticBatches(app, noEdges)

  /** The meshes that a frame would draw. */
  function drawn(): Object3D[] {
    const meshes: Object3D[] = []
    // The meshes are collected while the callback runs, as the scene is put back afterwards. A
    // Sprite is no Mesh: a text shows up here only as part of a merged piece.
    batches.drawWithBatches(() =>
      scene.traverseVisible((object) => (object as Mesh).isMesh && meshes.push(object)),
    )
    return meshes
  }
  return { app, scene, model, first, second, inBlock, label, dimension, drawn, batches }
}

test('one piece takes the place of the panels, another one that of the texts', () => {
  const { scene, model, dimension, drawn } = openModel()
  const before: Object3D[] = []
  scene.traverse((object) => before.push(object))

  const pieces = drawn()
  expect(pieces).toHaveLength(3)
  expect(pieces).toContain(dimension)
  const merged = pieces.filter((piece) => piece !== dimension) as Mesh[]
  // A box has four corners for each of its six faces, 24 in all, so three panels give 72, the one
  // inside the block included. The label is a square of 4.
  expect(merged.map(({ geometry }) => geometry.getAttribute('position').count)).toEqual([3 * 24, 4])

  const after: Object3D[] = []
  scene.traverse((object) => after.push(object))
  expect(after).toEqual(before)
  expect(model.visible).toBe(true)
})

test('a few see-through objects are drawn one by one, and none of their faces twice', () => {
  const { first, second, inBlock, drawn } = openModel()
  const glass = new MeshStandardMaterial({ transparent: true })
  for (const pane of [first, second, inBlock]) pane.material = glass
  const faces = [...first.geometry.index!.array]
  // The box has 36 indices. Two copies of the first six make it 48, so that two triangles are
  // there three times; 36 must be left of them.
  first.geometry.setIndex([...faces.slice(0, 6), ...faces.slice(0, 6), ...faces])
  const panes = drawn().filter((piece) => (piece as Mesh).material === glass) as Mesh[]
  expect(panes.map(({ geometry }) => geometry.index!.count)).toEqual([36, 36, 36])
})

test('hundreds of panes that were selected as a whole are drawn as one again when they are let go, and the rest while most are selected', () => {
  const { app, model, first, drawn } = openModel()
  const redraw = createRedraw(app)
  const [glass, mark] = [new MeshStandardMaterial({ transparent: true }), new MeshStandardMaterial()]
  const panes = Array.from({ length: 301 }, () => new Mesh(first.geometry, mark))
  model.add(...panes)
  drawn()
  // The panes were drawn in the mark first, so their turn to glass reaches the batches as a
  // restyle of objects they know.
  redraw.restyle(panes, () => {
    for (const pane of panes) pane.material = glass
    redraw.modelChanged()
  })
  const glassPieces = () => drawn().filter((piece) => (piece as Mesh).material === glass)
  expect(glassPieces()).toHaveLength(1)

  // Three panes stay glass and 298 are selected. Three alone are drawn one by one, as the test
  // before shows; here the selected ones still name glass as their tavikBaseMaterial, and the
  // three remain one piece.
  const selected = panes.slice(3)
  app.session.opened.selectedMembers = new Set(selected)
  for (const pane of selected) Object.assign(pane, { material: mark, userData: { tavikBaseMaterial: glass } })
  redraw.modelChanged()
  expect(glassPieces()).toHaveLength(1)
})

test('the scene is as before also when drawing failed', () => {
  const { batches, model, scene } = openModel()
  const fail = () => {
    throw new Error('lost')
  }
  expect(() => batches.drawWithBatches(fail)).toThrow('lost')
  // The two panels, the block and the dimension are still there, and no piece is left in the
  // scene.
  expect(model.children).toHaveLength(4)
  expect(scene.children).toEqual([model])
})

/** Merging it fails so many times, as when there is no room for it. Answers what ends that. */
function failToMerge({ geometry }: Mesh, times: number) {
  const index = geometry.index!
  const { array } = index
  // Every panel has its own geometry, so only reading the triangles of this one fails. The true
  // array was taken out beforehand, as the getter hides it.
  Object.defineProperty(index, 'array', {
    configurable: true,
    get() {
      // With 1 the first read throws and the second answers. Infinity less one is still Infinity,
      // so then only the returned function ends the failures.
      if (times-- > 0) throw new RangeError('no memory')
      return array
    },
  })
  return () => {
    times = 0
  }
}

test('what could not be merged ahead of the first frame, as the memory was too small, is not missing in it', () => {
  const { second, dimension, drawn, batches } = openModel()
  failToMerge(second, 1)
  // The one failure is used up here, so the frame after it can read the panel. Its 72 corners show
  // that the broken attempt was not taken for a finished one.
  expect(() => finish(batches.mergeAhead(() => {}))).toThrow('no memory')
  const merged = drawn().filter((piece) => piece !== dimension) as Mesh[]
  expect(merged.map(({ geometry }) => geometry.getAttribute('position').count)).toEqual([3 * 24, 4])
})

test.each(['selected', 'replaced', 'dragged', 'changed'])(
  'when the memory is too small to merge what was %s, all is merged anew, or else the objects themselves are drawn',
  (change) => {
    const { app, scene, model, first, second, inBlock, label, dimension, drawn } = openModel()
    label.removeFromParent()
    const reported = vi.spyOn(console, 'error').mockImplementation(() => {})
    const { restyle, replace, objectsDragged, modelChanged } = createRedraw(app)
    const countDrawn = () =>
      (drawn() as Mesh[])
        .filter((piece) => piece !== dimension)
        .reduce((sum, { geometry }) => sum + geometry.getAttribute('position').count, 0)
    const all = countDrawn()

    const drawAfterFailing = (times: number) => {
      // Nothing that was merged before can be taken for it.
      first.geometry = first.geometry.clone()
      const makeRoom = failToMerge(first, times)
      // Each kind of change reaches the batches through another call, and each has to recover from
      // the failure.
      if (change === 'selected') restyle([first], modelChanged)
      if (change === 'replaced') replace([first], () => {})
      if (change === 'dragged') objectsDragged([first], new Matrix4())
      if (change === 'changed') modelChanged()
      // The sum is the same whether the panels come merged or one by one, so it shows that none is
      // missing and none is drawn twice.
      expect(countDrawn()).toBe(all)
      return makeRoom
    }
    drawAfterFailing(1)
    const makeRoom = drawAfterFailing(Infinity)
    // The failure lasts, so the three panels stand for themselves, in the order in which the scene
    // is walked.
    expect(drawn()).toEqual([first, second, inBlock, dimension])
    expect(scene.children).toEqual([model])
    // A view that turns doesn't try again in each frame.
    expect(reported).toHaveBeenCalledTimes(3)
    makeRoom()
    modelChanged()
    expect(countDrawn()).toBe(all)
    // One piece for the three panels, and the dimension.
    expect(drawn()).toHaveLength(2)
    reported.mockRestore()
  },
)

test('a change shows in the next frame', () => {
  const { app, first, inBlock, drawn, label, dimension } = openModel()
  label.removeFromParent()
  const vertexCount = () =>
    drawn()
      .filter((piece) => piece !== dimension)
      .reduce((sum, piece) => sum + (piece as Mesh).geometry.getAttribute('position').count, 0)
  expect(vertexCount()).toBe(3 * 24)

  first.visible = false
  createRedraw(app).modelChanged()
  expect(vertexCount()).toBe(2 * 24)

  // Only the block is hidden. The panel in it still has visible set to true, but its 24 corners
  // have to go as well.
  inBlock.parent!.visible = false
  createRedraw(app).modelChanged()
  expect(vertexCount()).toBe(24)

  // No change is reported for this. The model still hangs in the scene and must be its only child
  // after the frame.
  app.session.opened.currentModel = null
  expect(drawn()).not.toContain(null)
  expect(app.session.shell.scene.children).toHaveLength(1)
})

/** The corners of the texts that a frame shows, as their x on the screen's plane, sorted. */
function shownTexts({ drawn, dimension }: ReturnType<typeof openModel>) {
  const pieces = drawn().filter((piece) => piece !== dimension) as Mesh[]
  return pieces.flatMap(({ geometry, matrix, renderOrder }) => {
    // Merged panels lack this attribute and drop out. A piece of texts has four entries for each
    // text, so 12000 of them count as 3000. Element 12 of the matrix is the x of the piece as a
    // whole.
    const { place } = geometry.attributes
    return place ? [{ count: place.count / 4, x: matrix.elements[12], renderOrder }] : []
  })
}

test('thousands of texts are one piece; what becomes of one of them shows in the next frame', () => {
  const opened = openModel()
  const { app, model, label } = opened
  const { modelChanged, textsPlaced } = createRedraw(app)
  label.removeFromParent()
  const texts = Array.from({ length: 3000 }, makeText)
  model.add(...texts)
  const text = texts.at(-1)!
  expect(shownTexts(opened)).toEqual([{ count: 3000, x: 0, renderOrder: 0 }])

  text.position.x = 7
  modelChanged()
  // The text went to 7, but this is the x of the piece it shares with 2999 others. Below, where it
  // has a piece to itself, the same text gives 7.
  expect(shownTexts(opened)[0]!.x).toBe(0)

  // A selected one is drawn above the others.
  text.renderOrder = 1200
  // A piece has a single renderOrder, so the raised text needs one of its own. Reporting placed
  // texts is enough for that; modelChanged is not called.
  textsPlaced()
  expect(shownTexts(opened)).toEqual([
    { count: 2999, x: 0, renderOrder: 0 },
    { count: 1, x: 7, renderOrder: 1200 },
  ])

  Object.assign(dataOf(text), { tavikBaseVisible: false })
  text.visible = false
  modelChanged()
  expect(shownTexts(opened)).toEqual([{ count: 2999, x: 0, renderOrder: 0 }])
})

test('the text of a dimension that was out of view when the model changed is drawn as soon as it is in view', () => {
  const opened = openModel()
  const { app, label } = opened
  dataOf(label).objectType = 'DimLinear'
  // Only visible is cleared; tavikBaseVisible stays true from makeText. The first frame finds the
  // text hidden, and textsPlaced alone has to bring it in.
  label.visible = false
  expect(shownTexts(opened)).toEqual([])
  label.visible = true
  createRedraw(app).textsPlaced()
  expect(shownTexts(opened)).toHaveLength(1)
})

test('a text that a section cuts away comes back when the plane is moved off it', () => {
  const opened = openModel()
  const { app, label } = opened
  const { textsPlaced } = createRedraw(app)
  // This is replaced after the batches were made, so they must ask app.display when they draw and
  // not hold on to the function they started with.
  app.display.isKeptBySection = (object) => object !== label
  expect(shownTexts(opened)).toHaveLength(0)
  app.display.isKeptBySection = () => true
  textsPlaced()
  expect(shownTexts(opened)).toHaveLength(1)
})

test('a panel that a finger drags is followed without a look at the others', () => {
  const { app, first, second, inBlock, label, dimension, drawn } = openModel()
  label.removeFromParent()
  const standing = () => drawn().filter((piece) => piece !== dimension)
  const [all] = standing()
  let looks = 0
  // Counts each read and answers true, so the panel still passes for visible. Without the empty
  // setter, a write would throw in a module. The first frame must come before this, as it looks at
  // every panel.
  for (const other of [second, inBlock])
    Object.defineProperty(other, 'visible', { get: () => ++looks > 0, set() {} })

  const roots = [first]
  const dragTo = (x: number) => {
    first.position.x = x
    first.updateMatrixWorld()
    // The matrix is no position: it runs ten ahead of the panel. What counts is its change between
    // calls: from 15 to 19 while the panel goes from 5 to 9, so the piece has to move by 4.
    createRedraw(app).objectsDragged(roots, new Matrix4().makeTranslation(x + 10, 0, 0))
    return standing() as Mesh[]
  }
  const [rest, moving] = dragTo(5)
  expect([rest, moving].map((piece) => piece!.geometry.getAttribute('position').count)).toEqual([48, 24])
  expect(rest).not.toBe(all)
  // Once forward and once back. The first step has split the panel off, and from then on both
  // pieces stay and only one of them moves.
  for (const x of [9, 7]) {
    expect(dragTo(x)).toEqual([rest, moving])
    const box = new Box3().setFromObject(moving!)
    expect([box.min.x, box.max.x]).toEqual([x - 0.5, x + 0.5])
  }
  // The walk in drawn() reads visible too, so zero also means that the merged panels are kept out
  // of its way during the frame.
  expect(looks).toBe(0)
})

test('a model that a finger drags as a whole is not merged anew', () => {
  const { app, model, dimension, drawn } = openModel()
  const standing = () => drawn().filter((piece) => piece !== dimension) as Mesh[]
  const merged = standing()
  const widthOf = () => merged.reduce((box, piece) => box.expandByObject(piece), new Box3())
  const { min } = widthOf()
  const redraw = createRedraw(app)
  for (const x of [5, 9, 7]) {
    // Each round begins where the model was merged, as the last line of the loop takes the move
    // back. So x is the whole way from there, not the way since the round before.
    for (const child of model.children) child.position.x += x
    model.updateMatrixWorld()
    redraw.objectsDragged(model.children, new Matrix4().makeTranslation(x, 0, 0))
    // Texts are placed while the finger moves.
    if (x === 9) redraw.textsPlaced()
    expect(standing()).toEqual(merged)
    // Measured on the pieces of the first frame: they themselves must have moved.
    expect(widthOf().min.x).toBeCloseTo(min.x + x)
    for (const child of model.children) child.position.x -= x
  }
})

test('a panel that is selected is looked at without the others, also when it is let go', () => {
  const { app, first, second, inBlock, label, dimension, drawn } = openModel()
  label.removeFromParent()
  const { material: paint } = first
  const mark = new MeshStandardMaterial()
  const redraw = createRedraw(app)
  const counts = () =>
    new Map(
      (drawn().filter((piece) => piece !== dimension) as Mesh[]).map(({ material, geometry }) => [
        material,
        geometry.getAttribute('position').count,
      ]),
    )
  const wear = (material: typeof paint) => {
    // Called inside restyle, modelChanged concerns the named panel alone, which is why looks stays
    // at zero below.
    redraw.restyle([first], () => {
      first.material = material
      redraw.modelChanged()
    })
    return counts()
  }
  counts()
  let looks = 0
  for (const other of [second, inBlock])
    Object.defineProperty(other, 'visible', { get: () => ++looks > 0, set() {} })
  expect(wear(mark)).toEqual(
    new Map([
      [paint, 48],
      [mark, 24],
    ]),
  )
  expect(wear(paint)).toEqual(new Map([[paint, 72]]))
  expect(looks).toBe(0)

  // Outside restyle it names no objects, so the others are looked at again. This also proves that
  // the counter works.
  redraw.modelChanged()
  wear(mark)
  expect(looks).toBeGreaterThan(0)
})

test('a pane that was moved while it was selected stands where it was moved to when it is let go', () => {
  const { app, first, drawn } = openModel()
  const { restyle, modelChanged } = createRedraw(app)
  const [glass, mark] = [new MeshStandardMaterial({ transparent: true }), new MeshStandardMaterial()]
  const wear = (material: typeof glass) =>
    restyle([first], () => {
      first.material = material
      modelChanged()
    })
  first.material = glass
  // The batches must have seen the glass pane at its old place first. If they brought back what
  // they knew from then, the centre would be 0 and not 7.
  drawn()
  wear(mark)
  drawn()
  first.position.x = 7
  modelChanged()
  drawn()
  wear(glass)
  const pane = drawn().find((piece) => (piece as Mesh).material === glass)!
  expect(new Box3().setFromObject(pane).getCenter(new Vector3()).x).toBe(7)
})

test('a new object that nothing can be merged with comes and goes without a look at the others', () => {
  const { app, model, first, second, inBlock, drawn } = openModel()
  const redraw = createRedraw(app)
  // It has the paint and shape of a panel; the child is what sets it apart.
  const outlined = new Mesh(new BoxGeometry(), first.material).add(new Group())
  const before = drawn()
  let looks = 0
  for (const other of [second, inBlock])
    Object.defineProperty(other, 'visible', { get: () => ++looks > 0, set() {} })
  redraw.replace([outlined], () => model.add(outlined))
  expect(new Set(drawn())).toEqual(new Set([...before, outlined]))
  redraw.replace([outlined], () => model.remove(outlined))
  expect(drawn()).toEqual(before)
  expect(looks).toBe(0)
})

test('what is said to have come, gone or changed is drawn as if all had been looked through', () => {
  const { app, scene, model, label, dimension, drawn } = openModel()
  const redraw = createRedraw(app)
  const paints = [0, 1, 2].map((number) => new MeshStandardMaterial({ transparent: number === 2 }))
  const unit = new Group().add(
    ...Array.from({ length: 6 }, (_, x) => new Mesh(new BoxGeometry(), paints[x % 2])),
  )
  unit.add(new Group().add(new Mesh(new BoxGeometry(), paints[0]), new Mesh(new BoxGeometry(), paints)))
  // The seven parts stand at 0 to 4 and then at 0 and 1 again, so some of them overlap.
  for (const [x, part] of unit.children.entries()) part.position.x = x % 5
  unit.add(makeText())
  model.remove(dimension)
  model.add(...Array.from({ length: 70 }, () => unit.clone()))
  const removed: Object3D[] = []

  // Neither the split into pieces nor their order may matter. So each triangle gives its material
  // ids and its first corner in hundredths, in world space, and the list is sorted.
  const cornersOf = (pieces: readonly Object3D[]) =>
    (pieces as Mesh[])
      .flatMap((piece) => {
        piece.updateWorldMatrix(true, false)
        const { index, attributes } = piece.geometry
        const corners = []
        for (let at = 0; at < index!.count; at += 3) {
          const vertex = index!.getX(at)
          // A triangle whose first two corners are the same has no area and shows nothing, so it
          // is not counted.
          if (vertex === index!.getX(at + 1)) continue
          const corner = new Vector3().fromBufferAttribute(attributes['position']!, vertex)
          corner.applyMatrix4(piece.matrixWorld).multiplyScalar(100).round()
          corners.push(`${[piece.material].flat().map(({ id }) => id)} ${corner.toArray()}`)
        }
        return corners
      })
      .sort()
  const drawnAnew = () => {
    // New batches know nothing of earlier changes and have to look through everything, which makes
    // them the measure for those under test.
    const batches = createStaticBatches(app, noEdges)
    const pieces: Object3D[] = []
    batches.drawWithBatches(() => scene.traverseVisible((part) => (part as Mesh).isMesh && pieces.push(part)))
    const corners = cornersOf(pieces)
    batches.disposeStaticBatches()
    return corners
  }

  // A fixed seed gives the same steps in each run: 5 becomes 84035 first. The products stay far
  // below the largest exact integer.
  let seed = 5
  const random = (below: number) => {
    seed = (seed * 16807) % 2147483647
    return seed % below
  }
  label.removeFromParent()
  drawn()
  let looks = 0
  const [first] = model.children
  Object.defineProperty(first, 'visible', { get: () => ++looks > 0, set() {} })
  for (let step = 0; step < 80; step++) {
    const from = random(model.children.length - 30)
    // Takes 1 to 20 neighbours and begins at index 1 at the earliest: the first panel, whose looks
    // are counted, is never changed itself.
    const some = model.children.slice(1 + from, 2 + from + random(20))
    const parts = some.flatMap((part) => part.children.filter((child) => (child as Mesh).isMesh)) as Mesh[]
    // 0 and 1 repaint, 2 takes away, 3 brings in, 4 moves, and 5 hides or shows.
    const change = random(6)
    if (change < 2)
      redraw.restyle(parts, () => {
        // Every ninth step may also pick the see-through paint, for the first time at step 8.
        for (const part of parts) part.material = paints[random(step % 9 === 8 ? 3 : 2)]!
        redraw.modelChanged()
      })
    if (change === 2)
      redraw.replace(some, () => {
        // The list is filtered without calling remove, so the parent has to be cleared by hand.
        model.children = model.children.filter((child) => !some.includes(child))
        for (const root of some) root.parent = null
        removed.push(...some)
      })
    if (change === 3) {
      // Up to nine that were taken away earlier come back, together with copies of some that are
      // still there.
      const coming = [...removed.splice(0, 9), ...some.map((root) => root.clone())]
      redraw.replace(coming, () => model.add(...coming))
    }
    if (change > 3)
      redraw.replace(some, () => {
        for (const root of some) {
          if (change === 4) root.position.z = random(9)
          else root.visible = !root.visible
        }
      })
    // About one step in three draws nothing, so several changes can pile up before a frame.
    if (random(3) > 0) {
      looks = 0
      const corners = cornersOf(drawn())
      // Before step 8 no part is repainted see-through, and the first panel must not be looked at.
      // This is checked ahead of drawnAnew, which looks at everything.
      if (step < 8) expect(looks).toBe(0)
      expect(corners).toEqual(drawnAnew())
    }
  }
})
