/*
 * Closes the floating menus for any chosen output tool, then opens the anchor dialog for text
 * markups, after emptying the styles and the area request left in the measuring state; other names
 * do nothing more.
 */
import type { App } from '../app.ts'
import { isTextMarkupType } from '../field/core/markup_record.ts'

/** Starts the tools of the output menu. */
export function createTools({ ui, session, shell, field }: App) {
  function startOutputTool(tool: string) {
    shell.closeFloatingMenus()
    if (isTextMarkupType(tool)) startMarkup(tool)
  }

  function startMarkup(type: 'text' | 'dot' | 'leader') {
    const styles = { pointCoordinateStyle: '', measurementLabelStyle: '', areaStyleRequest: '' } as const
    Object.assign(session.measure, styles)
    field.openMarkupAnchorDialog(type, { returnFocus: ui.outputButton })
  }

  return { startOutputTool }
}
