import type { OpenFileInfo } from '../../model_loading/records.ts'
import { readStoredText, type TextStore, writeStoredText } from '../../shell/core/storage.ts'
import type { SiteIssue } from '../records.ts'

/**
 * Site issues lie in the web view's storage, one JSON list for each model file. The form of the keys and the names of the
 * fields must stay as they are, or what the users saved is lost.
 */

export const mostSiteIssues = 50

/** What storage holds may be old or damaged: any field may be missing or of another kind. */
export type StoredSiteIssue = Readonly<Partial<Record<keyof SiteIssue, unknown>>>

function currentKey(file: OpenFileInfo | null): string {
  return `tavik-site-issues-v2:${file ? `${file.name}:${file.size}:${file.lastModified || 0}` : 'empty'}`
}

/** The issues of a file, oldest first. Those of an earlier version, which didn't tell files of different times apart, move. */
export function readSiteIssues(store: TextStore | null, file: OpenFileInfo | null): StoredSiteIssue[] {
  const text = readStoredText(store, currentKey(file))
  if (text !== null || !file) return parseIssues(text)
  const earlierText = readStoredText(store, `tavik-site-issues-v1:${file.name}:${file.size}`)
  const issues = parseIssues(earlierText)
  // When storage refuses the copy, the next start finds them in the old place again.
  if (issues.length > 0) writeStoredText(store, currentKey(file), earlierText!)
  return issues
}

/** An empty list is stored too: without it the issues of the earlier version would come back. */
export function writeSiteIssues(
  store: TextStore | null,
  file: OpenFileInfo | null,
  issues: readonly StoredSiteIssue[],
): boolean {
  return writeStoredText(store, currentKey(file), JSON.stringify(issues))
}

function parseIssues(text: string | null): StoredSiteIssue[] {
  try {
    const list: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(list) ? list.filter(isRecord) : []
  } catch {
    return []
  }
}

export function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return value !== null && typeof value === 'object' && !Array.isArray(value)
}
