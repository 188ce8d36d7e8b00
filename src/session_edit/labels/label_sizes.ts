import { typedIn } from '../../page/elements/element_state.ts'
import type { App } from '../app.ts'
import { type LabelTarget, screenSizes } from '../core/label_target.ts'

/** Reads what is typed as the size of labels: pixels for those of constant size on the screen, millimetres for all others. */
export function createLabelSizes({ shell, display, opened }: App) {
  /** The size that each of the labels is to have. Null when what was typed makes no sense, which the user is told. */
  function takeSizes(
    field: HTMLInputElement,
    targets: readonly LabelTarget[],
  ): ((target: LabelTarget) => number) | null {
    const typed = field.disabled ? '' : typedIn(field)
    // What the file says stays, also where nobody would type it.
    if (typed === '' || typed === field.defaultValue) return ({ size }) => size
    const millimeters = opened.millimetersPerModelUnit()
    const ranges = [
      targets.some(({ screenSpace }) => screenSpace) && screenSizes,
      millimeters !== null &&
        targets.some(({ screenSpace }) => !screenSpace) &&
        display.lengthRange('文字高度'),
    ]
    if (ranges.some((range) => range && shell.takeNumber(typed, range) === null)) return null
    const typedSize = Number(typed)
    return ({ screenSpace, size }) => {
      if (screenSpace) return typedSize
      return millimeters ? typedSize / millimeters : size
    }
  }

  return { takeSizes }
}

export type LabelSizes = ReturnType<typeof createLabelSizes>
