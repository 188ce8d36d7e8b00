import {
  readStoredText,
  removeStoredText,
  type TextStore,
  writeStoredText,
} from '../../base/storage/storage.ts'
import type { ModelLoadJournalEntry } from '../records.ts'

const journalKey = 'tavik-model-load-journal-v1'
const stages = ['读取', '解析三维模型', '建立显示对象与现场索引'] as const

export type LoadStage = (typeof stages)[number]

interface JournalNotice {
  onDismiss: () => void
  memoryHelp: boolean
}

/**
 * Remembers the open that is running or that failed last. An app that was killed while it opened a model finds the entry
 * at its next start and can say so.
 */
export function createModelLoadJournal(given: {
  storage: TextStore | null
  show: (text: string, notice: JournalNotice) => void
  hide: () => void
}) {
  let entry: ModelLoadJournalEntry | null = null

  function store(next: ModelLoadJournalEntry | null) {
    entry = next
    if (next) writeStoredText(given.storage, journalKey, JSON.stringify(next))
    else removeStoredText(given.storage, journalKey)
  }

  function showEntry(shown: ModelLoadJournalEntry) {
    given.show(describeLoadJournalNotice(shown), {
      onDismiss: clear,
      memoryHelp: shown.memoryLimited === true,
    })
  }

  function begin(file: { readonly name?: string }) {
    store({ status: 'pending', name: sanitizeModelFileName(file.name), stage: stages[0] })
    given.hide()
  }

  function stage(name: LoadStage) {
    if (entry?.status === 'pending') store({ ...entry, stage: normalizeLoadStage(name) })
  }

  function fail(message: string, { memoryLimited = false } = {}) {
    const failed: ModelLoadJournalEntry = {
      ...(entry ?? { name: '模型', stage: '加载' }),
      status: 'failed',
      message: redactLoadMessage(message || '未知加载错误'),
      memoryLimited,
    }
    store(failed)
    showEntry(failed)
  }

  function clear() {
    store(null)
    given.hide()
  }

  /** Tells of an open that did not end well in an earlier session. */
  function restore(): ModelLoadJournalEntry | null {
    entry = readModelLoadJournal(given.storage)
    if (entry) showEntry(entry)
    return entry
  }

  return { begin, stage, fail, clear, restore }
}

/** The stored entry, cleaned again: other versions of the page may have written it. */
function readModelLoadJournal(storage: TextStore | null): ModelLoadJournalEntry | null {
  try {
    const stored: Partial<ModelLoadJournalEntry> | null = JSON.parse(
      readStoredText(storage, journalKey) ?? 'null',
    )
    if (stored?.status !== 'pending' && stored?.status !== 'failed') return null
    return {
      status: stored.status,
      name: sanitizeModelFileName(stored.name),
      stage: normalizeLoadStage(stored.stage),
      message: redactLoadMessage(stored.message),
      ...(stored.memoryLimited === true && { memoryLimited: true }),
    }
  } catch {
    // Not only the text may be damaged: some made-up values can't be turned into text at all.
    return null
  }
}

function describeLoadJournalNotice(entry: ModelLoadJournalEntry | null): string {
  if (!entry) return ''
  if (entry.status === 'failed') {
    const message = entry.message || '加载失败，请重新选择文件'
    const end = /[。！？]$/.test(message) ? '' : '。'
    return `${entry.name}：${message}${end}原3DM文件未改写。`
  }
  return `上次打开“${entry.name}”在${entry.stage}阶段中断，未完成加载。可能是内存压力或应用被关闭；不会自动重复加载。请关闭不需要的后台应用后重新选择文件，原3DM文件未改写。`
}

function normalizeLoadStage(name: unknown): string {
  return stages.find((known) => known === name) ?? '加载'
}

/** The last segment of a name that may have come as a link or a path. */
export function sanitizeModelFileName(name: unknown): string {
  const text = String(name ?? '模型').slice(0, 4096)
  const isLink = /^[a-z][a-z\d+.-]*:\/\//i.test(text)
  // A link's query may hold slashes of its own.
  const path = isLink ? text.split(/[?#]/)[0]! : text
  const segment = path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1)
  return segment.split('?')[0]!.slice(0, 180) || '模型'
}

const hiddenPath = '[本地路径已隐藏]'

/** Takes links, paths and credentials out of a text that will be stored and shown. */
export function redactLoadMessage(text: unknown): string {
  // Some messages quote the whole program.
  return String(text ?? '')
    .slice(0, 4096)
    .replace(/[a-z][a-z\d+.-]*:\/\/[^\s<>"']*/gi, '[链接已隐藏]')
    .replace(/(?:[a-z]:[\\/]|\\\\).*/gi, hiddenPath)
    .replace(/\/(?:[^\s/]+\/)+\S*/g, hiddenPath)
    .replace(
      /\b((?:token|authorization|password|secret|api[_-]?key)\s*[:=]\s*)(?:(?:bearer|basic)\s+)?[^\s&,;]+/gi,
      '$1[敏感参数已隐藏]',
    )
    .slice(0, 600)
}
