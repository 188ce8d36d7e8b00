import type { Vector3 } from 'three'
import type { PlaneFrame } from '../../base/markup/markup_record.ts'
import { leavesCurve } from '../core/curve_offset.ts'
import { rectangleCorners } from '../core/drawn_curves.ts'
import {
  coneSurface,
  cornerSurface,
  extrudedSurface,
  fanSurface,
  loftSurface,
  outlineSurface,
  revolvedSurface,
  type SurfaceShape,
  sweptSurface,
} from '../core/surface_shapes.ts'

type Curves = readonly (readonly Vector3[])[]

export interface SurfaceKind {
  readonly label: string
  /** So many curves must be selected. */
  readonly curves: number
  /** The first of them must be closed. */
  readonly closed?: true
  /** What each point is asked for with. A surface without steps is built from the curves alone. */
  readonly steps?: readonly string[]
  /** So many points do as well, when the user says so. */
  readonly fewestPoints?: number
  readonly picture?: true
  /** Where the line starts, square to the first curve, on which the next point lies if it isn't one of the model. */
  risesFrom?(curves: Curves, points: readonly Vector3[]): Vector3 | undefined
  /** What the user may do when nothing comes out. */
  readonly advice?: string
  /** Null when nothing sound would come out. */
  build(curves: Curves, points: readonly Vector3[], plane: PlaneFrame): SurfaceShape | null
}

const cornerStep = (count: number) => `已指定 ${count} 个角点；三点可完成，或继续指定第4点`

const rectangle: SurfaceKind['build'] = (_, [corner, opposite], plane) =>
  cornerSurface(rectangleCorners(corner!, opposite!, plane))

/** A flat curve that is moved within its own plane, or a line along itself, would cover a sheet at best. */
const raised = (curve: readonly Vector3[], vector: Vector3) =>
  leavesCurve(curve, vector) ? extrudedSurface(curve, vector) : null

const notLevel = '终点要离开曲线所在的平面'

/** From the start of the curve to the point. */
const extrudedToPoint: SurfaceKind['build'] = ([curve], [point]) =>
  extrudedSurface(curve!, point!.clone().sub(curve![0]!))

/** Every surface that can be sketched, by the name of its tool: the button carries what follows “surface-”. */
export const surfaceKinds = {
  'surface-srf-pt': {
    label: '角点曲面',
    curves: 0,
    steps: [0, 1, 2, 3].map(cornerStep),
    fewestPoints: 3,
    build: (_, corners) => cornerSurface(corners),
  },
  'surface-planar-srf': {
    label: '平面曲面',
    curves: 1,
    closed: true,
    build: ([outline]) => outlineSurface(outline!),
  },
  'surface-network-srf': { label: '网线成面', curves: 2, build: loftSurface },
  'surface-loft': { label: '放样', curves: 2, build: loftSurface },
  'surface-edge-srf': { label: '边缘曲面', curves: 2, build: (curves) => loftSurface(curves.slice(0, 4)) },
  'surface-patch': { label: '嵌面', curves: 1, build: (curves) => fanSurface(curves.flat()) },
  'surface-plane': {
    label: '矩形平面',
    curves: 0,
    steps: ['请指定矩形平面的第1个角点', '第1个角点已确定，请指定对角点'],
    build: rectangle,
  },
  'surface-picture': {
    label: '图片曲面',
    curves: 0,
    steps: ['图片已读取，请指定第1个角点', '第1个角点已确定，请指定图片对角点'],
    picture: true,
    build: rectangle,
  },
  'surface-extrude-crv': {
    label: '直线挤出',
    curves: 1,
    steps: ['请指定挤出向量起点', '挤出起点已确定，请指定终点'],
    risesFrom: (_, [start]) => start,
    advice: notLevel,
    build: ([curve], [from, to]) => raised(curve!, to!.clone().sub(from!)),
  },
  'surface-extrude-along-crv': {
    label: '沿曲线挤出',
    curves: 2,
    build: ([profile, path]) => sweptSurface(profile!, path!),
  },
  'surface-extrude-to-point': {
    label: '挤出至点',
    curves: 1,
    steps: ['请指定曲线汇聚的顶点'],
    risesFrom: ([curve]) => curve![0],
    build: ([curve], [apex]) => coneSurface(curve!, apex!),
  },
  'surface-ribbon': {
    label: '彩带成面',
    curves: 1,
    steps: ['请指定彩带另一侧的位置与宽度'],
    build: extrudedToPoint,
  },
  'surface-fin': {
    label: '法线挤面',
    curves: 1,
    steps: ['请指定法线挤面的高度和方向'],
    risesFrom: ([curve]) => curve![0],
    advice: notLevel,
    build: ([curve], [point]) => raised(curve!, point!.clone().sub(curve![0]!)),
  },
  'surface-sweep1': {
    label: '单轨扫掠',
    curves: 2,
    build: ([profile, path]) => sweptSurface(profile!, path!),
  },
  'surface-sweep2': {
    label: '双轨扫掠',
    curves: 3,
    /** The second curve is the other rail: what was selected after it lies between the two. */
    build: ([first, last, ...between]) => loftSurface([first!, ...between, last!]),
  },
  'surface-revolve': {
    label: '旋转成形',
    curves: 1,
    steps: ['请指定旋转轴起点', '旋转轴起点已确定，请指定轴终点'],
    build: ([curve], [from, to]) => revolvedSurface(curve!, from!, to!),
  },
} satisfies Record<string, SurfaceKind>

export type SurfaceMode = keyof typeof surfaceKinds

export const surfaceModes = Object.keys(surfaceKinds) as SurfaceMode[]
