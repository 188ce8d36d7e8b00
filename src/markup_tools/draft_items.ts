/*
 * Builds the SVG elements for a tool in progress from the session state, anew on each call and
 * without keeping any. Taken points are projected into the given view and joined by a line, while
 * the snap preview already carries its screen position. The caller puts the returned elements into
 * the page.
 */
import { Vector3 } from 'three'
import type { Point3, ScreenPoint } from '../base/geometry/points.ts'
import { type MarkupView, projectPath } from '../base/view/view_projection.ts'
import type { SnapPreview } from '../selection/records.ts'
import type { App, Module } from './app.ts'
import { circleAt, createSvgElement, pointList, textBlock } from './svg.ts'

/** What a running tool shows over a view: the points it has taken, and the one that a tap would take next. */
export function createDraftItems({ session }: App) {
  function draftPoints(): Point3[] {
    // A running tool's points win even when the list is empty; the picks for a work plane count
    // only when there is no such list.
    const taken = session.shell.runningTool?.points ?? session.selection.workplanePickPoints
    // Points come as vectors or as plain triples; the projection gets triples only.
    return taken.map((point) => (point instanceof Vector3 ? point.toArray() : point))
  }

  const hasDraftPoints = () => draftPoints().length > 0

  /** Numbered in the order in which they were taken; none while one of them lies behind the camera. */
  function drawDraftPoints(view: MarkupView): SVGElement[] {
    const pixels = projectPath(draftPoints(), view)
    // Covers both no projection and no points.
    if (!pixels?.length) return []
    const marks = pixels.flatMap(({ x, y }, index) => [
      circleAt({ x, y }, 7, { class: 'measurement-draft-point' }),
      snapLabel(String(index + 1), { x: x + 10, y: y - 10 }, '#ffb57d'),
    ])
    const line = createSvgElement('polyline', {
      class: 'markup-selection-line',
      points: pointList(pixels),
    })
    // SVG paints in document order, so the line comes first and the circles and numbers lie over
    // it.
    return [line, ...marks]
  }

  function drawSnapPreview(): SVGElement[] {
    const preview = session.selection.currentSnap?.preview
    return preview?.visible ? drawSnap(preview) : []
  }

  return { hasDraftPoints, drawDraftPoints, drawSnapPreview } satisfies Module
}

export type DraftItems = ReturnType<typeof createDraftItems>

function drawSnap(preview: SnapPreview): SVGElement[] {
  const { x, y, radiusPx, toleranceRadiusPx, color, haloColor, label } = preview
  // The shapes come without class or stroke, so both are set here once for whichever one was
  // chosen.
  const marker = snapMarker(preview)
  marker.setAttribute('class', 'drawing-snap-marker')
  marker.setAttribute('stroke', color)
  // The wide tolerance circle goes first, beneath the marker and its label.
  return [
    circleAt({ x, y }, toleranceRadiusPx, { class: 'drawing-snap-tolerance', stroke: haloColor }),
    marker,
    snapLabel(label, { x: x + radiusPx + 8, y: y - radiusPx - 7 }, color),
  ]
}

/**
 * Each shape reaches radiusPx from the centre along both axes, so a square has sides of twice
 * that. A marker of any other name becomes a circle.
 */
function snapMarker({ x, y, radiusPx: r, marker }: SnapPreview): SVGElement {
  if (marker === 'square')
    return createSvgElement('rect', { x: x - r, y: y - r, width: 2 * r, height: 2 * r })
  if (marker === 'diamond')
    return createSvgElement('path', { d: `M${x} ${y - r}L${x + r} ${y}L${x} ${y + r}L${x - r} ${y}Z` })
  if (marker === 'cross')
    return createSvgElement('path', {
      d: `M${x - r} ${y - r}L${x + r} ${y + r}M${x + r} ${y - r}L${x - r} ${y + r}`,
    })
  return circleAt({ x, y }, r, {})
}

function snapLabel(text: string, place: ScreenPoint, color: string): SVGElement {
  return textBlock([text], place, 0, { class: 'drawing-snap-label', fill: color })
}
