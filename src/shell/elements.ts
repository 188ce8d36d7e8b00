import { fieldElements } from '../page/ids/field.ts'
import { frameElements } from '../page/ids/frame.ts'
import { layerElements } from '../page/ids/layers.ts'
import { settingsElements } from '../page/ids/settings.ts'
import { toolbarElements } from '../page/ids/toolbar.ts'

/** Every element that some module reads: its id and its tag, from which its type follows. */
export const elementTags = {
  ...frameElements,
  ...toolbarElements,
  ...layerElements,
  ...fieldElements,
  ...settingsElements,
}

type TypeByTag = HTMLElementTagNameMap & Omit<SVGElementTagNameMap, keyof HTMLElementTagNameMap>
type ElementTags = typeof elementTags

/** The page's elements by id. */
export type UiElements = { readonly [Id in keyof ElementTags]: TypeByTag[ElementTags[Id]] }

/** Looks every listed id up in the page once. An id that the page lacks yields nothing. */
export function collectElements(page: Document): UiElements {
  return Object.fromEntries(
    Object.keys(elementTags).map((id) => [id, page.getElementById(id)]),
  ) as unknown as UiElements
}

/** Shows or hides an element that the class "hidden" takes off the page. */
export function setShown(element: Element, shown: boolean): void {
  element.classList.toggle('hidden', !shown)
}

/** Marks a toggle, or the button of the current tool, as pressed. */
export function setPressed(button: Element, pressed: boolean): void {
  button.classList.toggle('active', pressed)
  button.setAttribute('aria-pressed', String(pressed))
}

/** Says on a menu's or panel's button whether that is open. */
export function setExpanded(button: Element, expanded: boolean): void {
  button.setAttribute('aria-expanded', String(expanded))
}
