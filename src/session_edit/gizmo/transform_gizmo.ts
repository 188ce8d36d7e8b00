/*
 * Keeps one pivot and its handle figure on whatever the selection offers for transforming. An
 * attachment asks for the targets, finds a center, places the pivot and shows the figure; when
 * that fails the handles are usually taken away. Switching on or off and picking the section plane
 * end in the same attachment, so visibility is decided in one place. `attachedRoots` remembers
 * what the handles stand on, which lets a repeated attachment leave a running drag alone.
 * Measuring the faces is put off until `syncScaleHandleBounds` asks for it.
 */
import { Object3D, Quaternion, Vector3 } from 'three'
import type { ScreenPoint } from '../../base/geometry/points.ts'
import { worldBoxResult } from '../../base/model/precise_bounds.ts'
import { isShown } from '../../page/elements/element_state.ts'
import type { App, Module } from '../app.ts'
import { GizmoFigure } from '../core/gizmo_figure.ts'
import { computeRootsWorldBounds, negativeFaceDistances } from '../core/pivot_extents.ts'
import type { SessionEditParts } from '../parts.ts'
import { areSameRoots, type SelectionQueries } from '../selection_queries.ts'
import type { SessionEditServices } from '../services.ts'

/**
 * Where the gizmo stands. It sits on what is selected, in the tools that select, for as long as it is switched on; the
 * pivot's matrix is what every transform starts from.
 */
export function createTransformGizmo(
  { ui, session, shell, display, navigation, selection, edit, opened }: App,
  { transformTargets }: SelectionQueries,
) {
  const state = session.edit
  const pivot = new Object3D()
  pivot.name = 'Tavik操作轴会话中心'
  const figure = new GizmoFigure(pivot)
  let attachedRoots: readonly Object3D[] = []
  let facesAreKnown = false

  function createTransformGizmo() {
    display.addGizmo(pivot, figure)
    navigation.bindGizmosToActiveView()
  }

  const bindGizmosToView: SessionEditParts['bindGizmosToView'] = (camera, element) => {
    // A drag measures with the view that it began in.
    if (figure.view && (figure.view.element !== element || figure.view.camera !== camera)) {
      // Cancelled before `figure.view` is replaced, so the gesture still ends with the view it was
      // measured in.
      edit.cancelGizmoGesture({ resync: false })
    }
    figure.view = { camera, element }
  }

  const isSelecting = () => session.shell.toolMode === 'select' || session.shell.toolMode === 'zoom-selected'

  // True while the handles are on only because the section plane brought them. Every call of
  // `setTransformGizmoEnabled` clears it, so a switch by the user makes the handles stay.
  let cameWithPlane = false

  function bringGizmoToSectionPlane() {
    // Read before the switch, which changes both values. Picking the plane again keeps an earlier
    // true, although the handles are already on by then.
    const leavesWithPlane = cameWithPlane || !state.transformGizmoEnabled
    setTransformGizmoEnabled(true, { announce: false })
    cameWithPlane = leavesWithPlane
  }

  function setTransformGizmoEnabled(on: boolean, { announce = true } = {}) {
    cameWithPlane = false
    state.transformGizmoEnabled = on
    // Switching in either direction forgets that the panel was closed, so the next attachment may
    // show it again.
    state.transformPanelClosed = false
    if (!on) {
      edit.closeTransformPrecisionDialog({ restoreFocus: false })
      // With the state already false this finds no targets, and so detaches the handles and hides
      // the panel.
      edit.attachTransformGizmo()
      navigation.refreshViewControls()
      if (announce) shell.showToast('操作轴已关闭')
      return
    }
    navigation.stopAutoOrbit({ closePanel: true })
    shell.closeFloatingMenus()
    edit.attachTransformGizmo()
    if (!announce) return
    const { ok, sectionPlane } = { sectionPlane: false, ...transformTargets() }
    const locked = ok ? '' : selection.describeLocked()
    const text = ok
      ? `${sectionPlane ? '剖切面' : '物件'}操作轴已开启；调整只在本次打开中有效`
      : `操作轴已开启；${locked && `${locked}，`}选中可编辑物件后将自动附着到包围盒中心`
    shell.showToast(text, 3600)
  }

  const attachTransformGizmo: SessionEditServices['attachTransformGizmo'] = (options) =>
    opened.withPassCache(() => attachToSelection(options))

  function attachToSelection({
    fallbackCenter,
    detachOnInvalid = true,
  }: Parameters<SessionEditServices['attachTransformGizmo']>[0] = {}): boolean {
    // The switch clears `cameWithPlane` before it attaches again, so the nested call does not come
    // back into this branch. That call has done the detaching, and nothing is left to do here.
    if (cameWithPlane && !session.display.sectionPlaneSelected) {
      setTransformGizmoEnabled(false, { announce: false })
      return false
    }
    const targets = state.transformGizmoEnabled && isSelecting() ? transformTargets() : null
    // A hidden figure never counts as the same, even when the roots are equal.
    const isSame = figure.visible && areSameRoots(attachedRoots, targets?.roots ?? [])
    // A drag goes on when nothing has changed for it.
    if (isSame && edit.hasGizmoGesture()) return true
    const center = targets?.ok ? (fallbackCenter ?? centerOf(targets.roots, targets.sectionPlane)) : null
    // Without valid targets the handles go in any case. With valid targets but no center they go,
    // with a toast, only under `detachOnInvalid`; otherwise they stay where they were. The answer
    // is false either way.
    if (!targets?.ok || !center) {
      if (targets?.ok && detachOnInvalid) shell.showToast('当前选择没有可用于放置操作轴的模型范围')
      if (!targets?.ok || detachOnInvalid) {
        detachTransformGizmo()
        edit.setTransformPanelVisible(false)
      }
      edit.refreshEditMenuState()
      return false
    }
    edit.cancelGizmoGesture({ resync: false })
    // After a drag the panel stays away when a menu has closed it: it covers a good part of the view.
    if (!fallbackCenter) edit.setTransformPanelVisible(true)
    attachedRoots = targets.roots
    placePivot(center)
    figure.visible = true
    // The old distances belong to the former place. They stand at zero until
    // `syncScaleHandleBounds` measures again.
    facesAreKnown = false
    figure.faceDistances.setScalar(0)
    edit.refreshTransformPanel()
    // `isSame` was taken before the figure changed. Attaching again to the same roots, as after a
    // move, therefore does not slide the view.
    if (!isSame && isPanelOnHandles()) navigation.slideIntoFreeView(handlePlaces())
    display.overlayChanged()
    return true
  }

  const handlePlaces = () => figure.grips().flatMap(({ points }) => points)

  function isPanelOnHandles(): boolean {
    if (!isShown(ui.transformPanel)) return false
    const { left, top, right, bottom } = ui.transformPanel.getBoundingClientRect()
    const view = figure.view!.element.getBoundingClientRect()
    // Grips are measured from the corner of the view, the panel from that of the window. With the
    // view at left 100, a grip at x 50 lies at 150, which a panel from 120 to 300 covers. A point
    // exactly on the panel's edge is not covered.
    const isCovered = ({ x, y }: ScreenPoint) =>
      x + view.left > left && x + view.left < right && y + view.top > top && y + view.top < bottom
    return figure.gripsOnScreen().some(({ points }) => points.some(isCovered))
  }

  // The section plane gives its own position. Otherwise the box of the primary selection is
  // preferred and the box of all roots is the fallback; null when neither can be measured.
  function centerOf(roots: readonly Object3D[], sectionPlane: boolean): Vector3 | null {
    if (sectionPlane) return roots[0]!.getWorldPosition(new Vector3())
    const selected = worldBoxResult(selection.primarySelectionBounds())
    const measured = selected.ok ? selected : computeRootsWorldBounds(roots)
    return measured.ok ? measured.box.getCenter(new Vector3()) : null
  }

  /** In the frame of the world, or of the one selected object. */
  function placePivot({ x, y, z }: { x: number; y: number; z: number }) {
    const [root] = attachedRoots
    figure.isLocal = state.gizmoSpace === 'local' && attachedRoots.length === 1
    pivot.position.set(x, y, z)
    // The pivot's matrix starts every transform, so a scale left over from before would enter the
    // next one.
    pivot.scale.setScalar(1)
    if (figure.isLocal) root!.getWorldQuaternion(pivot.quaternion)
    else pivot.quaternion.copy(new Quaternion())
    // `syncScaleHandleBounds` reads `matrixWorld`, which would still hold the former place without
    // this.
    pivot.updateMatrixWorld()
  }

  // The roots and the active handle are cleared even when the figure is hidden already; only a
  // visible figure needs a redraw.
  function detachTransformGizmo() {
    edit.cancelGizmoGesture({ resync: false })
    attachedRoots = []
    figure.active = null
    if (!figure.visible) return
    figure.visible = false
    display.overlayChanged()
  }

  /** Measuring visits every point of the selection: once for each place of the gizmo, and not before it is drawn. */
  function syncScaleHandleBounds() {
    if (!figure.visible || facesAreKnown) return
    facesAreKnown = true
    figure.faceDistances.copy(negativeFaceDistances(attachedRoots, pivot.matrixWorld))
  }

  function setGizmoSize(size: number) {
    figure.handleSize = size
  }

  return {
    pivot,
    figure,
    createTransformGizmo,
    bindGizmosToView,
    setTransformGizmoEnabled,
    bringGizmoToSectionPlane,
    // Silent unless asked otherwise, whereas `setTransformGizmoEnabled` announces by default.
    disableTransformGizmo: ({ announce = false } = {}) => setTransformGizmoEnabled(false, { announce }),
    attachTransformGizmo,
    detachTransformGizmo,
    gizmoHandlePlaces: handlePlaces,
    syncScaleHandleBounds,
    setGizmoSize,
  } satisfies Module
}

export type TransformGizmo = ReturnType<typeof createTransformGizmo>
