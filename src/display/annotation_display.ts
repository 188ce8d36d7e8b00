/*
 * Sizes and places the label of each annotation for the current camera and chooses between its
 * flat mesh and its sprite. An update first stores the camera axes and picture height in variables
 * of the closure, then swaps line positions, hands text dots to their own module, and sends the
 * other labels that have a mesh through showLabel. The measuring helpers read those stored values
 * and the mesh's world matrix, so they give sensible results only after both were refreshed.
 */
import { type Line, type Mesh, type Sprite, type SpriteMaterial, Vector3 } from 'three'
import type { AnnotationRecord } from '../base/model/decoded_objects.ts'
import { dataOf } from '../base/model/object_data.ts'
import { isDimensionType } from '../base/model/object_types.ts'
import { normalizeAnnotationOptimizationMode } from '../base/view/settings_record.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { AnnotationLabelRecord, LogicalAnnotation } from '../open_model/records.ts'
import type { App, Module } from './app.ts'
import {
  annotationModelSpaceFactor,
  readabilityScale,
  roomForText,
  visibilityScale,
} from './core/annotation_policy.ts'
import { labelBasis, turnToReader } from './core/dimension_reading.ts'
import { createTextDots } from './text_dots.ts'

/** A text whose plane is seen more from the side than this is drawn facing the viewer. */
const SMALLEST_FACING_COSINE = 0.08

const isDimension = ({ root }: LogicalAnnotation) => isDimensionType(dataOf(root).objectType)

/**
 * Built once per list of records and reused by later updates, so whatever is derived here, such as
 * the room, must not depend on the camera or the settings.
 */
export interface ShownLabel {
  label: Sprite
  /** Its flat stand-in. */
  proxy: Mesh | undefined
  annotation: LogicalAnnotation
  isTextDot: boolean
  /** What the text of a dimension may grow to; null for every other. */
  room: ReturnType<typeof roomForText> | null
}

/**
 * Draws the labels of the model for the current camera. Most lie flat in their plane; small ones grow until they can be read.
 * Runs several times a second while the view moves.
 */
export function createAnnotationDisplay(app: App) {
  const { ui, session, display, opened, views } = app
  const { showTextDots } = createTextDots(app)
  // World axes of the camera, refilled by each update before a label is measured. The z axis
  // points from the scene back towards the viewer.
  const view = { x: new Vector3(), y: new Vector3(), z: new Vector3(), perspective: true }
  // Scratch vectors that several helpers overwrite; no value in them may be expected to survive a
  // call to another helper.
  const place = new Vector3()
  const normal = new Vector3()
  /** For each CSS pixel of the view. */
  let pictureScale = 1
  let pictureHeight = 1
  /** By the list that they were made from: nothing here may hold on to a model that was closed. */
  const labelLists = new WeakMap<readonly AnnotationLabelRecord[], ShownLabel[]>()

  function updateAnnotationDisplay(pixelScale = 1, pictured?: ViewKey) {
    const { annotationLabelRecords, logicalAnnotations } = session.opened
    const labels =
      labelLists.get(annotationLabelRecords) ?? listLabels(annotationLabelRecords, logicalAnnotations)
    const camera = session.views.activeCamera
    camera.matrixWorld.extractBasis(view.x, view.y, view.z)
    view.perspective = 'isPerspectiveCamera' in camera
    pictureScale = pixelScale
    // Falls back to the viewport when the canvas has no height, and never drops below one CSS
    // pixel. A height of 800 at a pixel scale of 2 gives 1600.
    pictureHeight = pixelScale * Math.max(1, ui.canvas.clientHeight || ui.viewport.clientHeight)

    showLinesAtScale(logicalAnnotations)
    const selectedRoots = display.selectedAnnotationRoots()
    const { selectedMembers } = session.opened
    const isSelected = ({ annotation: { root, members } }: ShownLabel) =>
      selectedRoots.has(root) || members.some((member) => selectedMembers.has(member))
    // With no selected members the set stays empty without testing a single label.
    const selected = new Set(selectedMembers.size > 0 ? labels.filter(isSelected) : [])
    showTextDots(
      labels.filter(({ isTextDot }) => isTextDot),
      selected,
      pictured,
    )
    for (const shown of labels) {
      const { proxy, isTextDot } = shown
      if (!isTextDot && proxy) showLabel(shown, proxy, selected.has(shown))
    }
    display.textsPlaced()
  }

  function listLabels(
    records: readonly AnnotationLabelRecord[],
    annotations: readonly LogicalAnnotation[],
  ): ShownLabel[] {
    // The lookup below relies on the owner of each label being the root of a listed annotation; a
    // label without one would stop the whole list from being built.
    const annotationOf = new Map(annotations.map((annotation) => [annotation.root, annotation]))
    const labels = records.map(({ object: label }) => {
      const annotation = annotationOf.get(opened.annotationOwnerOf(label))!
      return {
        label,
        proxy: dataOf(label).tavikPlanarLabelProxy as Mesh | undefined,
        annotation,
        isTextDot: dataOf(label).objectType === 'TextDot',
        room: isDimension(annotation) ? roomOf(dataOf(annotation.root).annotation as AnnotationRecord) : null,
      }
    })
    labelLists.set(records, labels)
    return labels
  }

  /** The lines of a dimension exist with and without the scale of its style. */
  function showLinesAtScale(annotations: readonly LogicalAnnotation[]) {
    const scaled = session.shell.displaySettings.annotationModelSpaceScalingEnabled
    let changed = false
    for (const { members } of annotations) {
      for (const member of members) {
        const { tavikScaledAnnotationPosition, tavikUnscaledAnnotationPosition } = dataOf(member)
        const positions = scaled ? tavikScaledAnnotationPosition : tavikUnscaledAnnotationPosition
        const { geometry } = member as Line
        // Comparing by identity makes repeated updates cheap: only a real change of the setting
        // gets past this line. Lines without a stored alternative keep their positions.
        if (!positions || geometry.getAttribute('position') === positions) continue
        geometry.setAttribute('position', positions)
        // three.js computes both bounds again when they are missing; old ones would make culling
        // and picking use the other scale.
        geometry.boundingBox = null
        geometry.boundingSphere = null
        changed = true
      }
    }
    if (changed) display.invalidateStaticBatches()
  }

  function showLabel(shown: ShownLabel, proxy: Mesh, selected: boolean) {
    const { label, annotation } = shown
    // Both forms start hidden, so the early return below leaves nothing of an unwanted label on
    // screen.
    label.visible = false
    proxy.visible = false
    const { annotationsOutOfView, annotationsLeftOut } = session.display
    // Selection brings back a label that was left out, but not one that is out of view.
    const wanted = !annotationsOutOfView.has(annotation) && (selected || !annotationsLeftOut.has(annotation))
    if (!wanted || dataOf(label).tavikBaseVisible === false) return

    const settings = session.shell.displaySettings
    const record = dataOf(annotation.root).annotation as AnnotationRecord
    const authoredProportions =
      normalizeAnnotationOptimizationMode(settings.annotationDisplayOptimizationMode) === 'rhino'
    const { dimensionScale } = record.style ?? {}
    const scale = annotationModelSpaceFactor(settings.annotationModelSpaceScalingEnabled, dimensionScale)
    // Growth is measured from the mesh's world matrix, so the ungrown size must be applied first;
    // otherwise the growth of the last update would be measured too.
    resize(proxy, scale)
    const growth = authoredProportions ? 1 : growthToBeRead(shown, proxy, selected)
    resize(proxy, scale * growth)
    dataOf(proxy).tavikLabelGrowth = growth
    if (record.kind !== 'Text') placeAtLine(label, proxy, record, scale * growth)

    const staysInPlane = selected || growth > 1 || record.kind === 'Text' || authoredProportions
    // Camera mode overrides every reason to stay in the plane. Otherwise the angle matters only
    // for unselected, ungrown labels that are not plain text, and not in the mode that keeps
    // authored proportions.
    const inPlane =
      settings.annotationFacingMode !== 'camera' &&
      (staysInPlane || facingCosine(proxy) >= SMALLEST_FACING_COSINE)
    proxy.visible = inPlane
    label.visible = !inPlane
    if (!inPlane) giveModelSize(label, proxy)
  }

  function resize(proxy: Mesh, scale: number) {
    // Starts from the stored base size, so repeated calls do not add up: a base of 4 by 1 at scale
    // 0.5 is always 2 by 0.5. Parents are not updated, so their world matrices must be current.
    const [width, height] = dataOf(proxy).tavikBaseLabelScale!
    proxy.scale.set(width * scale, height * scale, 1)
    proxy.updateWorldMatrix(false, false)
  }

  function growthToBeRead({ label, room }: ShownLabel, proxy: Mesh, selected: boolean) {
    const height = heightOnScreen(proxy)
    if (height === 0) return 1
    const data = dataOf(proxy)
    let growth = 1
    if (room) {
      const { displayHeightScale = 1 } = dataOf(label).tavikLabelRecipe!.options
      const { x: width, y: boxHeight } = proxy.scale
      // The box is higher than its letters by displayHeightScale, so the height limit applies to
      // the letters alone. Letters 5 pixels high need to double: that takes room for 2.3 times
      // their size at first, and for 2 times once they are readable.
      const timesInRoom = Math.min(room.width / width, (room.height / boxHeight) * displayHeightScale)
      const letters = height / displayHeightScale
      growth = readabilityScale(letters, timesInRoom, data.tavikDimensionReadabilityActive)
      // Only updates at pixel scale 1 remember the state, so a picture at another scale cannot
      // change what the view shows next.
      if (pictureScale === 1) data.tavikDimensionReadabilityActive = growth > 1
    }
    // A selected label skips the growth for mere visibility. For others, 1 pixel gives 2.5 times,
    // and very small heights stop at 8 times.
    return growth > 1 || selected ? growth : visibilityScale(height)
  }

  /** 0 behind the camera. */
  function heightOnScreen({ matrixWorld }: Mesh): number {
    const camera = session.views.activeCamera
    const depth = -place.setFromMatrixPosition(matrixWorld).sub(camera.position).dot(view.z)
    // The zero also keeps growthToBeRead from dividing by a vanishing height.
    if (depth <= camera.near / 2) return 0
    const height = normal.setFromMatrixColumn(matrixWorld, 1).length()
    return height * views.mainPixelsPerWorldUnit(depth, pictureHeight)
  }

  function facingCosine({ matrixWorld }: Mesh): number {
    // The columns carry the scale, hence the normalizing below. The result is 1 face on and 0 edge
    // on, whichever side is seen.
    normal.setFromMatrixColumn(matrixWorld, 0).cross(place.setFromMatrixColumn(matrixWorld, 1))
    return Math.abs(normal.normalize().dot(view.z))
  }

  /** Turns the text of a dimension or leader to the viewer, and keeps it off the line that it belongs to. */
  function placeAtLine(label: Sprite, proxy: Mesh, record: AnnotationRecord, scale: number) {
    const basis = labelBasis(record)!
    const side = turnToReader(proxy.quaternion, basis, proxy.parent!.matrixWorld, view)
    const data = dataOf(label)
    // Kept from the first call because label.position is overwritten below; starting from that
    // would push the text further with each update.
    data.tavikDimensionAuthoredAnchor ??= label.position.toArray()
    proxy.position.fromArray(data.tavikDimensionAuthoredAnchor)
    if (record.textDirection) {
      place.fromArray(record.textDirection)
      // Extent of the box along the direction. A text 4 by 1 running along x moves by 2, so its
      // edge rather than its centre meets the anchor.
      const along =
        Math.abs(place.dot(basis.x)) * proxy.scale.x + Math.abs(place.dot(basis.y)) * proxy.scale.y
      proxy.position.addScaledVector(place, along / 2)
    } else if (standsAboveLine(record)) {
      const { textHeight, textGap, dimensionScale } = record.style!
      // The scale includes the growth, so the gap widens with the text. With height 2, gap 1 and
      // both scales 1 the centre moves 2 units; a growth of 2 makes it 4.
      proxy.position.addScaledVector(basis.y, side * dimensionScale * scale * (textHeight / 2 + textGap))
    }
    label.position.copy(proxy.position)
  }

  return { updateAnnotationDisplay } satisfies Module
}

function roomOf(record: AnnotationRecord) {
  const basis = labelBasis(record)
  // Without lines there is no extent to measure. Null makes growthToBeRead use the visibility rule
  // instead.
  return basis && record.displayLines.length > 0 ? roomForText(record.displayLines, basis) : null
}

/** Codes of the style: in the plane, along the dimension line, above it. */
function standsAboveLine({ kind, style }: AnnotationRecord): boolean {
  const layout = style?.textLayout
  return (
    /^Dim(Linear|Angular)$|(Linear|Angular)Dimension$/.test(kind) &&
    layout?.orientation === 0 &&
    layout.angleStyle === 1 &&
    layout.location === 0
  )
}

/** Labels of dimensions are made for a constant size on the screen. */
function giveModelSize(label: Sprite, proxy: Mesh) {
  label.scale.copy(proxy.scale)
  // A selected label wears a copy of its own material, and copies of that one are still to come.
  for (const material of [label.material, dataOf(label).tavikBaseMaterial as SpriteMaterial]) {
    // The switch is made once per material, since changing sizeAttenuation needs a new shader
    // program.
    if (material.sizeAttenuation) continue
    material.sizeAttenuation = true
    material.needsUpdate = true
  }
}
