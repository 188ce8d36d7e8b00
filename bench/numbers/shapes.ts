/*
 * Builds a model of 21 shapes, each in four places, 84 objects in all, whose sizes follow from the
 * numbers given here. Small helpers draw arcs, lines and polylines in the XY plane, and the tables
 * of curves and profiles hold functions that make a shape afresh. For each place a shape is made,
 * turned, tilted, moved and added under its own name and that of the place. Tubes, bowed panels
 * and a mesh are made inside that loop.
 */
import type { File3dm, RhinoModule } from 'rhino3dm/rhino3dm.module.js'
import { modelFile } from '../../tests/support/fixtures.ts'

/** What façades and drawings are made of, in millimetres, upright, turned and tilted, near the origin and 200 m away. */
export const shapes = () =>
  modelFile('numbers', (core: RhinoModule, document: File3dm) => {
    document.settings().modelUnitSystem = core.UnitSystem.Millimeters
    const objects = document.objects()
    // Cosine and sine of 45°: the door's arc passes through about (636.4, 636.4), halfway between
    // its ends and 900 from the origin.
    const round = Math.SQRT1_2

    // Angles are in degrees, counter-clockwise from the X axis. The point at half the span decides
    // which way round the arc goes.
    const arc = (x: number, y: number, radius: number, from: number, span: number) => {
      const at = (degrees: number) => {
        const angle = (degrees * Math.PI) / 180
        return [x + radius * Math.cos(angle), y + radius * Math.sin(angle), 0]
      }
      return core.Arc.createFromPoints(at(from), at(from + span / 2), at(from + span))
    }
    const line = (...ends: number[]) => new core.Line([ends[0], ends[1], 0], [ends[2], ends[3], 0])
    const polyline = (...corners: [number, number][]) => {
      const points = new core.Polyline()
      for (const [x, y] of corners) points.add(x, y, 0)
      return points.toPolylineCurve()
    }
    /** A panel or a slot, with corners of this radius. */
    const rounded = (width: number, height: number, radius: number) => {
      const curve = new core.PolyCurve()
      // The centre of each corner's arc and the angle at which it begins, counter-clockwise from
      // the lower right.
      const corners = [
        [width - radius, radius, 270],
        [width - radius, height - radius, 0],
        [radius, height - radius, 90],
        [radius, radius, 180],
      ] as const
      corners.forEach(([x, y, from], index) => {
        // At multiples of 90° a cosine or sine that should be 0 comes out as about 1e-16. Rounding
        // it keeps the sides exactly straight up or across.
        const start = [
          x + radius * Math.round(Math.cos((from * Math.PI) / 180)),
          y + radius * Math.round(Math.sin((from * Math.PI) / 180)),
        ]
        // The corner before this one. For index 0 that is corner 3, so the first line is the lower
        // side, from (radius, 0) to (width - radius, 0).
        const [lastX, lastY, last] = corners[(index + 3) % 4]!
        const end = (last + 90) * (Math.PI / 180)
        const before = [
          lastX + radius * Math.round(Math.cos(end)),
          lastY + radius * Math.round(Math.sin(end)),
        ]
        // A slot's radius is half its height, so its short sides have no length: at 6000 × 60 with
        // R30 both points are (6000, 30), and the two arcs follow each other without a line.
        if (Math.hypot(start[0]! - before[0]!, start[1]! - before[1]!) > 1e-6)
          curve.appendLine(line(before[0]!, before[1]!, start[0]!, start[1]!))
        curve.appendArc(arc(x, y, radius, from, 90))
      })
      return curve
    }
    const door = () => {
      const curve = new core.PolyCurve()
      // The leaf comes back to (0, 0) and goes on to (0, 900), where the arc has to begin for the
      // curve to stay connected. The arc ends at (900, 0), so the whole curve is open.
      curve.appendCurve(polyline([0, 0], [900, 0], [900, 40], [0, 40], [0, 0], [0, 900]))
      curve.appendArc(core.Arc.createFromPoints([0, 900, 0], [900 * round, 900 * round, 0], [900, 0, 0]))
      return curve
    }
    // Control points alternate between 0 and `height`, `length / points` apart, so the last one
    // lies a step short of `length`: 190 points over 300 are 1.58 apart and end at 298.4.
    const wave = (points: number, length: number, height: number) =>
      core.NurbsCurve.create(
        false,
        3,
        Array.from({ length: points }, (_, at) => [(at * length) / points, (at % 2) * height, 0]),
      )
    const rectangle = (width: number, height: number) =>
      polyline([0, 0], [width, 0], [width, height], [0, height], [0, 0])
    // Functions instead of finished curves, because `put` turns and moves its geometry in place: a
    // shared curve would carry one place over into the next.
    const curves: [string, () => unknown][] = [
      ['rectangle', () => rectangle(1200, 3000)],
      ['panel with R5', () => rounded(1200, 3000, 5)],
      ['panel with R5 as one free curve', () => rounded(1200, 3000, 5).toNurbsCurve()],
      ['slot', () => rounded(6000, 60, 30)],
      ['slot as one free curve', () => rounded(6000, 60, 30).toNurbsCurve()],
      ['door', door],
      ['circle', () => core.ArcCurve.createFromCircle(new core.Circle(937))],
      ['flat arc', () => core.ArcCurve.createFromArc(arc(0, 0, 20000, 88, 3.44))],
      ['rim R14.5', () => core.ArcCurve.createFromCircle(new core.Circle(14.5))],
      ['free curve of 190 points', () => wave(190, 300, 1.2)],
      ['wavy curve', () => wave(2000, 20000, 40)],
      ['free curve of few points', () => wave(7, 900, 200)],
    ]

    const profiles: [string, () => unknown, number][] = [
      ['extruded panel', () => rectangle(1200, 3000), 40],
      ['extruded panel with R20', () => rounded(1200, 3000, 20), 4],
      ['extruded slot', () => rounded(600, 60, 30), 20],
      [
        'extruded plate of L shape',
        () => polyline([0, 0], [900, 0], [900, 60], [60, 60], [60, 700], [0, 700], [0, 0]),
        8,
      ],
    ]

    /** Turned about two axes, and moved. */
    const places: [string, number, number, number][] = [
      ['as drawn', 0, 0, 0],
      ['turned by 30°', Math.PI / 6, 0, 0],
      ['tilted', 0.7, 0.4, 0],
      ['tilted, far away', 0.7, 0.4, 200000],
    ]
    const add = (name: string, geometry: unknown, place: string) => {
      const attributes = new core.ObjectAttributes()
      attributes.name = `${name}, ${place}`
      objects.add(geometry, attributes)
    }
    for (const [place, turn, tilt, away] of places) {
      const put = (
        name: string,
        geometry: { rotate: (...args: unknown[]) => void; translate: (way: number[]) => void },
      ) => {
        // Both turns go about the origin, so the move has to come last; otherwise the tilt would
        // swing a shape that is already 200 m away.
        geometry.rotate(turn, [0, 0, 1], [0, 0, 0])
        geometry.rotate(tilt, [1, 0, 0], [0, 0, 0])
        geometry.translate([away, away / 2, 0])
        add(name, geometry, place)
      }
      for (const [name, make] of curves) put(name, make() as never)
      for (const [name, make, depth] of profiles)
        put(name, core.Extrusion.create(make(), depth, true).toBrep(true))
      const tube = (radius: number, inner: number, height: number) => {
        const [outline, hole] = [radius, inner].map((size) =>
          core.ArcCurve.createFromCircle(new core.Circle(size)),
        )
        const extrusion = core.Extrusion.create(outline, height, true)
        extrusion.addInnerProfile(hole)
        return extrusion.toBrep(true)
      }
      put('tube of 15 and 14.5', tube(15, 14.5, 400))
      put('tube of 300 and 290', tube(300, 290, 2500))
      for (const radius of [5000, 20000]) {
        // The angle, in degrees, that makes the arc 1200 long at any radius: 1200 / 5000 is 0.24
        // rad, or 13.75°. Half of it lies on either side of 90°.
        const span = (1200 / radius) * (180 / Math.PI)
        const bow = core.ArcCurve.createFromArc(arc(0, 0, radius, 90 - span / 2, span))
        put(`panel bowed by R${radius}`, core.Extrusion.create(bow, 3000, false).toBrep(true))
      }
      const mesh = new core.Mesh()
      for (const [x, y, z] of [
        [0, 0, 0],
        [1200, 0, 0],
        [1200, 40, 0],
        [0, 40, 0],
        [0, 0, 3000],
        [1200, 0, 3000],
        [1200, 40, 3000],
        [0, 40, 3000],
      ])
        mesh.vertices().add(x, y, z)
      // Corners run counter-clockwise seen from outside, so the normals point outwards. The six
      // faces of 1200 × 40 × 3000 add up to 7,536,000 mm².
      for (const face of [
        [3, 2, 1, 0],
        [4, 5, 6, 7],
        [0, 1, 5, 4],
        [1, 2, 6, 5],
        [2, 3, 7, 6],
        [3, 0, 4, 7],
      ])
        mesh.faces().addQuadFace(...face)
      put('mesh of a panel', mesh)
    }
  })
