import { featureIconButtons, featureIconDefinition, featureIconSize } from './core/feature_icon_data.ts'

export interface FeatureIconOptions {
  /** Hidden from assistive technology, because the button says in words what it does. */
  readonly decorative?: boolean
  /** Side in pixels. */
  readonly size?: number
}

const svgNamespace = 'http://www.w3.org/2000/svg'

function createFeatureIcon(
  id: string,
  { decorative = true, size }: FeatureIconOptions = {},
  page: Document = document,
): SVGSVGElement {
  const definition = featureIconDefinition(id)
  const element = <Tag extends keyof SVGElementTagNameMap>(
    tag: Tag,
    attributes: Readonly<Record<string, string | number>>,
  ) => {
    const made = page.createElementNS(svgNamespace, tag)
    for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value))
    return made
  }

  const side = featureIconSize(size)
  const icon = element('svg', {
    class: 'feature-icon',
    'data-feature-icon-node': id,
    viewBox: definition.viewBox,
    width: side,
    height: side,
    fill: 'none',
    'stroke-width': 1.55,
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
    focusable: 'false',
  })
  if (decorative) {
    icon.setAttribute('aria-hidden', 'true')
  } else {
    icon.setAttribute('role', 'img')
    icon.setAttribute('aria-label', definition.ariaLabel)
    const title = element('title', {})
    title.textContent = definition.ariaLabel
    icon.append(title)
  }
  for (const { tag, attributes } of definition.elements) {
    icon.append(element(tag, { ...attributes, 'vector-effect': 'non-scaling-stroke' }))
  }
  return icon
}

/** Puts the icon first in the button, in place of whatever icon it had. */
export function replaceFeatureIcon(
  button: Element,
  id: string,
  options: FeatureIconOptions = {},
  page: Document = button.ownerDocument,
): SVGSVGElement {
  const icon = createFeatureIcon(id, options, page)
  for (const child of [...button.children]) {
    if (child.hasAttribute('data-feature-icon-node') || child.localName === 'svg') child.remove()
  }
  button.prepend(icon)
  return icon
}

/** Gives the buttons of the main features their icons; a button that the page lacks is passed over. */
export function decorateFeatureIcons(
  root: NonElementParentNode,
  options: FeatureIconOptions = {},
): SVGSVGElement[] {
  return Object.entries(featureIconButtons).flatMap(([id, icon]) => {
    const button = root.getElementById(id)
    return button ? [replaceFeatureIcon(button, icon, options)] : []
  })
}
