/*
 * Keeps the lines of an edge analysis in the session and turns them into merged line objects.
 * showAnalysedEdges stores the lines by object and asks for a restyle of the objects concerned;
 * the merge kind reads them back from the same map, mesh by mesh. One material serves all merged
 * lines, so a new colour is a change of one uniform.
 */
import { Color, type Mesh, type Object3D } from 'three'
import type { EdgeLines } from '../../base/geometry/feature_edges.ts'
import { toHexColor } from '../../base/view/colors.ts'
import { defaultNakedEdgeColor } from '../../base/view/settings_record.ts'
import type { App, Module } from '../app.ts'
import { createEdgeLineMaterial } from '../core/edge_line_material.ts'
import { largestLineCount, makeEdgeLineObject } from '../core/edge_line_table.ts'
import type { MergeKind, MergeTraits } from '../core/merged/merged_set.ts'

/** Above the outline of what is selected: that is what was analysed. */
const renderOrder = 860
const widthPx = 3

interface AnalysedTraits extends MergeTraits {
  readonly content: EdgeLines
}

/** Draws the lines that the edge analysis found. */
export function createAnalysedEdges({ session, display }: App) {
  const material = createEdgeLineMaterial({ color: new Color(), opacity: 1, width: widthPx, onTop: true })
  const linesOf = (mesh: Mesh) => session.display.edgeAnalysisLines.get(mesh)

  const analysedEdges: MergeKind<Mesh, AnalysedTraits> = {
    capacity: largestLineCount,
    traitsOf(mesh) {
      const content = linesOf(mesh)
      // Two ends of three numbers make a line: 12 positions give a size of 2. A mesh without lines
      // gives null.
      return content ? { key: '', content, size: content.positions.length / 6 } : null
    },
    merge(parts) {
      const placed = parts.map(({ traits, matrixWorld }) => ({ lines: traits.content, matrixWorld }))
      const merged = makeEdgeLineObject(placed, material, () => false)
      merged.drawable.renderOrder = renderOrder
      return merged
    },
  }

  function refreshAnalysisColor() {
    const { nakedEdgeColor } = session.shell.displaySettings
    material.uniforms.color.value.set(toHexColor(nakedEdgeColor, defaultNakedEdgeColor))
  }

  /** Nothing looks different but where lines come or go. */
  function showAnalysedEdges(lines: ReadonlyMap<Object3D, EdgeLines>) {
    // Read before the old map is replaced: an object that loses its lines is only in that one, and
    // would otherwise not be restyled.
    const objects = new Set([...session.display.edgeAnalysisLines.keys(), ...lines.keys()])
    session.display.edgeAnalysisLines = lines
    display.restyle([...objects], display.modelChanged)
  }

  return { analysedEdges, showAnalysedEdges, refreshAnalysisColor } satisfies Module
}

export type AnalysedEdges = ReturnType<typeof createAnalysedEdges>
