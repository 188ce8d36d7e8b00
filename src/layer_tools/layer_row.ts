/*
 * Builds one row of the layer list and keeps it up to date. `createLayerRow` clones a template
 * made on first use, finds the controls by position and returns the element with a `fill` that
 * remembers the last view it wrote. Nothing here listens to clicks: the panel does, and finds the
 * layer through the index set on the row. A new row has no layer name or lock icon until its first
 * `fill`.
 */
import type { LayerRowView } from './core/layer_texts.ts'

/** The elements of a row that change. */
export interface LayerRow {
  readonly element: HTMLElement
  fill(view: LayerRowView): void
}

let template: HTMLTemplateElement | null = null

/** Rows are copied from one template: a file may have hundreds of layers. All texts come from outside. */
function rowTemplate(): HTMLTemplateElement {
  if (!template) {
    template = document.createElement('template')
    // The order of the elements matters: `createLayerRow` takes the controls by position, so one
    // added or moved here must be matched there.
    template.innerHTML = `
      <div class="layer-row" role="group" tabindex="0"
        ><div class="layer-state-controls" role="group"
          ><button type="button" class="layer-expander"></button
          ><button type="button" class="layer-visible"><svg width="22" height="22" aria-hidden="true"><use href="#icon-bulb"/></svg></button
          ><button type="button" class="layer-lock"><svg width="22" height="22" aria-hidden="true"><use/></svg></button
          ><input type="color" class="layer-color" title="修改当前图层的手机端显示颜色"></div
        ><div class="layer-name-cell"><span class="layer-name"></span></div
      ></div>`.trim()
  }
  return template
}

export function createLayerRow(layerIndex: number): LayerRow {
  const element = rowTemplate().content.firstElementChild!.cloneNode(true) as HTMLElement
  const [controls, nameCell] = element.children as unknown as [HTMLElement, HTMLElement]
  const [expander, visible, lock, color] = controls.children as unknown as [
    HTMLButtonElement,
    HTMLButtonElement,
    HTMLButtonElement,
    HTMLInputElement,
  ]
  const lockIcon = lock.querySelector('use')!
  const name = nameCell.firstElementChild as HTMLElement
  // Read back by `layerIndexAt` in the panel, from whichever element in the row was hit.
  element.dataset['layerIndex'] = String(layerIndex)
  visible.dataset['layerIndex'] = String(layerIndex)
  // Most renders change one row: comparing whole views is cheaper than writing the page again.
  let shownView = ''

  function fill(view: LayerRowView) {
    // The user may have changed the swatch since.
    if (color.value !== view.color) color.value = view.color
    // `shownView` starts as an empty string, which no view serializes to, so the first call writes
    // every part.
    const key = JSON.stringify(view)
    if (key === shownView) return
    shownView = key
    element.style.setProperty('--layer-depth', String(view.depth))
    element.classList.toggle('is-current-layer', view.current)
    element.classList.toggle('is-inherited-hidden', view.inheritedHidden)
    element.classList.toggle('is-effectively-locked', view.lock.effectiveLocked)
    element.setAttribute('aria-label', view.label)
    if (view.current) element.setAttribute('aria-current', 'true')
    else element.removeAttribute('aria-current')
    controls.setAttribute('aria-label', `${view.path}：展开、显示、锁定、颜色`)

    expander.disabled = !view.hasChildren
    expander.textContent = view.hasChildren ? (view.collapsed ? '▸' : '▾') : ''
    expander.setAttribute('aria-label', view.expanderLabel)
    setToggle(visible, view.shown, view.visibleLabel)
    setToggle(lock, view.lock.effectiveLocked, view.lock.label)
    lock.classList.toggle('is-inherited-lock', view.lock.inheritedOnly)
    lock.dataset['layerLockIcon'] = view.lock.icon
    lockIcon.setAttribute('href', `#icon-${view.lock.icon}`)
    color.setAttribute('aria-label', `修改图层颜色 ${view.path}`)
    name.textContent = view.name
    name.title = view.nameTitle
  }

  return { element, fill }
}

function setToggle(button: HTMLButtonElement, pressed: boolean, label: string) {
  // Written as "false" too: without the attribute a button is not announced as a toggle.
  button.setAttribute('aria-pressed', String(pressed))
  button.setAttribute('aria-label', label)
  button.title = label
}
