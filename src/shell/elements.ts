/** The page's elements by id. */
export type UiElements = Readonly<Record<string, HTMLElement>>

/** Looks every listed id up in the page once. An id that the page lacks yields nothing. */
export function collectElements(page: Document, ids: readonly string[]): UiElements {
  return Object.fromEntries(ids.map((id) => [id, page.getElementById(id)])) as unknown as UiElements
}
