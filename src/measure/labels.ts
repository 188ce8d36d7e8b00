/*
 * Builds the text and layout of a mark's label, and fills the information strip from the same
 * sources. Both ask the mark's kind first, giving it freshly resolved points and the current mark,
 * and fall back to the label lines or stored text where it has no answer.
 */
import {
  isAnnotationLabel,
  isMeasurement,
  type MarkupRecord,
  type MeasurementMark,
} from '../base/markup/markup_record.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import type { CurrentValues } from './current_values.ts'
import { kindOfMark, type MeasurementKinds } from './kinds/index.ts'
import type { MeasurementLabelSpec } from './records.ts'

/** What marks say: in their labels, and in the information strip while one is selected. */
export function createLabels(
  { ui, session, measure }: App,
  kinds: MeasurementKinds,
  { currentMark }: CurrentValues,
) {
  function measurementLabelLines(mark: MeasurementMark): string[] {
    // A label override wins before the kind is asked: "a \n b" gives the lines "a" and "b". An
    // empty override counts as none.
    if (mark.labelOverride) return mark.labelOverride.split('\n').map((line) => line.trim())
    const points = measure.resolveMeasurementPoints(mark)
    const lines = kindOfMark(kinds, mark)?.labelLines(points, currentMark(mark) ?? mark)
    return lines ?? [mark.text]
  }

  function measurementLabelSpec(mark: MeasurementMark): MeasurementLabelSpec {
    const lines = measurementLabelLines(mark)
    const capsule = isAnnotationLabel(mark)
    const { figure = 'lines' } = kindOfMark(kinds, mark) ?? {}
    const isPointer = figure === 'pointer'
    // A pointer is never centered, even as a capsule, so it keeps its 34 pixel gap; other capsules
    // get 0 and the rest 9.
    const centered = capsule && !isPointer
    return {
      lines,
      shortLines: mark.labelOverride ? lines : shortened(lines),
      text: lines.join('\n'),
      capsule,
      figure,
      centered,
      gapPx: centered ? 0 : isPointer ? 34 : 9,
      fontWeight: capsule ? 650 : 800,
      paddingX: 7,
      paddingY: 4,
    }
  }

  function showMeasurementInfo(selected: readonly MarkupRecord[]) {
    const [mark] = selected
    const isShown = selected.length === 1 && isMeasurement(mark!)
    // While an object is selected, the strip and the viewport class keep their state instead of
    // being cleared here.
    if (!isShown && session.opened.primarySelectedObject) return
    if (isShown) {
      const { title = '测量标注', line } = describeMark(mark)
      ui.objectInfoTitle.textContent = title
      ui.objectInfoLine.textContent = line
    }
    setShown(ui.objectInfo, isShown)
    ui.objectInfo.classList.remove('is-multi')
    ui.viewport.classList.toggle('has-selection', isShown)
  }

  function describeMark(mark: MeasurementMark): { title?: string; line: string } {
    const { describe } = kindOfMark(kinds, mark) ?? {}
    return (
      describe?.(measure.resolveMeasurementPoints(mark), currentMark(mark) ?? mark) ?? {
        line: measurementLabelLines(mark).join(' '),
      }
    )
  }

  return { measurementLabelSpec, showMeasurementInfo } satisfies Module
}

/** Without the name of what was measured, and in millimetres as drawings are. Of several lines each needs its name. */
function shortened(lines: string[]): string[] {
  // "L 12.5 mm" becomes "12.5". Only one leading word without digits goes, and a leading ≈ stays.
  return lines.length === 1 ? [lines[0]!.replace(/^[^\d\s≈]+\s/, '').replace(/\smm$/, '')] : lines
}
