import { isPickTool } from '../base/interaction/running_tool.ts'
import type { App } from './app.ts'

/** What happens here when something happened below. */
export function hearNotices({ session, notices, edit, planeTools }: App) {
  notices.hear('modelLeaves', () => {
    planeTools.resetSectionPlane()
    planeTools.resetWorkplane()
  })
  // The pick of a workplane would take the taps that are meant for the tool or the waiting command.
  notices.hear('toolChanged', ({ tool }) => {
    if (!session.selection.workplanePickMode || !(isPickTool(tool) || session.selection.pendingCommand))
      return
    planeTools.closeWorkplanePanel()
    // Its panel found no room beside the other one.
    edit.attachTransformGizmo()
  })
  notices.hear('sectionPlaneSelected', () => planeTools.syncSectionPanel())
}
