import { type Line, type Mesh, type Object3D, type Sprite, Vector3 } from 'three'
import type { App } from '../app.ts'
import type { LogicalAnnotation } from '../model_loading/records.ts'
import type { AnnotationRecord } from '../parse_worker/records.ts'
import {
  annotationModelSpaceFactor,
  dimensionIsReadable,
  normalizeAnnotationOptimizationMode,
  READABLE_PIXELS,
  readabilityScale,
  SMALLEST_PIXELS,
  textDotScaleFactor,
  visibilityScale,
} from './core/annotation_policy.ts'
import { labelBasis, turnToReader } from './core/dimension_reading.ts'
import { dataOf } from './core/user_data_keys.ts'

/** Text dots are drawn over everything, selected ones over the others. */
const TEXT_DOT_ORDER = 1000
const SELECTED_TEXT_DOT_ORDER = 1200

/** A text whose plane is seen more from the side than this is drawn facing the viewer. */
const SMALLEST_FACING_COSINE = 0.08

const isDimensionType = (type: string) => type.startsWith('Dim') || type.endsWith('Dimension')

/**
 * Draws the labels of the model for the current camera. Most lie flat in their plane; small ones grow until they can be read.
 * Runs several times a second while the view moves.
 */
export function createAnnotationDisplay({ ui, session, loading, display, navigation }: App) {
  const view = { x: new Vector3(), y: new Vector3(), z: new Vector3(), perspective: true }
  const place = new Vector3()
  const normal = new Vector3()
  let canvasHeight = 1
  let annotations: readonly LogicalAnnotation[] = []
  let annotationByRoot = new Map<Object3D, LogicalAnnotation>()

  function updateAnnotationDisplay() {
    const { annotationLabelRecords, logicalAnnotations } = session.loading
    if (annotations !== logicalAnnotations) {
      annotations = logicalAnnotations
      annotationByRoot = new Map(annotations.map((annotation) => [annotation.root, annotation]))
    }
    const camera = session.navigation.activeCamera
    camera.matrixWorld.extractBasis(view.x, view.y, view.z)
    view.perspective = 'isPerspectiveCamera' in camera
    canvasHeight = Math.max(1, ui.canvas.clientHeight || ui.viewport.clientHeight)
    const selectedRoots = loading.selectedAnnotationRoots()
    const isDot = ({ object }: { object: Sprite }) => dataOf(object).objectType === 'TextDot'
    const dotCount = annotationLabelRecords.filter(isDot).length

    showLinesAtScale()
    for (const record of annotationLabelRecords) {
      const label = record.object
      const proxy = dataOf(label).tavikPlanarLabelProxy as Mesh | undefined
      const owner = loading.annotationOwnerOf(label)
      const annotation = annotationByRoot.get(owner)
      const selected = selectedRoots.has(owner) || Boolean(annotation?.members.some(isSelected))
      if (isDot(record)) showTextDot(label, selected, dotCount)
      else if (proxy && annotation) showLabel(label, proxy, annotation, selected)
    }
    display.requestRedraw({ seamIdleVisualOnly: true })
  }

  const isSelected = (object: Object3D) => session.selection.selectedMembers.has(object)

  /** The lines of a dimension exist with and without the scale of its style. */
  function showLinesAtScale() {
    const scaled = session.shell.displaySettings.annotationModelSpaceScalingEnabled
    let changed = false
    for (const { members } of annotations) {
      for (const member of members) {
        const { tavikScaledAnnotationPosition, tavikUnscaledAnnotationPosition } = dataOf(member)
        const positions = scaled ? tavikScaledAnnotationPosition : tavikUnscaledAnnotationPosition
        const { geometry } = member as Line
        if (!positions || geometry.getAttribute('position') === positions) continue
        geometry.setAttribute('position', positions)
        geometry.boundingBox = null
        geometry.boundingSphere = null
        changed = true
      }
    }
    if (changed) display.bumpRenderRevision()
  }

  function showTextDot(label: Sprite, selected: boolean, dotCount: number) {
    const data = dataOf(label)
    data.tavikOriginalLabelScale ??= data.tavikScreenDesiredScale ?? data.tavikBaseLabelScale!
    const pixelHeight = data.tavikScreenSpaceLabel?.pixelHeight ?? 18
    const setting = session.shell.displaySettings.textDotScale
    const factor = textDotScaleFactor(dotCount, setting, pixelHeight)
    label.scale.fromArray(data.tavikOriginalLabelScale).multiplyScalar(factor)
    data.tavikBaseLabelScale = label.scale.toArray()
    const emphasized = selected || session.selection.windowSelectedExtras.has(label)
    label.renderOrder = emphasized ? SELECTED_TEXT_DOT_ORDER : TEXT_DOT_ORDER
  }

  function showLabel(label: Sprite, proxy: Mesh, annotation: LogicalAnnotation, selected: boolean) {
    label.visible = false
    proxy.visible = false
    const wanted = annotation.viewportVisible && (selected || annotation.lodVisible)
    if (!wanted || dataOf(label).tavikBaseVisible === false) return

    const settings = session.shell.displaySettings
    const mode = normalizeAnnotationOptimizationMode(settings.annotationDisplayOptimizationMode)
    const record = dataOf(annotation.root).annotation as AnnotationRecord
    const { kind, style } = record
    const isDimension = isDimensionType(kind)
    const data = dataOf(proxy)
    const [width, height] = data.tavikBaseLabelScale!
    let scale = annotationModelSpaceFactor(settings.annotationModelSpaceScalingEnabled, style?.dimensionScale)
    proxy.scale.set(width * scale, height * scale, 1)
    proxy.updateWorldMatrix(false, false)

    const span = annotation.projectedSpanPixels
    const readable =
      isDimension && dimensionIsReadable(mode, span, data.tavikDimensionReadabilityActive === true)
    data.tavikDimensionReadabilityActive = readable
    const pixels = heightOnScreen(proxy)
    const lettersShare = readable ? (dataOf(label).tavikLabelRecipe!.options.displayHeightScale ?? 1) : 1
    const letters = pixels / lettersShare
    const tooSmall = letters < (readable ? READABLE_PIXELS : SMALLEST_PIXELS)
    if (tooSmall && pixels > 0 && mode === 'auto' && (readable || !selected)) {
      scale *= readable
        ? readabilityScale(letters, span / ((pixels * width) / height))
        : visibilityScale(pixels)
      proxy.scale.set(width * scale, height * scale, 1)
    }
    if (kind !== 'Text') placeAtLine(label, proxy, record, scale)

    const staysInPlane = selected || tooSmall || kind === 'Text' || mode === 'rhino'
    const inPlane =
      settings.annotationFacingMode !== 'camera' &&
      (staysInPlane || facingCosine(proxy) >= SMALLEST_FACING_COSINE)
    proxy.visible = inPlane
    label.visible = !inPlane
    if (!inPlane) giveModelSize(label, proxy)
  }

  /** 0 behind the camera. */
  function heightOnScreen({ matrixWorld }: Mesh): number {
    const camera = session.navigation.activeCamera
    const depth = -place.setFromMatrixPosition(matrixWorld).sub(camera.position).dot(view.z)
    if (depth <= camera.near / 2) return 0
    const height = normal.setFromMatrixColumn(matrixWorld, 1).length()
    return height * navigation.mainPixelsPerWorldUnit(depth, canvasHeight)
  }

  function facingCosine({ matrixWorld }: Mesh): number {
    normal.setFromMatrixColumn(matrixWorld, 0).cross(place.setFromMatrixColumn(matrixWorld, 1))
    return Math.abs(normal.normalize().dot(view.z))
  }

  /** Turns the text of a dimension or leader to the viewer, and keeps it off the line that it belongs to. */
  function placeAtLine(label: Sprite, proxy: Mesh, record: AnnotationRecord, scale: number) {
    const basis = labelBasis(record)!
    const side = turnToReader(proxy.quaternion, basis, proxy.parent!.matrixWorld, view)
    const data = dataOf(label)
    data.tavikDimensionAuthoredAnchor ??= label.position.toArray()
    proxy.position.fromArray(data.tavikDimensionAuthoredAnchor)
    if (record.textDirection) {
      place.fromArray(record.textDirection)
      const along =
        Math.abs(place.dot(basis.x)) * proxy.scale.x + Math.abs(place.dot(basis.y)) * proxy.scale.y
      proxy.position.addScaledVector(place, along / 2)
    } else if (standsAboveLine(record)) {
      const { textHeight, textGap, dimensionScale } = record.style!
      proxy.position.addScaledVector(basis.y, side * dimensionScale * scale * (textHeight / 2 + textGap))
    }
    label.position.copy(proxy.position)
  }

  return { updateAnnotationDisplay }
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
  const { material } = label
  if (material.sizeAttenuation) return
  material.sizeAttenuation = true
  material.needsUpdate = true
}
