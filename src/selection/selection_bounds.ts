/*
 * Computes world boxes around the selection and moves the camera to them. Boxes for framing get a
 * margin and cover screen-sized texts by a small box at their anchor, while the extent leaves both
 * out. Zooming prefers what a section cut leaves of the selection and falls back to the box of all
 * items, then to that of the primary object. The result goes to the single view or to the active
 * quad view.
 */
import { Box3, type Object3D, type Sprite, Vector3 } from 'three'
import { dataOf } from '../base/model/object_data.ts'
import { oncePerPass } from '../base/model/once_per_pass.ts'
import { computePreciseWorldBox, computeSelectionWorldBounds } from '../base/model/precise_bounds.ts'
import type { SelectionItem } from '../base/model/selection_item.ts'
import type { App, Module } from './app.ts'
import { modelBox } from './core/drawable_box.ts'

/** World boxes of what is selected. */
export function createSelectionBounds({
  session,
  shell,
  opened,
  display,
  navigation,
  views,
  selection,
}: App) {
  const state = session.opened

  /** What an object and its texts cover in the model. Texts that keep their size on the screen cover nothing. */
  function coveredBox(object: Object3D): Box3 {
    // Starts empty, which a union ignores, so an object with nothing but screen-sized texts
    // returns an empty box.
    const box = new Box3()
    for (const drawable of opened.collectDrawableObjects(object)) {
      if (!('isSprite' in drawable)) box.union(modelBox(drawable))
      else if (isWorldLabel(drawable as Sprite)) box.union(labelBox(drawable))
    }
    return box
  }

  /** With air around it, for framing. Texts that keep their size on the screen count as a small box around their anchor. */
  function selectionBoundsWithLabels(object: Object3D): Box3 {
    const box = coveredBox(object)
    const modelSize = session.display.modelBounds.getSize(new Vector3()).length()
    if (!box.isEmpty()) {
      // The margin is added on every side. A box with a diagonal of 10 in a model of 100 grows by
      // max(0.8, 0.00001, 0.0001) = 0.8; the two small floors keep a single point from giving a
      // box without size.
      return box.expandByScalar(Math.max(box.min.distanceTo(box.max) * 0.08, modelSize * 1e-7, 1e-4))
    }
    const anchor = opened.collectDrawableObjects(object).find((drawable) => 'isSprite' in drawable) ?? object
    const center = anchor.getWorldPosition(new Vector3())
    const context = views.activeInteractionContext()
    const distance = context ? context.camera.position.distanceTo(context.controls.target) : 0
    // Grows with the model and with the camera's distance. A model size of 1000 seen from 2000
    // away gives max(4, 6, 0.01) = 6, so a cube with edges of 12.
    const half = Math.max(Math.max(modelSize, 1) * 0.004, distance * 0.003, 0.01)
    return box.setFromCenterAndSize(center, new Vector3().setScalar(2 * half))
  }

  function itemsBounds(
    items: readonly SelectionItem[],
    annotationBox: (root: Object3D) => Box3,
  ): Box3 | null {
    const { isAttachedToModel } = selection
    return computeSelectionWorldBounds(items, {
      isUsableObject: isAttachedToModel,
      // An annotation that no longer hangs in the model adds no box.
      annotationBoundsOf: ({ root }) => (isAttachedToModel(root) ? annotationBox(root) : null),
    }).box
  }

  const boundsOfPass = oncePerPass(
    () => session.opened.renderPassCache,
    () => state.selectionItems,
    (items) => itemsBounds(items, selectionBoundsWithLabels),
  )

  // Callers get a copy, since a Box3 can be changed in place and the cached one is shared within
  // the pass.
  const selectionItemsBounds = () => boundsOfPass()?.clone() ?? null

  /** The true size of what is selected. */
  const selectionExtent = () => itemsBounds(state.selectionItems, coveredBox)

  function primarySelectionBounds(): Box3 | null {
    const primary = state.primarySelectedObject
    if (!primary) return null
    const items = selectionItemsBounds()
    if (items) return items
    const box = opened.isAnnotationObject(primary)
      ? selectionBoundsWithLabels(primary)
      : computePreciseWorldBox(primary)
    return box.isEmpty() ? null : box
  }

  function seenSelectionBounds(): Box3 | null {
    const left = new Box3()
    if (session.display.sectionCutObjects.size > 0) {
      for (const member of state.selectedMembers) {
        const record = opened.objectRecordOf(member)
        if (record) left.union(display.boxKeptBySection(member, record.box))
      }
    }
    // When the cut leaves nothing of the selection, or there is no cut, the uncut box is used.
    return left.isEmpty() ? primarySelectionBounds() : left
  }

  function zoomToSelection() {
    const planeSelected = session.display.sectionPlaneSelected
    // With nothing to zoom to, the tool waits for a tap that picks the object.
    if (!state.primarySelectedObject && !planeSelected) {
      shell.setToolMode('zoom-selected')
      shell.showToast('请轻点需要快速放大的构件')
      return
    }
    const box = planeSelected ? navigation.focusTargetBox() : seenSelectionBounds()
    if (box) zoomToBox(box)
  }

  function zoomToBox(box: Box3) {
    const { quadViewActive, activeQuadView } = session.views
    if (!quadViewActive) {
      navigation.frameCameraToBox(box)
      return
    }
    navigation.fitQuadViewToBounds(activeQuadView, box)
    // Only the active view was fitted; linked views take over its position here.
    if (session.shell.displaySettings.quadViewsLinked) navigation.syncLinkedQuadViews(activeQuadView)
    display.cameraMoved()
  }

  return {
    selectionBoundsWithLabels,
    selectionItemsBounds,
    selectionExtent,
    primarySelectionBounds,
    seenSelectionBounds,
    zoomToSelection,
    zoomToBox,
  } satisfies Module
}

function isWorldLabel(sprite: Sprite): boolean {
  // A text that also lies in its plane counts with the box that it has there.
  if (dataOf(sprite).tavikPlanarLabelProxy) return false
  // With size attenuation a sprite shrinks with distance like other geometry, so it has an extent
  // in the model.
  return dataOf(sprite).tavikLabelMode === 'world' || sprite.material.sizeAttenuation
}

function labelBox(sprite: Object3D): Box3 {
  const size = sprite.getWorldScale(new Vector3())
  // Keeps a flat text from giving a box without thickness.
  size.z = Math.max(size.z, 1e-6)
  return new Box3().setFromCenterAndSize(sprite.getWorldPosition(new Vector3()), size)
}

export type SelectionBounds = ReturnType<typeof createSelectionBounds>
