import { type Box3, BoxGeometry, EdgesGeometry, Vector3 } from 'three'
import { LineMaterial } from 'three/addons/lines/LineMaterial.js'
import { LineSegments2 } from 'three/addons/lines/LineSegments2.js'
import { LineSegmentsGeometry } from 'three/addons/lines/LineSegmentsGeometry.js'
import type { App, Module } from './app.ts'

/** Long enough to be seen once the view has come to rest on a slow phone. */
const shownMs = 3500
const frameColor = '#ff7a1a'
const frameWidthPx = 3
/** Above everything else of the model. */
const renderOrder = 1600
/** Of the longest side: a text and a thin panel are flat, and the frame must not lie in them. */
const thinnest = 0.02

/** A frame around something that was found and can't be selected. It leaves by itself. */
export function createPointingOut({ session, display }: App) {
  let frame: LineSegments2 | null = null
  let timer: ReturnType<typeof setTimeout> | undefined

  function pointOut(box: Box3) {
    endPointingOut()
    const size = box.getSize(new Vector3())
    const least = thinnest * Math.max(size.x, size.y, size.z)
    const solid = new BoxGeometry(...size.clampScalar(least, Number.POSITIVE_INFINITY).toArray())
    const edges = new EdgesGeometry(solid)
    const material = new LineMaterial({
      color: frameColor,
      linewidth: frameWidthPx,
      depthTest: false,
      transparent: true,
    })
    frame = new LineSegments2(new LineSegmentsGeometry().fromEdgesGeometry(edges), material)
    solid.dispose()
    edges.dispose()
    frame.renderOrder = renderOrder
    box.getCenter(frame.position)
    session.shell.scene.add(frame)
    display.overlayChanged()
    timer = setTimeout(endPointingOut, shownMs)
  }

  function endPointingOut() {
    clearTimeout(timer)
    if (!frame) return
    frame.removeFromParent()
    frame.geometry.dispose()
    frame.material.dispose()
    frame = null
    display.overlayChanged()
  }

  return { pointOut, endPointingOut } satisfies Module
}
