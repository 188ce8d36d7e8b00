import type { File3dm, RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import type { Point3 } from '../../src/base/geometry/points.ts'
import { modelFile } from '../../tests/support/fixtures.ts'
import { unclearPx } from './drawings.ts'
import type { KnownSize, MeasuringTool, Scene } from './scenes.ts'

const width = 1200
const height = 3000
const columns = 14
/** An odd number: a cut in the middle of the model goes through panels. */
const rows = 5

/** How thick plates are. */
const sheet = 6
/** The same of plates with a window box. */
const plate = 100
/** Nobody measures a thickness that shows smaller, in pixels. */
const leastThicknessPx = 8
/** The radius of the holes in them. */
const hole = 150
/** The width and height of a window. */
const opening = [600, 1400] as const
/** The width of window frames. */
const frame = 60
/** So far to the right of their lower edge lies the upper one of leaning panels: they lean by 15 degrees. */
const lean = height * Math.tan(Math.PI / 12)
/** So much narrower is the upper edge of tapered panels. */
const taper = 50
/** They stand out from the upper and the lower edge of plates. */
const pin = { radius: 40, length: 120 }
/** Nobody measures to the end of a pin that shows shorter, in pixels. */
const leastPinPx = 6

type Curve = InstanceType<RhinoModule['Curve']>
type Box = readonly [low: Point3, high: Point3]

export const solid = (thickness: number): readonly Box[] => [
  [
    [0, 0, 0],
    [width, thickness, height],
  ],
]

/** Four bars of 50 × 60 mm with a glass between them, a little behind their front. */
export const framed = (
  [
    [0, 0, 0, 50, 60, height],
    [width - 50, 0, 0, width, 60, height],
    [50, 0, 0, width - 50, 60, 50],
    [50, 0, height - 50, width - 50, 60, height],
    [50, 20, 50, width - 50, 26, height - 50],
  ] as const
).map(([x, y, z, ...high]): Box => [[x, y, z], high])

/** Panels that are made of boxes, as loose objects, as groups or as placed blocks. */
export const panels = (
  joint: number,
  parts: readonly Box[],
  as: 'objects' | 'groups' | 'blocks' = 'objects',
) =>
  facade(
    { joint, options: { parts, as }, sizesOf: sizesOfParts(parts, as === 'groups'), isCut: true },
    (core, document) => {
      const solids = (x: number, z: number) =>
        parts.map(([low, high]) => {
          const corners = [low, high].map((corner) => [corner[0] + x, corner[1], corner[2] + z])
          return core.Brep.createFromBoundingBox(new core.BoundingBox(...corners))
        })
      const table = document.instanceDefinitions()
      const looks = parts.map(() => new core.ObjectAttributes())
      const block =
        as === 'blocks' && table.get(table.add('单元板', '', '', '', [0, 0, 0], solids(0, 0), looks)).id
      return (x, z, index) => {
        if (block) {
          const placement = core.Transform.translationXYZ(x, 0, z)
          document.objects().addInstanceObject(new core.InstanceReference(block, placement), null)
          return
        }
        const attributes = new core.ObjectAttributes()
        if (as === 'groups') {
          document.groups().add(new core.Group())
          attributes.addToGroup(index)
        }
        for (const part of solids(x, z)) document.objects().addBrep(part, attributes)
      }
    },
  )

/** Plates in blocks that a window box stands out from, above the cut. */
export function panelsWithWindowBoxes(joint: number): Scene {
  const box: Box = [
    [150, -50, 1800],
    [width - 150, 0, 2700],
  ]
  const scene = panels(joint, [...solid(plate), box], 'blocks')
  const kind = 'thickness on the cut'
  const thicknesses = scene.sizes
    .filter((size) => size.kind === 'width on the cut')
    .map((size): KnownSize => {
      const [x, y, z] = size.aims[0]!
      return { ...size, kind, aims: [size.aims[0]!, [x, y + plate, z]], value: plate }
    })
  return {
    ...scene,
    sizes: [...scene.sizes, ...thicknesses],
    isClear: (size, show) => {
      const [front, back] = size.aims.map(show)
      return size.kind !== kind || Math.hypot(back!.x - front!.x, back!.y - front!.y) > leastThicknessPx
    },
  }
}

/** Plates of 6 mm with a round hole in their middle. */
export const platesWithHoles = (joint: number) =>
  plates({ joint, options: 'holes', sizesOf: sizesWithHole, isCut: true }, sheet, (core) =>
    core.ArcCurve.createFromCircle(new core.Circle(hole)),
  )

/** Walls of 100 mm with a window in their middle. */
export const wallsWithWindows = (joint: number) =>
  plates({ joint, options: { window: opening }, sizesOf: sizesWithWindow }, 100, (core) =>
    rectangle(core, ...opening),
  )

/** Window frames of 60 × 60 mm: the fingers reach their inner edges and their outer ones at once. */
export const windowFrames = (joint: number): Scene => ({
  ...plates({ joint, options: { frame }, sizesOf: sizesOfFrame }, frame, (core) =>
    rectangle(core, width - 2 * frame, height - 2 * frame),
  ),
  isClear: ({ kind, aims: [aim] }, show) => {
    const [edge, beside] = [show(aim!), show([aim![0] + frame, aim![1], aim![2]])]
    return !kind.startsWith('inner') || beside.x - edge.x > unclearPx
  },
})

/** `cutOut`: what is missing in the middle of each. */
const plates = (options: FacadeOptions, thickness: number, cutOut: (core: RhinoModule) => Curve) =>
  facade(options, (core, document) => (x, z) => {
    const middle = [x + width / 2, z + height / 2] as const
    const plate = new core.Extrusion()
    plate.setPathAndUp([middle[0], thickness, middle[1]], [middle[0], 0, middle[1]], [0, 0, 1])
    plate.setOuterProfile(rectangle(core, width, height), true)
    plate.addInnerProfile(cutOut(core))
    document.objects().addExtrusion(plate, null)
  })

function rectangle(core: RhinoModule, width: number, height: number): Curve {
  const outline = new core.Polyline(5)
  for (const [right, up] of [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
    [-1, -1],
  ] as const)
    outline.add((right * width) / 2, (up * height) / 2, 0)
  return outline.toPolylineCurve()
}

/** Plates of 6 mm whose upper edge lies farther to the right than the lower one. */
export const leaningPanels = (joint: number) => sheets(joint, sizesOfLeaning, [lean, lean])

/** Plates of 6 mm whose right side leans a little: nothing lies square to both sides, but the next panel is near. */
export const taperedPanels = (joint: number) => sheets(joint, sizesOfTapered, [0, -taper])

/** `leans`: how far to the right the left and the right side lead. */
const sheets = (joint: number, sizesOf: SizesOf, leans: readonly [left: number, right: number]) =>
  facade({ joint, options: leans, sizesOf }, (core, document) => (x, z) => {
    const mesh = new core.Mesh()
    for (const y of [0, sheet])
      for (const [right, up] of [
        [0, 0],
        [width, 0],
        [width + leans[1], height],
        [leans[0], height],
      ] as const)
        mesh.vertices().add(x + right, y, z + up)
    mesh.faces().addQuadFace(0, 1, 2, 3)
    mesh.faces().addQuadFace(7, 6, 5, 4)
    for (let side = 0; side < 4; side++) {
      const next = (side + 1) % 4
      mesh.faces().addQuadFace(side, side + 4, next + 4, next)
    }
    mesh.normals().computeNormals()
    document.objects().addMesh(mesh, null)
  })

/** Plates of 100 mm with a round pin, flush with their front, in the middle of their upper edge and of their lower one. */
export const platesWithPins = (joint: number): Scene => ({
  ...facade({ joint, options: { plate, pin }, sizesOf: sizesWithPins }, (core, document) => (x, z) => {
    const box = new core.BoundingBox([x, 0, z + pin.length], [x + width, plate, z + height - pin.length])
    document.objects().addBrep(core.Brep.createFromBoundingBox(box), null)
    for (const low of [z, z + height - pin.length]) {
      const foot = new core.Circle(pin.radius)
      foot.center = [x + width / 2, pin.radius, low]
      document.objects().addBrep(new core.Cylinder(foot, pin.length).toBrep(true, true), null)
    }
  }),
  isClear: ({ kind, aims: [aim] }, show) => {
    const [foot, end] = [show(aim!), show([aim![0], aim![1], aim![2] + pin.length])]
    return !kind.includes('pin') || Math.hypot(end.x - foot.x, end.y - foot.y) > leastPinPx
  },
})

type AddPanel = (x: number, z: number, index: number) => void
type SizesOf = (left: number, low: number, joint: number) => KnownSize[]

interface FacadeOptions {
  readonly joint: number
  /** What else the panels depend on. */
  readonly options: unknown
  /** Of the panel whose lower left corner is there, and to its right neighbour. */
  readonly sizesOf: SizesOf
  /** Whether sizes on a cut are measured, too. */
  readonly isCut?: true
}

/** Rows of panels whose front is where Y is 0. */
function facade(
  { joint, options, sizesOf, isCut }: FacadeOptions,
  prepare: (core: RhinoModule, document: File3dm) => AddPanel,
): Scene {
  const fill = (core: RhinoModule, document: File3dm) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const addPanel = prepare(core, document)
    for (let index = 0; index < columns * rows; index++) {
      const [column, row] = [index % columns, Math.floor(index / columns)]
      addPanel(column * (width + joint), row * (height + joint), index)
    }
  }
  return {
    file: () => modelFile('known-sizes', fill, { joint, options, columns, rows, code: `${prepare}` }),
    unit: width,
    side: 'front',
    sizes: Array.from({ length: columns * rows }, (_, index) => {
      const [column, row] = [index % columns, Math.floor(index / columns)]
      const [left, low] = [column * (width + joint), row * (height + joint)] as const
      const onCut = isCut && row === (rows - 1) / 2 ? sizesOnCut(left, low, joint) : []
      const own = [...sizesOf(left, low, joint), ...onCut]
      return column < columns - 1 ? own : own.filter(({ kind }) => !kind.startsWith('joint'))
    }).flat(),
  }
}

type Place = readonly [x: number, z: number]

const known = (tool: MeasuringTool, kind: string, value: number, ...places: Place[]): KnownSize => ({
  tool,
  kind,
  aims: places.map(([x, z]) => [x, 0, z]),
  value,
})

const sizesOfRectangle: SizesOf = (left, low, joint) => {
  const [right, high] = [left + width, low + height]
  const [middle, waist] = [left + width / 2, low + height / 2]
  const slope = (Math.atan2(height, width) * 180) / Math.PI
  return [
    known('distance', 'width, by corners', width, [left, low], [right, low]),
    known('distance', 'width, by edges', width, [left, waist], [right, waist]),
    known('distance', 'height, by corners', height, [right, low], [right, high]),
    known('distance', 'height, by edges', height, [middle, low], [middle, high]),
    known('distance', 'diagonal', Math.hypot(width, height), [left, low], [right, high]),
    known('distance', 'joint, by corners', joint, [right, high], [right + joint, high]),
    known('distance', 'joint, by edges', joint, [right, waist], [right + joint, waist]),
    known('angle', 'corner', 90, [middle, low], [left, low], [left, waist]),
    known('angle', 'diagonal to lower edge', slope, [right, low], [left, low], [right, high]),
    known('length', 'left edge', height, [left, waist]),
    known('length', 'lower edge', width, [middle, low]),
  ]
}

const sizesOfTapered: SizesOf = (left, low) => {
  const [right, high, waist] = [left + width, low + height, low + height / 2]
  const atWaist = width - taper / 2
  return [
    known('distance', 'lower edge', width, [left, low], [right, low]),
    known('distance', 'upper edge', width - taper, [left, high], [right - taper, high]),
    known('distance', 'upright side', height, [left, low], [left, high]),
    known('distance', 'width halfway up', atWaist, [left, waist], [left + atWaist, waist]),
  ]
}

const sizesWithPins: SizesOf = (left, low) => {
  const [middle, high] = [left + width / 2, low + height]
  const [lowEdge, highEdge] = [low + pin.length, high - pin.length]
  return [
    known('distance', 'from pin to pin', height, [middle, low], [middle, high]),
    known('distance', 'from edge to pin', height - pin.length, [middle, lowEdge], [middle, high]),
    known('distance', 'height, by edges', highEdge - lowEdge, [left + 300, lowEdge], [left + 300, highEdge]),
    known('distance', 'width, by corners', width, [left, lowEdge], [left + width, lowEdge]),
  ]
}

const sizesOfParts = (parts: readonly Box[], isGroup: boolean): SizesOf => {
  const [x, z] = [width / 2, height / 2]
  const isTapped = ([from, to]: Box) => from[0] < x && to[0] > x && from[2] < z && to[2] > z
  // What is grouped is measured together.
  const surface = parts
    .filter((part) => isGroup || isTapped(part))
    .reduce((sum, part) => sum + surfaceOf(part), 0)
  return (left, low, joint) => [
    ...sizesOfRectangle(left, low, joint),
    known('area', 'surface', surface, [left + x, low + z]),
  ]
}

/** In square metres. */
function surfaceOf([from, to]: Box): number {
  const [x, y, z] = to.map((side, axis) => (side - from[axis]!) / 1000) as [number, number, number]
  return 2 * (x * y + x * z + y * z)
}

const sizesWithHole: SizesOf = (left, low, joint) => {
  const [middle, waist] = [left + width / 2, low + height / 2]
  const sides = sheet * (2 * (width + height) + 2 * Math.PI * hole)
  const surface = (2 * (width * height - Math.PI * hole ** 2) + sides) / 1e6
  const aside = hole * Math.SQRT1_2
  return [
    ...sizesOfRectangle(left, low, joint),
    known('area', 'surface', surface, [middle, low + height / 4]),
    known('radius', 'hole', hole, [middle + aside, waist + aside]),
  ]
}

const sizesWithWindow: SizesOf = (left, low, joint) => {
  const [side, sill] = [left + (width - opening[0]) / 2, low + (height - opening[1]) / 2]
  const [right, head, waist] = [side + opening[0], sill + opening[1], low + height / 2]
  return [
    ...sizesOfRectangle(left, low, joint),
    known('distance', 'window, by corners', opening[0], [side, sill], [right, sill]),
    known('distance', 'window, by edges', opening[0], [side, waist], [right, waist]),
    known('distance', 'height of window', opening[1], [side, sill], [side, head]),
    known('distance', 'diagonal of window', Math.hypot(...opening), [side, sill], [right, head]),
    known('distance', 'beside window', side - left, [left, waist], [side, waist]),
  ]
}

const sizesOfFrame: SizesOf = (left, low) => [
  known('length', 'outer upright edge', height, [left, low + height / 2]),
  known('length', 'outer level edge', width, [left + width / 2, low]),
  known('length', 'inner upright edge', height - 2 * frame, [left + frame, low + height / 2]),
  known('length', 'inner level edge', width - 2 * frame, [left + width / 2, low + frame]),
]

const sizesOfLeaning: SizesOf = (left, low, joint) => {
  const [right, high, waist] = [left + width, low + height, low + height / 2]
  const side = Math.hypot(lean, height)
  /** Square to the leaning edges. */
  const square = height / side
  const across = (from: number, length: number): [Place, Place] => {
    const start = from + lean / 2
    return [
      [start, waist],
      [start + length * square ** 2, waist - length * square * (lean / side)],
    ]
  }
  return [
    known('distance', 'lower edge', width, [left, low], [right, low]),
    known('distance', 'leaning edge', side, [right, low], [right + lean, high]),
    known('distance', 'square width', width * square, ...across(left, width)),
    known('distance', 'long diagonal', Math.hypot(width + lean, height), [left, low], [right + lean, high]),
    known('distance', 'short diagonal', Math.hypot(width - lean, height), [right, low], [left + lean, high]),
    known('distance', 'joint, by corners', joint, [right, low], [right + joint, low]),
    known('distance', 'joint, by edges', joint * square, ...across(right, joint)),
    known('angle', 'lower left corner', 75, [left + width / 2, low], [left, low], [left + lean / 2, waist]),
    known('angle', 'lower right corner', 105, [left, low], [right, low], [right + lean / 2, waist]),
    known('length', 'leaning edge', side, [left + lean / 2, waist]),
    known('length', 'lower edge', width, [left + width / 2, low]),
  ]
}

const sizesOnCut: SizesOf = (left, low, joint) => {
  const [right, cut, middle] = [left + width, low + height / 2, left + width / 2]
  return [
    known('distance', 'width on the cut', width, [left, cut], [right, cut]),
    known('distance', 'height up to the cut', height / 2, [middle, low], [middle, cut]),
    known('distance', 'joint on the cut', joint, [right, cut], [right + joint, cut]),
  ].map((size) => ({ ...size, isOnCut: true }))
}
