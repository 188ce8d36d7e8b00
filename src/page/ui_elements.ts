import { colorPickerElements } from './ids/color_picker.ts'
import { displayElements } from './ids/display.ts'
import { editElements } from './ids/edit.ts'
import { fieldElements } from './ids/field.ts'
import { frameElements } from './ids/frame.ts'
import { layerElements } from './ids/layers.ts'
import { loadingElements } from './ids/loading.ts'
import { measureElements } from './ids/measure.ts'
import { navigationElements } from './ids/navigation.ts'
import { onlineElements } from './ids/online.ts'
import { selectionElements } from './ids/selection.ts'
import { toolbarElements } from './ids/toolbar.ts'

/** The elements that modules reach by id, each with its tag, from which its type follows. */
export const elementTags = {
  ...frameElements,
  ...toolbarElements,
  ...loadingElements,
  ...displayElements,
  ...navigationElements,
  ...selectionElements,
  ...measureElements,
  ...fieldElements,
  ...editElements,
  ...layerElements,
  ...onlineElements,
  ...colorPickerElements,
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
