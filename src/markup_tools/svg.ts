import type { ScreenPoint } from '../base/geometry/points.ts'

type Attributes = Readonly<Record<string, string | number>>

/** Texts among the children stay texts, whatever they hold. */
export function createSvgElement<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: (Node | string)[]
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
  element.append(...children)
  return element
}

/** Leaves alone what is as it shall be: the browser would lay it out again. */
export function changeAttributes(element: Element, attributes: Attributes) {
  for (const [name, value] of Object.entries(attributes))
    if (element.getAttribute(name) !== String(value)) element.setAttribute(name, String(value))
}

/** The same for what an element holds. */
export function changeChildren(parent: Element, children: readonly Element[]) {
  const wanted = new Set(children)
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove()
  let next = parent.firstElementChild
  for (const child of children) {
    if (child === next) next = next.nextElementSibling
    else parent.insertBefore(child, next)
  }
}

export function lineBetween(from: ScreenPoint, to: ScreenPoint, attributes: Attributes): SVGLineElement {
  return createSvgElement('line', { x1: from.x, y1: from.y, x2: to.x, y2: to.y, ...attributes })
}

export function circleAt({ x, y }: ScreenPoint, r: number, attributes: Attributes): SVGCircleElement {
  return createSvgElement('circle', { cx: x, cy: y, r, ...attributes })
}

/** The value of `points`. */
export function pointList(points: readonly ScreenPoint[]): string {
  return points.map(({ x, y }) => `${x},${y}`).join(' ')
}

/** A text with one line below the other, the first one on the baseline at y. */
export function textBlock(
  lines: readonly string[],
  { x, y }: ScreenPoint,
  lineHeight: number,
  attributes: Attributes,
): SVGTextElement {
  const spans = lines.map((line, index) => createSvgElement('tspan', { x, y: y + index * lineHeight }, line))
  return createSvgElement('text', attributes, ...spans)
}
