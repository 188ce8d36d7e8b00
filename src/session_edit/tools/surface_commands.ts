import {
  DoubleSide,
  type Line,
  MeshBasicMaterial,
  type Object3D,
  Ray,
  SRGBColorSpace,
  type Texture,
  TextureLoader,
  Vector3,
} from 'three'
import { normalOfCurve } from '../../base/geometry/flat_curve.ts'
import { meetsItself } from '../../base/geometry/polyline.ts'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import type { RunningTool } from '../../base/interaction/running_tool.ts'
import { materialDataOf } from '../../base/model/object_data.ts'
import { isSeenEdgeOn } from '../../base/view/facing_plane.ts'
import { fittingPicture } from '../../base/view/picture_sizes.ts'
import { axisAlignedViews } from '../../base/view/view_keys.ts'
import type { App, Module } from '../app.ts'
import { leavesCurve } from '../core/curve_offset.ts'
import { withFrontTowards } from '../core/surface_shapes.ts'
import type { ToolParts } from './index.ts'
import { type SurfaceKind, type SurfaceMode, surfaceKinds } from './surface_kinds.ts'

/** The corners of a picture, in the order of the rectangle's corners. */
const pictureCorners = [0, 0, 1, 0, 1, 1, 0, 1]

/** A curve of the model with its world points, as it was when a tool took it. */
interface SourceCurve {
  readonly curve: Line
  readonly points: readonly Vector3[]
}

interface SurfaceSketch extends RunningTool {
  readonly mode: SurfaceMode
  readonly kind: SurfaceKind
  /** The curves that were selected when the tool was started. */
  readonly sources: readonly SourceCurve[]
  readonly points: Vector3[]
  /** Null for a surface without one, and once the surface has it. */
  picture: Texture | null
}

/** Sketches surfaces from selected curves and tapped points. */
export function createSurfaceCommands(
  { ui, session, shell, selection, views }: App,
  { selected, geometry, tapTools }: ToolParts,
) {
  /** A surface that shows a picture asks for it first, and is started anew with it. */
  function startSurfaceCommand(mode: SurfaceMode, picture: Texture | null = null) {
    if (!tapTools.requireModel()) return
    const kind: SurfaceKind = surfaceKinds[mode]
    if (kind.picture && !picture) {
      ui.surfacePictureInput.value = ''
      ui.surfacePictureInput.click()
    } else {
      startWithCurves(mode, kind, picture)
    }
  }

  function startWithCurves(mode: SurfaceMode, kind: SurfaceKind, picture: Texture | null) {
    const sources = kind.curves > 0 ? selected.selectedCurves() : []
    if (sources.length < kind.curves) {
      shell.showToast(`${kind.label}请先选取至少 ${kind.curves} 条曲线`)
    } else if (kind.closed && !meetsItself(sources[0]!.points)) {
      shell.showToast(`${kind.label}需要先选择闭合平面曲线`)
    } else if (kind.closed && !normalOfCurve(sources[0]!.points)) {
      shell.showToast(`${kind.label}需要平面轮廓；所选曲线的各点不在同一平面上`)
    } else if (kind.steps) {
      startSketch({ mode, kind, sources, picture })
    } else {
      const surface = buildSurface(kind, sources, [], null)
      if (surface)
        shell.showToast(
          `${kind.label}已建立；手机端以显示曲线生成会话曲面，可撤销，原3DM不变${geometry.unseenNote([surface])}`,
          5200,
        )
      else shell.showToast(`${kind.label}无法从当前选择建立稳定曲面；请检查曲线数量、闭合和方向`)
    }
  }

  function startSketch(given: Pick<SurfaceSketch, 'mode' | 'kind' | 'sources' | 'picture'>) {
    const sketch: SurfaceSketch = {
      ...given,
      points: [],
      previewsSnap: true,
      makesPanel: true,
      takeTap: (tap) => takeTap(sketch, tap),
      showGuide: () => showPrompt(sketch),
      undoStep: () => sketch.points.pop(),
      finish: () => finish(sketch),
      cancel,
      drop: () => sketch.picture?.dispose(),
    }
    shell.startTool(sketch)
  }

  function buildSurface(
    kind: SurfaceKind,
    sources: readonly SourceCurve[],
    points: readonly Vector3[],
    picture: Texture | null,
  ): Object3D | null {
    const curves = sources.map((source) => source.points)
    const shape = kind.build(curves, points, tapTools.planeOf(points))
    const look = picture ? { material: pictureMaterial(picture), uv: pictureCorners } : {}
    const front = shape && withFrontTowards(tapTools.towardsEye(), shape)
    const surface = front && geometry.makeSurface(kind.label, front, { ...look, source: sources[0]?.curve })
    const madeFrom = sources.length > 0 ? selection.currentSelectionItems() : []
    return surface && geometry.addToModel(`建立${kind.label}`, [surface], madeFrom) ? surface : null
  }

  function showPrompt({ kind, points }: SurfaceSketch) {
    const { label, steps = [], fewestPoints } = kind
    const count = points.length
    const step = steps[count] ?? steps.at(-1) ?? ''
    const hint = `；优先捕捉模型，否则落在当前工作平面；${views.navigationHintText()}`
    shell.showToolGuide(label, count === 0 ? step + hint : step, {
      stepLabel: String(count),
      canFinish: fewestPoints !== undefined && count >= fewestPoints,
    })
  }

  function takeTap(sketch: SurfaceSketch, tap: PointerRecord) {
    const picked = tapTools.pickNextPoint(sketch.points.at(-1), tap, riseOf(sketch))
    if (!picked) return
    dropUnseenDepth(sketch, picked.point, tap)
    tapTools.takePoint(sketch.points, picked, tap)
    const { label, steps, advice } = sketch.kind
    const isComplete = sketch.points.length >= steps!.length
    if (isComplete && !finish(sketch)) {
      sketch.points.pop()
      shell.showToast(`所点位置无法形成${label}，请重新指定${advice ? `；${advice}` : ''}`)
    }
  }

  /** Upwards from a curve on the ground, out of a wall from one on that; from a straight one, square to the workplane. */
  function riseOf({ kind, sources, points }: SurfaceSketch): Ray | undefined {
    const curves = sources.map((source) => source.points)
    const start = kind.risesFrom?.(curves, points)
    if (!start) return undefined
    const normal = normalOfCurve(curves[0]!) ?? new Vector3(...session.display.workplane.zAxis)
    return leavesCurve(curves[0]!, normal) ? new Ray(start, normal) : undefined
  }

  /**
   * Along an axis nobody sees how deep a corner lies: a surface that is pulled up to it in a front view would lean into the picture.
   * Out of a curve that is seen aslant the way leads into the picture, too.
   */
  function dropUnseenDepth({ kind, sources, points }: SurfaceSketch, point: Vector3, tap: PointerRecord) {
    const curves = sources.map((source) => source.points)
    const start = kind.risesFrom?.(curves, points)
    const context = views.interactionContextOf(tap)
    if (!start || !context || !axisAlignedViews.has(context.view)) return
    const away = context.camera.getWorldDirection(new Vector3())
    const normal = normalOfCurve(curves[0]!)
    if (!normal || isSeenEdgeOn(normal, away)) point.addScaledVector(away, start.clone().sub(point).dot(away))
  }

  /** False while the points make no surface. */
  function finish(sketch: SurfaceSketch): boolean {
    const { kind, sources, points, picture } = sketch
    const isEnough = points.length >= (kind.fewestPoints ?? kind.steps!.length)
    const surface = isEnough ? buildSurface(kind, sources, points, picture) : null
    if (!surface) return false
    // The picture belongs to the surface now: leaving the tool must not find it here.
    sketch.picture = null
    shell.setToolMode('select')
    const unseen = geometry.unseenNote([surface])
    shell.showToast(`${kind.label}已建立；为手机端会话曲面，可撤销，原3DM不变${unseen}`, 4800)
    return true
  }

  function cancel() {
    shell.setToolMode('select')
    shell.showToast('已取消建立曲面，未完成部分没有保留')
  }

  async function loadPictureSurfaceImage(file: File) {
    if (!file.type.startsWith('image/')) {
      shell.showToast('请选择常见图片文件')
      return
    }
    const model = session.opened.currentModel
    const address = URL.createObjectURL(file)
    try {
      const picture = fittingPicture(await new TextureLoader().loadAsync(address), longestPictureSide)
      if (session.opened.currentModel !== model) return
      picture.colorSpace = SRGBColorSpace
      startSurfaceCommand('surface-picture', picture)
      shell.showToast('图片已读取，请在当前工作平面指定两个对角点')
    } catch {
      shell.showToast('图片读取失败，请换一张图片重试')
    } finally {
      URL.revokeObjectURL(address)
    }
  }

  return { startSurfaceCommand, loadPictureSurfaceImage } satisfies Module
}

/** Pixels. The photos of some phones are so large that the browser would close the page over one of them. */
const longestPictureSide = 4096

/** Shows the picture in its own colours, whatever light falls on it. */
function pictureMaterial(map: Texture): MeshBasicMaterial {
  const material = new MeshBasicMaterial({ map, side: DoubleSide, toneMapped: false })
  Object.assign(materialDataOf(material), {
    tavikHasColorTexture: true,
    tavikDisableLighting: true,
    tavikIsSketch: true,
  })
  return material
}
