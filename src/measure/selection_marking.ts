import type { Object3D } from 'three'
import { outermostObjects } from '../base/model/outermost_objects.ts'
import type { App } from './app.ts'

/** More marks at once would hide the model. */
export const mostMarksAtOnce = 50

/** Marks each object of a selection by itself when a tool starts. */
export interface SelectionMeasurement<Target, Marked> {
  /** What is measured, as the user calls it. */
  readonly noun: string
  /** What the tool can't find on any of the objects when all of them fail. */
  readonly missing: string
  /** The part of a selected object that can be measured; null for one that doesn't suit the tool. */
  targetOf(root: Object3D): Target | null
  /** Null when the target has no measure after all. */
  mark(target: Target): Marked | null
  /** Said after the marks were made; `skipped` is empty when every object got one. */
  done(marked: readonly Marked[], skipped: string): string
}

export function createSelectionMarking({ session, shell, selection }: App) {
  /** One object leaves the tool to taps: it is meant for several. */
  function markSelection<Target, Marked>(measurement: SelectionMeasurement<Target, Marked>) {
    const selected = selection.currentSelectionItems().flatMap(({ roots }) => roots)
    const roots = outermostObjects(selected, session.opened.currentModel)
    if (roots.length < 2) return
    const targets = roots.flatMap((root) => measurement.targetOf(root) ?? [])
    shell.showToast(markTargets(targets as Target[], roots.length, measurement), 5200)
  }

  return { markSelection }
}

export type SelectionMarking = ReturnType<typeof createSelectionMarking>

/** Answers what to tell the user. */
function markTargets<Target, Marked>(
  targets: readonly Target[],
  selectedCount: number,
  { noun, missing, mark, done }: SelectionMeasurement<Target, Marked>,
): string {
  if (targets.length === 0) return `当前批量选择中没有可用于${noun}的对象；未生成标记，可继续点击模型`
  if (targets.length > mostMarksAtOnce)
    return `${noun}批量标注一次最多 ${mostMarksAtOnce} 个；当前有 ${targets.length} 个兼容对象，请分批选择，或继续点击模型`
  const marked = targets.map(mark).filter((result) => result !== null)
  if (marked.length === 0) return `批量选择中的兼容对象无法得到稳定${missing}；未生成标记`
  const skipped = selectedCount - marked.length
  return done(marked, skipped > 0 ? `，跳过 ${skipped} 项` : '')
}
