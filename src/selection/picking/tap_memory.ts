import type { Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import type { App } from '../app.ts'
import { keptWithModel } from '../core/kept_with_model.ts'

interface KeptTap<Meaning> {
  readonly point: Vector3 | Point3
  readonly meaning: Meaning
}

/**
 * What else the taps of the running tool may have meant, by the number of the point that was taken for each. All of it is forgotten
 * with the tool and the model, and when another view is looked at; that of a single tap, when its point is taken back.
 */
export function createTapMemory<Meaning>({ session, views }: App) {
  const memory = keptWithModel<{ kept: KeptTap<Meaning>[]; keptFor: readonly unknown[] }>(
    () => session.opened.currentModel,
    () => ({ kept: [], keptFor: [] }),
  )

  /** To be called for a point that the tool is about to take, or to change. */
  function keepTap(number: number, point: Vector3 | Point3, meaning: Meaning) {
    const { runningTool } = session.shell
    const known = memory()
    if (!isCurrent(runningTool)) known.kept = []
    known.keptFor = circumstances(runningTool)
    known.kept[number] = { point, meaning }
  }

  /** Null for a point that was never tapped, or is another one by now. */
  function tapBehind(number: number): Meaning | null {
    const { runningTool } = session.shell
    const [point, tap] = [runningTool?.points?.[number], memory().kept[number]]
    return point && tap && isCurrent(runningTool) && isSamePoint(point, tap.point) ? tap.meaning : null
  }

  const isCurrent = (tool: RunningTool | null) =>
    circumstances(tool).every((circumstance, index) => circumstance === memory().keptFor[index])

  function circumstances(tool: RunningTool | null) {
    const { view, quad } = views.activeInteractionContext() ?? {}
    return [tool, view, quad]
  }

  return { keepTap, tapBehind }
}

function isSamePoint(one: Vector3 | Point3, other: Vector3 | Point3): boolean {
  const [x, y, z] = other
  return [...one].every((value, axis) => value === [x, y, z][axis])
}
