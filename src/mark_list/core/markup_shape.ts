import type { MarkupRecord } from '../../base/markup/markup_record.ts'
import { heightAfterReshape } from '../../base/view/camera_math.ts'

const across = ['x', 'x1', 'x2'] as const
const down = ['y', 'y1', 'y2'] as const

/**
 * A markup on the screen for a view that was saved with another width by height than it has now; 0 when that is not known. All that
 * was in the picture then lies in the middle of the new one, so what pointed at a panel must move there to point at it still.
 */
export function fitToShape<Markup extends MarkupRecord>(
  markup: Markup,
  savedAspect: number,
  aspect: number,
): Markup {
  const [width, height] = sharesOf(savedAspect, aspect)
  return scaleMarkup(markup, width, height)
}

/** Back to where it was before `fitToShape` with the same shapes. */
export function unfitFromShape<Markup extends MarkupRecord>(
  markup: Markup,
  savedAspect: number,
  aspect: number,
): Markup {
  const [width, height] = sharesOf(savedAspect, aspect)
  return scaleMarkup(markup, 1 / width, 1 / height)
}

/** What the saved picture takes of the width and height of the new one. */
function sharesOf(savedAspect: number, aspect: number): [width: number, height: number] {
  if (!(savedAspect > 0)) return [1, 1]
  return [Math.min(1, savedAspect / aspect), Math.min(1, aspect / savedAspect)]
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
