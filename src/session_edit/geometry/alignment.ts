/*
 * Works out how far each selected unit has to go along one axis of the drawing plane, moves its
 * objects and records the move for undo. Boxes are measured first, then a snapshot is taken, and
 * only then is anything moved; refusals and selections already in line leave before that point. A
 * unit shares one distance among its objects.
 */
import { Matrix4, type Object3D, Vector3 } from 'three'
import { computePreciseBoxAround } from '../../base/model/precise_bounds.ts'
import type { App } from '../app.ts'
import { type AlignmentKey, alignmentMoves, extentAlong } from '../core/alignment.ts'
import { applyDelta, captureTransformSnapshot } from '../core/transform_snapshot.ts'

const isNone = (distance: number) => Math.abs(distance) <= 1e-10

const notSafe = '当前选择无法安全对齐'

/** Lines the selected objects up along the plane that one draws on, or spreads them evenly. */
export function createAlignment({ shell, selection, markupTools, edit, opened }: App) {
  function alignOrDistribute(key: AlignmentKey) {
    const roots = selection.transformableRoots()
    // What is selected as one stays together: a group, or a panel of several objects.
    const movable = new Set(roots)
    const isMovable = (root: Object3D) => movable.has(root)
    const units = selection
      .currentSelectionItems()
      .map(({ roots }) => (roots.every(isMovable) ? roots : roots.filter(isMovable)))
      .map((unit) => ({ unit, box: computePreciseBoxAround(unit) }))
      // A mesh without triangles is nowhere.
      .filter(({ box }) => !box.isEmpty())
    const distributes = key.startsWith('distribute')
    if (units.length < 2) {
      shell.showToast('对齐至少需要选择 2 个物件，平均分布至少需要 3 个')
      return
    }
    if (distributes && units.length < 3) {
      shell.showToast('平均分布至少需要选择 3 个物件')
      return
    }
    const { xAxis, yAxis, sourceLabel } = markupTools.drawingPlane()
    const isSideways = ['align-left', 'align-right', 'distribute-x'].includes(key)
    const axis = new Vector3(...(isSideways ? xAxis : yAxis))
    // Must precede applyDelta: the undo record below is made from this snapshot.
    const before = captureTransformSnapshot(units.flatMap(({ unit }) => unit))
    if (!before.ok) {
      shell.showToast(notSafe)
      return
    }
    // Gives one signed distance per unit, in the order of units, which the loop further down
    // relies on when it pairs them by index.
    const movesAlong = (direction: Vector3) =>
      alignmentMoves(
        key,
        units.map(({ box }) => extentAlong(box, direction)),
      )
    const moves = movesAlong(axis)
    if (moves.every(isNone)) {
      // Panels one above the other are in line on the ground, while the user looks at the wall.
      const isAligned = isSideways || movesAlong(new Vector3(0, 0, 1)).every(isNone)
      const hint = isAligned ? '' : `（按${sourceLabel}）；要沿立面对齐，请先切换到前视图或右视图`
      shell.showToast(`所选物件已经对齐或平均分布${hint}`)
      return
    }
    const distances = new Map<Object3D, number>()
    units.forEach(({ unit }, index) => {
      // Every object of a unit gets the same distance, so they keep their places relative to each
      // other.
      for (const root of unit) distances.set(root, moves[index]!)
    })
    const [delta, way] = [new Matrix4(), new Vector3()]
    // One matrix and one vector serve all objects, so a result holds only until the next call.
    // With the axis (0, 1, 0) and a distance of 2.5 it is a shift by (0, 2.5, 0).
    const deltaOf = (root: Object3D) => delta.setPosition(way.copy(axis).multiplyScalar(distances.get(root)!))
    if (!applyDelta(before, deltaOf).ok) {
      shell.showToast(notSafe)
      return
    }
    opened.withPassCache(() => {
      edit.refreshAfterTransform(roots)
      edit.recordTransformEdit('对齐与平均分布', before)
      edit.attachTransformGizmo()
    })
    shell.showToast(`已按${sourceLabel}的 X / Y 方向完成对齐或平均分布，可撤销`)
  }

  return { alignOrDistribute }
}
