import { type Camera, Matrix4, type Sprite, Vector3 } from 'three'
import { dataOf } from '../base/model/object_data.ts'
import { layoutQuadViews } from '../base/view/quad_layout.ts'
import { labelPixels } from '../base/view/shader_patches.ts'
import type { ViewKey } from '../base/view/view_keys.ts'
import type { LogicalAnnotation } from '../open_model/records.ts'
import type { ShownLabel } from './annotation_display.ts'
import type { App } from './app.ts'
import { smallestDotScale } from './core/annotation_policy.ts'
import { type DotPlace, keepDotsApart } from './core/dots_apart.ts'

/** Text dots are drawn over everything, selected ones over the others. */
const TEXT_DOT_ORDER = 1000
const SELECTED_TEXT_DOT_ORDER = 1200

interface DotArrangement {
  readonly covered: ReadonlySet<Sprite>
  /** How much smaller those are that would touch others. */
  readonly shares: ReadonlyMap<Sprite, number>
  /** The only selected one, or that of the only selected panel: large, to be seen among the others. */
  readonly found: Sprite | undefined
}

interface DotView {
  readonly camera: Camera
  readonly width: number
  readonly height: number
}

/** Text dots have one size on the screen, and shrink or make way where they would cover each other. */
export function createTextDots({ ui, session, display }: App) {
  const place = new Vector3()
  const seen = new Vector3()

  /** For the view on the screen, or of the four the `pictured` one alone. */
  function showTextDots(
    dots: readonly ShownLabel[],
    selected: ReadonlySet<ShownLabel>,
    pictured: ViewKey | undefined,
  ) {
    const arrangement = arrangeDots(dots, selected, dotViews(pictured))
    for (const dot of dots) showTextDot(dot, selected.has(dot), arrangement)
  }

  /** The four views show the same dots from four sides: each that has room in one of them, first of all in the active one. */
  function arrangeDots(
    dots: readonly ShownLabel[],
    selected: ReadonlySet<ShownLabel>,
    shownViews: readonly DotView[],
  ): DotArrangement {
    const views = shownViews.map((view) => placesOfDots(dots, selected, view))
    const places = views.flat()
    const selectedLabels = new Set(places.filter(({ comesFirst }) => comesFirst).map(({ label }) => label))
    const [found] = selectedLabels.size === 1 ? selectedLabels : []
    for (const dot of places) if (dot.label === found) dot.smallest = Math.max(1, dot.smallest)
    const shown = new Set<Sprite>()
    const shares = new Map<Sprite, number>()
    for (const view of views) {
      for (const dot of view) dot.comesFirst ||= shown.has(dot.label)
      const kept = keepDotsApart(view)
      for (const { label } of kept.shown) shown.add(label)
      for (const [{ label }, share] of kept.shares) shares.set(label, Math.min(share, shares.get(label) ?? 1))
    }
    const covered = new Set(places.map(({ label }) => label).filter((label) => !shown.has(label)))
    return { covered, shares, found }
  }

  /** The one on the screen, or of the four the `pictured` one alone. */
  function dotViews(pictured: ViewKey | undefined): DotView[] {
    // Asking the page for sizes takes longer than all the rest.
    const { clientWidth: width, clientHeight: height } = ui.canvas
    const { quadViewActive, quadViewCameras, activeQuadView, activeCamera } = session.views
    if (!quadViewActive) return [{ camera: activeCamera, width, height }]
    return layoutQuadViews(width, height)
      .filter(({ view }) => !pictured || view === pictured)
      .map((cell) => ({ ...cell, camera: quadViewCameras[cell.view] }))
      .sort((one, other) => Number(other.view === activeQuadView) - Number(one.view === activeQuadView))
  }

  /** Of those that can reach into the view. */
  function placesOfDots(
    dots: readonly ShownLabel[],
    selected: ReadonlySet<ShownLabel>,
    { camera, width: viewWidth, height: viewHeight }: DotView,
  ): (DotPlace & { label: Sprite })[] {
    camera.updateMatrixWorld()
    const { position, projectionMatrix, matrixWorldInverse } = camera
    const toView = new Matrix4().multiplyMatrices(projectionMatrix, matrixWorldInverse)
    const away = camera.getWorldDirection(new Vector3())
    const setting = session.shell.displaySettings.textDotScale
    const size = labelPixels * setting
    const places: (DotPlace & { label: Sprite })[] = []
    for (const dot of dots) {
      const { label, annotation } = dot
      const { tavikBaseVisible, tavikScreenDesiredScale, tavikIsCovered } = dataOf(label)
      if (tavikBaseVisible === false) continue
      place.setFromMatrixPosition(label.matrixWorld)
      const { x, y, z } = seen.copy(place).applyMatrix4(toView)
      const aside = Math.max(Math.abs(x), Math.abs(y))
      if (aside > 1.5 || Math.abs(z) > 1 || !display.isKeptBySection(label, place)) continue
      const [width, height] = tavikScreenDesiredScale!
      places.push({
        label,
        x: (x / 2) * viewWidth,
        y: (y / 2) * viewHeight,
        depth: place.sub(position).dot(away),
        comesFirst: selected.has(dot) || namesSelectedPanel(annotation),
        wasShown: tavikIsCovered === false,
        width: width * size,
        height: height * size,
        smallest: smallestDotScale(pixelHeightOf(label)) / setting,
        isInView: aside <= 1,
      })
    }
    return places
  }

  function namesSelectedPanel({ root }: LogicalAnnotation): boolean {
    const { selectedMembers } = session.opened
    if (selectedMembers.size === 0) return false
    const panel = session.opened.componentByLabel.get(root)
    return panel?.objects.some((object) => selectedMembers.has(object)) === true
  }

  function showTextDot(
    { label, annotation }: ShownLabel,
    selected: boolean,
    { covered, shares, found }: DotArrangement,
  ) {
    const data = dataOf(label)
    data.tavikIsCovered = covered.has(label)
    const isInView = !session.display.annotationsOutOfView.has(annotation)
    label.visible = data.tavikBaseVisible !== false && isInView && !data.tavikIsCovered
    const setting = session.shell.displaySettings.textDotScale
    const factor = Math.max(
      setting * (label === found ? 1 : (shares.get(label) ?? 1)),
      smallestDotScale(pixelHeightOf(label)),
    )
    // A dot in a scaled block has the size of all others.
    const blockScale = place.setFromMatrixScale(label.parent!.matrixWorld)
    label.scale.fromArray(data.tavikScreenDesiredScale!).multiplyScalar(factor).divide(blockScale)
    data.tavikBaseLabelScale = label.scale.toArray()
    label.renderOrder = selected ? SELECTED_TEXT_DOT_ORDER : TEXT_DOT_ORDER
  }

  return { showTextDots }
}

const pixelHeightOf = (label: Sprite) => dataOf(label).tavikScreenSpaceLabel?.pixelHeight ?? 18
