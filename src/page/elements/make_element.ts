/** An element with its properties; texts go in as text, whatever they hold. */
export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]> = {},
): HTMLElementTagNameMap[Name] {
  return Object.assign(document.createElement(name), properties)
}

export function button(text: string, run: () => void): HTMLButtonElement {
  const created = element('button', { type: 'button', textContent: text })
  created.addEventListener('click', run)
  return created
}
