import type { ViewRecord } from '../../base/model/decoded_document.ts'
import type { DisplayModeOverride } from '../../base/model/decoded_objects.ts'
import { NIL_GUID } from '../../base/model/guid.ts'
import type { DisplayMode } from '../../base/view/display_modes.ts'
import { viewKeyOfName } from '../../base/view/view_keys.ts'

/** The file may draw an object in a display mode of its own, in one view or in all. Only "rendered" is followed. */

export const renderedModeId = 'cae60bae-2d51-4299-abf7-a339fca86f3b'

/** The overrides of an object and of the blocks around it, nearest first. */
export type OverrideLists = readonly (readonly DisplayModeOverride[])[]

/** The display mode's id; empty without an override. One for this view goes before one for all. */
function findOverride(overrides: readonly DisplayModeOverride[], viewportId: string): string {
  const valid = overrides.filter(({ displayModeId }) => displayModeId !== NIL_GUID)
  const forThisView = valid.findLast(
    (override) => override.viewportId === viewportId && viewportId !== NIL_GUID,
  )
  const forAllViews = valid.find((override) => override.viewportId === NIL_GUID)
  return (forThisView ?? forAllViews)?.displayModeId ?? ''
}

export function effectiveDisplayMode(
  lists: OverrideLists,
  mode: DisplayMode,
  viewportId: string,
): DisplayMode {
  if (mode !== 'shaded') return mode
  const modeId = lists.map((overrides) => findOverride(overrides, viewportId)).find(Boolean)
  return modeId === renderedModeId ? 'rendered' : 'shaded'
}

/** The object is drawn rendered wherever the file says something about it. */
export function allOverridesRendered(lists: OverrideLists, views: readonly ViewRecord[]): boolean {
  const viewportIds = new Set([NIL_GUID, ...views.map(({ viewport }) => viewport.id)])
  const applicable = lists
    .flat()
    .filter((override) => override.displayModeId !== NIL_GUID && viewportIds.has(override.viewportId))
  return applicable.length > 0 && applicable.every((override) => override.displayModeId === renderedModeId)
}

/** The id of the file's view that a view of the page stands for; empty when the file has none or several. */
export function viewportIdOf(views: readonly ViewRecord[], view: string): string {
  const ids = new Set(
    views.filter(({ name }) => viewKeyOfName(name) === view).map(({ viewport }) => viewport.id),
  )
  ids.delete('')
  ids.delete(NIL_GUID)
  return ids.size === 1 ? [...ids][0]! : ''
}
