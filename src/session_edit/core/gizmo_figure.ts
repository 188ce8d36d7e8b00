import {
  BoxGeometry,
  type BufferGeometry,
  type Camera,
  CatmullRomCurve3,
  ConeGeometry,
  CylinderGeometry,
  Group,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  type OrthographicCamera,
  TubeGeometry,
  Vector3,
} from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { dataOf } from '../../base/model/object_data.ts'
import { pixelsPerWorldUnit } from '../../base/view/camera_math.ts'
import {
  arcPoints,
  arrow,
  type GizmoAxis,
  type GizmoHandle,
  type GripOnScreen,
  gizmoAxes,
  gizmoPlanes,
  gripOf,
  mainVectorOf,
  nearestScaleBox,
  square,
  unitPx,
  vectorsOf,
} from './gizmo_layout.ts'

/** What the gizmo is seen with, and the element that takes the pointers of that view. */
export interface GizmoView {
  readonly camera: Camera
  readonly element: HTMLElement
}

const colors = { X: '#f0352f', Y: '#1fb84a', Z: '#2f76ff', XYZ: '#ffffff' }
const activeColor = '#ffd400'
const lineRadius = 0.012
/** An arrow or a scale box that points so straight at the eye cannot be dragged along its axis. */
const straightAtEye = 0.99

interface HandleFigure {
  readonly handle: GizmoHandle
  readonly group: Group
  /** The box of a scale handle and the shaft that leads to it. */
  readonly box?: Object3D
  readonly shaft?: Object3D
}

/**
 * The gizmo in the scene: the handles of moving, turning and scaling around one pivot. Whenever the scene is drawn it
 * takes the size and the handles that suit the camera.
 */
export class GizmoFigure extends Group {
  view: GizmoView | null = null
  handleSize = 1
  isLocal = false
  /** From the pivot to the faces of the selection on the negative side of each axis, in the pivot's frame. */
  readonly faceDistances = new Vector3()
  active: GizmoHandle | null = null
  /** While a handle is dragged, the others would hide what it does. */
  showsActiveOnly = false

  private readonly pivotNode: Object3D
  private shownFigures: readonly HandleFigure[] | null = null
  private readonly scaleBoxes = new Vector3()

  constructor(pivot: Object3D) {
    super()
    this.pivotNode = pivot
    this.name = 'Tavik操作轴'
    this.visible = false
  }

  /** Made when it is shown first: most who look at a model move nothing. */
  private get figures(): readonly HandleFigure[] {
    this.shownFigures ??= this.makeFigures()
    return this.shownFigures
  }

  private makeFigures(): readonly HandleFigure[] {
    const figures = [
      ...gizmoAxes.flatMap((axis) => [arrowFigure(axis), arcFigure(axis), scaleFigure(axis)]),
      ...gizmoPlanes.map(squareFigure),
      uniformScaleFigure(),
    ]
    for (const { group } of figures) this.add(group)
    this.traverse((node) => {
      node.frustumCulled = false
      node.renderOrder = 2000
    })
    return figures
  }

  override updateMatrixWorld(force?: boolean) {
    if (this.visible && this.view) this.fitTo(this.view)
    super.updateMatrixWorld(force)
  }

  private fitTo({ camera, element }: GizmoView) {
    camera.updateMatrixWorld()
    this.position.copy(this.pivotNode.position)
    if (this.isLocal) this.quaternion.copy(this.pivotNode.quaternion)
    else this.quaternion.identity()
    const height = element.clientHeight
    const distance = this.position.distanceTo(cameraPlace.setFromMatrixPosition(camera.matrixWorld))
    const pixels = pixelsPerWorldUnit(camera, height, distance)
    const unit = pixels ? (unitPx(height) * this.handleSize) / pixels : 0
    this.scale.setScalar(Math.max(unit, Number.MIN_VALUE))

    this.scaleBoxes
      .copy(this.faceDistances)
      .multiply(this.pivotNode.scale)
      .divideScalar(this.scale.x)
      .clampScalar(nearestScaleBox, Number.MAX_VALUE)
    this.showSuitingHandles(this.eyeDirection())
  }

  /** From the pivot to the eye, in the frame of the handles. */
  private eyeDirection(): Vector3 {
    const { camera } = this.view!
    const eye = new Vector3()
    if ((camera as OrthographicCamera).isOrthographicCamera) camera.getWorldDirection(eye).negate()
    else eye.setFromMatrixPosition(camera.matrixWorld).sub(this.position).normalize()
    return eye.applyQuaternion(this.quaternion.clone().invert())
  }

  private showSuitingHandles(eye: Vector3) {
    const facing = (axis: GizmoAxis) => Math.abs(mainVectorOf(axis).dot(eye))
    const bestPlane = gizmoPlanes.reduce((best, plane) =>
      facing(plane) > facing(best) + 1e-9 ? plane : best,
    )
    for (const { handle, group, box, shaft } of this.figures) {
      const { mode, axis } = handle
      const isActive = this.active?.mode === mode && this.active.axis === axis
      const isSquare = axis.length === 2
      const suits = isSquare
        ? axis === bestPlane
        : mode === 'rotate' || axis === 'XYZ' || facing(axis) < straightAtEye
      group.visible = this.showsActiveOnly ? isActive : suits
      paint(group, isActive)
      const [reach] = gripOf(handle, this.scaleBoxes)
      box?.position.copy(reach!)
      shaft?.scale.setY(reach!.length())
    }
  }

  /** The handles that show, in the world. */
  grips(): { handle: GizmoHandle; points: Vector3[] }[] {
    if (!this.visible || !this.view) return []
    this.updateMatrixWorld()
    return this.figures
      .filter(({ group }) => group.visible)
      .map(({ handle }) => ({
        handle,
        points: gripOf(handle, this.scaleBoxes).map((point) => point.applyMatrix4(this.matrixWorld)),
      }))
  }

  /** In pixels from the corner of the view's element. */
  gripsOnScreen(): GripOnScreen[] {
    return this.grips().map(({ handle, points }) => ({ handle, points: points.map(this.onScreen) }))
  }

  private readonly onScreen = (point: Vector3): ScreenPoint => {
    const { camera, element } = this.view!
    const { x, y } = point.project(camera)
    return { x: ((x + 1) / 2) * element.clientWidth, y: ((1 - y) / 2) * element.clientHeight }
  }

  /** Where a scale handle stands along its axis, in model units. */
  scaleBoxDistance(axis: GizmoAxis): number {
    return gripOf({ mode: 'scale', axis }, this.scaleBoxes)[0]!.length() * this.scale.x
  }
}

const cameraPlace = new Vector3()

function figure(mode: GizmoHandle['mode'], axis: GizmoAxis, ...parts: Object3D[]): HandleFigure {
  return { handle: { mode, axis }, group: new Group().add(...parts) }
}

function arrowFigure(axis: 'X' | 'Y' | 'Z'): HandleFigure {
  const shaftEnd = arrow.end - 0.13
  const shaft = part(
    new CylinderGeometry(lineRadius, lineRadius, shaftEnd, 8).translate(0, shaftEnd / 2, 0),
    axis,
  )
  const head = part(new ConeGeometry(0.06, 0.13, 16).translate(0, arrow.end - 0.065, 0), axis)
  return figure('translate', axis, ...pointAlong(mainVectorOf(axis), shaft, head))
}

function arcFigure(axis: 'X' | 'Y' | 'Z'): HandleFigure {
  const curve = new CatmullRomCurve3(arcPoints(axis, 16))
  return figure('rotate', axis, part(new TubeGeometry(curve, 32, lineRadius, 8), axis))
}

/** The shaft is one unit long and stretched to the box. */
function scaleFigure(axis: 'X' | 'Y' | 'Z'): HandleFigure {
  const radius = lineRadius / 2
  const shaft = part(new CylinderGeometry(radius, radius, 1, 8).translate(0, 0.5, 0), axis)
  const box = part(new BoxGeometry(0.09, 0.09, 0.09), axis)
  pointAlong(mainVectorOf(axis).negate(), shaft)
  return { ...figure('scale', axis, shaft, box), shaft, box }
}

function uniformScaleFigure(): HandleFigure {
  return figure('scale', 'XYZ', part(new BoxGeometry(0.09, 0.09, 0.09), 'XYZ'))
}

/** A small grid; each line has the colour of the axis that it runs along. */
function squareFigure(axis: 'XY' | 'YZ' | 'XZ'): HandleFigure {
  const [first, second] = vectorsOf(axis) as [Vector3, Vector3]
  const size = square.to - square.from
  const middle = (square.from + square.to) / 2
  const lines = [square.from, middle, square.to].flatMap((offset) =>
    [
      { along: first, aside: second, color: axis[0] as 'X' },
      { along: second, aside: first, color: axis[1] as 'Y' },
    ].map(({ along, aside, color }) => {
      const line = part(new CylinderGeometry(lineRadius / 2, lineRadius / 2, size, 6), color)
      pointAlong(along, line)
      line.position.addScaledVector(along, middle).addScaledVector(aside, offset)
      return line
    }),
  )
  return figure('translate', axis, ...lines)
}

function part(geometry: BufferGeometry, color: keyof typeof colors): Mesh {
  const material = new MeshBasicMaterial({
    color: colors[color],
    // Transparent objects are drawn last; the handles lie over all of them.
    transparent: true,
    depthTest: false,
    depthWrite: false,
    fog: false,
    toneMapped: false,
  })
  const mesh = new Mesh(geometry, material)
  dataOf(mesh).handleColor = material.color.clone()
  return mesh
}

/** The library's cylinders stand along Y. */
function pointAlong<T extends Object3D>(direction: Vector3, ...objects: T[]): T[] {
  for (const object of objects) object.quaternion.setFromUnitVectors(new Vector3(0, 1, 0), direction)
  return objects
}

function paint(group: Group, isActive: boolean) {
  for (const child of group.children as Mesh<BufferGeometry, MeshBasicMaterial>[]) {
    if (isActive) child.material.color.set(activeColor)
    else child.material.color.copy(dataOf(child).handleColor!)
  }
}
