/*
 * Looks for the edges of the selected objects and puts the outcome into one Chinese sentence. An
 * object is first checked for being unsuitable, then answered from the file if that knows its
 * edges, and else from its triangles. The last two draw on separate limits that shrink from object
 * to object, so the order of the selection matters. `analyzeEdges` returns the result as data, and
 * `describeEdgeAnalysis` words it without searching again.
 */
import type { Mesh, Object3D } from 'three'
import { isPlainMesh } from '../../base/model/object_data.ts'
import { isBlockInstance, kindFlags } from '../../base/model/object_kinds.ts'
import type { DisplayQuality } from '../../base/view/settings_record.ts'
import {
  drawnTriangleCount,
  type EdgeMode,
  edgesFromFile,
  edgesFromMesh,
  type FoundEdges,
} from './edge_topology.ts'

/** For all analysed objects together whose edges only the mesh shows: a large selection must not use up the phone's memory. */
const budgets: Readonly<Record<DisplayQuality, { readonly triangles: number; readonly lines: number }>> = {
  performance: { triangles: 40_000, lines: 20_000 },
  balanced: { triangles: 80_000, lines: 40_000 },
  high: { triangles: 120_000, lines: 60_000 },
  ultra: { triangles: 160_000, lines: 80_000 },
}

/** Of edges that the file knows: they need not be looked for, only drawn. */
const mostFileLines = 500_000

/** Why an object has no edges to look for. */
export type UnsuitableObject = 'block' | 'curve' | 'too-large' | 'unsupported'

export interface EdgeAnalysis {
  readonly mode: EdgeMode
  readonly found: readonly { readonly mesh: Mesh; readonly edges: FoundEdges }[]
  readonly skipped: readonly UnsuitableObject[]
}

/**
 * 'unsupported' also covers a plain mesh of which no triangle is drawn.
 */
function unsuitability(object: Object3D): UnsuitableObject | null {
  const { isLine, isPoints, isSprite } = kindFlags(object)
  if (isBlockInstance(object)) return 'block'
  if (isLine || isPoints || isSprite) return 'curve'
  return isPlainMesh(object) && drawnTriangleCount(object.geometry) > 0 ? null : 'unsupported'
}

export function analyzeEdges(
  objects: readonly Object3D[],
  mode: EdgeMode,
  quality: DisplayQuality,
): EdgeAnalysis {
  // A copy, since these numbers are counted down and `budgets` serves later calls too.
  const left = { ...budgets[quality] }
  let fileLinesLeft = mostFileLines
  const found: { mesh: Mesh; edges: FoundEdges }[] = []
  const skipped: UnsuitableObject[] = []
  for (const object of objects) {
    const reason = unsuitability(object)
    if (reason) {
      skipped.push(reason)
      continue
    }
    const mesh = object as Mesh
    const fromFile = edgesFromFile(mesh, mode)
    if (fromFile) {
      const edges = cutLines(fromFile, fileLinesLeft)
      fileLinesLeft -= edges.positions.length / 6
      found.push({ mesh, edges })
      continue
    }
    // Checked before the search, so a mesh that is too large costs no time or memory. The loop
    // goes on, because a smaller one later may still fit.
    if (left.lines === 0 || drawnTriangleCount(mesh.geometry) > left.triangles) {
      skipped.push('too-large')
      continue
    }
    const edges = cutLines(edgesFromMesh(mesh, mode), left.lines)
    // Meshes that share one result each pay for its triangles again.
    left.triangles -= edges.triangleCount
    left.lines -= edges.positions.length / 6
    found.push({ mesh, edges })
  }
  return { mode, found, skipped }
}

/**
 * The result may belong to several meshes of one shape, so it is copied and not changed.
 * `edgeCount` stays whole: with 20,000 lines left, 120,000 numbers remain and the count still
 * tells of all edges.
 */
function cutLines(edges: FoundEdges, mostLines: number): FoundEdges {
  if (edges.positions.length <= mostLines * 6) return edges
  return { ...edges, positions: edges.positions.slice(0, mostLines * 6), truncated: true }
}

const modeNames: Readonly<Record<EdgeMode, string>> = {
  all: '全部边缘',
  naked: '外露边缘',
  'non-manifold': '非流形边缘',
}

export function describeEdgeAnalysis({ mode, found, skipped }: EdgeAnalysis): string {
  const modeName = modeNames[mode]
  if (found.length === 0) return describeFailure(skipped, modeName)
  const sum = (value: (edges: FoundEdges) => number) =>
    found.reduce((total, { edges }) => total + value(edges), 0)
  const count = sum(({ edgeCount }) => edgeCount)
  // In the mode 'non-manifold' these edges are the count itself and would be told twice.
  const nonManifoldCount = mode === 'naked' ? sum((edges) => edges.nonManifoldCount) : 0
  // One object read from its mesh is enough to make the whole sum approximate.
  const isApproximate = found.some(({ edges }) => !edges.exact)
  const cutCount = found.filter(({ edges }) => edges.truncated).length
  const leftOut = skipped.filter((reason) => reason === 'too-large').length
  // Of a display mesh every step of an edge counts.
  const unit = isApproximate ? '条/段' : '条'
  const source = mode === 'naked' ? '网格边界为近似分析' : '依据显示网格近似分析'
  const closed = mode === 'naked' ? '（所选对象边界闭合）' : ''
  return [
    count > 0 ? `发现 ${count} ${unit}${modeName}` : `未发现${modeName}${closed}`,
    skipped.length > leftOut && `跳过 ${skipped.length - leftOut} 项不支持的物件`,
    leftOut > 0 && `已达分析上限，另有 ${leftOut} 项未分析，请分批选择`,
    isApproximate && source,
    cutCount > 0 && `画线已达上限，有 ${cutCount} 个物件的边缘未全部画出`,
    nonManifoldCount > 0 && `另有 ${nonManifoldCount} 条/段非流形边（未计入外露边缘）`,
  ]
    .filter(Boolean)
    .join('；')
}

/**
 * Gives one reason even if there are several, by the order of these checks: a curve and a block
 * together lead to the advice about blocks.
 */
function describeFailure(skipped: readonly UnsuitableObject[], modeName: string): string {
  if (skipped.length === 0) return '请先选中曲面、多重曲面或网格模型'
  if (skipped.includes('block')) return '图块暂不直接分析，请先炸开图块后选择其中的曲面或网格'
  if (skipped.includes('curve')) return `曲线和点没有面边界，不能进行${modeName}分析`
  if (skipped.includes('too-large')) return '所选网格过大，为避免手机闪退未执行边缘分析'
  return '当前选择没有可分析的曲面或网格'
}
