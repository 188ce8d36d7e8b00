import { BoxGeometry, BufferGeometry, Group, Line, Mesh, type Object3D, Vector3 } from 'three'
import { expect, test } from 'vitest'
import { isBuildingBlock } from '../../base/model/components.ts'
import { queriesFor, queryComponents } from '../core/component_query.ts'
import { indexComponents } from './component_index.ts'

interface Facts {
  name?: string
  groupIds?: number[]
  userStrings?: [string, string][]
  x?: number
}

function attributesOf({ name = '', groupIds, userStrings }: Facts) {
  return { id: `id-${name}`, name, layerIndex: 0, groupIds, userStrings, geometry: {} }
}

function panel(facts: Facts, ...children: Object3D[]): Mesh {
  const mesh = new Mesh(new BoxGeometry(1, 1, 1))
  mesh.position.x = facts.x ?? 0
  Object.assign(mesh.userData, { objectType: 'Mesh', attributes: attributesOf(facts) })
  return children.length > 0 ? mesh.add(...children) : mesh
}

function label(text: string, x: number, groupIds?: number[]): Group {
  const group = new Group()
  const annotation = { kind: 'Text', text, textPoint: [x, 0, 0], plane: null }
  Object.assign(group.userData, { objectType: 'Text', annotation, attributes: attributesOf({ groupIds }) })
  return group
}

const offLayer = 9
const onOffLayer = (object: Object3D): Object3D => {
  object.userData['attributes'].layerIndex = offLayer
  return object
}

const hidden = new Set<Object3D>()
const hide = <Hidden extends Object3D>(object: Hidden): Hidden => {
  hidden.add(object)
  return object
}

function indexOf(children: Object3D[], modelDiagonal = 100) {
  const model = new Group().add(...children)
  const build = indexComponents(model, modelDiagonal, {
    isIndexed: (object) => object.name !== 'left out',
    isComponentBlock: (block) => !isBuildingBlock(block),
    wholeOf: (object) => object.userData['whole'] ?? null,
    layerPathOf: () => '塔楼 面板',
    isLayerShown: (layerIndex) => layerIndex !== offLayer,
    isFileVisible: (object) => !hidden.has(object),
  })
  for (;;) {
    const step = build.next()
    if (step.done) return step.value.records
  }
}

test('objects of one group are one component; the placements of a block stay apart', () => {
  const placement = (instanceKey: string) => {
    const block = new Group().add(
      panel({ name: 'B-1', groupIds: [4] }),
      panel({ name: 'B-2', groupIds: [4] }),
    )
    block.userData['instanceKey'] = instanceKey
    return block
  }
  const components = indexOf([
    panel({ name: 'A-1', groupIds: [4] }),
    panel({ name: 'C-1' }),
    panel({ name: 'A-2', groupIds: [4, 5] }),
    panel({ name: 'A-3', groupIds: [5] }),
    placement('one'),
    placement('two'),
  ])
  expect(components.map(({ boardNumbers }) => boardNumbers)).toEqual([
    ['A-1', 'A-2', 'A-3'],
    ['C-1'],
    ['B-1', 'B-2'],
    ['B-1', 'B-2'],
  ])
  expect(components.map(({ key }) => key)).toEqual([':4@0', 'id-C-1@1', 'one:4@4.0', 'two:4@5.0'])
})

function placed(facts: Facts & { block?: string; blockTexts?: [string, string][] }, ...children: Object3D[]) {
  const block = new Group().add(...children)
  block.position.x = facts.x ?? 0
  const instanceDefinition = { name: facts.block ?? '', userStrings: facts.blockTexts ?? [] }
  Object.assign(block.userData, {
    isRhinoInstance: true,
    attributes: attributesOf(facts),
    instanceDefinition,
  })
  return block
}
/** Upright, and a little behind the texts. */
function sheet(name: string, depth: number, x = 0): Mesh {
  const mesh = panel({ name, x })
  mesh.geometry = new BoxGeometry(1, 0.01, 2)
  mesh.position.y = 0.05 + depth
  return mesh
}
/** Around a tower. */
function bent(geometry: BufferGeometry): BufferGeometry {
  const places = geometry.getAttribute('position')
  for (let at = 0; at < places.count; at++) {
    const [angle, radius] = [places.getX(at) / 15, 15 - places.getY(at)]
    places.setXY(at, radius * Math.sin(angle), -radius * Math.cos(angle))
  }
  return geometry
}

const namedBy = (text: Object3D, objects: Object3D[]) =>
  indexOf([...objects, text]).flatMap(({ number, names }) => (number ? names : []))

const frameAndGlass = () => [panel({ name: '框1' }), panel({ name: '玻璃' })]

test('a placed block is one component; a building in one block is the panels in it', () => {
  const window = placed({ name: 'W-12' }, ...frameAndGlass())
  const building = placed({ block: '1号楼' }, window, panel({ name: 'W-13' }), panel({ name: 'W-14' }))
  const components = indexOf([placed({ block: '雨篷' }, ...frameAndGlass()), building])
  expect(components.map(({ number, objects }) => [number, objects.length])).toEqual([
    ['', 2],
    ['W-12', 2],
    ['W-13', 1],
    ['W-14', 1],
  ])
})

test.each<[string, Object3D, string]>([
  ['a plain number', panel({ name: '2302' }), '2302'],
  ['a blank in it', panel({ name: 'GB 312' }), 'GB 312'],
  ['a long dash', panel({ name: 'GB–314' }), 'GB–314'],
  ['a hash', panel({ name: 'GB#315' }), 'GB#315'],
  ['a user text', panel({ name: '面板', userStrings: [['板号', '316']] }), '316'],
  ['a slash in its user text', panel({ userStrings: [['板号', 'LB-12 / 1;GB-9']] }), 'LB-12/1'],
  ['the name of its block', placed({ block: 'GB-305' }, ...frameAndGlass()), 'GB-305'],
  [
    'its name before that of its block',
    placed({ name: 'GB-308', block: '单元 3' }, ...frameAndGlass()),
    'GB-308',
  ],
  [
    'its user text before its name',
    placed({ name: 'X-1', block: '单元', userStrings: [['板号', 'GB-306']] }, ...frameAndGlass()),
    'GB-306',
  ],
  ['the user text of its block', placed({ blockTexts: [['编号', 'GB-309']] }, ...frameAndGlass()), 'GB-309'],
  ['the name of a part', placed({ block: 'Block 07' }, panel({ name: 'GB-310' })), 'GB-310'],
  ['nothing but the text beside it', placed({ block: 'Block 07' }, ...frameAndGlass()), 'A-2'],
  ['a name that the program gave', panel({ name: 'Mesh 3' }), 'A-2'],
])('next to the dot of an axis, a panel is called by %s', (_, component, number) => {
  const [found] = indexOf([component, label('A-2', 0.6)])
  expect(found).toMatchObject({ number })
  expect(found!.boardNumbers).toContain('A-2')
})

test('of several texts beside a panel, the one in its middle is its number', () => {
  const wide = panel({ name: '' })
  wide.scale.x = 10
  expect(indexOf([wide, label('A-2', -4), label('GB-307', 0.5)])[0]!.number).toBe('GB-307')
})

test.each<[what: string, objects: () => Object3D[], number: string]>([
  ['is seen behind a hidden copy', () => [hide(sheet('旧', 0)), sheet('新', 0.1)], '新'],
  ['is seen a little farther beside it', () => [hide(sheet('旧', 0, 0.8)), sheet('新', 0.1, 0.85)], '新'],
  [
    'is seen in the place of a copy on a layer that is off',
    () => [onOffLayer(sheet('旧', 0)), sheet('新', 0)],
    '新',
  ],
  ['is on a layer that is off, before a wall', () => [sheet('墙', 0.3), onOffLayer(sheet('新', 0))], '新'],
  ['is hidden, where only its neighbour is seen', () => [hide(sheet('旧', 0)), sheet('新', 0, 1.01)], '旧'],
  ['is hidden, where all is', () => [hide(sheet('旧', 0)), hide(sheet('新', 0.1))], '旧'],
])('a text that is seen names the panel that %s', (_, objects, name) => {
  expect(namedBy(label('LB-7', 0.1), objects())).toEqual([name])
})

test.each<[form: string, form: (geometry: BufferGeometry) => BufferGeometry]>([
  ['along an axis', (geometry) => geometry],
  ['turned', (geometry) => geometry.rotateZ(0.4)],
  ['round', bent],
])('each number names the panel that it lies on, also before a wall: %s', (_, form) => {
  const numbers = Array.from({ length: 20 }, (_, index) => `LB-${index + 1}`)
  const part = (name: string, width: number, x: number, y: number) => {
    const mesh = panel({ name })
    mesh.geometry = form(new BoxGeometry(width, 0.1, 3, Math.ceil(width)).translate(x + width / 2, y, 0))
    return mesh
  }
  const texts = numbers.map((number, index) => {
    const place = form(new BufferGeometry().setFromPoints([new Vector3(index + 0.1, -0.15, 0)]))
    const text = label(number, 0)
    Object.assign(text.userData['annotation'], { textPoint: place.getAttribute('position').array })
    return text
  })
  const panels = numbers.map((number, index) => part(`在 ${number}`, 0.98, index, 0))
  const wall = part('墙', 20, 0, 0.3)
  const found = indexOf([wall, ...panels, ...texts]).map(({ labels }) => labels.map(({ text }) => text))
  expect(found).toEqual([[], ...numbers.map((number) => [number])])
})

test('the number in the middle of a wall names the wall, and not the net that is built into it', () => {
  const net = sheet('网', -0.03)
  expect(namedBy(label('LB-7', 0), [net, panel({ name: '墙' })])).toEqual(['墙'])
})

test('the number in the middle of a window names the glass, and not the frame around it', () => {
  const bars = [-0.5, 0.5].map((x) => {
    const bar = panel({ name: '框', groupIds: [4], x })
    bar.scale.set(0.1, 0.2, 2)
    return bar
  })
  expect(namedBy(label('LB-7', 0), [...bars, sheet('玻璃', -0.05)])).toEqual(['玻璃'])
})

test('a hidden text names what is nearest, hidden or not', () => {
  expect(namedBy(hide(label('LB-7', 0.1)), [hide(sheet('旧', 0)), sheet('新', 0.1)])).toEqual(['旧'])
})

test('a panel that is moved away keeps the number that stood beside it; a text that is moved names what it stands beside', () => {
  const [first, second] = [panel({ name: '左' }), panel({ name: '右' })]
  const text = label('LB-7', 1)
  second.position.x = 4
  const numbers = () => indexOf([first, second, text]).map(({ number }) => number)
  expect(numbers()).toEqual(['LB-7', ''])
  first.position.x = 90
  expect(numbers()).toEqual(['LB-7', ''])
  // Taken apart, it is its faces.
  const faces = [panel({ name: '左' }), panel({ name: '左' })]
  for (const face of faces) face.userData['whole'] = first
  const apart = indexOf([second, text, new Group().add(...faces)])
  expect(apart.map(({ number }) => number)).toEqual(['', 'LB-7'])
  text.position.x = 3
  expect(numbers()).toEqual(['', 'LB-7'])
  // All of them moved, and then the first one alone.
  first.position.x = 90
  second.position.x = 54
  text.position.x = 50
  expect(numbers()).toEqual(['LB-7', ''])
})

test('groups inside of a building stay with their placement', () => {
  const part = (name: string) => panel({ name, groupIds: [4] })
  const unit = (name: string, instanceKey: string) => {
    const block = placed({ name }, part('W-1'), part('W-2'), panel({ name: 'W-3' }))
    return Object.assign(block, { userData: { ...block.userData, instanceKey } })
  }
  const floors = placed({ block: '塔楼 2' }, unit('', 'tower/3F'), unit('', 'tower/4F'))
  expect(indexOf([floors]).map(({ objects }) => objects.length)).toEqual([2, 1, 2, 1])
})

test('edge lines, what the rules leave out, and parts of an exploded object', () => {
  const edges = new Line()
  edges.userData['tavikEdgeOverlay'] = true
  const leftOut = panel({ name: 'old' })
  leftOut.name = 'left out'
  const faces = [panel({ name: 'F-1' }), panel({ name: 'F-1' })]
  for (const face of faces) face.userData['whole'] = leftOut
  const components = indexOf([panel({ name: 'A-1' }, edges), leftOut, new Group().add(...faces)])
  expect(components.map(({ objects }) => objects.length)).toEqual([1, 2])
})

test('numbers come from user texts, names and the texts beside a panel', () => {
  const [first, second, third] = indexOf([
    panel({
      name: 'Mesh 3',
      userStrings: [
        ['板号', '2301，2302、2303'],
        ['备注', 'X-9'],
      ],
    }),
    panel({ name: '', x: 10, groupIds: [7] }),
    panel({ name: '', x: 20 }),
    label('GB-7', 21),
    label('GB-8', 4, [7]),
    label('GB-9', 60),
  ])
  expect(first!.boardNumbers).toEqual(['2301', '2302', '2303'])
  expect(second!.labels).toMatchObject([{ boardNumber: 'GB-8', method: 'group', distance: 0 }])
  expect(third!.labels).toMatchObject([
    { boardNumber: 'GB-7', method: 'nearest', distance: 0.5, confidence: 'high' },
  ])
})

test('a whole number ranks before its beginning, a part, a name, a layer and any other text', () => {
  const components = indexOf([
    panel({ name: 'other', userStrings: [['备注', '见 A-1 ']] }),
    panel({ name: 'XA-1' }),
    panel({ name: 'A-12' }),
    panel({ name: 'a-1' }),
    panel({ name: '柱 A-1' }),
  ])
  const namesOf = (text: string) =>
    queryComponents(components, queriesFor(components, text)).map(({ component }) => component.names[0])
  expect(namesOf('Ａ-1')).toEqual(['a-1', 'A-12', 'XA-1', '柱 A-1', 'other'])
  expect(namesOf('塔楼').slice(0, 2)).toEqual(['other', 'XA-1'])
  expect(namesOf('A-3')).toEqual([])
})

test('each number in a drawing is found at its own place, that of a panel of lines with the panel', () => {
  const line = (x: number, groupIds: number[]) => {
    const drawn = new Line(new BoxGeometry(1, 1, 1))
    drawn.position.x = x
    Object.assign(drawn.userData, { objectType: 'Curve', attributes: attributesOf({ groupIds }) })
    return drawn
  }
  const numbers = [label('A-1', 1, [4]), label('A-2', 30, [4])]
  const panelNumber = label('GB-305', 60, [5])
  const outline = line(60, [5])
  const axis = label('B-7', 60.9)
  const components = indexOf([line(0, [4]), line(40, [4]), outline, ...numbers, panelNumber, axis])
  const found = (typed: string) =>
    queryComponents(components, queriesFor(components, typed)).map(({ component }) => component.objects)
  expect(found('A-1')).toEqual([[numbers[0]]])
  expect(found('A-2')).toEqual([[numbers[1]]])
  expect(found('GB-305')).toEqual([[outline]])
})
