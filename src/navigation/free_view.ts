import { dataOf } from '../base/model/object_data.ts'
import {
  freePictureParts,
  type PageRectangle,
  type PicturePart,
  wholePicture,
} from '../base/view/picture_parts.ts'
import type { ViewportKey } from '../base/view/view_keys.ts'
import { isShown, setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'

/** What lies over the views while it is open, and stays open when something is framed. Menus close then. */
const openCovers =
  '.tool-panel:not(.hidden), .side-panel.open, .step-guide:not(.hidden), .see-through:not(.hidden) > .dialog-card'

/** Text dots keep their size on the screen, in CSS pixels: half of one reaches out of the model that it stands on. */
const halfDotPx = 24

/** Which part of a view the user sees: bars and panels lie over the canvas. */
export function createFreeView({ ui, session }: App) {
  function viewElement(view: ViewportKey): HTMLElement {
    const tile = ui.quadViewOverlay.querySelector<HTMLElement>(`[data-quad-input="${view}"]`)
    return tile ?? ui.canvas
  }

  /**
   * Where framing may put things. The places of toolbar, title and selection card count also while these are hidden: they
   * often appear right after the framing, and the view must not jump then, nor the model's foot get lost behind them.
   */
  function freeViewParts(view: ViewportKey): readonly PicturePart[] {
    const place = viewElement(view).getBoundingClientRect()
    if (!(place.width > 0 && place.height > 0)) return wholePicture
    const title = ui.quadViewOverlay.querySelector(`[data-quad-view="${view}"] .quad-view-title`)
    const bars = [ui.toolbar, ui.objectInfo, title ?? ui.singleViewTitle].map(placeWhenShown)
    const open = [...document.querySelectorAll<HTMLElement>(openCovers)].map(placeAtRest)
    return freePictureParts(place, [...bars, ...open, ...roomForDots(place)])
  }

  function roomForDots({ left, right, top, bottom }: DOMRect): PageRectangle[] {
    if (!session.opened.logicalAnnotations.some(({ root }) => dataOf(root).objectType === 'TextDot'))
      return []
    return [
      { left, top, right: left + halfDotPx, bottom },
      { left: right - halfDotPx, top, right, bottom },
    ]
  }

  return { freeViewParts } satisfies Module
}

export type FreeView = ReturnType<typeof createFreeView>

/** A side panel that was opened a moment ago is still sliding in. */
function placeAtRest(cover: HTMLElement): DOMRect {
  if (!cover.matches('.side-panel')) return cover.getBoundingClientRect()
  return new DOMRect(cover.offsetLeft, cover.offsetTop, cover.offsetWidth, cover.offsetHeight)
}

function placeWhenShown(element: Element): DOMRect {
  const shown = isShown(element)
  setShown(element, true)
  const place = element.getBoundingClientRect()
  setShown(element, shown)
  return place
}
