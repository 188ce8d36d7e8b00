/*
 * Puts together the stored form of a site issue from a component, its marks, a note and a view,
 * and adds the file's name and the cut as the session has them at that moment.
 */
import type { MarkedComponent, MarkupRecord } from '../../base/markup/markup_record.ts'
import { randomId } from '../../base/storage/random_id.ts'
import { copyAsJson } from '../../base/storage/stored_values.ts'
import type { MarkedView } from '../../base/view/named_view_record.ts'
import { normalizeMarkupAnchor } from '../../mark_list/core/markup_plane.ts'
import type { App } from '../app.ts'
import type { SiteIssue } from '../records.ts'

export interface IssueContent {
  readonly component: MarkedComponent | null
  readonly markups: readonly MarkupRecord[]
  readonly note: string
}

/**
 * A plane that was placed but is switched off cuts nothing.
 */
export const isCut = ({ display: { sectionPlanePlaced, sectionPlaneState } }: App['session']) =>
  sectionPlanePlaced && sectionPlaneState.enabled

/** An issue as it is stored. */
export function createIssueRecord({ session, planeTools }: App) {
  // A null section records that nothing was cut; restoring then switches off a plane that cuts.
  // Without a component its fields are empty strings.
  function issueOf({ component, markups, note }: IssueContent, camera: MarkedView): SiteIssue {
    return {
      schemaVersion: 2,
      id: randomId('issue'),
      fileName: session.opened.openFileInfo?.name ?? '',
      objectName: component?.name ?? '',
      objectId: component?.id ?? '',
      layer: component?.layer ?? '',
      note,
      markups: copyAsJson(markups, []).map(normalizeMarkupAnchor),
      camera,
      createdAt: new Date().toISOString(),
      section: isCut(session) ? planeTools.sectionSnapshot() : null,
    }
  }

  return { issueOf }
}
