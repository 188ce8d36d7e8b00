import { Box3, Vector2 } from 'three'
import type { App } from '../app.ts'
import type { SelectionServices } from './services.ts'

export function createSelection(_app: App): SelectionServices {
  return {
    interactionContextOf: () => null,
    activeInteractionContext: () => null,
    quadViewOfEvent: () => '',
    pointerToNdc: () => new Vector2(),
    pointerLayerPoint: () => ({ x: 0, y: 0 }),
    projectToLayerPixels: () => null,

    pickObjectAt: () => null,
    modelHitsAt: () => [],
    handleSelectTap() {},
    pickSectionPlane: () => false,
    quickSelectSectionPlane: () => false,
    isHitOnKeptSideOfSection: () => true,

    resolveSelectionItem: () => null,
    selectObject() {},
    selectItems() {},
    clearSelection() {},
    currentSelectionItems: () => [],
    runSelectionTransition: (change) => change(),
    canRefreshChangedMembersOnly: () => false,
    isAttachedToModel: () => false,
    restorableSelectionItems: () => [],
    resetSelection() {},

    selectAllVisible: () => false,
    invertSelection: () => false,
    selectPrevious: () => false,
    selectByType() {},
    toggleInSelection() {},
    setContinuousAdd() {},
    updateContinuousAddButton() {},
    openSelectByColorDialog() {},
    closeSelectByColorDialog() {},
    selectByColor() {},

    evaluateSelectionFilter: () => ({ allowed: true, category: null, reason: 'disabled' }),
    applySelectionFilter() {},
    invertCheckboxes() {},
    installExclusiveLongPress() {},

    startSelectionLongPress() {},
    clearLongPressTimer() {},
    startZoomWindow: () => false,
    updateRectangleGestureBox() {},
    finishWindowSelection() {},
    finishZoomWindow() {},
    endRectangleGesture() {},

    evaluateSnap: () => ({ ok: false, reason: 'no_candidate' }),
    pickToolPoint: () => null,
    onSnapPointerMove() {},
    dropSnapPreview() {},
    meshHitAt: () => null,
    curveHitAt: () => null,
    readObjectSnapOptions() {},

    selectionBoundsWithLabels: () => new Box3(),
    selectionItemsBounds: () => null,
    primarySelectionBounds: () => null,
    zoomToSelection() {},

    renderSelectionDetails() {},
    updateSelectionToolButtons: () => ({ selectedMembers: [], selectionLocked: false }),

    scheduleBoundsTreeBuild() {},
    disposeBoundsTrees() {},
  }
}
