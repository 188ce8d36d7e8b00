import { Group, type Object3D } from 'three'
import type { MarkedComponent, MarkupRecord, MarkupType } from '../base/markup/markup_record.ts'
import type { VersionOffer } from '../base/storage/version_offers.ts'
import type { StoredSiteIssue } from './core/site_issue_store.ts'
import type { CaptureSession, FieldComponentRecord, MarkupDrag, MarkupStroke, SiteIssue } from './records.ts'

/** This subsystem's slice of the session state. */
export interface FieldState {
  /** The session's markups, measurements among them. */
  markupRecords: MarkupRecord[]
  /** The primary selected markup; empty when none. */
  selectedMarkupId: string
  selectedMarkupIds: Set<string>
  /** The markup being dragged in "select". */
  markupDrag: MarkupDrag | null
  /** The arrow or screen leader being drawn. */
  markupStrokeDraft: MarkupStroke | null

  /** The markup whose place is being chosen in the dialogs. */
  pendingMarkupKind: '' | 'text' | 'dot' | 'leader'
  markupAnchorReturnFocus: HTMLElement | null

  /** The text dialog: where a new markup goes, or which one is edited. */
  markupDialogPoint: Partial<MarkupRecord> | null
  markupDialogEditId: string
  markupDialogType: MarkupType

  /** Plane-anchored texts and dots, in the scene since start-up. */
  readonly planarMarkupGroup: Group

  /** The panel-number index; null until built. */
  fieldSearchIndex: { readonly records: readonly FieldComponentRecord[] } | null
  /** Decides whether a tap selects a whole group of the file. */
  fieldRecordByObject: WeakMap<Object3D, FieldComponentRecord>
  /** The annotations of the model that give a component its number. */
  componentByLabel: WeakMap<Object3D, FieldComponentRecord>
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
  /** What the note in the field is about. */
  noteComponent: MarkedComponent | null
  /** Of other versions of the open file, oldest first, until the user takes or declines them. */
  offeredIssues: readonly VersionOffer<StoredSiteIssue>[]

  /** A site screenshot, a high-resolution capture or an open capture dialog. */
  screenshotBusy: boolean
  viewCaptureBusy: boolean
  captureSession: CaptureSession | null
}

/** Before a file is opened. */
export function noIssues() {
  return {
    siteIssues: [],
    refusedIssues: [],
    shownIssue: null,
    unsavedIssues: [],
    noteComponent: null,
    offeredIssues: [],
  } satisfies Partial<FieldState>
}

export function createFieldState(): FieldState {
  return {
    markupRecords: [],
    selectedMarkupId: '',
    selectedMarkupIds: new Set(),
    markupDrag: null,
    markupStrokeDraft: null,
    pendingMarkupKind: '',
    markupAnchorReturnFocus: null,
    markupDialogPoint: null,
    markupDialogEditId: '',
    markupDialogType: 'text',
    planarMarkupGroup: new Group(),
    fieldSearchIndex: null,
    fieldRecordByObject: new WeakMap(),
    componentByLabel: new WeakMap(),
    searchIndexNoticeShown: false,
    ...noIssues(),
    screenshotBusy: false,
    viewCaptureBusy: false,
    captureSession: null,
  }
}
