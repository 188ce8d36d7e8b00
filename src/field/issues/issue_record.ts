import type { MarkedComponent, MarkupRecord } from '../../base/markup/markup_record.ts'
import { randomId } from '../../base/storage/random_id.ts'
import { copyAsJson } from '../../base/storage/stored_values.ts'
import type { App } from '../app.ts'
import { normalizeMarkupAnchor } from '../core/markup_plane.ts'
import type { SiteIssue } from '../records.ts'

export interface IssueContent {
  readonly component: MarkedComponent | null
  readonly markups: readonly MarkupRecord[]
  readonly note: string
}

/** An issue as it is stored, with the view of this moment unless another one is given. */
export function createIssueRecord({ session, navigation }: App) {
  function issueOf({ component, markups, note }: IssueContent, camera = shownView()): SiteIssue {
    return {
      schemaVersion: 2,
      id: randomId('issue'),
      fileName: session.loading.openFileInfo?.name ?? '',
      objectName: component?.name ?? '',
      objectId: component?.id ?? '',
      layer: component?.layer ?? '',
      note,
      markups: copyAsJson(markups, []).map(normalizeMarkupAnchor),
      camera,
      createdAt: new Date().toISOString(),
    }
  }

  function shownView(): SiteIssue['camera'] {
    const { position, target, up, fov, projection, orthographicVisibleHeight, aspect } =
      navigation.currentCameraAsNamedView()
    const { quadViewActive, activeQuadView, singleViewPreset } = session.navigation
    const view = quadViewActive ? activeQuadView : singleViewPreset
    return { position, target, fov, view, projection, orthographicVisibleHeight, up, aspect }
  }

  return { issueOf, shownView }
}
