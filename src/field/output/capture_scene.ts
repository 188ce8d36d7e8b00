/*
 * Prepares the scene for a capture and hands back a function that undoes it. Visibility is
 * recorded first, then handles are hidden and grid lines, axes and background are set from the
 * capture settings. Either the world's axes or two temporary lines along the workplane's axes are
 * shown, not both. The caller has to run the returned function once the picture is taken, or the
 * view stays dressed.
 */
import { type Line, type Material, type Object3D, Vector3 } from 'three'
import type { Point3 } from '../../base/geometry/points.ts'
import { axisColors } from '../../base/view/colors.ts'
import type { ViewKey } from '../../base/view/view_keys.ts'
import type { App } from '../app.ts'
import type { CaptureSettings } from '../records.ts'

const axisOpacity = 0.95

/** What a capture shows beside the model. The answer puts everything back. */
export function createCaptureScene({ session, display }: App) {
  function dressSceneForCapture(view: ViewKey, settings: CaptureSettings): () => void {
    const { worldGridGroup, workplaneGridGroup, workplane } = session.display
    const { scene } = session.shell
    // Must come before the first change below. It includes the descendants, since the grid's lines
    // are switched one by one.
    const restoreVisibility = rememberVisibility([
      worldGridGroup,
      workplaneGridGroup,
      ...session.display.gizmoHandles,
    ])
    const { background } = scene
    const workplaneAxes: Line[] = []

    for (const handle of session.display.gizmoHandles) handle.visible = false
    // The world's axes are not those of another workplane.
    const hasWorkplane = workplaneGridGroup.visible && workplane.source !== 'world-xy'
    display.showWorldGridPlaneForView(view)
    // The group has to be visible for either kind of line; the traversal then decides for each.
    // With `grid` off and `planeAxes` on, the group shows but only its axes do.
    worldGridGroup.visible = settings.grid || settings.planeAxes
    worldGridGroup.traverse((line) => {
      if (isAxisLine(line)) line.visible = settings.planeAxes && !hasWorkplane
      else if (isLine(line)) line.visible = settings.grid
    })
    workplaneGridGroup.visible = settings.grid && hasWorkplane
    if (settings.planeAxes && hasWorkplane) workplaneAxes.push(...workplaneAxisLines())
    // Added to the scene itself, so they show even when the workplane grid is hidden.
    for (const line of workplaneAxes) scene.add(line)
    if (settings.transparent) scene.background = null

    return () => {
      scene.background = background
      for (const line of workplaneAxes) {
        line.removeFromParent()
        // Removing a line from the scene doesn't free its GPU buffers; disposing does.
        line.geometry.dispose()
        ;(line.material as Material).dispose()
      }
      restoreVisibility()
    }
  }

  function workplaneAxisLines(): Line[] {
    const { workplane, workplaneGridGroup } = session.display
    // Half the grid's scale, so a scale of 40 gives axes of 20. The lower bound keeps a line from
    // shrinking to a point at scale 0.
    const length = Math.max(0.0001, workplaneGridGroup.scale.x / 2)
    const axisLine = (axis: Point3, color: string) => {
      const end = new Vector3(...workplane.origin).addScaledVector(new Vector3(...axis), length)
      return display.createGridLine([workplane.origin, end.toArray()], color, axisOpacity)
    }
    return [axisLine(workplane.xAxis, axisColors.x), axisLine(workplane.yAxis, axisColors.y)]
  }

  return { dressSceneForCapture }
}

function rememberVisibility(roots: readonly Object3D[]): () => void {
  const nodes = new Map<Object3D, boolean>()
  for (const root of roots) root.traverse((node) => nodes.set(node, node.visible))
  // Sets back each node's own flag; nodes added after the recording are left alone.
  return () => {
    for (const [node, visible] of nodes) node.visible = visible
  }
}

/**
 * `LineSegments` and `LineLoop` extend `Line` and pass as well.
 */
const isLine = (node: Object3D): node is Line => 'isLine' in node

/** A grid line has many segments, or begins somewhere else. */
function isAxisLine(node: Object3D): boolean {
  const points = isLine(node) && node.geometry.getAttribute('position')
  return points && points.count === 2 && points.getX(0) === 0 && points.getY(0) === 0 && points.getZ(0) === 0
}
