/*
 * Checks `decodeFile` from end to end, with files that the core writes, files from practice and
 * files altered byte by byte. `everyKind` gives the common document; `damagedFacade`,
 * `damageTable` and `openWith` change bytes at places that `indexArchive` finds. Many tests run
 * twice, whole and in slices, because both ways must give the same answer. The expected numbers,
 * such as ten objects, follow from what `everyKind` puts in, so a change there reaches tests far
 * below.
 */
import { isDeepStrictEqual } from 'node:util'
import { describe, expect, test } from 'vitest'
import { type DecodeResult, decodeFile } from '../../tests/support/decode.ts'
import { facadeFile, modelFile, practiceFiles, readingCore } from '../../tests/support/fixtures.ts'
import type {
  DecodedObjectRecord,
  GeometryPayload,
  SourceObjectRecord,
} from '../base/model/decoded_objects.ts'
import { readChunk } from './core/archive_bytes.ts'
import { indexArchive } from './core/archive_index.ts'
import { createArchiveSlicer } from './core/archive_slicer.ts'
import { crc32 } from './core/crc32.ts'
import { bufferSource } from './reading/byte_source.ts'

/** An object of every kind that the core can write, and the tables that objects refer to. */
function everyKind() {
  return modelFile('every-kind', (core, document) => {
    document.layers().addLayer('面板', { r: 10, g: 20, b: 30, a: 255 })
    document.strings().set('项目', '东塔')
    const group = new core.Group()
    group.name = '幕墙'
    document.groups().add(group)
    document.dimstyles().add(new core.DimensionStyle())
    const view = new core.ViewInfo()
    view.name = '正面'
    const viewport = view.getViewport()
    viewport.changeToParallelProjection(true)
    // Left, right, bottom, top, near, far: the width is 4 - (-4) = 8 and the height 3 - (-3) = 6,
    // which the test of the tables expects as `frustumSize`.
    viewport.setFrustum(-4, 4, -3, 3, 1, 100)
    view.setViewport(viewport)
    document.namedViews().add(view)

    // The first four bytes of the PNG signature are enough, as nothing here draws the picture. In
    // base64 they are `iVBORw==`, which the test of the tables looks for.
    const image = core.EmbeddedFile.fromByteArray(new Uint8Array([137, 80, 78, 71]))
    image.fileName = 'C:\\tex\\glass.png'
    document.embeddedFiles().add(image)
    // Only the first name has an embedded file. The second material therefore ends up with a null
    // image and causes the warning about a missing resource.
    for (const fileName of ['C:\\tex\\glass.png', 'C:\\tex\\missing.png']) {
      const material = new core.Material()
      material.name = fileName
      const texture = new core.Texture()
      texture.fileName = fileName
      material.setTexture(texture, core.TextureType.Diffuse)
      document.materials().add(material)
    }

    const metal = new core.Material()
    metal.toPhysicallyBased()
    metal.physicallyBased().roughness = 0.25
    document.materials().add(metal)

    const objects = document.objects()
    // These attributes refer to group 0, the one added above, and bring their own colour. `plain`
    // below has neither, so its objects show the colour of the layer.
    const named = new core.ObjectAttributes()
    named.name = 'P-1'
    named.addToGroup(0)
    named.setUserString('板号', 'P-1')
    named.colorSource = core.ObjectColorSource.ColorFromObject
    named.objectColor = { r: 255, g: 51, b: 0, a: 255 }
    objects.addPoint([1, 2, 3], named)

    const plain = new core.ObjectAttributes()
    const corners = [
      [0, 0, 0],
      [10, 0, 0],
      [10, 5, 0],
    ]
    objects.addPolyline(corners, plain)
    objects.addTextDot('北', [4, 5, 6], plain)
    const cloud = new core.PointCloud()
    for (const corner of corners) cloud.add(corner)
    objects.addPointCloud(cloud, plain)
    const box = new core.Box(new core.BoundingBox([0, 0, 0], [1, 1, 1]))
    objects.addExtrusion(core.Extrusion.createBoxExtrusion(box, true), plain)
    // The linear light is there for its warning, the point light for the case without one. Both
    // must still arrive as records.
    for (const style of [core.LightStyle.WorldLinear, core.LightStyle.WorldPoint]) {
      const light = new core.Light()
      light.lightStyle = style
      objects.add(light, named)
    }

    // The member of the block becomes a record of its own, a second `Point`. That is why the tests
    // find it at index 5 and not among the objects added above.
    const member = new core.Point([0, 0, 0])
    document.instanceDefinitions().add('窗', '双扇', '', '', [0, 0, 0], [member], [plain])
    const block = document.instanceDefinitions().get(0)
    // Too many digits for 32-bit floats, which would turn 4123456.789 into 4123456.75. Any step
    // that stores the placement in single precision therefore shows up in the test.
    const place = core.Transform.translationXYZ(4123456.789, 512345.678, 0)
    objects.addInstanceObject(new core.InstanceReference(block.id, place), plain)
  })
}

/** The same document as an older program writes it. */
async function rewrite(bytes: Uint8Array, version: number): Promise<Uint8Array> {
  const core = await readingCore()
  const options = new core.File3dmWriteOptions()
  options.version = version
  return new Uint8Array(core.File3dm.fromByteArray(bytes).toByteArrayOptions(options))
}

function geometryOf<Type extends DecodedObjectRecord['objectType']>(
  objects: DecodedObjectRecord[],
  type: Type,
): Extract<DecodedObjectRecord, { objectType: Type }>['geometry'] {
  // Takes the first object of the type and throws when there is none. The cast to `never` lets the
  // result pass as the geometry that belongs to `type`, which the compiler can't work out from
  // `find`.
  return objects.find((object) => object.objectType === type)!.geometry as never
}

function positions({ data, userData }: GeometryPayload): number[] {
  // Some geometries keep their positions relative to an origin. Adding it back, with `at % 3`
  // choosing x, y or z, gives the coordinates of the file; without an origin nothing changes.
  const origin = userData?.tavikBrepRenderOrigin ?? [0, 0, 0]
  return Array.from(data.attributes['position']!.array, (value, at) => value + origin[at % 3]!)
}

test('objects of every kind, with what the page knows of them', async () => {
  const { objects, warnings } = await decodeFile((await everyKind()).bytes)
  // The order matters to the checks below, which pick objects by index. The lights come after the
  // placed block although they were added before it, and the definition comes last.
  expect(objects.map((object) => object.objectType)).toEqual([
    ...['Point', 'Curve', 'TextDot', 'PointSet', 'Extrusion', 'Point', 'InstanceReference'],
    ...['Light', 'Light', 'InstanceDefinition'],
  ])
  const point = objects[0] as SourceObjectRecord<'Point'>
  expect(point.attributes).toMatchObject({
    name: 'P-1',
    groupIds: [0],
    userStrings: [['板号', 'P-1']],
    colorSource: { name: 'ObjectColorSource_ColorFromObject', value: 1 },
    drawColor: { r: 255, g: 51, b: 0, a: 255 },
  })
  expect(positions(point.geometry)).toEqual([1, 2, 3])
  // The channels are divided by 255, so 51 becomes 0.2. The expected array is a `Float32Array`,
  // too, because 0.2 rounds to another value there than in a plain number.
  expect(point.geometry.data.attributes['color']!.array).toEqual(new Float32Array([1, 0.2, 0]))

  const curve = objects[1] as SourceObjectRecord<'Curve'>
  expect(curve.attributes.geometry.curveType).toBe('PolylineCurve')
  expect(curve.attributes.drawColor).toEqual({ r: 10, g: 20, b: 30, a: 255 })
  expect(curve.geometry.userData!.tavikCurveBends).toEqual([])
  expect(positions(geometryOf(objects, 'PointSet'))).toEqual([0, 0, 0, 10, 0, 0, 10, 5, 0])
  expect(geometryOf(objects, 'TextDot')).toMatchObject({ text: '北', point: [4, 5, 6] })

  // A block far from the origin stands exactly where it was placed.
  const { parentIdefId, xform } = geometryOf(objects, 'InstanceReference')
  // The matrix is stored row by row, so x and y of the translation are at 3 and 7.
  expect([xform.array[3], xform.array[7]]).toEqual([4123456.789, 512345.678])
  const member = objects[5] as SourceObjectRecord<'Point'>
  expect(member.attributes.isInstanceDefinitionObject).toBe(true)
  expect(objects.at(-1)!.attributes).toMatchObject({
    id: parentIdefId,
    name: '窗',
    objectIds: [member.attributes.id],
  })

  // The linear light is kept all the same.
  expect(warnings.map((warning) => warning.type)).toEqual(['no conversion', 'missing resource'])
})

test('curves that the file draws with gaps, by their layer', async () => {
  const axes = await modelFile('axes', (core, document) => {
    const dashes = new core.Linetype()
    dashes.name = '轴线'
    dashes.appendSegment(5, true)
    dashes.appendSegment(2, false)
    document.linetypes().add(dashes)
    // Index 0 is the linetype added above, and -1 refers to none. Layer 0 is thus dashed and layer
    // 1 is continuous, with one line on each.
    for (const linetypeIndex of [0, -1])
      document.layers().add(Object.assign(new core.Layer(), { name: `层${linetypeIndex}`, linetypeIndex }))
    for (const layerIndex of [0, 1]) {
      const attributes = Object.assign(new core.ObjectAttributes(), { layerIndex })
      document.objects().addLine([0, 0, 0], [9, 0, 0], attributes)
    }
  })
  const { objects } = await decodeFile(axes.bytes)
  // Asks for the key and not for its value: on a continuous line `isDashed` must be absent, not
  // merely false.
  expect(objects.map(({ attributes }) => 'isDashed' in attributes)).toEqual([true, false])
})

test('what stands on a printed page is no part of the model', async () => {
  const { bytes } = await modelFile('page', (core, document) => {
    const onPage = new core.ObjectAttributes()
    onPage.activeSpace = core.ActiveSpace.PageSpace
    for (const attributes of [onPage, new core.ObjectAttributes()])
      document.objects().addPoint([1, 2, 3], attributes)
    // A block made on a page may be placed in the model, too.
    const member = new core.Point([0, 0, 0])
    document.instanceDefinitions().add('窗', '', '', '', [0, 0, 0], [member], [onPage])
  })
  const { objects, warnings } = await decodeFile(bytes)
  // Of three points two are left: the one in model space and the member of the block, although
  // that member has the attributes of the page. Only the point left out gives a warning.
  expect(objects.map(({ objectType }) => objectType)).toEqual(['Point', 'Point', 'InstanceDefinition'])
  expect(warnings.map(({ type }) => type)).toEqual(['page space'])
})

test('the tables of a document', async () => {
  const { document } = await decodeFile((await everyKind()).bytes)
  expect(document.strings).toEqual([['项目', '东塔']])
  expect(document.layers).toMatchObject([{ name: '面板', color: { r: 10, g: 20, b: 30, a: 255 } }])
  expect(document.groups).toMatchObject([{ name: '幕墙', index: 0 }])
  expect(document.namedViews).toMatchObject([
    { name: '正面', maximized: false, viewport: { isPerspectiveProjection: false, frustumSize: [8, 6] } },
  ])
  expect(document.settings.modelUnitSystem?.name).toMatch(/^UnitSystem_/)
  // `everyKind` sets none of these values, so they show what a document has when nobody touched
  // its render settings.
  expect(document.renderSettings).toMatchObject({ imageDpi: 72, sun: { north: 90 } })
  expect(document.materials.map((material) => material.textures)).toMatchObject([
    [{ type: 'Diffuse', wrapU: 0, repeat: [1, 1], image: { url: 'data:image/png;base64,iVBORw==' } }],
    [{ type: 'Diffuse', image: null }],
    [],
  ])
  expect(document.materials.map((material) => material.pbr?.roughness)).toEqual([undefined, undefined, 0.25])
})

/**
 * As much of a wrapper as the test needs: whether it was freed, and the name of its class for the
 * message when it was not.
 */
interface Wrapper {
  constructor: { name: string }
  isDeleted(): boolean
}

/** The core's script makes each of its wrappers with `Object.create`. */
async function wrappersMadeBy(work: () => Promise<unknown>): Promise<Wrapper[]> {
  const wrappers: Wrapper[] = []
  const { create } = Object
  // Replaces a global function while `work` runs, so nothing else that creates such objects may
  // run at the same time. The inner call must use the saved `create`; `Object.create` would call
  // this function again without end.
  Object.create = (prototype: object | null, properties: PropertyDescriptorMap = {}) => {
    const made = create(prototype, properties)
    // The property `$$` tells the core's wrappers from other objects made this way, which pass
    // through without being recorded.
    if ('$$' in properties) wrappers.push(made)
    return made
  }
  try {
    // Awaited inside the `try`, or the original function would be back before the decoding has
    // made its wrappers.
    await work()
  } finally {
    Object.create = create
  }
  return wrappers
}

describe('read whole or in slices, a document gives the same records and leaves nothing in the core', () => {
  // Functions instead of bytes, so that a file is built or read only when its test runs.
  const files: [string, () => Promise<Uint8Array>][] = [
    ['every kind of object', async () => (await everyKind()).bytes],
    // Lengths are 4 bytes wide here, and the core gets the file whole.
    ['a file of version 4', async () => rewrite((await everyKind()).bytes, 4)],
    // Several windows of objects; read whole, it is large enough to keep its objects in place.
    ['a façade of 5000 panels', async () => (await facadeFile({ panels: 5000, layers: 10 })).bytes],
    ...practiceFiles,
  ]
  test.each(files)('%s', async (_, read) => {
    const bytes = await read()
    // The two runs go one after the other, since each replaces `Object.create` for its time. Both
    // get the same bytes, so the first run must leave them as they were.
    const [whole, sliced] = [await decodeAndCleanUp(bytes, false), await decodeAndCleanUp(bytes, true)]
    // Two empty results would be equal as well, and the comparison would prove nothing.
    expect(whole.objects.length).toBeGreaterThan(0)
    // Compared by the matcher alone, large files would take ten times as long.
    if (!isDeepStrictEqual(sliced, whole)) expect(sliced).toEqual(whole)
  })

  async function decodeAndCleanUp(bytes: Uint8Array, slices: boolean): Promise<DecodeResult> {
    let result!: DecodeResult
    const wrappers = await wrappersMadeBy(async () => {
      result = await decodeFile(bytes, { slices })
    })
    // Guards the check below: if the core stopped making its wrappers through `Object.create`, the
    // list would be empty and no leak could be seen.
    expect(wrappers.length).toBeGreaterThan(20)
    const left = wrappers.filter((wrapper) => !wrapper.isDeleted()).map((wrapper) => wrapper.constructor.name)
    // A viewport is a part of its view, and goes with it; a linetype is one of its document.
    expect(left.filter((name) => name !== 'ViewportInfo' && name !== 'Linetype')).toEqual([])
    return result
  }
})

describe('chunks', () => {
  test('leave in the order of the objects, the last one with the whole count', async () => {
    const { bytes } = await facadeFile({ panels: 130, layers: 2 })
    const { chunks, document, objects } = await decodeFile(bytes, { objectChunkSize: 64 })
    // 130 objects in chunks of 64 make 64 + 64 + 2. `processed` is the running sum, and `total` is
    // known from the first chunk on.
    expect(chunks.map((chunk) => [chunk.objects.length, chunk.processed, chunk.total])).toEqual([
      [64, 64, 130],
      [64, 128, 130],
      [2, 130, 130],
    ])
    // The objects leave only in the chunks; the document that follows must not carry them a second
    // time.
    expect(document.objects).toEqual([])
    expect(objects).toEqual((await decodeFile(bytes)).objects)
  })

  // The size is held between 64 and 2048, fractions are cut off, and 512 stands in for what is no
  // number. The file needs more than 2048 objects, or the first chunk couldn't show the upper
  // limit.
  test.each([
    [10, 64],
    [100.9, 100],
    [Number.NaN, 512],
    [9999, 2048],
  ])('a size of %d becomes %d', async (requested, size) => {
    const { bytes } = await facadeFile({ panels: 5000, layers: 10 })
    const { chunks } = await decodeFile(bytes, { objectChunkSize: requested, slices: true })
    expect(chunks[0]!.objects).toHaveLength(size)
  })
})

/** The core can't write display modes of single views, so one is put into the attributes of the only object. */
async function pointWithDisplayMode(viewport: string, displayMode: string): Promise<Uint8Array> {
  const { bytes } = await modelFile('one-point', (_, document) => document.objects().addPoint([1, 2, 3]))
  const view = new DataView(bytes.buffer)
  const index = indexArchive(bufferSource(bytes.buffer))!
  const table = index.tables.find((chunk) => chunk.typecode === 0x10000013)!
  const record = readChunk(view, index.records[0]!.start, table.end)!
  let attributes = readChunk(view, record.dataStart, record.end)!
  // Steps over the chunks of the record until the attributes are reached. Each one begins where
  // the one before it ends.
  while (attributes.typecode !== 0x02008072) attributes = readChunk(view, attributes.end, record.end)!

  const guid = (hex: string) => Buffer.from(hex, 'hex')
  // 5 + 16 + 16 = 37 bytes, by which every chunk around the item has to grow.
  const item = Buffer.concat([Buffer.from([21, 1, 0, 0, 0]), guid(viewport), guid(displayMode)])
  // In front of the mark that ends the items; a checksum stands behind it.
  const end = attributes.end - 5
  // The old end mark and checksum are left out; a new mark follows the item, and the checksum is
  // taken over the content including that mark.
  const content = Buffer.concat([bytes.subarray(attributes.dataStart, end), item, Buffer.from([0])])
  const checksum = Buffer.alloc(4)
  checksum.writeUInt32LE(crc32(content))
  const before = bytes.subarray(0, attributes.dataStart)
  const result = Buffer.concat([before, content, checksum, bytes.subarray(attributes.end)])
  // The three chunks lie within each other, so all their lengths grow. Their headers stand in
  // front of the inserted bytes, which is why the old offsets still hold in the result. `end` is
  // the end of each chunk here and hides the place of insertion above.
  for (const { start, dataStart, end } of [table, record, attributes]) {
    result.writeUInt32LE(end - dataStart + item.length, start + 4)
  }
  return result
}

test('display modes that an object has of its own', async () => {
  const everyView = '00000000000000000000000000000000'
  // In archive byte order the first three groups of an id are reversed: `ae0be6ca` is read as
  // `cae60bae`, `512d` as `2d51` and `9942` as `4299`. The remaining bytes keep their order.
  const bytes = await pointWithDisplayMode(everyView, 'ae0be6ca512d9942abf7a339fca86f3b')
  const { objects } = await decodeFile(bytes)
  expect((objects[0] as SourceObjectRecord<'Point'>).attributes.displayModeOverrides).toEqual([
    {
      viewportId: '00000000-0000-0000-0000-000000000000',
      displayModeId: 'cae60bae-2d51-4299-abf7-a339fca86f3b',
    },
  ])
})

describe('what is no complete document fails with one coded error', () => {
  const cut = (share: number) => async () => {
    const { bytes } = await everyKind()
    // `subarray` drops the fraction of the product, so any share gives a whole number of bytes.
    return bytes.subarray(0, bytes.length * share)
  }
  test.each<[string, () => Promise<Uint8Array>]>([
    ['an empty file', async () => new Uint8Array(0)],
    ['another kind of file', async () => new TextEncoder().encode('%PDF-1.7 '.repeat(100))],
    ['a file cut off in its header', cut(0.002)],
    ['a file cut off in front of its objects', cut(0.2)],
  ])('%s', async (_, read) => {
    const bytes = await read()
    const error = { name: 'Rhino3dmDocumentOpenError' }
    await expect(decodeFile(bytes)).rejects.toMatchObject(error)
    await expect(decodeFile(bytes, { slices: true })).rejects.toMatchObject(error)
  })
})

/**
 * What a damage gets to work on. `bytes` and `view` cover the same memory, so a change through
 * either one is a change of the file.
 */
interface DamagedRecord {
  bytes: Uint8Array<ArrayBuffer>
  view: DataView
  /** Where a record of an object begins, and the id of its class. */
  record: number
  classId: number
}

/** Changes the file, or gives another one. */
type Damage = (record: DamagedRecord) => unknown

/** The seventh panel of a façade of twelve is damaged. */
async function damagedFacade(damage: Damage) {
  const { bytes } = await facadeFile({ panels: 12, layers: 3 })
  // Index 6 is the seventh record. Its place is taken before the damage, when the index can still
  // be trusted to find all twelve.
  const record = indexArchive(bufferSource(bytes.buffer))!.records[6]!.start
  const other = damage({ bytes, view: new DataView(bytes.buffer), record, classId: record + 48 })
  // A damage that writes in place gives back something else than bytes, and the changed original
  // is used. One that adds or removes bytes has to return a new array.
  return other instanceof Uint8Array ? other : bytes
}

/** From such a number of vertices or faces the core would read on for minutes. */
const raiseCount: Damage = ({ view, classId }) => view.setUint32(classId + 33, 0x7fffffff, true)
/**
 * Flips the lowest bit in the typecode of the record, so it no longer counts as a record of an
 * object. That is why one object is missing below while `lostObjects` stays at 0.
 */
const breakType: Damage = ({ bytes, record }) => {
  bytes[record]! ^= 1
}
/** No checksum covers the mark that ends a record. */
const breakEndMark: Damage = ({ view, record }) =>
  view.setUint8(record + view.getUint32(record + 4, true) - 4, 1)
/**
 * One byte too short, so whoever follows the length looks for the next record one byte too early.
 */
const breakLength: Damage = ({ view, record }) =>
  view.setUint32(record + 4, view.getUint32(record + 4, true) - 1, true)
const leaveTable: Damage = ({ view, record }) => view.setUint32(record + 4, 0x7fffffff, true)
/**
 * Seven bytes vanish from the class id, but the lengths of the record and its table stay as they
 * were. All that follows stands seven bytes earlier than they say.
 */
const loseBytes: Damage = ({ bytes, classId }) =>
  Buffer.concat([bytes.subarray(0, classId), bytes.subarray(classId + 7)])
const cutOff: Damage = ({ bytes, classId }) => bytes.subarray(0, classId)
const breakLayer: Damage = ({ bytes }) => {
  // Turns the `2` (0x32) of the layer's name into a `3` (0x33) and leaves the checksum alone. No
  // object is touched, so all twelve are still expected.
  bytes[Buffer.from(bytes).indexOf(Buffer.from('2F 面板', 'utf16le'))]! ^= 1
}
const breakUnits: Damage = ({ view, bytes }) => {
  const units = Buffer.from(bytes).indexOf(Buffer.from([0x31, 0x80, 0, 0x20]))
  // Behind the header of 12 bytes and the first four of the data. The checksum is not renewed, so
  // the change can be noticed.
  view.setUint32(units + 16, 4, true)
}
const useForeignClass: Damage = ({ bytes, view, classId }) => {
  bytes.fill(7, classId, classId + 16)
  // The checksum behind the id is renewed. The record is therefore intact, only of a class that
  // nobody knows, and it must count as unknown and not as damaged.
  view.setUint32(classId + 16, crc32(bytes.subarray(classId, classId + 16)), true)
}

describe.each([false, true])('of a damaged file only what is damaged is lost (in slices: %s)', (slices) => {
  const oneLost = { isDamaged: true, lostObjects: 1 }
  // Either no object is lost, as with the layer, or one is missing without being counted.
  const uncounted = { isDamaged: true, lostObjects: 0 }
  test.each<[string, Damage, number, object]>([
    ['a wrong count', raiseCount, 11, oneLost],
    ['a wrong type', breakType, 11, uncounted],
    ['damage without a wrong checksum', breakEndMark, 11, oneLost],
    ['a wrong length: nobody can count past it', breakLength, 11, uncounted],
    ['a length that leaves the file', leaveTable, 11, uncounted],
    ['missing bytes', loseBytes, 11, uncounted],
    ['a damaged layer', breakLayer, 12, uncounted],
    [
      'an object of an unknown class is no damage',
      useForeignClass,
      11,
      { isDamaged: false, unknownObjects: 1 },
    ],
  ])('%s', async (_, damage, read, statistics) => {
    const { objects, document } = await decodeFile(await damagedFacade(damage), { slices })
    expect(objects).toHaveLength(read)
    expect(document.decodeStats).toMatchObject(statistics)
  })

  test.each<[string, Damage]>([
    ['damaged units: all sizes would be wrong', breakUnits],
    ['half a download', cutOff],
  ])('refused: %s', async (_, damage) => {
    await expect(decodeFile(await damagedFacade(damage), { slices })).rejects.toThrow('文件已损坏')
  })

  test('a file without a sound object', async () => {
    const bytes = await damagedFacade(() => {})
    // Spoils the first byte of the class id in every record. Decoding must still succeed and give
    // a document without objects, rather than fail.
    for (const { start } of indexArchive(bufferSource(bytes.buffer as ArrayBuffer))!.records)
      bytes[start + 48]! ^= 1
    const { decodeStats } = (await decodeFile(bytes, { slices })).document
    expect(decodeStats).toMatchObject({ isDamaged: true, readObjectCount: 0 })
  })
})

describe.each([false, true])('damage in the other tables (in slices: %s)', (slices) => {
  /** Of the first record of each table, seven bytes in the middle. */
  async function damageTable(typecode: number, at: 'length' | 'record') {
    const { bytes } = await everyKind()
    // The index is made before any damage, so `table` keeps the right places even when its length
    // is overwritten below.
    const table = indexArchive(bufferSource(bytes.buffer))!.tables.find((one) => one.typecode === typecode)!
    const view = new DataView(bytes.buffer)
    if (at === 'length') view.setUint32(table.start + 4, 0x7fffffff, true)
    const record = readChunk(view, table.dataStart, bytes.length)!
    // The middle keeps clear of the record's own header, so the record can still be found and only
    // its content is wrong.
    const middle = Math.floor((record.dataStart + record.end) / 2)
    if (at === 'record') bytes.fill(0xab, middle, middle + 7)
    return decodeFile(bytes, { slices })
  }

  // The last number is how many of the ten objects remain. Without its definition a block loses
  // one record; its member and its placement are still there, which makes nine.
  test.each([
    ['materials', 0x10000010, 10],
    ['layers', 0x10000011, 10],
    ['groups', 0x10000018, 10],
    ['block definitions: the block is gone', 0x10000021, 9],
    ['properties', 0x10000014, 10],
  ])('%s fall back, and the file counts as damaged', async (_, typecode, count) => {
    const { objects, document } = await damageTable(typecode, 'record')
    expect(objects).toHaveLength(count)
    expect(document.decodeStats.isDamaged).toBe(true)
  })

  test('dimension styles are refused: dimensions would show wrong numbers', async () => {
    await expect(damageTable(0x10000020, 'record')).rejects.toThrow('文件已损坏')
  })

  test('where only the length of a table is wrong, nothing of it is lost', async () => {
    const { objects, document } = await damageTable(0x10000011, 'length')
    // The records of the table are intact and can be read past its wrong length, so the layer
    // keeps its name; the file is still reported as damaged.
    expect(objects).toHaveLength(10)
    expect(document.layers).toMatchObject([{ name: '面板' }])
    expect(document.decodeStats.isDamaged).toBe(true)
  })
})

test('an undamaged file loses nothing, lights included', async () => {
  const { bytes } = await everyKind()
  for (const slices of [false, true]) {
    const { decodeStats } = (await decodeFile(bytes, { slices })).document
    expect(decodeStats).toMatchObject({ isDamaged: false, lostObjects: 0, unknownObjects: 0 })
  }
})

describe('a layout that nobody knows is no damage', () => {
  const chunk = (typecode: number) => {
    const bytes = Buffer.concat([Buffer.alloc(12), Buffer.from('later')])
    bytes.writeUInt32LE(typecode)
    // Writes only the lower half of the eight-byte length; the upper half is zero from `alloc`.
    // The 5 is the number of bytes in `later`.
    bytes.writeUInt32LE(5, 4)
    return bytes
  }

  /** Puts it at the end of the table's last record, or behind that one. */
  async function openWith(added: Buffer, tableType: number, place: 'in record' | 'behind records') {
    const { bytes } = await everyKind()
    const view = new DataView(bytes.buffer)
    const table = indexArchive(bufferSource(bytes.buffer))!.tables.find((one) => one.typecode === tableType)!
    // The end mark is a bare header of 12 bytes, so the last record ends exactly where it begins.
    const endMark = table.end - 12
    let record = readChunk(view, table.dataStart, endMark)!
    while (record.end < endMark) record = readChunk(view, record.end, endMark)!
    const at = place === 'in record' ? record.end - 4 : endMark
    // What encloses the addition must grow with it: the table in both cases, the record only when
    // the bytes go inside it. The lengths are written first, because `concat` copies the bytes.
    for (const { start, dataStart, end } of place === 'in record' ? [table, record] : [table])
      view.setUint32(start + 4, end - dataStart + added.length, true)
    return decodeFile(Buffer.concat([bytes.subarray(0, at), added, bytes.subarray(at)]))
  }

  test.each([
    ['a chunk without a checksum in a layer', chunk(0x20000199), 0x10000011, 'in record'],
    ['one in a dimension style', chunk(0x20000199), 0x10000020, 'in record'],
    [
      'settings with several checksums of another kind',
      Buffer.concat([chunk(0x2000f199), chunk(0x2000f299)]),
      0x10000015,
      'behind records',
    ],
  ] as const)('%s', async (_, added, table, place) => {
    const { objects, document } = await openWith(added, table, place)
    expect(objects).toHaveLength(10)
    expect(document.layers).toMatchObject([{ name: '面板' }])
    expect(document.decodeStats.isDamaged).toBe(false)
  })
})

test('a wrong length in the user data of a material is found before the core searches all bytes for it', async () => {
  const { bytes } = await everyKind()
  const source = bufferSource(bytes.buffer)
  const index = indexArchive(source)!
  const materials = index.tables.find(({ typecode }) => typecode === 0x10000010)!
  // The version, then the chunk that says whose it is.
  const userData = Buffer.from(bytes).indexOf(Buffer.from([0x22, 0xf9, 0xff, 2, 0]), materials.start)
  // Makes sure that the pattern was found and lies within the materials, or the change below would
  // hit some other part of the file.
  expect(userData).toBeGreaterThan(0)
  expect(userData).toBeLessThan(materials.end)
  const slicer = createArchiveSlicer(source, index)!
  // The tables must be sound beforehand; otherwise the second answer could come from something
  // other than the changed byte.
  expect(slicer.repairTables(false)).toBe('sound')
  // One byte of version and four of typecode come first, so this is the second byte of the length.
  // The flipped bit changes it by 0x4000, or 16384 bytes.
  bytes[userData + 6]! ^= 0x40
  expect(slicer.repairTables(false)).toBe('repaired')
})

test('pictures of the same name in different folders stay apart', async () => {
  const { bytes } = await modelFile('same-picture-names', (core, document) => {
    for (const [index, fileName] of ['C:\\A\\wood.png', 'C:\\B\\wood.png'].entries()) {
      const image = core.EmbeddedFile.fromByteArray(new Uint8Array([index, index, index]))
      image.fileName = fileName
      document.embeddedFiles().add(image)
      const material = new core.Material()
      const texture = new core.Texture()
      texture.fileName = fileName
      material.setTexture(texture, core.TextureType.Diffuse)
      document.materials().add(material)
    }
  })
  const { materials } = (await decodeFile(bytes)).document
  const pictures = materials.map(({ textures }) => textures[0]!.image?.url.split(',')[1])
  // The contents tell the pictures apart: three bytes of 0 are `AAAA` in base64, three bytes of 1
  // are `AQEB`. Matched by `wood.png` alone, both materials would show the same picture.
  expect(pictures).toEqual(['AAAA', 'AQEB'])
})
