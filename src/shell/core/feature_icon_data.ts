/** The two-colour icons of the main features: what the thing is in the main colour, what happens to it in the accent. */
export interface FeatureIconDefinition {
  readonly label: string
  readonly ariaLabel: string
  readonly viewBox: string
  /** In drawing order. */
  readonly elements: readonly FeatureIconElement[]
}

/**
 * One SVG shape as plain data, with no DOM node behind it. In the icon list a later shape paints
 * over an earlier one: in workplane-object the dot at 12, 14 covers the foot of the arrow that
 * starts there.
 */
export interface FeatureIconElement {
  readonly tag: 'path' | 'circle' | 'rect'
  /**
   * Keys use the SVG spelling, such as stroke-dasharray, because they name attributes and not DOM
   * properties.
   */
  readonly attributes: Readonly<Record<string, string | number>>
}

/**
 * A style that sets the custom property recolours the icons; the hex value applies only where the
 * property isn't set.
 */
const mainColor = 'var(--feature-icon-main, #f7f8fa)'
const accentColor = 'var(--feature-icon-accent, #ff7a1a)'
/**
 * Holds no fill, so a shape that is to be solid has to bring its own.
 */
const mainLook = { class: 'feature-icon__main', stroke: mainColor }
const accentLook = { class: 'feature-icon__accent', stroke: accentColor }

type Attributes = FeatureIconElement['attributes']

/**
 * Spreads the extra attributes last, so they add to the look or replace part of it: an opacity of
 * 0.72 leaves class and stroke as they are, while a stroke given here would win.
 */
function main(d: string, more: Attributes = {}): FeatureIconElement {
  return { tag: 'path', attributes: { ...mainLook, d, ...more } }
}

function accent(d: string, more: Attributes = {}): FeatureIconElement {
  return { tag: 'path', attributes: { ...accentLook, d, ...more } }
}

/**
 * x and y are the top left corner. Only rx is given, and SVG then rounds the corners by the same
 * radius in both directions.
 */
function mainRect(x: number, y: number, width: number, height: number, rx: number): FeatureIconElement {
  return { tag: 'rect', attributes: { ...mainLook, x, y, width, height, rx } }
}

function mainCircle(cx: number, cy: number, r: number, more: Attributes = {}): FeatureIconElement {
  return { tag: 'circle', attributes: { ...mainLook, cx, cy, r, ...more } }
}

function accentCircle(cx: number, cy: number, r: number, more: Attributes = {}): FeatureIconElement {
  return { tag: 'circle', attributes: { ...accentLook, cx, cy, r, ...more } }
}

/**
 * Fills the circle in the colour of its outline. The stroke stays, so the dot reaches beyond r by
 * half the stroke's width.
 */
function accentDot(cx: number, cy: number, r: number): FeatureIconElement {
  return accentCircle(cx, cy, r, { fill: accentColor })
}

/**
 * Fixes the 24 by 24 grid on which the coordinates of the icons are drawn. The order of the
 * arguments becomes the order of painting.
 */
function icon(label: string, ariaLabel: string, ...elements: FeatureIconElement[]): FeatureIconDefinition {
  return { label, ariaLabel, viewBox: '0 0 24 24', elements }
}

/**
 * Draws the body and keyhole that both lock icons share; only the shackle path differs. The body's
 * top edge is at y 10: the closed shackle comes down to it on both sides, while the open one ends
 * in the air at 15.7, 5.3. The keyhole's circle ends at 15.35, just above its stem at 15.4.
 */
function lock(label: string, ariaLabel: string, shackle: string): FeatureIconDefinition {
  return icon(
    label,
    ariaLabel,
    mainRect(5, 10, 14, 10, 2.2),
    main(shackle),
    accentCircle(12, 14.2, 1.15),
    accent('M12 15.4v1.9'),
  )
}

/**
 * Keyed by the ids that the button table below refers to. The key type is any string, so the
 * compiler doesn't notice an id that has no entry here; the lookup throws for it. The two lock
 * icons are in no button entry and are reached by id alone.
 */
const featureIcons: Readonly<Record<string, FeatureIconDefinition>> = {
  'section-clipping': icon(
    '剖切面',
    '剖切模型图标',
    main('M12 3.5l7.5 4v9l-7.5 4-7.5-4v-9z'),
    main('M4.5 7.5l7.5 4 7.5-4M12 11.5v9', { opacity: 0.72 }),
    accent('M2.5 15l19-5.5M2.5 13v4M21.5 7.5v4'),
  ),
  'workplane-object': icon(
    '物件平面',
    '设定工作平面至物件图标',
    main('M3.5 14l8.5-4.5 8.5 4.5-8.5 4.5z'),
    main('M3.5 17l8.5 4.5 8.5-4.5', { opacity: 0.62 }),
    accent('M12 14V3.5M9.2 6.3L12 3.5l2.8 2.8'),
    accentDot(12, 14, 1.25),
  ),
  'workplane-three-point': icon(
    '三点平面',
    '三点指定工作平面图标',
    main('M3 16.5l5-10.5h13l-5 10.5z'),
    main('M3 20h13l5-10.5', { opacity: 0.62 }),
    accent('M7 13.8l3-5h7', { 'stroke-dasharray': '1.4 1.7' }),
    accentDot(7, 13.8, 1.3),
    accentDot(10, 8.8, 1.3),
    accentDot(17, 8.8, 1.3),
  ),
  'quad-view': icon(
    '四视窗',
    '四视窗预览图标',
    mainRect(3.2, 3.2, 17.6, 17.6, 2.4),
    main('M12 3.2v17.6M3.2 12h17.6'),
    accent('M14.3 9.7L18 6M15.3 6H18v2.7'),
  ),
  'text-find-replace': icon(
    '文本查找替换',
    '文本编号查找替换图标',
    main('M3.5 6.5v-2.5h9v2.5M8 4v9M6.5 13h3'),
    mainCircle(16, 12, 3.5),
    main('M18.5 14.5l2.5 2.5'),
    accent('M3.5 17.5h7M8.8 15.8l1.7 1.7-1.7 1.7M11 21H4M5.7 19.3L4 21l1.7 1.7'),
  ),
  'leader-snap': icon(
    '引线捕捉',
    '引线捕捉模型图标',
    main('M7.7 15.8L12 9.5h8.5'),
    main('M13.5 5.5h7M13.5 13.5h4.5', { opacity: 0.76 }),
    accentCircle(6.5, 17.5, 2.1),
    accent('M6.5 13v1.4M6.5 20.6V22M2 17.5h1.4M9.6 17.5H11'),
  ),
  'color-picker': icon(
    '颜色选择',
    '精确颜色选择图标',
    main(
      'M12 3.5a8.5 8.5 0 1 0 0 17c1.5 0 2-1 1.6-2.2-.5-1.6.4-2.8 2-2.8h2.2c1.6 0 2.7-1.2 2.7-3C20.5 7.3 16.7 3.5 12 3.5z',
    ),
    mainCircle(7.5, 11, 1, { fill: mainColor }),
    mainCircle(10, 7.2, 1, { fill: mainColor }),
    mainCircle(14.6, 7.2, 1, { fill: mainColor }),
    accentDot(17, 11, 1.25),
  ),
  'surface-explode': icon(
    '炸开',
    '炸开多段曲线、多重曲面、组合、群组或图块图标',
    main('M8 8.2l4-2.2 4 2.2-4 2.2z'),
    main('M5.5 11.5l4.5 2.5v5l-4.5-2.5z'),
    main('M18.5 11.5l-4.5 2.5v5l4.5-2.5z'),
    accent('M12 3.8V1.5M4 18.5l-1.8 1.5M20 18.5l1.8 1.5M3.5 9L1.8 8M20.5 9l1.7-1'),
  ),
  'surface-join': icon(
    '组合',
    '组合同类曲线、曲面、网格或图块图标',
    main('M3.5 6.5l5.5-2v15l-5.5-2z'),
    main('M20.5 6.5l-5.5-2v15l5.5-2z'),
    accent('M5.5 12h4M8 10.5L9.5 12 8 13.5M18.5 12h-4M16 10.5L14.5 12l1.5 1.5'),
    accentDot(12, 12, 1.15),
  ),
  'duplicate-surface-edge': icon(
    '复制边缘',
    '复制曲面边缘图标',
    main('M3.5 7.5L10.5 4l3 11.5-7 4.5z'),
    main('M7 5.8l3 12', { opacity: 0.72 }),
    accent('M17.5 5.5l3 11.5'),
    accent('M13.8 10.5h3.4M15.6 8.9l1.6 1.6-1.6 1.6'),
  ),
  'object-lock': lock('锁定', '锁定选中物件图标', 'M8 10V7.5a4 4 0 0 1 8 0V10'),
  'object-unlock': lock('解锁', '解锁选中物件图标', 'M8 10V6.8a4 4 0 0 1 7.7-1.5'),
  'transform-gizmo': icon(
    '操作轴',
    '物件移动旋转缩放操作轴图标',
    main('M10.5 13.5v-10M8.3 5.7l2.2-2.2 2.2 2.2M10.5 13.5h10M18.3 11.3l2.2 2.2-2.2 2.2'),
    main('M14 5.5a7.5 7.5 0 0 1 4.5 4.5', { opacity: 0.76 }),
    accent('M10.5 13.5l-6.5 6.5M4 16.5V20h3.5'),
    {
      tag: 'rect',
      attributes: { ...accentLook, x: 9.15, y: 12.15, width: 2.7, height: 2.7, rx: 0.45, fill: accentColor },
    },
  ),
}

/** Button → its icon, in the order in which they are mounted. */
export const featureIconButtons = {
  sectionPreviewButton: 'section-clipping',
  workplaneObjectPreviewButton: 'workplane-object',
  workplaneThreePointPreviewButton: 'workplane-three-point',
  quadViewButton: 'quad-view',
  textFindReplaceButton: 'text-find-replace',
  leaderSnapButton: 'leader-snap',
  colorPickerButton: 'color-picker',
  explodeSurfacesPreviewButton: 'surface-explode',
  joinSurfacesPreviewButton: 'surface-join',
  duplicateSurfaceEdgeTool: 'duplicate-surface-edge',
  toggleTransformGizmo: 'transform-gizmo',
} as const

/**
 * Returns the shared definition itself and not a copy. An unknown id throws, so a misspelt one
 * shows up at the lookup and not as an empty button.
 */
export function featureIconDefinition(id: string): FeatureIconDefinition {
  // Only own keys count: plain indexing with an id such as "toString" would find a member of
  // Object.prototype.
  if (!Object.hasOwn(featureIcons, id)) throw new RangeError(`Unknown feature icon: ${id}`)
  return featureIcons[id]!
}

/** Whole pixels, 12 to 64. */
export function featureIconSize(size: unknown): number {
  // Numeric text such as "32" gets the default as well, just like NaN and the infinities. At 24
  // one unit of the drawing grid is one pixel.
  if (typeof size !== 'number' || !Number.isFinite(size)) return 24
  // Both limits are whole, so the result stays whole after clamping: 20.5 gives 21, 70 gives 64,
  // and zero or less gives 12.
  return Math.min(64, Math.max(12, Math.round(size)))
}
