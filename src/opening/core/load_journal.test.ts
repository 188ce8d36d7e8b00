/*
 * Checks that the journal carries an unfinished or failed open over to the next start, and that
 * names and messages are cleaned on the way. Two journals on one memory storage stand for two runs
 * of the app.
 */
import { expect, test, vi } from 'vitest'
import { createModelLoadJournal, redactLoadMessage, sanitizeModelFileName } from './load_journal.ts'

function memoryStorage() {
  const entries = new Map<string, string>()
  return {
    entries,
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, text: string) => void entries.set(key, text),
    removeItem: (key: string) => void entries.delete(key),
  }
}

function openJournal(storage = memoryStorage()) {
  const show = vi.fn<Parameters<typeof createModelLoadJournal>[0]['show']>()
  const journal = createModelLoadJournal({ storage, show, hide: vi.fn() })
  return { journal, show, storage }
}

test('an open that the system killed is told at the next start, until it is dismissed', () => {
  const first = openJournal()
  first.journal.begin({ name: 'tower.3dm' })
  first.journal.stage('解析三维模型')
  expect(first.show).not.toHaveBeenCalled()

  // The new journal holds no entry in memory, so restore has to read what the first one stored.
  const next = openJournal(first.storage)
  next.journal.restore()
  const [text, notice] = next.show.mock.calls[0]!
  expect(text).toContain('上次打开“tower.3dm”在解析三维模型阶段中断')
  // Dismissing removes the stored entry, so a third start finds nothing.
  notice.onDismiss()
  expect(openJournal(first.storage).journal.restore()).toBeNull()
})

test('a failure is kept without what must not be stored', () => {
  const { journal, show, storage } = openJournal()
  journal.begin({ name: 'tower.3dm' })
  journal.fail('模型打开失败：https://host/f?token=abc', { memoryLimited: true })
  expect(show).toHaveBeenCalledWith('tower.3dm：模型打开失败：[链接已隐藏]。原3DM文件未改写。', {
    onDismiss: expect.any(Function),
    memoryHelp: true,
  })
  expect([...storage.entries.values()].join()).not.toContain('abc')
})

/**
 * This parses as JSON, but turning the name into text throws because its toString is no function;
 * restore must still answer null.
 */
const unreadable = '{"status":"failed","name":{"toString":1}}'

test.each(['not json', '[]', '"pending"', '{"status":"done","name":"a"}', unreadable])(
  'ignores the entry %s',
  (stored) => {
    const storage = memoryStorage()
    storage.setItem('tavik-model-load-journal-v1', stored)
    expect(openJournal(storage).journal.restore()).toBeNull()
  },
)

// The link is cut at its query first; otherwise the slashes in the query would give "c#top". A
// plain name keeps its #.
test.each([
  ['https://host/dir/a.3dm?path=/b/c#top', 'a.3dm'],
  ['C:\\models\\a.3dm', 'a.3dm'],
  ['site #3.3dm', 'site #3.3dm'],
  ['', '模型'],
  [undefined, '模型'],
])('file name %s', (name, expected) => {
  expect(sanitizeModelFileName(name)).toBe(expected)
})

test.each([
  ['failed at content://app/file/1 today', 'failed at [链接已隐藏] today'],
  ['open C:\\Users\\me\\a.3dm', 'open [本地路径已隐藏]'],
  ['open /data/user/0/app/a.3dm failed', 'open [本地路径已隐藏] failed'],
  ['token=abc&page=2', 'token=[敏感参数已隐藏]&page=2'],
  ['authorization: Bearer abc.def, retry', 'authorization: [敏感参数已隐藏], retry'],
  ['api_key = 12', 'api_key = [敏感参数已隐藏]'],
  ['tokens run out', 'tokens run out'],
])('message %s', (message, expected) => {
  expect(redactLoadMessage(message)).toBe(expected)
})
