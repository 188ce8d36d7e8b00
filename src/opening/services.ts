import type { IncomingModelFile, ModelLoadJournalEntry } from './records.ts'

/** What the folders above may call. */
export interface OpeningServices {
  /** Starts the reading core while the user looks for a file in the system's file picker. */
  prepareParser(): void

  /** No file was picked after all. */
  dismissParser(): void

  /** Opens a file of the system's file picker; false without one. */
  openPickedModel(file: File | null | undefined): Promise<boolean>

  /** For a picker that was opened before the program had loaded: opens what was chosen meanwhile, or gets ready for it. */
  takeOverChoice(): void

  /** Puts a file from the host app into the queue of files to open. */
  queueIncomingModel(file: IncomingModelFile | null | undefined): void

  /** Opens the system's file picker; says so instead while a load runs. */
  chooseModelFile(): void

  /** "Keep waiting" on the loading screen's question. */
  continueModelLoad(): void

  /** "Cancel" on the loading screen. */
  cancelModelLoad(): void

  /** Answers the dialog that asks whether the open model may be released. */
  resolveReleaseDialog(release: boolean): void

  /** The notice about a file that could not be opened, or is not shown. */
  isLoadNoticeOpen(): boolean

  /** As its own button does. */
  dismissLoadNotice(): void

  /** Shows what the journal of the last open holds, once at start-up. */
  restoreModelLoadJournal(): ModelLoadJournalEntry | null

  /** Asks the host to open a recent file again; it then arrives as an incoming file. */
  reopenRecentFile(recentId: string): void

  /** The host promised one that has not come yet. */
  isRecentFileAwaited(): boolean

  /** Says so. */
  tellAwaited(): void

  /** Asks, then lets the host forget its recent files; the files themselves stay. */
  clearRecentFiles(): void

  /** Fills the start page: texts, the newest recent file, the one-time gesture hint. */
  refreshEmptyStatePage(): void
}
