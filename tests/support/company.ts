import type { File3dm, RhinoModule } from 'rhino3dm/rhino3dm.module.js'

/** Whether models stand among what must change nothing of them, as `COMPANY=1 npm run page` wants it. */
export const inCompany = process.env.COMPANY === '1'

/** So many more objects are seen then, the locked one, and so many more can be selected, the tiny line: tests that count add it. */
export const company = inCompany ? 1 : 0

/** In millimetres. */
const farAway = 3e9
const tiny = 1

interface Box {
  min: readonly number[]
  max: readonly number[]
}

/** From the side that a model is first seen from, and from above and the front. */
const awayFromEye = [-1, 1, -1]

/**
 * What stands in real files beside what people look at: a tiny line left far away, a locked copy of the first object, and a hidden one
 * on its other side. They lie close behind a panel and before it; a solid has them a little farther away, if there is room among the
 * others. They have no names, for searches would list them, too.
 */
export function addCompany(core: RhinoModule, document: File3dm) {
  const objects = document.objects()
  if (objects.count < 3) return
  const first = objects.get(0)
  const boxes = Array.from(
    { length: objects.count },
    (_, at): Box => objects.get(at).geometry().getBoundingBox(),
  )
  const away = wayToFreePlace(boxes)
  for (const [mode, way] of [
    [core.ObjectMode.Locked, away],
    [core.ObjectMode.Hidden, away.map((part) => -part)],
  ]) {
    const attributes = new core.ObjectAttributes()
    attributes.layerIndex = first.attributes().layerIndex
    attributes.mode = mode
    const copy = first.geometry().duplicate()
    copy.translate(way)
    objects.add(copy, attributes)
  }

  const unit = millimetersPerUnit(core, document.settings().modelUnitSystem)
  objects.addLine([farAway / unit, 0, 0], [(farAway + tiny) / unit, 0, 0])
}

/** From the first box to where views that frame them all frame nothing more; else a little behind it, where it is thinnest. */
function wayToFreePlace(boxes: readonly Box[]): number[] {
  const [{ min, max }, ...others] = boxes as [Box, ...Box[]]
  const sizes = max.map((high, axis) => high - min[axis]!)
  const alongAxis = (axis: number, lengths: number) =>
    [0, 0, 0].with(axis, lengths * Math.max(sizes[axis]!, Math.max(...sizes) / 50) * awayFromEye[axis]!)
  function isFree(way: readonly number[]): boolean {
    const low = min.map((place, axis) => place + way[axis]!)
    const high = max.map((place, axis) => place + way[axis]!)
    const isFramed = way.every(
      (_, axis) =>
        boxes.some((box) => box.min[axis]! <= low[axis]!) &&
        boxes.some((box) => box.max[axis]! >= high[axis]!),
    )
    const isMet = (box: Box) =>
      way.every((_, axis) => box.min[axis]! <= high[axis]! && box.max[axis]! >= low[axis]!)
    return isFramed && !others.some(isMet)
  }
  const ways = [0, 1, 2].flatMap((axis) => [1.5, 2, 3].map((lengths) => alongAxis(axis, lengths)))
  return ways.find(isFree) ?? alongAxis(sizes.indexOf(Math.min(...sizes)), 2)
}

function millimetersPerUnit({ UnitSystem }: RhinoModule, unit: unknown): number {
  if (unit === UnitSystem.Meters) return 1000
  return unit === UnitSystem.Inches ? 25.4 : 1
}
