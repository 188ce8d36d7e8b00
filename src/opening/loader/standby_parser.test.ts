/*
 * Checks when a parser prepared in advance is handed out and when it is disposed of in favour of a
 * new one. The mocked factory logs its loaders in `made`, so an index there tells the order in
 * which they were created.
 */
import { beforeEach, expect, test, vi } from 'vitest'

const made: { channel: string; coreFailed: boolean; disposed: boolean; quality?: string }[] = []
vi.mock('./loaders.ts', () => ({
  createParserLoader(channel: string, quality?: string) {
    const loader = {
      ...{ channel, quality, coreFailed: false, disposed: false },
      dispose: () => Object.assign(loader, { disposed: true }),
      setDisplayQuality: (wanted: string) => Object.assign(loader, { quality: wanted }),
    }
    made.push(loader)
    return loader
  },
}))
// Another test may have loaded the module already, with the real loaders in it.
vi.resetModules()
const { createStandbyParser } = await import('./standby_parser.ts')

beforeEach(() => {
  // Emptied in place, for the mocked factory pushes into this very array.
  made.length = 0
})

test('the parser that stands by serves one file, in the quality asked for', () => {
  const standby = createStandbyParser()
  standby.prepare()
  standby.prepare()
  // The second `prepare` found a parser waiting and made none, so `made[0]` is the only one so
  // far.
  expect(standby.take('wasm32', 'high')).toBe(made[0])
  expect(made).toMatchObject([{ quality: 'high', disposed: false }])
  expect(standby.take('wasm32', 'high')).toBe(made[1])
})

test.each([
  ['for a file that needs another one', 'wasm64', false],
  ['whose core could not be fetched', 'wasm32', true],
] as const)('a parser %s gives its memory back', (_case, channel, coreFailed) => {
  const standby = createStandbyParser()
  standby.prepare()
  // Each case breaks one condition: `wasm64` differs from the channel that was prepared, or the
  // channel fits but the core failed.
  Object.assign(made[0]!, { coreFailed })
  expect(standby.take(channel, 'balanced')).toBe(made[1])
  expect(made).toMatchObject([{ disposed: true }, { channel, disposed: false }])
})
