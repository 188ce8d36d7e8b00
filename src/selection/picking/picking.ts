import type { Intersection, Object3D } from 'three'
import type { PointerRecord } from '../../base/interaction/pointer_samples.ts'
import { kindFlags } from '../../base/model/object_kinds.ts'
import { choosePickedHit } from '../../navigation/core/pick_choice.ts'
import type { PickRay } from '../../navigation/pick_ray.ts'
import { setExpanded, setShown } from '../../page/elements/element_state.ts'
import type { InteractionContexts } from '../../views/interaction_context.ts'
import type { App, Module } from '../app.ts'
import { createSectionCut } from './section_cut.ts'
import { createSight } from './sight.ts'
import { surfaceBeside } from './surface_beside.ts'

/** A finger covers more than the tip of a mouse pointer. */
const pickRadiusPx = (pointerType: string | undefined) => (pointerType === 'mouse' ? 14 : 22)

/** Whether something is hidden costs a ray: behind a wall there may be thousands of curves. */
const mostAsked = 12

/** From a tap to the object or the section plane that it means. */
export function createPicking(app: App, contexts: InteractionContexts, ray: PickRay) {
  const { ui, session, shell, opened, navigation, selection, display, notices } = app
  const state = session.selection
  const sight = createSight(app, ray)
  const { cutHitAt } = createSectionCut(app, ray)

  function pickObjectAt(pointer: PointerRecord): Object3D | null {
    if (!session.opened.currentModel) return null
    state.pickRejectionNotified = false
    const context = contexts.interactionContextOf(pointer)
    if (!context) return null
    const radius = ray.worldRadius(context, pickRadiusPx(pointer.pointerType))
    const found = ray.modelHits(pointer, context, radius)
    const cut = cutHitAt(pointer)
    const isOnCut = ({ object }: Intersection) => display.liesOnCut(object)
    // Only texts are drawn over the cut, and what lies on it.
    const isOverCut = ({ object }: Intersection) => opened.isAnnotationObject(object)
    const seen = cut ? [...found.filter(isOnCut), cut, ...found.filter(isOverCut)] : found
    const meant = meantHit(allowedHits(seen), radius, pointer)
    if (meant) return meant.object
    // Lines and points have their radius, surfaces have none.
    if (state.pickRejectionNotified || pointer.pointerType === 'mouse') return null
    return (
      surfaceBeside(ray, pointer, context, (object) => isSolid(object) && isAllowed(object))?.object ?? null
    )
  }

  /** A line wins over a surface, but not from inside or behind it. */
  function meantHit(
    hits: readonly Intersection[],
    radius: number,
    pointer: PointerRecord,
  ): Intersection | null {
    let left = hits
    for (let asked = 0; asked < mostAsked; asked++) {
      const meant = choosePickedHit(left, radius, opened.isAnnotationObject)
      if (!meant || isSolid(meant.object) || isInSight(meant, pointer)) return meant
      left = left.filter(({ object }) => object !== meant.object)
    }
    return left.find(({ object }) => isSolid(object)) ?? null
  }

  const isSolid = (object: Object3D) =>
    kindFlags(object).isMesh === true && !opened.isAnnotationObject(object)

  /** Text dots are drawn over everything, and what nobody may select hides nothing that he may. */
  function isInSight({ object, point }: Intersection, pointer: PointerRecord): boolean {
    return (
      opened.objectTypeOf(object) === 'TextDot' ||
      sight.isInSight({ worldPoint: point.toArray(), object }, pointer, isAllowed)
    )
  }

  const isAllowed = (object: Object3D) => !opened.isEffectivelyLocked(object) && passesFilter(object)

  /** Drops what is locked or filtered out, and says so when nothing else is left. */
  function allowedHits(hits: readonly Intersection[]): Intersection[] {
    const unlocked = hits.filter(({ object }) => !opened.isEffectivelyLocked(object))
    if (unlocked.length === 0 && hits.length > 0) {
      refuse('物件自身锁定可到“选物→解锁物件”点选解除；图层锁请到图层面板解除')
    }
    const wanted = unlocked.filter(({ object }) => passesFilter(object))
    if (wanted.length === 0 && unlocked.length > 0) refuse('当前位置的物件均已被选取过滤器排除')
    return wanted
  }

  function passesFilter(object: Object3D): boolean {
    const isFiltered = state.selectionFilter.enabled && session.shell.toolMode === 'select'
    return !isFiltered || selection.evaluateSelectionFilter(object).allowed
  }

  function refuse(reason: string) {
    state.pickRejectionNotified = true
    shell.showToast(reason)
  }

  function pickSectionPlane(pointer: PointerRecord): boolean {
    const { sectionPlanePlaced, sectionPlaneState, sectionPlaneHandle, sectionPlaneMarker } = session.display
    const context = contexts.interactionContextOf(pointer)
    const isSeen = sectionPlanePlaced && sectionPlaneState.viewportEnabled && sectionPlaneHandle.visible
    if (!context || !isSeen) return false
    const radiusPx = pickRadiusPx(pointer.pointerType)
    const [nearest] = ray.modelHits(pointer, context, ray.worldRadius(context, radiusPx))
    const raycaster = ray.aimRay(pointer, context)
    raycaster.params.Line2 = { threshold: radiusPx }
    // The view that was drawn last may be another one.
    sectionPlaneMarker.material.resolution.set(context.rect.width, context.rect.height)
    // Where the model shows through the plane, only the lines of the frame are the plane's.
    const [plane] = raycaster.intersectObject(nearest ? sectionPlaneMarker : sectionPlaneHandle, false)
    if (!plane || (nearest && nearest.distance + 1e-6 < plane.distance)) return false
    selectSectionPlane()
    shell.showToast('已选中剖切面；操作轴已附着到剖切面中心')
    return true
  }

  function quickSelectSectionPlane(): boolean {
    shell.closeFloatingMenus()
    if (!session.display.sectionPlanePlaced) {
      shell.showToast('当前没有剖切面，请先到“视图→剖切面”绘制')
      return false
    }
    selectSectionPlane()
    shell.showToast(
      session.display.sectionPlaneState.enabled
        ? '已快速选中剖切面；操作轴已加载'
        : '已选中已停用的剖切面；操作轴已加载，可调整后重新启用',
    )
    return true
  }

  function selectSectionPlane() {
    selection.clearSelection({ preserveSectionPlane: true })
    shell.closeFloatingMenus()
    setShown(ui.sectionClippingPanel, false)
    setExpanded(ui.sectionPreviewButton, false)
    navigation.takeRoomBack()
    display.setSectionPlaneSelected(true)
    notices.tell('sectionPlanePicked')
    shell.vibrate(18)
  }

  return { pickObjectAt, pickSectionPlane, quickSelectSectionPlane } satisfies Module
}
