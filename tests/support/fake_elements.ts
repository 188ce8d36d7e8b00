import type { UiElements } from '../../src/page/ui_elements.ts'

/** As much of a page element as modules need that only show, hide, mark and label. */
export function fakeElement(classNames = '') {
  const classes = new Set(classNames.split(' ').filter(Boolean))
  const listeners = new Map<string, ((event: unknown) => void)[]>()
  return {
    textContent: '',
    disabled: false,
    dataset: {} as Record<string, string>,
    style: {} as Record<string, string>,
    attributes: {} as Record<string, string>,
    classList: {
      contains: (name: string) => classes.has(name),
      add: (name: string) => void classes.add(name),
      remove: (name: string) => void classes.delete(name),
      toggle: (name: string, force = !classes.has(name)) => {
        if (force) classes.add(name)
        else classes.delete(name)
        return force
      },
    },
    setAttribute(name: string, value: string) {
      this.attributes[name] = value
    },
    removeAttribute(name: string) {
      delete this.attributes[name]
    },
    addEventListener(type: string, listener: (event: unknown) => void) {
      listeners.set(type, [...(listeners.get(type) ?? []), listener])
    },
    removeEventListener() {},
    /** Ends at the listener that swallows the event, as in the browser. */
    send(type: string, event: { readonly isSwallowed?: boolean } = {}) {
      for (const listener of listeners.get(type) ?? []) if (!event.isSwallowed) listener(event)
    },
    setPointerCapture() {},
    hasPointerCapture: () => false,
    releasePointerCapture() {},
    getBoundingClientRect: () => ({ left: 0, top: 0, right: 0, bottom: 0, width: 0, height: 0 }),
    replaceChildren() {},
    querySelector: () => null,
    querySelectorAll: () => [],
    focus() {},
  }
}

export type FakeElement = ReturnType<typeof fakeElement>

/** Every element of the page as a stand-in that starts hidden, made when first asked for. */
export function createFakeUi(): UiElements {
  const elements: Record<string, FakeElement> = {}
  return new Proxy(elements, {
    get: (known, id) => (known[String(id)] ??= fakeElement('hidden')),
  }) as never
}
