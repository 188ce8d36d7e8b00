/*
 * Builds façades of equal panels in a grid, together with the distances that are known between
 * their corners and edges. `facade` owns the grid: it lets a `prepare` function set up the
 * document once and then calls what that returned for each panel. The same arithmetic places the
 * panels in the file and the known points in the scene, so the two have to change together. All
 * known points lie where Y is 0, on the panels' front.
 */
import type { File3dm, RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import type { Point3 } from '../../src/base/geometry/points.ts'
import { modelFile } from '../../tests/support/fixtures.ts'
import type { KnownDistance, Scene } from './scenes.ts'

const width = 1200
const height = 3000
const columns = 14
/** An odd number: a cut in the middle of the model goes through panels. */
const rows = 5

type Box = readonly [low: Point3, high: Point3]

/**
 * A single box with its front at Y = 0, so that the known points lie on it whatever its thickness.
 */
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
  facade(joint, { parts, as }, (core, document) => {
    // All parts of one panel, moved to its lower left corner. Y stays, so parts keep their depth.
    const solids = (x: number, z: number) =>
      parts.map(([low, high]) => {
        const corners = [low, high].map((corner) => [corner[0] + x, corner[1], corner[2] + z])
        return core.Brep.createFromBoundingBox(new core.BoundingBox(...corners))
      })
    const table = document.instanceDefinitions()
    const looks = parts.map(() => new core.ObjectAttributes())
    // The block is defined once, at the origin and before any panel is placed. For objects and
    // groups this is false, and each panel gets solids of its own.
    const block =
      as === 'blocks' && table.get(table.add('单元板', '', '', '', [0, 0, 0], solids(0, 0), looks)).id
    return (x, z, index) => {
      if (block) {
        // Since the block's parts start at the origin, moving it by the corner's X and Z is
        // enough.
        const placement = core.Transform.translationXYZ(x, 0, z)
        document.objects().addInstanceObject(new core.InstanceReference(block, placement), null)
        return
      }
      const attributes = new core.ObjectAttributes()
      if (as === 'groups') {
        // Each panel adds one group, in the order of the panels, so the panel's index is also that
        // of its group in the new document.
        document.groups().add(new core.Group())
        attributes.addToGroup(index)
      }
      for (const part of solids(x, z)) document.objects().addBrep(part, attributes)
    }
  })

/** Plates of 6 mm with a round hole in their middle. */
export const platesWithHoles = (joint: number) =>
  facade(joint, 'holes', (core, document) => (x, z) => {
    const middle = [x + width / 2, z + height / 2] as const
    const plate = new core.Extrusion()
    // The path runs from the back at Y = 6 to the front at Y = 0, through the panel's middle. The
    // profiles are drawn around that path, so their origin is the middle too.
    plate.setPathAndUp([middle[0], 6, middle[1]], [middle[0], 0, middle[1]], [0, 0, 1])
    // Five points for four corners: the first is repeated at the end to close the outline.
    const outline = new core.Polyline(5)
    for (const [right, up] of [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
      [-1, -1],
    ] as const)
      outline.add((right * width) / 2, (up * height) / 2, 0)
    plate.setOuterProfile(outline.toPolylineCurve(), true)
    // A radius of 150 around the profile's origin. The known distances end at the panel's borders,
    // well away from the hole.
    plate.addInnerProfile(core.ArcCurve.createFromCircle(new core.Circle(150)))
    document.objects().addExtrusion(plate, null)
  })

/**
 * Gets the lower left corner of a panel and its number, counted from the left along each row, from
 * the bottom row up.
 */
type AddPanel = (x: number, z: number, index: number) => void

/** Rows of panels whose front is where Y is 0. */
function facade(
  joint: number,
  options: unknown,
  prepare: (core: RhinoModule, document: File3dm) => AddPanel,
): Scene {
  const fill = (core: RhinoModule, document: File3dm) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const addPanel = prepare(core, document)
    for (let index = 0; index < columns * rows; index++) {
      // With 14 columns, panel 17 is in column 3 of row 1. With joints of 10 its corner is at X =
      // 3630 and Z = 3010.
      const [column, row] = [index % columns, Math.floor(index / columns)]
      addPanel(column * (width + joint), row * (height + joint), index)
    }
  }
  return {
    // The source text of `prepare` is passed on with the options, so this description changes
    // whenever that text does.
    file: () => modelFile('known-distances', fill, { joint, options, columns, rows, code: `${prepare}` }),
    unit: width,
    side: 'front',
    distances: Array.from({ length: columns * rows }, (_, index) => {
      const [column, row] = [index % columns, Math.floor(index / columns)]
      const [left, low] = [column * (width + joint), row * (height + joint)] as const
      // Row 2 of 5. The model's middle height is also the middle of this row, whatever the joint:
      // with joints of 10 both are at 7520. An even number of rows would have no such row.
      const isCut = row === (rows - 1) / 2
      return [...distancesOf(left, low, joint), ...(isCut ? distancesOnCut(left, low, joint) : [])]
    }).flat(),
  }
}

/**
 * Turns places on the front, given as X and Z, into points of the model.
 */
const known = (
  kind: string,
  [x, z]: readonly [number, number],
  [toX, toZ]: readonly [number, number],
  length: number,
): KnownDistance => ({ kind, from: [x, 0, z], to: [toX, 0, toZ], length })

/** Of the panel whose lower left corner is there, and to its right neighbour. */
function distancesOf(left: number, low: number, joint: number): KnownDistance[] {
  // Distances "by edges" end halfway along an edge, so that a finger is far from any corner; the
  // others end right at corners. The diagonal comes to about 3231.1.
  const [right, high] = [left + width, low + height]
  const [middle, waist] = [left + width / 2, low + height / 2]
  return [
    known('width, by corners', [left, low], [right, low], width),
    known('width, by edges', [left, waist], [right, waist], width),
    known('height, by corners', [right, low], [right, high], height),
    known('height, by edges', [middle, low], [middle, high], height),
    known('diagonal', [left, low], [right, high], Math.hypot(width, height)),
    known('joint, by corners', [right, high], [right + joint, high], joint),
    known('joint, by edges', [right, waist], [right + joint, waist], joint),
  ]
}

/**
 * Only for the row that the cut goes through. What is above the cut is gone, so the height ends
 * there, at 1500 instead of 3000.
 */
function distancesOnCut(left: number, low: number, joint: number): KnownDistance[] {
  const [right, cut, middle] = [left + width, low + height / 2, left + width / 2]
  return [
    known('width on the cut', [left, cut], [right, cut], width),
    known('height up to the cut', [middle, low], [middle, cut], height / 2),
    known('joint on the cut', [right, cut], [right + joint, cut], joint),
  ].map((distance) => ({ ...distance, isOnCut: true }))
}
