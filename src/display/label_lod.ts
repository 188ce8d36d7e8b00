/*
 * Decides which dimensions and texts show for the active camera. A call to schedule starts a
 * timer, the timer starts the scale pass of the display, and updateAnnotationLabelLod judges the
 * annotations, publishes the two sets in session.display and sets the visibility of each member.
 * The timer and the time of the last pass are shared, so that a moving camera causes one pass per
 * interval and not one per frame.
 */
import { Frustum, Matrix4, type Object3D, Vector3 } from 'three'
import { dataOf } from '../base/model/object_data.ts'
import { kindFlags } from '../base/model/object_kinds.ts'
import { pixelsPerWorldUnit } from '../base/view/camera_math.ts'
import { acceptAnnotationLabel } from '../open_model/core/size_tiers.ts'
import type { ObjectLookups } from '../open_model/object_lookups.ts'
import type { LogicalAnnotation } from '../open_model/records.ts'
import type { App, Module } from './app.ts'

/** Between two passes while the camera moves, in milliseconds. */
const PASS_INTERVAL_MS = 120

/**
 * Façade drawings carry tens of thousands of dimensions and texts. This decides for the current camera which of them
 * show: those in the view and, on very heavy drawings, only the largest on the screen.
 */
export function createLabelLod({ ui, session, display }: App, lookups: ObjectLookups) {
  const state = session.opened
  // At most one pass is waiting. Only updateAnnotationLabelLod and resetAnnotationLod set this
  // back to null, so the scale pass has to reach the former, or later unforced calls would return
  // early.
  let timer: ReturnType<typeof setTimeout> | null = null
  /** Monotonic milliseconds; 0 before the first pass. */
  let lastPass = 0

  function scheduleAnnotationLodUpdate(forced = false) {
    if (state.logicalAnnotations.length === 0) return
    if (timer !== null) {
      // A waiting pass will use the camera as it is by then, so another request adds nothing. A
      // forced one replaces it to run without the delay.
      if (!forced) return
      clearTimeout(timer)
    }
    const sinceLast = performance.now() - lastPass
    // A request 40 ms after the last pass waits 80 ms; one after 500 ms runs at the next chance.
    const delay = forced ? 0 : Math.max(0, PASS_INTERVAL_MS - sinceLast)
    timer = setTimeout(display.runAnnotationScalePass, delay)
  }

  function resetAnnotationLod() {
    if (timer !== null) clearTimeout(timer)
    timer = null
    lastPass = 0
    session.display.annotationsOutOfView = new Set()
    session.display.annotationsLeftOut = new Set()
  }

  function updateAnnotationLabelLod() {
    // Stands before the early return, so that scheduling works again even when there is nothing to
    // judge.
    timer = null
    lastPass = performance.now()
    if (!state.currentModel || state.logicalAnnotations.length === 0) return

    const { outOfView, leftOut } = judgeAnnotations()
    session.display.annotationsOutOfView = outOfView
    session.display.annotationsLeftOut = leftOut
    for (const annotation of state.logicalAnnotations) {
      const isInView = !outOfView.has(annotation)
      const isLeftOut = leftOut.has(annotation)
      for (const member of annotation.members) {
        // The lines of a dimension stay when its label is left out.
        const shown = !isLeftOut || Boolean(kindFlags(member).isLine)
        // Being in view and having room can only take visibility away: a member whose base state
        // is hidden stays hidden.
        member.visible = dataOf(member).tavikBaseVisible === true && isInView && shown
      }
    }
    display.runAnnotationLabelPass()
  }

  function judgeAnnotations() {
    const profile = state.modelPerformancePolicy
    const camera = session.views.activeCamera
    // Also renews matrixWorldInverse, from which the frustum is built; otherwise a camera that has
    // just moved would be judged by its old place.
    camera.updateMatrixWorld()
    const view = new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse)
    const frustum = new Frustum().setFromProjectionMatrix(view)
    const direction = camera.getWorldDirection(new Vector3())
    // Falls back to the viewport while the canvas has no height, and to 1 so that the scale never
    // comes from a height of 0.
    const height = Math.max(1, ui.canvas.clientHeight || ui.viewport.clientHeight)
    const selectedRoots = selectedAnnotationRoots()
    const { selectedMembers } = session.opened

    const outOfView = new Set<LogicalAnnotation>()
    const leftOut = new Set<LogicalAnnotation>()
    const candidates: { annotation: LogicalAnnotation; span: number; distance: number }[] = []
    for (const annotation of state.logicalAnnotations) {
      const { root, members, anchor, bounds } = annotation
      if (!members.some((member) => dataOf(member).tavikBaseVisible === true)) {
        // When its layer is shown, it comes with those that have room, and not with all others before.
        leftOut.add(annotation)
        continue
      }
      // The four views have cameras of their own: what this one doesn't see may be in another.
      const isInView =
        session.views.quadViewActive ||
        frustum.containsPoint(anchor) ||
        (!bounds.isEmpty() && frustum.intersectsBox(bounds))
      if (!isInView) {
        outOfView.add(annotation)
        continue
      }
      const type = dataOf(root).objectType
      const isAlwaysShown =
        type === 'Text' ||
        type === 'TextDot' ||
        selectedRoots.has(root) ||
        members.some((member) => selectedMembers.has(member))
      // These are in neither set and do not count toward the number of accepted labels.
      if (isAlwaysShown) continue
      // Left out until accepted: labels that are too small, or come after the loop below has
      // stopped, simply stay in the set.
      leftOut.add(annotation)
      const span = projectedSpanPixels(annotation, direction, height)
      if (!profile.annotationsUseLod || span >= profile.minimumLabelPixels)
        candidates.push({ annotation, span, distance: camera.position.distanceToSquared(anchor) })
    }

    // Largest first, and the nearer of two equal ones. Squared distances give the same order
    // without a root.
    candidates.sort((a, b) => b.span - a.span || a.distance - b.distance)
    for (const [acceptedLabelCount, { annotation, span }] of candidates.entries()) {
      // Stopping at the first refusal relies on the order: each later label is no larger and would
      // face the same count or a higher one. The index equals the number accepted, since each one
      // before it was.
      if (!acceptAnnotationLabel({ projectedSpanPixels: span, acceptedLabelCount }, profile)) break
      leftOut.delete(annotation)
    }
    return { outOfView, leftOut }
  }

  function projectedSpanPixels(annotation: LogicalAnnotation, direction: Vector3, height: number): number {
    const camera = session.views.activeCamera
    // Measured along the viewing direction, not straight to the anchor, so labels at the same
    // depth get the same scale anywhere on the screen.
    const depth = annotation.anchor.clone().sub(camera.position).dot(direction)
    // An anchor behind the camera, or closer than half the near distance, counts as having no
    // size.
    if (!Number.isFinite(depth) || depth <= camera.near / 2) return 0
    if (annotation.worldSpan <= 1e-9) {
      // A label sized in pixels has no span in the world. One pixel above the minimum lets it pass
      // that check but ranks it behind larger ones; with a minimum of 8 it gets 9.
      return annotation.hasScreenSpaceLabel ? state.modelPerformancePolicy.minimumLabelPixels + 1 : 0
    }
    // A span of 2 units at 15 pixels per unit gives 30. Without a known scale the result is 0.
    return annotation.worldSpan * (pixelsPerWorldUnit(camera, height, depth) ?? 0)
  }

  function selectedAnnotationRoots(): Set<Object3D> {
    const { primarySelectedObject, selectionRoots, selectionItems } = session.opened
    const roots = new Set<Object3D>()
    if (state.logicalAnnotations.length === 0) return roots
    let last: Object3D | null = null
    const add = (object: Object3D | null) => {
      // Most items are one object under four names.
      if (!object || object === last) return
      // Skips only direct repeats, to save the lookup; others are caught by the set.
      last = object
      if (lookups.isAnnotationObject(object)) roots.add(lookups.annotationOwnerOf(object))
    }
    add(primarySelectedObject)
    selectionRoots.forEach(add)
    for (const item of selectionItems) {
      add(item.root)
      add(item.hitObject)
      item.roots.forEach(add)
      item.members.forEach(add)
    }
    return roots
  }

  return {
    scheduleAnnotationLodUpdate,
    resetAnnotationLod,
    updateAnnotationLabelLod,
    selectedAnnotationRoots,
  } satisfies Module
}
