/*
 * Draws a railing of equal bays on several levels and lists the lengths that measuring its edges
 * should give. The drawing callback and sizesAt work out positions separately, from the same
 * constants and the same index, which runs through the bays of a level before it goes up. Whoever
 * moves something in one has to move it in the other. X runs along the railing, Z goes up, and the
 * front is at negative Y.
 */
import type { Point3 } from '../../src/base/geometry/points.ts'
import { modelFile } from '../../tests/support/fixtures.ts'
import type { KnownSize, Scene } from './scenes.ts'

const bays = 12
const levels = 4
/** From a post to the next one, and from a level to the next one. */
const step = [1320, 2400] as const
/**
 * With a step of 1320 this leaves 120 to the next panel: a post of 100 stands there with 10 free
 * on each side.
 */
const panel = [1200, 900] as const
const post = { radius: 50, height: 1100 }
const rail = { radius: 20, length: 1000 }
const pipe = { radius: 75, inner: 70, length: 800 }

/** Nobody aims at a rim that shows smaller, in pixels. */
const leastRimPx = 8

/** Panels between round posts, with a round rail above each and a pipe below it. */
export const railings = (): Scene => ({
  file: () =>
    modelFile(
      'railings',
      (core, document) => {
        document.settings().modelUnitSystem = core.UnitSystem.Millimeters
        const objects = document.objects()
        const circle = (radius: number) => core.ArcCurve.createFromCircle(new core.Circle(radius))
        // The path must not run along Y, which is the up direction of the profile; both uses run
        // along X. Without an inner radius the bar is solid.
        const round = (from: Point3, to: Point3, radius: number, inner?: number) => {
          const solid = new core.Extrusion()
          solid.setPathAndUp(from, to, [0, 1, 0])
          solid.setOuterProfile(circle(radius), true)
          if (inner) solid.addInnerProfile(circle(inner))
          objects.addExtrusion(solid, null)
        }
        for (let index = 0; index < bays * levels; index++) {
          const [x, z] = [(index % bays) * step[0], Math.floor(index / bays) * step[1]]
          const box = new core.BoundingBox([x, -10, z], [x + panel[0], 10, z + panel[1]])
          objects.addBrep(core.Brep.createFromBoundingBox(box), null)
          const foot = new core.Circle(post.radius)
          foot.center = [x + (panel[0] + step[0]) / 2, 0, z]
          objects.addBrep(new core.Cylinder(foot, post.height).toBrep(true, true), null)
          // Both ends of a bar that is centred on the panel: a rail of 1000 goes from x + 100 to x
          // + 1100.
          const level = (length: number, up: number) =>
            [-1, 1].map((side): Point3 => [x + (panel[0] + side * length) / 2, 0, z + up])
          const [railFrom, railTo] = level(rail.length, post.height)
          round(railFrom!, railTo!, rail.radius)
          const [pipeFrom, pipeTo] = level(pipe.length, -400)
          round(pipeFrom!, pipeTo!, pipe.radius, pipe.inner)
        }
      },
      { bays, levels, step, panel, post, rail, pipe },
    ),
  unit: panel[0],
  side: 'front',
  isClear: ({ kind, aims: [aim] }, show) => {
    // Points one radius above and below the aim show how high the rim appears. Kinds other than
    // rims are clear at any size.
    const [low, high] = [-1, 1].map((side) => show([aim![0], aim![1], aim![2] + side * pipe.radius]))
    return !kind.startsWith('rim') || Math.abs(high!.y - low!.y) > leastRimPx
  },
  sizes: Array.from({ length: bays * levels }, (_, index) =>
    sizesAt((index % bays) * step[0], Math.floor(index / bays) * step[1]),
  ).flat(),
})

function sizesAt(left: number, low: number): KnownSize[] {
  // Y is minus the radius for round things and -10 for panels, so that aims lie on the front
  // surface instead of the axis.
  const known = (kind: string, value: number, x: number, y: number, z: number): KnownSize => ({
    tool: 'length',
    kind,
    aims: [[left + x, y, low + z]],
    value,
  })
  const [middle, besidePanel] = [panel[0] / 2, (panel[0] + step[0]) / 2]
  return [
    known('post', post.height, besidePanel, -post.radius, post.height / 2),
    known('post, near its foot', post.height, besidePanel, -post.radius, post.height / 4),
    known('rail', rail.length, middle, -rail.radius, post.height),
    known('pipe', pipe.length, middle, -pipe.radius, -400),
    known('rim of a pipe', 2 * Math.PI * pipe.radius, middle - pipe.length / 2, -pipe.radius, -400),
    known('lower edge of a panel', panel[0], middle, -10, 0),
    known('side of a panel', panel[1], 0, -10, panel[1] / 2),
  ]
}
