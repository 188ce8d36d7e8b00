/*
 * Recognises two taps that belong together and frames what was selected before the first.
 * handleDoubleTapFraming reads the snapshot kept with the first tap, lets registerTap decide and
 * store the new state, restores the snapshot, frames the view and reports the outcome in a toast.
 * The state between the taps lives in session.shell.doubleTapState and is written through
 * shell.keepFirstTap. The snapshot shows the selection at the time of the call, so a tap has to
 * come through here before it changes the selection.
 */
import { decideDoubleTapFraming, type FramingDecision } from '../base/interaction/double_tap.ts'
import type { PointerLike } from '../base/interaction/pointer_samples.ts'
import { eventTimestamp } from '../base/interaction/pointer_samples.ts'
import type { MarkupRecord } from '../base/markup/markup_record.ts'
import { dataOf } from '../base/model/object_data.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import { viewTitles } from '../base/view/view_names.ts'
import type { SelectionSnapshot } from '../shell/records.ts'
import type { App, Module } from './app.ts'

type Tap = Parameters<App['selection']['handleDoubleTapFraming']>[0]

const hapticMs = 18

/**
 * The first tap of two selects what it hits, or clears the selection. The second one brings back what was selected before
 * and frames that.
 */
export function createDoubleTap(app: App) {
  const {
    session,
    shell,

    navigation,
    selection,

    markList,

    opened,
    display,
    notices,
  } = app
  const state = session.views

  // The selected flag counts only while the plane is placed.
  const isSectionPlaneSelected = () =>
    session.display.sectionPlanePlaced && session.display.sectionPlaneSelected

  // Names the selection by its strongest kind: the section plane, then measurements, then items,
  // then a single object. Marks m1 and m2 give "measurements:m1|m2"; the prefix sets them apart
  // from item keys. With nothing selected it still answers "current-selection", so hasSelection
  // has to be passed beside it.
  function framingSelectionKey(): string {
    if (isSectionPlaneSelected()) return 'section-plane'
    const marks = markList.selectedMeasurements()
    if (marks.length > 0) return `measurements:${marks.map(({ id }) => id).join('|')}`
    const { selectionItems, selectedComponentRecord, primarySelectedObject: object } = session.opened
    if (selectionItems.length > 0) return selectionItems.map(({ key }) => String(key)).join('|')
    return (
      selectedComponentRecord?.key ||
      (object && dataOf(object).attributes?.id) ||
      object?.uuid ||
      'current-selection'
    )
  }

  function handleDoubleTapFraming(tap: Tap, view: ViewportKey = 'single'): boolean {
    // Read before registerTap, which replaces the kept state and with it this snapshot.
    const before = session.shell.doubleTapState?.selectionSnapshot ?? null
    const { shouldFrame, target } = registerTap(tap, view)
    if (!shouldFrame || target === '') return false
    shell.dropDeferredWork()
    // Comes before framing, because navigation is told only what kind of target to frame and not
    // which objects.
    if (!restoreFramingSelection(before)) {
      shell.showToast('原选测量标注已变化，请重新选择后对焦')
      return true
    }
    const framed =
      view === 'single'
        ? navigation.frameForDoubleTap(target)
        : navigation.frameQuadView(view, {
            selectionOnly: target === 'selection',
            allOnly: target === 'all',
          })
    const name = view === 'single' ? '当前视窗' : viewTitles[view]
    // The toast follows what was framed, which need not be the target that was asked for.
    if (framed) {
      shell.vibrate(hapticMs)
      shell.showToast(`${name}${framed === 'selection' ? '已对焦当前选择' : '已显示全部模型'}`)
    } else if (target === 'selection' && markList.selectedMeasurements().length > 0) {
      shell.showToast('所选测量标注暂无有效位置可供对焦')
    } else {
      shell.showToast(opened.describeEmptyView() || '当前没有可见物件可供对焦')
    }
    // True even when nothing could be framed: the pair of taps is used up either way.
    return true
  }

  // Asks the same question as registerTap but drops the resulting state, so asking does not count
  // as a tap.
  function isSecondTap(event: PointerLike, view: ViewportKey = 'single'): boolean {
    const { quadViewActive, activeQuadView } = session.views
    return decideDoubleTapFraming(session.shell.doubleTapState, {
      time: eventTimestamp(event),
      x: event.clientX,
      y: event.clientY,
      viewportKey: view,
      activeViewportKey: quadViewActive ? activeQuadView : 'single',
      interactionMode: session.shell.toolMode,
      modelAvailable: session.opened.currentModel !== null,
    }).shouldFrame
  }

  /** Keeps a first tap together with what is selected at that time. */
  function registerTap(tap: Tap, view: ViewportKey): FramingDecision {
    const hasSelection =
      session.opened.primarySelectedObject !== null ||
      markList.selectedMeasurements().length > 0 ||
      isSectionPlaneSelected()
    const decision = decideDoubleTapFraming(session.shell.doubleTapState, {
      time: eventTimestamp(tap),
      x: tap.clientX,
      y: tap.clientY,
      viewportKey: view,
      activeViewportKey: state.quadViewActive ? state.activeQuadView : 'single',
      interactionMode: session.shell.toolMode,
      hasSelection,
      selectionKey: framingSelectionKey(),
      modelAvailable: session.opened.currentModel !== null,
    })
    // A null state is passed on as null and forgets the first tap; otherwise the snapshot travels
    // with it.
    shell.keepFirstTap(decision.state && { ...decision.state, selectionSnapshot: takeSnapshot() })
    return decision
  }

  // Fields stay absent for what was not selected. An empty snapshot is therefore valid, and
  // restoring it clears the selection.
  function takeSnapshot(): SelectionSnapshot {
    const { primarySelectedObject, selectionItems, selectionKind } = session.opened
    const snapshot: SelectionSnapshot = {}
    if (primarySelectedObject && selectionItems.length > 0) {
      // A copy of the list, so that later changes to the selected list do not reach the snapshot.
      snapshot.items = [...selectionItems]
      snapshot.kind = selectionKind || 'mixed'
    }
    // The id is kept beside the record so that isUsable notices when the same record carries
    // another id later.
    const remember = (record: MarkupRecord) => ({ record, id: record.id })
    const marks = markList.selectedMeasurements()
    if (marks.length > 0 && session.opened.currentModel) {
      snapshot.model = session.opened.currentModel
      snapshot.measurements = marks.map(remember)
      snapshot.markups = markList.selectedMarkups().map(remember)
    }
    if (isSectionPlaneSelected()) snapshot.sectionPlane = true
    return snapshot
  }

  /** False when a mark of the snapshot is gone or became another one: nothing is selected then. */
  function restoreFramingSelection(snapshot: SelectionSnapshot | null): boolean {
    const { items, kind, model, measurements, markups = [], sectionPlane } = snapshot ?? {}
    if (measurements) {
      // Checked before anything is touched. One missing measurement of three is enough to refuse,
      // and the present selection then stays as it is.
      const intact = measurements.every(({ record, id }) => isUsable(record, id, 'measurement'))
      if (model !== session.opened.currentModel || !intact) return false
    }
    // A plane that was removed in the meantime is passed over, and the items are restored or the
    // selection cleared instead.
    const planeIsBack = sectionPlane === true && session.display.sectionPlanePlaced
    if (planeIsBack) {
      selection.clearSelection({ preserveSectionPlane: true })
      display.setSectionPlaneSelected(true)
    } else if (items) {
      selection.selectItems(items, kind, { preserveView: true })
    } else {
      selection.clearSelection()
    }
    if (measurements) {
      // Other marks that are gone are left out quietly; only measurements can make the restoring
      // fail.
      markList.selectMarkups(markups.filter(({ record, id }) => isUsable(record, id)).map(({ id }) => id))
      notices.tell('marksChanged')
    }
    if (planeIsBack) notices.tell('sectionPlanePicked')
    return true
  }

  // Compares the record itself, not just its id: a new record under an old id does not count as
  // the one remembered.
  function isUsable(remembered: object, id: string, type?: string): boolean {
    const record = session.markList.markupRecords.find((markup) => markup === remembered)
    return (
      record !== undefined &&
      record.id === id &&
      (type === undefined || record.type === type) &&
      !markList.isMarkupOnRemovedObject(record)
    )
  }

  return { isSecondTap, handleDoubleTapFraming } satisfies Module
}
