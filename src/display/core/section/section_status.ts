/*
 * Builds the panel's status line from the section's settings and the outcome of the cut, adding
 * the cap and edge parts only where they are enabled.
 */
import type { SectionCapOutcome, SectionPlaneState } from '../../records.ts'

const scopeLabels = { all: '全部物件', selected: '当前所选', layer: '所选图层' } as const

/** The line in the panel that tells whether the cut closed. */
export function sectionStatusText(
  { enabled, label, scope, capEnabled, edgeEnabled }: SectionPlaneState,
  outcome: SectionCapOutcome,
): string {
  if (!enabled) return '剖切已关闭，保留当前面的位置'
  const parts = [label, scopeLabels[scope]]
  if (capEnabled) parts.push(capText(outcome))
  if (edgeEnabled) parts.push(edgeText(outcome))
  return parts.join(' · ')
}

function capText({ state, polygonCount }: SectionCapOutcome): string {
  if (state === 'computing') return '正在计算封口'
  if (state === 'idle') return '封口已开启'
  // Reached once neither computing nor idle applies, so a count of zero means that no closed area
  // was filled.
  return polygonCount > 0 ? `已封闭 ${polygonCount} 处` : '当前位置未形成闭合截面'
}

function edgeText({ state, edgeSegmentCount }: SectionCapOutcome): string {
  if (state === 'computing') return '正在计算边缘'
  return edgeSegmentCount > 0 ? `边缘 ${edgeSegmentCount} 段` : '边缘已开启'
}
