import type { File3dm, RhinoModule } from 'rhino3dm/rhino3dm.module.js'

/** In millimetres. */
const farAway = 3e9
const tiny = 1

/**
 * What stands in real files beside what people look at, and must change nothing of it: a tiny line left far away, and a locked and a
 * hidden copy of the first object, some lengths away from it.
 */
export function addCompany(core: RhinoModule, document: File3dm) {
  const objects = document.objects()
  if (objects.count < 3) return
  const unit = millimetersPerUnit(core, document.settings().modelUnitSystem)
  const [far, end] = [farAway / unit, (farAway + tiny) / unit]
  const first = objects.get(0)
  const { min, max } = first.geometry().getBoundingBox()
  const length = Math.max(...min.map((low: number, axis: number) => max[axis] - low), tiny / unit)
  for (const [mode, lengths] of [
    [core.ObjectMode.Locked, 2],
    [core.ObjectMode.Hidden, 4],
  ]) {
    const attributes = first.attributes()
    attributes.mode = mode
    const copy = first.geometry().duplicate()
    copy.translate([0, lengths * length, 0])
    objects.add(copy, attributes)
  }
  objects.addLine([far, 0, 0], [end, 0, 0])
}

function millimetersPerUnit({ UnitSystem }: RhinoModule, unit: unknown): number {
  if (unit === UnitSystem.Meters) return 1000
  return unit === UnitSystem.Inches ? 25.4 : 1
}
