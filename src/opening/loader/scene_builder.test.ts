/*
 * Builds scenes from hand-made records and checks the tree of objects that comes out. Meshes,
 * curves, labels, blocks and placements go into one flat list, in which placements name their
 * block by id and blocks name their members by id. A fresh builder turns the list and the
 * document's tables into a root, whose names, materials, matrices and attached data are then
 * compared. The last test does without a builder and shoots rays at a single label.
 */
import {
  type BufferGeometry,
  type Camera,
  type Group,
  type Line,
  type LineBasicMaterial,
  type LineSegments,
  Matrix3,
  Matrix4,
  type Mesh,
  type Object3D,
  OrthographicCamera,
  PerspectiveCamera,
  Raycaster,
  type Sprite,
  Vector2,
  Vector3,
} from 'three'
import { expect, test } from 'vitest'
import {
  attributesOf,
  documentOf,
  materialRecord,
  meshRecord,
  payloadOf,
  recordOf,
} from '../../../tests/support/decoded_records.ts'
import { labelSurface } from '../../../tests/support/label_surface.ts'
import type { DecodedDocument, LoadWarning } from '../../base/model/decoded_document.ts'
import type {
  AnnotationRecord,
  DecodedObjectRecord,
  InstanceDefinitionRecord,
  PointTuple,
} from '../../base/model/decoded_objects.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { LabelMaker } from '../../open_model/labels/label_sprites.ts'
import { SharedMaterials } from '../core/shared_materials.ts'
import { SceneBuilder } from './scene_builder.ts'

/**
 * The whole document goes in at once, without chunks sent ahead. `warnings` holds what was
 * reported before the build, and the empty callback lets it run without a cancel.
 */
async function build(
  objects: DecodedObjectRecord[],
  tables: Partial<DecodedDocument> = {},
  warnings: LoadWarning[] = [],
) {
  const builder = new SceneBuilder(new LabelMaker(labelSurface), warnings)
  return builder.buildRoot(documentOf(objects, tables), new SharedMaterials(), async () => {})
}

const materialOf = (object: Object3D | undefined) => (object as Mesh).material
const layer = (more: object = {}) =>
  ({ visible: true, renderMaterialIndex: -1, ...more }) as DecodedDocument['layers'][0]

test('objects share materials by file material and look; vertex colours need their own', async () => {
  const own = { materialIndex: 0 }
  const root = await build(
    [
      meshRecord('painted', { ...own, colored: true }),
      meshRecord('plain', own),
      meshRecord('plain too', own),
      meshRecord('same look', { materialIndex: 1 }),
      meshRecord('by layer', {
        materialSource: { name: 'ObjectMaterialSource_MaterialFromLayer', value: 0 },
      }),
      meshRecord('without', { layerIndex: 9 }),
      meshRecord('without too'),
    ],
    {
      materials: [materialRecord('A'), materialRecord('B'), materialRecord('C', { transparency: 0.5 })],
      layers: [layer({ renderMaterialIndex: 2 })],
    },
  )
  const [painted, plain, plainToo, sameLook, byLayer, without, withoutToo] = root.children.map(materialOf)
  expect(painted).toMatchObject({ vertexColors: true })
  expect(plain).toMatchObject({ vertexColors: false, userData: { id: 'A' } })
  expect(plainToo).toBe(plain)
  // Its file material is B, but that record is made with the same values as A, so the look decides
  // and one material serves both.
  expect(sameLook).toBe(plain)
  expect(byLayer).toMatchObject({ opacity: 0.5, transparent: true })
  expect(withoutToo).toBe(without)
  // Seven objects come down to four materials, listed in the order of first use. C is found
  // through the layer, and its transparency of 0.5 becomes an opacity of 1 - 0.5 = 0.5.
  expect(root.userData.materials).toEqual([painted, plain, byLayer, without])
})

test('a hidden layer hides its objects; a layer that is missing hides nothing', async () => {
  const root = await build([meshRecord('hidden'), meshRecord('shown', { layerIndex: 5 })], {
    layers: [layer({ visible: false })],
  })
  expect(root.children.map(({ visible }) => visible)).toEqual([false, true])
})

/**
 * The large negative coordinate in the second line marks a point as unset. It is a finite number,
 * so a check for finiteness alone would let the line through.
 */
const annotation = (kind: string, more: Partial<AnnotationRecord> = {}) =>
  ({
    kind,
    text: '3000',
    plane: null,
    textPoint: [1, 2, 3],
    displayLines: [
      { from: [0, 0, 0], to: [1, 0, 0] },
      { from: [0, 0, 0], to: [-1.23432101234321e308, 0, 0] },
    ],
    style: { textHeight: 2, dimensionScale: 10 },
    ...more,
  }) as AnnotationRecord

test.each([
  ['Text', ['Sprite'], 'world'],
  ['Leader', ['LineSegments', 'Sprite'], 'world'],
  ['DimLinear', ['LineSegments', 'Sprite'], 'screen'],
])('a %s is drawn by %j, its label sized for the %s', async (kind, parts, mode) => {
  const root = await build([recordOf('Annotation', annotation(kind), attributesOf('note'))])
  const [group] = root.children as [Group]
  expect(group.children.map(({ type }) => type)).toEqual(parts)
  const label = group.children.at(-1)!
  expect(dataOf(label)).toMatchObject({ tavikLabelMode: mode, objectType: kind })
  expect(label.position.toArray()).toEqual([1, 2, 3])
  // One of the two given lines can be drawn, and a segment has two points, so the count is 2 and
  // not 4. A text has no such child.
  const lines = group.children.find(({ type }) => type === 'LineSegments') as LineSegments | undefined
  // The second line ends at a point that the file leaves unset.
  if (lines) expect(lines.geometry.getAttribute('position').count).toBe(2)
})

/**
 * Members are named by id and have to be among the records of the same list. A path in
 * `sourceArchive` says that they lie in another file.
 */
function block(id: string, objectIds: string[], sourceArchive = ''): InstanceDefinitionRecord {
  return {
    objectType: 'InstanceDefinition',
    geometry: null,
    attributes: {
      id,
      name: `块 ${id}`,
      description: '',
      objectIds,
      sourceArchive,
      updateType: { name: 'InstanceDefinitionUpdateType_Static', value: 0 },
      userStrings: [],
    },
  }
}

function placement(id: string, parentIdefId: string, matrix = new Matrix4(), more = {}) {
  // Three keeps a matrix by columns, the record by rows: a shift of 10 along x moves from index 12
  // to index 3. The clone is needed because `transpose` changes its matrix in place, and some
  // tests compare with theirs later.
  const array = matrix.clone().transpose().toArray()
  return recordOf('InstanceReference', { parentIdefId, xform: { array } }, attributesOf(id, more))
}

test('nested blocks are placed with copies of their members, each placement under its own key', async () => {
  const root = await build([
    meshRecord('panel'),
    placement('inner', 'B', new Matrix4().makeTranslation(0, 5, 0)),
    placement('left', 'A', new Matrix4().makeTranslation(10, 0, 0)),
    placement('right', 'A', new Matrix4().makeTranslation(20, 0, 0)),
    block('A', ['inner']),
    block('B', ['panel']),
  ])
  expect(root.children.map(({ name }) => name)).toEqual(['left', 'right'])
  const [left, right] = root.children.map((instance) => instance.children[0]!)
  expect(dataOf(left!).instanceKey).toBe('left/inner')
  expect(dataOf(right!).instanceKey).toBe('right/inner')
  const [leftPanel, rightPanel] = [left!, right!].map((inner) => inner.children[0] as Mesh)
  expect(leftPanel!.getWorldPosition(new Vector3()).toArray()).toEqual([10, 5, 0])
  // The copies have to be objects of their own to stand in two places, while the vertex data is
  // held once.
  expect(leftPanel).not.toBe(rightPanel)
  expect(leftPanel!.geometry).toBe(rightPanel!.geometry)
})

test('a curve that takes its colour from the block has that of each placement', async () => {
  // The curve asks the placement of block `B`, which is `inner`, and that asks the placement of
  // block `A` in turn. The colour has to come down two levels from `red` and `black`.
  const byBlock = { colorSource: { name: 'ObjectColorSource_ColorFromParent', value: 3 } }
  const color = (r: number) => ({ drawColor: { r, g: 0, b: 0, a: 255 } })
  const root = await build([
    recordOf('Curve', payloadOf(), attributesOf('line', byBlock)),
    placement('inner', 'B', undefined, byBlock),
    placement('red', 'A', undefined, color(255)),
    placement('black', 'A', undefined, color(0)),
    block('A', ['inner']),
    block('B', ['line']),
  ])
  const reds = root.children.map((instance) => {
    const line = instance.children[0]!.children[0] as Line<BufferGeometry, LineBasicMaterial>
    return line.material.color.r
  })
  // 0 and 255 become 0 and 1 in sRGB as in linear colour, so the result does not depend on the
  // conversion.
  expect(reds).toEqual([1, 0])
})

test('what takes its material from the block has that of the placement, or of the layer which that stands on', async () => {
  const from = (value: number, name: string) => ({
    materialSource: { name: `ObjectMaterialSource_${name}`, value },
  })
  const root = await build(
    [
      meshRecord('panel', from(3, 'MaterialFromParent')),
      placement('own', 'A', undefined, { ...from(1, 'MaterialFromObject'), materialIndex: 1 }),
      placement('by layer', 'A', undefined, { ...from(0, 'MaterialFromLayer'), layerIndex: 1 }),
      block('A', ['panel']),
    ],
    {
      materials: [materialRecord('A'), materialRecord('B', { transparency: 0.5 })],
      layers: [layer(), layer({ renderMaterialIndex: 0 })],
    },
  )
  // `own` leads to material 1, which is B. `by layer` leads to layer 1 and from there to material
  // 0, which is A.
  const materials = root.children.map((instance) => materialOf(instance.children[0]))
  expect(materials).toMatchObject([{ userData: { id: 'B' } }, { userData: { id: 'A' } }])
})

test('placements that share an id in a damaged file are all placed', async () => {
  const root = await build([
    meshRecord('panel'),
    placement('', 'B'),
    placement('', 'B'),
    block('B', ['panel']),
  ])
  // Kept by id alone, one placement would take the place of the other and a copy would be lost.
  expect(root.children.map(({ children }) => children.length)).toEqual([1, 1])
})

test('a block placed with a skew keeps its shape', async () => {
  // The rotation acts first and the uneven scale after it, so the axes are no longer at right
  // angles. Position, rotation and scale of a single object cannot express that.
  const matrix = new Matrix4()
    .makeScale(1, 3, 1)
    .multiply(new Matrix4().makeRotationZ(0.7))
    .setPosition(4, 5, 6)
  const root = await build([meshRecord('panel'), placement('skewed', 'A', matrix), block('A', ['panel'])])
  const [instance] = root.children
  let panel: Object3D | undefined
  instance!.traverse((object) => {
    if (object.name === 'panel') panel = object
  })
  root.updateMatrixWorld()
  const difference = panel!.matrixWorld.elements.map((value, index) =>
    Math.abs(value - matrix.elements[index]!),
  )
  expect(Math.max(...difference)).toBeLessThan(1e-9)
  expect(dataOf(instance!).instanceDefinition).toMatchObject({
    renderedMemberCount: 1,
    renderedObjectCount: 1,
  })
})

// In the second case the turn of 0.7 comes before the flattening, so the direction that is lost is
// not an axis of the panel.
test.each([
  ['along an axis of its own', new Matrix4().makeScale(2, 0, 2)],
  [
    'onto the ground, after it was turned',
    new Matrix4().makeScale(1, 1, 0).multiply(new Matrix4().makeRotationX(0.7)),
  ],
])('a block that was flattened %s can still be lit and tapped', async (_way, matrix) => {
  const root = await build([meshRecord('panel'), placement('flat', 'A', matrix), block('A', ['panel'])])
  root.updateMatrixWorld()
  let panel!: Object3D
  root.traverse((object) => {
    if (object.name === 'panel') panel = object
  })
  const { matrixWorld } = panel
  const change = matrixWorld.elements.map((value, index) => Math.abs(value - matrix.elements[index]!))
  // The bound is wider than for the skewed block, because a flattened one needs a trace of
  // thickness to stay invertible.
  expect(Math.max(...change)).toBeLessThan(1e-5)
  // A matrix without an inverse gives a normal matrix of zeros in three, and the normal would come
  // out with length 0, which leaves nothing to light.
  const normal = new Vector3(0, 1, 0).applyNormalMatrix(new Matrix3().getNormalMatrix(matrixWorld))
  expect(normal.length()).toBeCloseTo(1)
  expect(matrixWorld.clone().invert().determinant()).not.toBe(0)
})

test('a block inside itself is cut once, a missing block stays empty, and both are reported', async () => {
  const root = await build([
    meshRecord('panel'),
    placement('again', 'A'),
    placement('top', 'A'),
    placement('lost', 'nowhere'),
    block('A', ['panel', 'again']),
  ])
  const [top, lost] = root.children
  // `top` opens block `A`, whose member `again` would open `A` once more. That placement remains
  // as an object but is marked as skipped.
  expect(top!.children.map(({ name }) => name)).toEqual(['panel', 'again'])
  expect(dataOf(top!.children[1]!).instanceDefinition).toMatchObject({ cycleSkipped: true })
  expect(dataOf(lost!).instanceDefinition).toMatchObject({ missing: true })
  expect(root.userData.warnings.map(({ guid }: LoadWarning) => guid)).toEqual(['again', 'lost'])
})

test('a block whose objects are in another file is reported, one without any is not', async () => {
  const root = await build([
    placement('window', 'linked'),
    placement('nothing', 'empty'),
    block('linked', [], 'D:/项目/窗.3dm'),
    block('empty', []),
  ])
  // Neither block lists a member. The path in `sourceArchive` makes the difference, and the
  // warning carries the id of the placement, not of the block.
  const reported = root.userData.warnings.map(({ type, guid }: LoadWarning) => [type, guid])
  expect(reported).toEqual([['linked block', 'window']])
})

/** Blocks "B0", "B1", … that each hold the one before, as often as given. */
const nestedBlocks = (levels: number, copies: number) =>
  Array.from({ length: levels }, (_, level) => {
    // `B0` holds just the panel, and each later block the panel plus its placements of the one
    // before. Ten levels of ten take 100 records but would give 1 + 10 + … + 10^9 = 1,111,111,111
    // panels.
    const ids = Array.from({ length: level > 0 ? copies : 0 }, (_, copy) => `${level}-${copy}`)
    return [...ids.map((id) => placement(id, `B${level - 1}`)), block(`B${level}`, ['panel', ...ids])]
  }).flat()

test.each([
  ['ten in each of ten levels', nestedBlocks(10, 10), 'B9'],
  ['5,000 levels', nestedBlocks(5000, 1), 'B4999'],
])('blocks in blocks that give too many objects stay empty: %s', async (_, records, top) => {
  const root = await build([
    meshRecord('panel'),
    placement('top', top),
    placement('sound', 'S'),
    ...records,
    block('S', ['panel']),
  ])
  expect(root.children.map(({ name, children }) => [name, children.length])).toEqual([
    ['top', 0],
    ['sound', 1],
  ])
  expect(root.userData.warnings).toMatchObject([{ type: 'placed objects', guid: 'top' }])
})

test('a warning about a block member counts only when the block is placed', async () => {
  const missingMesh = (guid: string): LoadWarning => ({ message: 'no mesh', type: 'missing mesh', guid })
  // `used` is a member of the placed block `A`, and `unused` of `B`, which nothing places.
  // `elsewhere` belongs to no block, so its warning stays.
  const root = await build([placement('top', 'A'), block('A', ['used']), block('B', ['unused'])], {}, [
    missingMesh('used'),
    missingMesh('unused'),
    missingMesh('elsewhere'),
  ])
  expect(root.userData.warnings.map(({ guid }: LoadWarning) => guid)).toEqual(['used', 'elsewhere'])
})

test('texts of a block show the user text of each placement', async () => {
  // The text asks the placement for its entry `No` and names `?` for the case that there is none.
  // The first placement writes the key in full-width capitals, which still has to match; the
  // second has no such entry.
  const note = annotation('Text', { text: '板号 %<UserText("block","No","prompt","?")>%' })
  const root = await build([
    recordOf('Annotation', note, attributesOf('note')),
    placement('first', 'A', new Matrix4(), { userStrings: [['ＮＯ', 'GB-1']] }),
    placement('second', 'A'),
    block('A', ['note']),
  ])
  const labels = root.children.map((instance) => instance.children[0]!.children[0] as Sprite)
  expect(labels.map((label) => dataOf(label).annotationText)).toEqual(['板号 GB-1', '板号 ?'])
  expect(dataOf(labels[0]!)).toMatchObject({
    objectType: 'Text',
    tavikLabelRecipe: { rawText: note.text },
    tavikWorldSpaceLabel: { text: '板号 GB-1' },
  })
  expect(dataOf(labels[0]!.parent!).annotation).toMatchObject({ text: '板号 GB-1', rawText: note.text })
})

test('texts and dots that take the colour of their block show that of each placement', async () => {
  const byParent = { colorSource: { name: 'ObjectColorSource_ColorFromParent', value: 3 } } as const
  const dot = { point: [0, 0, 0] as PointTuple, text: 'A', secondaryText: '', fontHeight: 40, fontFace: '' }
  const root = await build([
    recordOf('Annotation', annotation('DimLinear', { text: '5' }), { ...attributesOf('size'), ...byParent }),
    recordOf('TextDot', dot as never, { ...attributesOf('dot'), ...byParent }),
    recordOf('TextDot', dot as never, attributesOf('own')),
    placement('red', 'A', new Matrix4(), { drawColor: { r: 255, g: 0, b: 0, a: 255 } }),
    block('A', ['size', 'dot', 'own']),
  ])
  const reds: [string, number][] = []
  root.traverse((part) => {
    const { tavikLabelRecipe, attributes } = dataOf(part)
    if (tavikLabelRecipe) reds.push([attributes!.id!, tavikLabelRecipe.drawColor.r])
  })
  const own = attributesOf('own').drawColor.r
  // Keyed by id, the comparison does not depend on the order of the tree. `own` does not ask the
  // block for a colour and keeps the red of its record.
  expect(Object.fromEntries(reds)).toEqual({ size: 255, dot: 255, own })
})

test('a label of constant size on screen keeps it inside a scaled block', async () => {
  const dot = { point: [0, 0, 0] as PointTuple, text: 'A', secondaryText: '', fontHeight: 40, fontFace: '' }
  const root = await build([
    recordOf('TextDot', dot as never, attributesOf('dot')),
    placement('large', 'A', new Matrix4().makeScale(2, 2, 2)),
    block('A', ['dot']),
  ])
  const label = root.children[0]!.children[0] as Sprite
  const wanted = dataOf(label).tavikScreenDesiredScale!
  expect(wanted[1]).toBeCloseTo(0.022)
  // The placement doubles what is inside it, so the label is stored at half size: a height of
  // 0.022 becomes 0.011, and 2 × 0.011 is the wanted height again.
  expect(label.scale.toArray()).toEqual(wanted.map((value) => value / 2))
  expect(dataOf(label).tavikBaseLabelScale).toEqual(label.scale.toArray())
})

test('a text dot is hit on as many pixels in parallel views, through any lens and in a view of any height', () => {
  const dot = new LabelMaker(labelSurface).createLabelSprite('A', null, {
    screenFacingAllProjections: true,
    pixelHeight: 22,
  })
  dot.updateMatrixWorld()
  const hitPixels = (camera: Camera, viewHeight: number) => {
    camera.position.z = 50
    camera.updateMatrixWorld()
    const ray = new Raycaster()
    ray.params.Sprite = { viewHeight }
    const isHit = (pixel: number) => {
      // The view runs from -1 to 1, so one pixel is 2 / `viewHeight`: row 10.5 in a view of 800
      // gives 0.02625.
      ray.setFromCamera(new Vector2(0, (2 * pixel) / viewHeight), camera)
      return ray.intersectObject(dot).length > 0
    }
    // Rows are tested at their centres, from -29.5 to 29.5. A dot of 22 pixels around the middle
    // covers -11 to 11 and so the centres from -10.5 to 10.5, which are 22.
    return Array.from({ length: 60 }, (_, row) => row - 29.5).filter(isHit).length
  }
  // The parallel camera shows 800 units on 500 pixels, 1.6 units each, so the dot must be 22 × 1.6
  // = 35.2 units high there to be hit on as many rows.
  expect([
    hitPixels(new PerspectiveCamera(45), 800),
    hitPixels(new PerspectiveCamera(45), 300),
    hitPixels(new PerspectiveCamera(15), 800),
    hitPixels(new OrthographicCamera(-400, 400, 400, -400), 500),
  ]).toEqual([22, 22, 22, 22])
})
