import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { isMeasurement, type MeasurementMark } from '../base/markup/markup_record.ts'
import type { App, Module } from './app.ts'
import { nearestLabel } from './core/label_geometry.ts'
import type { MarkupTargets } from './markup_drawing.ts'
import type { PlanarMarkups } from './planar_markups.ts'

/** How far beside a label a tap may be, in pixels. */
const tapPadding = { mouse: 7, finger: 14 }

/** Selects the markups that a press on the markup layer can't reach: measurement labels, and texts that are part of the scene. */
export function createMarkupPicks(
  { session, shell, selection, markList, markupTools }: App,
  targets: MarkupTargets,
  { pickPlanarMarkup }: PlanarMarkups,
) {
  /** A command that waits for an object takes what lies below the mark. */
  const isSelecting = () => session.shell.toolMode === 'select' && !session.selection.pendingCommand

  const owners: ((mark: MeasurementMark) => boolean)[] = []
  /** A tap on a mark that is part of something selects that. */
  const selectInstead = (selectOwner: (typeof owners)[number]) => void owners.push(selectOwner)

  function selectMeasurementLabelAtTap(tap: PointerRecord): boolean {
    const mark = isSelecting() && measurementLabelAt(tap)
    if (!mark) return false
    shell.dropDeferredWork()
    shell.endDoubleTap()
    shell.vibrate(12)
    if (owners.some((selectOwner) => selectOwner(mark))) return true
    selectAlone(mark.id)
    shell.showToast('已选中测量标注，可编辑结果、转换样式或删除')
    return true
  }

  function measurementLabelAt({ clientX, clientY, pointerType }: PointerRecord) {
    const labels = session.markList.markupRecords.filter(isMeasurement).flatMap((mark) => {
      const target = targets.get(mark.id)
      return target?.isConnected ? [{ mark, box: target.getBoundingClientRect() }] : []
    })
    const padding = pointerType === 'mouse' ? tapPadding.mouse : tapPadding.finger
    return nearestLabel({ x: clientX, y: clientY }, labels, padding)?.mark ?? null
  }

  function selectPlanarMarkupAt(tap: PointerRecord): boolean {
    const markup = isSelecting() && pickPlanarMarkup(tap)
    if (!markup) return false
    selectAlone(markup.id)
    shell.vibrate(14)
    shell.showToast(`已选中${markup.type === 'dot' ? '平面注解点' : '平面文字'}；可编辑、互转或删除`)
    return true
  }

  function selectAlone(id: string) {
    selection.clearSelection()
    markList.selectMarkup(id)
    markupTools.redrawMarkupLayer()
  }

  selection.takeTapsBefore(selectPlanarMarkupAt)
  selection.takeTapsBefore(selectMeasurementLabelAtTap)
  return { selectInstead } satisfies Module
}
