/** A text dot on the screen, in pixels. */
export interface DotPlace {
  readonly x: number
  readonly y: number
  readonly depth: number
  comesFirst: boolean
  readonly wasShown: boolean
  readonly width: number
  readonly height: number
  /** The part of this size that can still be read. */
  smallest: number
  /** Those around the view may cover one that reaches into it, but have no say in how large the others are. */
  readonly isInView: boolean
}

/** Depths that differ by less than this part of the deepest are one: of dots on one wall, always the same ones show. */
const depthStep = 1e-3

/** Only a dot so much nearer takes the place of one that shows: else most numbers would change with every degree of a turn. */
const stepsToReplace = 10
const beforeAllOthers = 1e9

/**
 * Text dots lie over everything, the model included, and two numbers that cover each other read as a third. Where even the
 * smallest ones don't fit, those of selected panels and those in front show; the others come as the user comes closer. Those
 * that would touch are smaller, each by its own `shares`.
 */
export function keepDotsApart<Dot extends DotPlace>(
  dots: readonly Dot[],
): { shown: Set<Dot>; shares: Map<Dot, number> } {
  const deepest = dots.reduce((most, { depth }) => Math.max(most, depth), 0)
  const orderOf = ({ depth, comesFirst, wasShown }: Dot) =>
    Math.round(depth / (deepest * depthStep || 1)) -
    (wasShown ? stepsToReplace : 0) -
    (comesFirst ? beforeAllOthers : 0)
  const rowHeight = dots.reduce((most, { height, smallest }) => Math.max(most, height * smallest), 1)
  const rowOf = ({ y }: Dot) => Math.floor(y / rowHeight)
  const rows = new Map<number, Dot[]>()
  const shown: Dot[] = []
  for (const dot of dots.toSorted((a, b) => orderOf(a) - orderOf(b))) {
    const row = rowOf(dot)
    const isCovered = [row - 1, row, row + 1].some((near) =>
      rows.get(near)?.some((other) => shareWithoutTouch(dot, other) < Math.max(dot.smallest, other.smallest)),
    )
    if (isCovered) continue
    rows.set(row, [...(rows.get(row) ?? []), dot])
    shown.push(dot)
  }
  const shares = new Map(shown.map((dot) => [dot, 1]))
  for (const [index, dot] of shown.entries()) {
    for (const other of shown.slice(index + 1)) {
      const share = shareWithoutTouch(dot, other)
      if (share >= 1) continue
      // Those around the view have no say in how large the others are.
      if (dot.isInView || !other.isInView) shares.set(other, Math.min(shares.get(other)!, share))
      if (other.isInView || !dot.isInView) shares.set(dot, Math.min(shares.get(dot)!, share))
    }
  }
  return { shown: new Set(shown), shares }
}

/** The part of their size at which two dots touch. */
const shareWithoutTouch = (a: DotPlace, b: DotPlace) =>
  Math.max((2 * Math.abs(a.x - b.x)) / (a.width + b.width), (2 * Math.abs(a.y - b.y)) / (a.height + b.height))
