import type { MarkedComponent } from '../base/markup/markup_record.ts'
import type { VersionOffer } from '../base/storage/version_offers.ts'
import type { StoredSiteIssue } from './core/site_issue_store.ts'
import type { CaptureSession, SiteIssue } from './records.ts'
import type { ComponentIndex } from './search/component_index.ts'

/** Before a file is opened. */
export function noIssues() {
  return {
    siteIssues: [],
    refusedIssues: [],
    shownIssue: null,
    unsavedIssues: [],
    noteComponent: null,
    lockedFound: null,
    offeredIssues: [],
  } satisfies Partial<FieldState>
}

/** This folder's slice of the session state. */
export interface FieldState {
  /** The panel-number index; null until built. */
  fieldSearchIndex: ComponentIndex | null
  /** The user was told once that the index is still to come. */
  searchIndexNoticeShown: boolean

  /** Issues of the open file, oldest first. */
  siteIssues: readonly StoredSiteIssue[]
  /** Those that storage had no room for: they are lost with the page. */
  refusedIssues: readonly StoredSiteIssue[]
  /** The one whose markups and note stand on the page: it was saved or brought back last. */
  shownIssue: Pick<SiteIssue, 'id' | 'objectId' | 'markups' | 'note'> | null
  /** Not saved, and about components that are not selected now; kept until the model goes. */
  unsavedIssues: readonly SiteIssue[]
  /** An issue comes back, and its component is selected for it: what else waits for that one stays in the list. */
  isIssueComingBack: boolean
  /** What the note in the field is about. */
  noteComponent: MarkedComponent | null
  /**
   * Ids of the locked component that the view went to last, until another one is found or selected: what is marked and noted there is
   * about none for good. So is what is added to an issue about none that came back; then there are no ids.
   */
  lockedFound: readonly string[] | null
  /** Of other versions of the open file, oldest first, until the user takes or declines them. */
  offeredIssues: readonly VersionOffer<StoredSiteIssue>[]

  /** A site screenshot, a high-resolution capture or an open capture dialog. */
  screenshotBusy: boolean
  viewCaptureBusy: boolean
  captureSession: CaptureSession | null
}

export function createFieldState(): FieldState {
  return {
    fieldSearchIndex: null,
    searchIndexNoticeShown: false,
    ...noIssues(),
    isIssueComingBack: false,
    screenshotBusy: false,
    viewCaptureBusy: false,
    captureSession: null,
  }
}
