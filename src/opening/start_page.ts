/*
 * Fills the start page from two sources: the host's list of recent files and a mark in the page
 * storage. Both are read again on each refresh, so the page follows them without keeping state of
 * its own.
 */
import { pageStorage, readStoredText, writeStoredText } from '../base/storage/storage.ts'
import { setShown } from '../page/elements/element_state.ts'
import type { App, Module } from './app.ts'
import { formatByteSize } from './core/open_messages.ts'
import { formatRecentOpenedTime, pickNewestRecentFile } from './core/recent_records.ts'
import { callNativeJson } from './host_files.ts'

const gestureHintKey = 'tavik.startup-gesture-hint.v1'
const gestureHintMs = 6800

/** The page without a model: it offers the newest recent file, and at the very first start a word on the gestures. */
export function createStartPage({ ui }: App) {
  function refreshEmptyStatePage() {
    offerNewestFile()
    showGestureHintOnce()
  }

  function offerNewestFile() {
    const newest = pickNewestRecentFile(callNativeJson('listRecentFilesJson'))
    setShown(ui.emptyRecentButton, newest !== null)
    // Set before the early return, so a hidden button does not keep the id of an earlier file.
    ui.emptyRecentButton.dataset['recentId'] = newest?.recentId ?? ''
    if (!newest) return
    // A missing size and a size of 0 both drop the separator too.
    const size = newest.size ? ` · ${formatByteSize(newest.size)}` : ''
    ui.emptyRecentName.textContent = newest.name
    ui.emptyRecentMeta.textContent = formatRecentOpenedTime(newest.lastOpenedAt) + size
  }

  function showGestureHintOnce() {
    const storage = pageStorage()
    const seen = wasHintSeen(readStoredText(storage, gestureHintKey))
    setShown(ui.emptyGestureHint, !seen)
    if (seen) return
    // Stored when the hint appears, not when its time is up, so a restart within those 6.8 seconds
    // does not repeat it.
    writeStoredText(storage, gestureHintKey, JSON.stringify({ version: 1, seen: true, seenAt: Date.now() }))
    setTimeout(() => setShown(ui.emptyGestureHint, false), gestureHintMs)
  }

  return { refreshEmptyStatePage } satisfies Module
}

/**
 * Nothing stored becomes an empty text, which JSON.parse rejects, so the answer is false, as for
 * damaged text.
 */
function wasHintSeen(stored: string | null): boolean {
  try {
    const record = JSON.parse((stored ?? '').slice(0, 256))
    return record.version === 1 && record.seen === true
  } catch {
    return false
  }
}
