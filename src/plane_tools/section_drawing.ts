/*
 * Turns two taps into a new section plane. A dialog offers the directions; starting a drawing
 * builds a draw plane, turns the view towards it and gives the shell a tool record that receives
 * the taps. The first corner waits in that record, while the second goes straight to the finishing
 * step, which places the plane through the panel's undoable replacement, leaves the tool and opens
 * the panel. An announced cancel uses the same record to put the former view back.
 */
import { Box3, Vector3 } from 'three'
import { rotationToAxes } from '../base/geometry/plane_basis.ts'
import type { Point3 } from '../base/geometry/points.ts'
import { unknownUnitMm } from '../base/geometry/units.ts'
import type { PointerRecord } from '../base/interaction/pointer_samples.ts'
import { ownTool, type RunningTool } from '../base/interaction/running_tool.ts'
import { isPlainMesh } from '../base/model/object_data.ts'
import {
  rectangleFromCorners,
  sectionDrawPlane,
  wayToDrawnOver,
} from '../display/core/section/section_geometry.ts'
import type { SectionDrawPlane, SectionOrientation } from '../display/records.ts'
import type { SectionScene } from '../display/section/section_scene.ts'
import { isShown, setExpanded } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/**
 * Divided by the size of a model unit before it is compared: in a model drawn in metres, 5 / 1000
 * gives 0.005 units.
 */
const shortestSideMm = 5
const title = '绘制剖切面'
/** The view that looks straight at the plane that is drawn on. */
const viewOfOrientation = { horizontal: 'top', 'vertical-x': 'front', 'vertical-y': 'right' } as const

interface SectionDrawing extends RunningTool {
  readonly plane: SectionDrawPlane
  /** No view looks straight at the plane: towards its horizon a corner would be anywhere. */
  readonly isFreelySeen: boolean
  /** The first corner, once it was tapped. */
  readonly points: Point3[]
  /** As it was before the drawing chose its own. */
  showFormerView(): void
}

/** Makes a new section plane: the choice of its direction, then two corners of its frame. */
export function createSectionDrawing(
  { ui, session, shell, planeTools, navigation, markupTools, edit, views, display, opened }: App,
  { isNewCutFlipped }: SectionScene,
) {
  const state = session.display
  const runningDrawing = () =>
    ownTool<SectionDrawing>(session.shell.runningTool, (mode) => mode === 'section-plane-draw')

  function openSectionPlaneCreateDialog() {
    if (!session.opened.currentModel) {
      shell.showToast('请先打开3DM模型')
      return
    }
    shell.closeFloatingMenus()
    setExpanded(ui.sectionPreviewButton, true)
    shell.setDialogOpen(ui.sectionPlaneCreateDialog, true)
    // Waits a frame, since an element that is still hidden cannot take the focus.
    requestAnimationFrame(() =>
      ui.sectionPlaneCreateDialog.querySelector<HTMLElement>('[data-section-plane-orientation]')?.focus(),
    )
  }

  function closeSectionPlaneCreateDialog({ restoreFocus = false }: { restoreFocus?: boolean } = {}) {
    shell.setDialogOpen(ui.sectionPlaneCreateDialog, false, restoreFocus ? ui.sectionPreviewButton : null)
    // The button stands for the dialog and for the panel, so closing the dialog must not fold it
    // while the panel is shown.
    if (!isShown(ui.sectionClippingPanel)) setExpanded(ui.sectionPreviewButton, false)
  }

  function startSectionPlaneDrawing(orientation: SectionOrientation) {
    closeSectionPlaneCreateDialog()
    shell.closeFloatingMenus()
    // The order matters: the four views are noted and left first, then the single camera is
    // remembered, and only then does the preset move it. showFormerView goes the other way, camera
    // first and four views last.
    const hadFourViews = session.views.quadViewActive
    if (hadFourViews) navigation.setQuadViewEnabled(false)
    const formerView = navigation.currentCameraAsNamedView()
    if (orientation !== 'workplane') navigation.frameViewPreset(viewOfOrientation[orientation])
    edit.disableTransformGizmo({ announce: false })
    // Not of what the plane before this one has left.
    const middle = display.currentVisibleBounds({ withCutAway: true }).getCenter(new Vector3()).toArray()
    const drawing: SectionDrawing = {
      mode: 'section-plane-draw',
      menu: 'view',
      plane: sectionDrawPlane(orientation, middle, state.workplane),
      isFreelySeen: orientation === 'workplane',
      points: [],
      takeTap: (tap) => takeTap(drawing, tap),
      showGuide: () => showPrompt(drawing),
      // Holds at most one corner, because the second is never stored. Without a corner, pop
      // answers undefined and changes nothing.
      undoStep: () => drawing.points.pop(),
      cancel: cancelSectionPlaneDrawing,
      showFormerView() {
        // A drawing on the workplane left the camera alone, so there is no view to put back.
        if (orientation !== 'workplane')
          navigation.applyNamedView(formerView, { announce: false, applyMode: false })
        if (hadFourViews) navigation.setQuadViewEnabled(true)
      },
    }
    shell.startTool(drawing)
    shell.showToast('请在模型中指定剖切面矩形的两个对角点')
  }

  function showPrompt({ points }: SectionDrawing) {
    const hasCorner = points.length > 0
    const text = hasCorner ? '请点击矩形的对角点' : `点击矩形第1个角点；${views.navigationHintText()}`
    const step = hasCorner ? 2 : 1
    shell.showToolGuide(title, text, { step, total: 2 })
  }

  function takeTap(drawing: SectionDrawing, tap: PointerRecord) {
    const picked = markupTools.pickMarkupPlanePoint(tap, drawing.plane)
    if (!picked.ok || (drawing.isFreelySeen && isFarOut(picked.point))) {
      shell.showToast('当前视线与绘制平面平行，请调整视图后重试')
      return
    }
    // The first corner stays in the list while the second is tried, so after a rectangle that is
    // too small just the second has to be tapped again.
    const [corner] = drawing.points
    if (corner) {
      finishRectangle(drawing, corner, picked.point)
    } else {
      drawing.points.push(picked.point)
      shell.vibrate(14)
    }
  }

  // Measures against the diagonal of the visible bounds: a box of 3 by 4 by 12 has a diagonal of
  // 13, so a corner 14 away from the box is refused and one 12 away is taken. Inside the box the
  // distance is 0.
  function isFarOut(corner: Point3): boolean {
    const box = display.currentVisibleBounds({ withCutAway: true })
    return box.distanceToPoint(new Vector3(...corner)) > box.min.distanceTo(box.max)
  }

  function finishRectangle({ plane, isFreelySeen }: SectionDrawing, corner: Point3, opposite: Point3) {
    const shortestSide = shortestSideMm / (opened.millimetersPerModelUnit() ?? unknownUnitMm)
    const rectangle = rectangleFromCorners(plane, corner, opposite, shortestSide)
    if (!rectangle) {
      shell.showToast('矩形太小，请重新指定第2个角点')
      return
    }
    const { center, width, height } = rectangle
    // A view straight along the normal does not show how deep the plane lies, so the centre is
    // shifted along the normal by a way worked out from the mesh boxes and the drawn frame. Width
    // and height stay as drawn. A plane drawn on the workplane stays there.
    if (!isFreelySeen) {
      // setFromPoints sorts the coordinates, so the corners may be tapped in either order.
      const frame = new Box3().setFromPoints([new Vector3(...corner), new Vector3(...opposite)])
      const normal = new Vector3(...plane.normal)
      center.addScaledVector(normal, wayToDrawnOver(surfaceBoxes(), frame, normal))
    }
    const refusal = planeTools.replaceSectionPlane('新建剖切面', () => {
      // The drawn size travels as the scale along the plane's own axes, with 1 along the normal.
      const place = {
        position: center.toArray(),
        quaternion: rotationToAxes(plane.xAxis, plane.yAxis, plane.normal).toArray(),
        scale: new Vector3(width, height, 1).toArray(),
      }
      // Settings of the former plane, such as cap and edges, carry over; the cut and the visible
      // plane are switched on whatever they were.
      display.placeSectionPlane(place, { ...state.sectionPlaneState, enabled: true, viewportEnabled: true })
    })
    // The tool then keeps running with its first corner, and the second tap can be repeated.
    if (refusal === 'failed') return
    leaveDrawing()
    // From straight in front the arrow that moves the cut would point at the eye.
    if (session.views.singleViewPreset !== 'iso') navigation.frameViewPreset('iso')
    // isNewCutFlipped gets no arguments, so it can only judge by shared state; it is asked once
    // the plane is placed and the view has turned.
    display.changeSectionPlane({ flipped: isNewCutFlipped() })
    // Returns at once unless a plane is placed, so it cannot move ahead of the replacement.
    planeTools.openSectionPanel()
    // What is left, beside the panel.
    navigation.frameForDoubleTap()
    navigation.slideIntoFreeView(edit.gizmoHandlePlaces())
    navigation.awaitRoom()
    shell.vibrate(24)
    shell.showToast('剖切面已建立；操作轴已自动加载，箭头指向保留显示的一侧')
  }

  // Entries without an object, and objects that are not plain meshes, do not count as surfaces to
  // lay the plane on.
  const surfaceBoxes = () =>
    [...display.shownThings()]
      .filter(({ object }) => object !== null && isPlainMesh(object))
      .map(({ box }) => box)

  function leaveDrawing() {
    shell.setToolMode('select')
    planeTools.syncSectionPanel()
  }

  // The record is fetched before the tool is left, for afterwards it would no longer be found as
  // the running tool. A silent cancel leaves the camera where the drawing had put it; without a
  // running drawing the answer is false.
  function cancelSectionPlaneDrawing({ announce = true }: { announce?: boolean } = {}): boolean {
    const drawing = runningDrawing()
    if (!drawing) return false
    leaveDrawing()
    if (announce) {
      drawing.showFormerView()
      shell.showToast('已取消绘制剖切面')
    }
    return true
  }

  return {
    openSectionPlaneCreateDialog,
    closeSectionPlaneCreateDialog,
    startSectionPlaneDrawing,
    cancelSectionPlaneDrawing,
  } satisfies Module
}
