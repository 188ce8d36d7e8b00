/*
 * Offers the snapshots and named views stored for other versions of the open file, and takes them
 * over or notes that the user declined. Offers are worked out from storage whenever they are asked
 * for, so an answer must be noted there before a panel renders again. Snapshots are copied into
 * the history of the open file, while named views join the session state and reach storage with a
 * later snapshot. Both kinds share one row, which differs only in its wording and in the function
 * that takes them over.
 */
import { roomQuestion, storeWithRoom } from '../base/storage/room_question.ts'
import { pageStorage } from '../base/storage/storage.ts'
import {
  countTakenOver,
  declineQuestion,
  noteAnswered,
  openOffers,
  type VersionOffer,
} from '../base/storage/version_offers.ts'
import type { NamedViewRecord } from '../base/view/named_view_record.ts'
import { button, element } from '../page/elements/make_element.ts'
import type { App, Module } from './app.ts'
import { mostSnapshots, newestFirst, type ViewSessionRecord } from './core/view_session_format.ts'
import { addSnapshotsOfOtherVersions, snapshotsOfOtherVersions } from './core/view_snapshot_store.ts'
import type { ViewSnapshots } from './view_snapshots.ts'

/** Snapshots and named views that the user saved for other versions of the open file. */
export function createVersionViews({ session, shell, savedViews }: App, { savedSnapshots }: ViewSnapshots) {
  const state = session.savedViews

  function snapshotsOfOthers(): VersionOffer<ViewSessionRecord>[] {
    const { currentModel, openFileInfo } = session.opened
    return currentModel && openFileInfo ? snapshotsOfOtherVersions(pageStorage(), openFileInfo) : []
  }

  function offeredSnapshots(): VersionOffer<ViewSessionRecord>[] {
    // What the open file already has is handed over by id, next to the offers themselves.
    const ownIds = savedSnapshots().map(({ id }) => id)
    return openOffers(pageStorage(), snapshotsOfOthers(), ownIds)
  }

  /** They lie in the snapshots. */
  function viewsOfOthers(): VersionOffer<NamedViewRecord>[] {
    // A view held by several snapshots appears once for each of them, under the same id.
    return snapshotsOfOthers().flatMap(({ item, file }) =>
      item.session.namedViews.map((view) => ({ item: view, id: view.id, file })),
    )
  }

  function offeredViews(): VersionOffer<NamedViewRecord>[] {
    const ownIds = state.namedViews.map(({ id }) => id)
    return openOffers(pageStorage(), viewsOfOthers(), ownIds)
  }

  /** What was taken over is not offered again once a snapshot holds it, or when the user deletes it. */
  function settleViews(views = state.namedViews.filter((view) => !savedViews.hasUnsavedViews([view]))) {
    const ids = new Set(views.map(({ id }) => id))
    // Looks through all views of other versions, not just the open offers, and so finds each copy
    // of a view by its id. A view made in this file usually matches none, and then nothing is
    // written.
    const settled = viewsOfOthers().filter(({ id }) => ids.has(id))
    if (settled.length > 0) noteAnswered(pageStorage(), settled)
  }

  async function takeOverSnapshots(offers: readonly VersionOffer<ViewSessionRecord>[]) {
    const records = offers.map(({ item }) => item)
    await storeWithRoom(
      () => {
        // Own and offered snapshots compete by time: 4 saved and 3 offered make 7, so the 2 oldest
        // leave, and these may be offered ones.
        const leaving = [...savedSnapshots(), ...records].sort(newestFirst).slice(mostSnapshots)
        return { leaving, leavingIds: leaving.map(({ id }) => id) }
      },
      ({ leaving }) => {
        // The list runs from newest to oldest, so its last entry is the oldest; it must not be
        // empty here.
        const oldest = `“${leaving.at(-1)!.name}”${leaving.length > 1 ? `等 ${leaving.length} 个` : ''}`
        return shell.askUser(roomQuestion('查看快照', `${mostSnapshots} 个`, oldest))
      },
      ({ leaving }) => storeOffered(offers, leaving),
    )
  }

  function storeOffered(
    offers: readonly VersionOffer<ViewSessionRecord>[],
    leaving: readonly ViewSessionRecord[],
  ) {
    const file = session.opened.openFileInfo!
    const records = offers.map(({ item }) => item)
    // A storage that is full may still take the views without their pictures.
    const isStored = [records, records.map((record) => ({ ...record, thumbnail: '' }))].some((taken) =>
      addSnapshotsOfOtherVersions(pageStorage(), file, taken),
    )
    // The attempts stop at the first that succeeds, so pictures are dropped only after the full
    // write was refused. If both fail, nothing is noted and the offers stay open.
    if (!isStored) {
      shell.showToast('本机存储空间不足，查看快照未带入', 5000)
      return
    }
    // All offers count as answered, even those that fell off at the limit, or they would come back
    // at once.
    noteAnswered(pageStorage(), offers)
    // Named views taken over earlier may now be held by the snapshots just stored.
    settleViews()
    shell.showToast(`已带入 ${countTakenOver(offers, leaving)} 个查看快照`)
  }

  /** Until a snapshot holds them they go with the model, and are offered again. */
  function takeOverViews(offers: readonly VersionOffer<NamedViewRecord>[]) {
    state.namedViews = [...state.namedViews, ...offers.map(({ item }) => item)]
    // Settles only views that a snapshot already holds; the others stay unanswered.
    settleViews()
    shell.showToast(`已带入 ${offers.length} 个命名视图；点“保存查看”可保存在本机`)
  }

  /** The row in which the user takes or declines them; none without an offer. */
  function offerRows<Item>(
    things: string,
    offers: readonly VersionOffer<Item>[],
    takeOver: (offers: readonly VersionOffer<Item>[]) => void | Promise<void>,
    rerender: () => void,
  ): HTMLElement[] {
    if (offers.length === 0) return []
    const count = `${offers.length} 个${things}`
    const decline = async () => {
      // Closing the question without agreeing leaves the offers as they are.
      if (!(await shell.askUser(declineQuestion(count)))) return
      noteAnswered(pageStorage(), offers)
      rerender()
      savedViews.updateViewSessionButtons()
    }
    const texts = element('div')
    texts.append(
      element('strong', { textContent: `另一版本有 ${count}` }),
      element('small', { textContent: offers[0]!.file.name }),
    )
    const row = element('li', { className: 'named-view-row' })
    row.append(
      texts,
      button('带入', async () => {
        // Taking over may wait for the user's answer, and rendering earlier would show the old
        // offers again.
        await takeOver(offers)
        rerender()
      }),
      button('不带入', decline),
    )
    return [row]
  }

  return {
    offeredSnapshots,
    // The offers are read at the time of the call, so each rendering sees the latest answers.
    snapshotOfferRows: (rerender: () => void) =>
      offerRows('查看快照', offeredSnapshots(), takeOverSnapshots, rerender),
    viewOfferRows: (rerender: () => void) => offerRows('命名视图', offeredViews(), takeOverViews, rerender),
    settleViews,
  } satisfies Module
}

export type VersionViews = ReturnType<typeof createVersionViews>
