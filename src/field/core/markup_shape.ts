import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { heightAfterReshape } from '../../base/view/camera_math.ts'

const across = ['x', 'x1', 'x2'] as const
const down = ['y', 'y1', 'y2'] as const

/**
 * Markups on the screen for a view that was saved with another width by height than it has now; 0 when that is not known. All that
 * was in the picture then lies in the middle of the new one, so what pointed at a panel must move there to point at it still.
 */
export function fitMarkupsToShape(
  markups: readonly MarkupRecord[],
  savedAspect: number,
  aspect: number,
): MarkupRecord[] {
  if (!(savedAspect > 0) || Math.abs(savedAspect / aspect - 1) < 0.01) return [...markups]
  const width = Math.min(1, savedAspect / aspect)
  const height = Math.min(1, aspect / savedAspect)
  return markups.map((markup) => scaleMarkup(markup, width, height))
}

/**
 * A markup on the screen after the view itself got another shape. Its shorter side goes on showing the same, and what pointed at
 * a panel points at it still.
 */
export function moveWithView<Markup extends Partial<MarkupRecord>>(
  markup: Markup,
  formerAspect: number,
  aspect: number,
): Markup {
  if (!(formerAspect > 0)) return markup
  const growth = heightAfterReshape(formerAspect, aspect)
  return scaleMarkup(markup, formerAspect / (growth * aspect), 1 / growth)
}

/** Around the middle of the view. */
function scaleMarkup<Markup extends Partial<MarkupRecord>>(
  markup: Markup,
  width: number,
  height: number,
): Markup {
  const fitted = { ...markup }
  for (const place of across) if (markup[place] !== undefined) fitted[place] = scaled(markup[place], width)
  for (const place of down) if (markup[place] !== undefined) fitted[place] = scaled(markup[place], height)
  if (markup.offsetX !== undefined) fitted.offsetX = markup.offsetX * width
  if (markup.offsetY !== undefined) fitted.offsetY = markup.offsetY * height
  return fitted
}

/** Places are fractions of the view. */
const scaled = (place: number, share: number) => 0.5 + (place - 0.5) * share
